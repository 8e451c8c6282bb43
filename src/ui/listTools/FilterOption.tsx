import Check from 'lucide-react-native/icons/check'
import type {ReactNode} from 'react'
import {Pressable, StyleSheet, View} from 'react-native'
import {Ionicon, type IoniconName} from '@/ui/kit/Ionicon'
import {TruncatedText} from '@/ui/TruncatedText'
import {Text} from '@/ui/Text'
import {radii, type ThemePalette} from '@/ui/theme/palettes'
import {useColors, useThemedStyles} from '@/ui/theme/ThemeProvider'

interface FilterOptionProps {
  active: boolean
  color?: string
  icon?: IoniconName
  /** Rendered before the label. Use it if the icon font has no suitable icon. */
  leading?: ReactNode
  label: string
  onPress: () => void
  /** "radio" if only one option can be selected. */
  role?: 'checkbox' | 'radio'
}

export function FilterOption({
  active,
  color,
  icon,
  leading,
  label,
  onPress,
  role = 'checkbox',
}: FilterOptionProps) {
  const styles = useThemedStyles(optionStyles)
  const colors = useColors()
  return (
    <Pressable
      role={role}
      aria-checked={active}
      onPress={onPress}
      style={({pressed}) => [styles.row, active && styles.activeRow, pressed && styles.pressed]}
    >
      {color && <View style={[styles.dot, {backgroundColor: color}]} />}
      {icon && <Ionicon name={icon} size={15} color={colors.muted} />}
      {leading}
      <TruncatedText numberOfLines={1} style={[styles.rowLabel, active && styles.activeLabel]}>
        {label}
      </TruncatedText>
      <View style={[styles.check, active && styles.activeCheck]}>
        {active && <Check size={13} color={colors.selectedInk} strokeWidth={2.6} />}
      </View>
    </Pressable>
  )
}

type FilterPillProps = Pick<FilterOptionProps, 'active' | 'label' | 'onPress' | 'role'>

export function FilterPill({active, label, onPress, role = 'checkbox'}: FilterPillProps) {
  const styles = useThemedStyles(optionStyles)
  return (
    <Pressable
      role={role}
      aria-checked={active}
      hitSlop={4}
      onPress={onPress}
      style={({pressed}) => [styles.pill, active && styles.activePill, pressed && styles.pressed]}
    >
      <Text style={[styles.pillLabel, active && styles.activePillLabel]}>{label}</Text>
    </Pressable>
  )
}

const optionStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    row: {
      minHeight: 44,
      paddingHorizontal: 12,
      paddingVertical: 6,
      borderRadius: radii.md,
      flexDirection: 'row',
      alignItems: 'center',
      gap: 10,
    },
    activeRow: {backgroundColor: colors.cream},
    dot: {width: 8, height: 8, borderRadius: 4},
    rowLabel: {flex: 1, fontSize: 14, fontWeight: '500', color: colors.muted},
    activeLabel: {color: colors.ink},
    check: {
      width: 20,
      height: 20,
      borderRadius: 10,
      borderWidth: 1,
      borderColor: colors.border,
      alignItems: 'center',
      justifyContent: 'center',
    },
    activeCheck: {borderColor: colors.selectedFill, backgroundColor: colors.selectedFill},
    pill: {
      height: 36,
      paddingHorizontal: 14,
      borderRadius: radii.round,
      justifyContent: 'center',
      backgroundColor: colors.cream,
    },
    activePill: {backgroundColor: colors.selectedFill},
    pillLabel: {fontSize: 13, fontWeight: '500', color: colors.text},
    activePillLabel: {color: colors.selectedInk},
    pressed: {opacity: 0.7},
  })
