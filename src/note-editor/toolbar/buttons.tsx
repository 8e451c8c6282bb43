import Check from 'lucide-react-native/icons/check'
import ChevronDown from 'lucide-react-native/icons/chevron-down'
import type {ReactNode} from 'react'
import {ActivityIndicator, Pressable, StyleSheet, View} from 'react-native'
import {selectedButtonProps} from '@/ui/selectedButtonProps'
import {Text} from '@/ui/Text'
import {useColors} from '@/ui/theme/ThemeProvider'

interface ToolbarButtonProps {
  label: string
  active?: boolean
  /** Disables the button. */
  muted?: boolean
  onPress: () => void
  children: ReactNode
}

export function ToolbarButton({
  label,
  active = false,
  muted = false,
  onPress,
  children,
}: ToolbarButtonProps) {
  const {cream} = useColors()
  return (
    <Pressable
      accessibilityRole="button"
      accessibilityLabel={label}
      disabled={muted}
      hitSlop={8}
      onPress={onPress}
      style={({pressed}) => [
        styles.square,
        active && {backgroundColor: cream},
        muted && styles.muted,
        pressed && styles.pressed,
      ]}
    >
      {children}
    </Pressable>
  )
}

interface MenuButtonProps {
  label: string
  active: boolean
  open: boolean
  compact: boolean
  onPress: () => void
  children: ReactNode
}

/** Opens one of the toolbar's menus. */
export function MenuButton({label, active, open, compact, onPress, children}: MenuButtonProps) {
  const colors = useColors()
  return (
    <Pressable
      accessibilityRole="button"
      accessibilityLabel={label}
      aria-expanded={open}
      onPress={onPress}
      style={({pressed}) => [
        styles.opener,
        compact && styles.compactOpener,
        (active || open) && {backgroundColor: colors.cream},
        pressed && styles.pressed,
      ]}
    >
      {children}
      <ChevronDown size={12} color={colors.muted} />
    </Pressable>
  )
}

interface ToolbarMenuItemProps {
  label: string
  icon: ReactNode
  /** Whether the format is active at the cursor; undefined for items that aren't a format. */
  active?: boolean
  /** Whether the item's action is already running. */
  isBusy?: boolean
  onPress: () => void
}

export function ToolbarMenuItem({
  label,
  icon,
  active,
  isBusy = false,
  onPress,
}: ToolbarMenuItemProps) {
  const colors = useColors()
  return (
    <Pressable
      role="button"
      {...(active !== undefined && selectedButtonProps(active))}
      aria-busy={isBusy}
      onPress={onPress}
      style={({pressed}) => [
        styles.item,
        active && {backgroundColor: colors.cream},
        pressed && styles.pressed,
      ]}
    >
      <View style={styles.itemIcon}>
        {isBusy ? <ActivityIndicator size="small" color={colors.muted} /> : icon}
      </View>
      <Text numberOfLines={1} style={[styles.itemLabel, {color: colors.ink}]}>
        {label}
      </Text>
      {active && <Check size={16} strokeWidth={2.3} color={colors.ink} />}
    </Pressable>
  )
}

const styles = StyleSheet.create({
  square: {
    width: 34,
    height: 38,
    borderRadius: 12,
    alignItems: 'center',
    justifyContent: 'center',
  },
  muted: {opacity: 0.35},
  pressed: {opacity: 0.65},
  opener: {
    minWidth: 38,
    height: 38,
    paddingHorizontal: 6,
    borderRadius: 12,
    flexDirection: 'row',
    alignItems: 'center',
    justifyContent: 'center',
    gap: 3,
  },
  compactOpener: {minWidth: 34, paddingHorizontal: 3},
  item: {
    minHeight: 42,
    paddingHorizontal: 10,
    borderRadius: 12,
    flexDirection: 'row',
    alignItems: 'center',
    gap: 10,
  },
  itemIcon: {width: 22, alignItems: 'center'},
  itemLabel: {flex: 1, fontSize: 14, fontWeight: '500'},
})
