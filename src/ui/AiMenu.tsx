import type {LucideIcon} from 'lucide-react-native'
import type {ReactNode} from 'react'
import {ActivityIndicator, Pressable, ScrollView, StyleSheet, View} from 'react-native'
import {useSafeAreaInsets} from 'react-native-safe-area-context'
import {ModalWindow} from './ModalWindow'
import {TruncatedText} from './TruncatedText'
import {radii, type ThemePalette} from './theme/palettes'
import {useColors, useThemedStyles} from './theme/ThemeProvider'
import {useModalFocus} from './useModalFocus'

interface AiMenuProps {
  visible: boolean
  /** Accessible name of the area outside, which closes the menu. */
  closeLabel: string
  /** Distance from the bottom of the screen, which keeps the opening button visible. */
  bottom: number
  align?: 'center' | 'flex-end'
  onClose: () => void
  children: ReactNode
}

/** Menu of AI actions, shown above the button that opens it. */
export const AiMenu = ({visible, ...menu}: AiMenuProps) => (
  <ModalWindow
    transparent
    visible={visible}
    statusBarTranslucent
    navigationBarTranslucent
    animationType="fade"
    onRequestClose={menu.onClose}
  >
    <MenuWindow {...menu} />
  </ModalWindow>
)

function MenuWindow({
  closeLabel,
  bottom,
  align = 'center',
  onClose,
  children,
}: Omit<AiMenuProps, 'visible'>) {
  const themed = useThemedStyles(menuStyles)
  const {top} = useSafeAreaInsets()
  const menu = useModalFocus()
  return (
    <View
      ref={menu}
      tabIndex={-1}
      style={[styles.layer, {paddingTop: top + 8, paddingBottom: bottom, alignItems: align}]}
    >
      <Pressable
        accessibilityRole="button"
        accessibilityLabel={closeLabel}
        // Not focusable by keyboard, which closes the menu with Escape.
        tabIndex={-1}
        onPress={onClose}
        style={styles.backdrop}
      />
      <View style={themed.panel}>
        <ScrollView bounces={false} showsVerticalScrollIndicator={false}>
          {children}
        </ScrollView>
      </View>
    </View>
  )
}

interface AiActionProps {
  title: string
  description: string
  icon: LucideIcon
  /** Must have the form "#rrggbb", because an alpha value is appended for lighter shades. */
  color?: string
  /** True while the action runs; shows a spinner. */
  isBusy?: boolean
  disabled: boolean
  disabledOpacity: number
  onPress: () => void
}

export function AiAction({
  title,
  description,
  icon: Icon,
  color,
  isBusy = false,
  disabled,
  disabledOpacity,
  onPress,
}: AiActionProps) {
  const themed = useThemedStyles(menuStyles)
  const {ink, amber} = useColors()
  return (
    <Pressable
      accessibilityRole="button"
      aria-busy={isBusy}
      disabled={disabled}
      onPress={onPress}
      style={({pressed}) => [
        styles.action,
        isBusy && themed.busy,
        pressed && styles.pressed,
        disabled && {opacity: disabledOpacity},
      ]}
    >
      <View
        style={[themed.tile, color && {backgroundColor: `${color}16`, borderColor: `${color}2d`}]}
      >
        <Icon size={21} strokeWidth={1.9} color={color ?? ink} />
      </View>
      <View style={styles.texts}>
        <TruncatedText numberOfLines={1} style={themed.title}>
          {title}
        </TruncatedText>
        <TruncatedText numberOfLines={2} style={themed.description}>
          {description}
        </TruncatedText>
      </View>
      {isBusy && <ActivityIndicator size="small" color={amber} />}
    </Pressable>
  )
}

const styles = StyleSheet.create({
  layer: {
    flex: 1,
    justifyContent: 'flex-end',
    paddingHorizontal: 16,
    outlineStyle: 'solid',
    outlineWidth: 0,
  },
  backdrop: {
    ...StyleSheet.absoluteFill,
    cursor: 'auto',
    backgroundColor: 'rgba(16, 17, 18, 0.12)',
  },
  action: {
    minHeight: 66,
    padding: 10,
    flexDirection: 'row',
    alignItems: 'center',
    gap: 12,
    borderRadius: radii.lg,
  },
  pressed: {opacity: 0.78},
  texts: {flex: 1, minWidth: 0, gap: 2},
})

const menuStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    panel: {
      width: '100%',
      maxWidth: 420,
      maxHeight: 460,
      flexShrink: 1,
      padding: 6,
      borderRadius: radii.xl,
      borderWidth: 1,
      borderColor: colors.border,
      backgroundColor: colors.surface,
      elevation: 8,
    },
    busy: {backgroundColor: colors.amberSoft},
    tile: {
      width: 44,
      height: 44,
      borderRadius: 14,
      borderWidth: 1,
      alignItems: 'center',
      justifyContent: 'center',
      borderColor: colors.cream,
      backgroundColor: colors.cream,
    },
    title: {fontSize: 15, lineHeight: 20, fontWeight: '600', color: colors.ink},
    description: {fontSize: 13, lineHeight: 18, color: colors.muted},
  })
