import type {ReactNode} from 'react'
import {
  ActivityIndicator,
  Pressable,
  type PressableProps,
  type StyleProp,
  StyleSheet,
  type TextStyle,
  type ViewStyle,
} from 'react-native'
import {Text} from '../Text'
import type {ThemePalette} from '../theme/palettes'
import {useColors, useThemedStyles} from '../theme/ThemeProvider'
import {ButtonIcon, type ButtonIconSource} from './ButtonIcon'

/** The button's emphasis: main action, light fill, secondary action, text only, or destructive action. */
type ButtonTone = 'filled' | 'soft' | 'outline' | 'plain' | 'danger'

export interface ButtonProps extends Pick<
  PressableProps,
  'accessibilityHint' | 'hitSlop' | 'testID' | 'aria-expanded' | 'aria-checked' | 'role'
> {
  label: string
  onPress: () => void
  tone?: ButtonTone
  icon?: ButtonIconSource
  iconSize?: number
  /** Disables the button and shows a spinner. */
  loading?: boolean
  /** Whether the spinner replaces only the icon or the label, too. */
  spinner?: 'icon' | 'label'
  disabled?: boolean
  /** Set if the visible label alone is unclear. */
  accessibilityLabel?: string
  /** Overrides the tone's dimensions and colors. */
  style?: StyleProp<ViewStyle>
  labelStyle?: StyleProp<TextStyle>
  /** Color of label, icon and spinner. */
  ink?: string
  pressedOpacity?: number
  disabledOpacity?: number
  /** Rendered after the label. */
  children?: ReactNode
}

/** The base of all buttons with a text label. */
export function Button({
  label,
  onPress,
  tone = 'filled',
  icon,
  iconSize = 17,
  loading = false,
  spinner = 'icon',
  disabled = false,
  style,
  labelStyle,
  ink: givenInk,
  pressedOpacity = 0.78,
  disabledOpacity = 0.55,
  accessibilityLabel,
  children,
  ...rest
}: ButtonProps) {
  const styles = useThemedStyles(buttonStyles)
  const colors = useColors()
  const toneInk = {
    filled: colors.selectedInk,
    soft: colors.ink,
    outline: colors.ink,
    plain: colors.muted,
    danger: colors.ink,
  }[tone]
  const ink = givenInk ?? toneInk
  const isLabelHidden = loading && spinner === 'label'
  return (
    <Pressable
      accessibilityRole="button"
      {...rest}
      accessibilityLabel={accessibilityLabel ?? (isLabelHidden ? label : undefined)}
      aria-busy={loading}
      disabled={disabled || loading}
      onPress={onPress}
      style={({pressed}) => [
        styles.button,
        styles[tone],
        disabled && {opacity: disabledOpacity},
        pressed && {opacity: pressedOpacity},
        style,
      ]}
    >
      {loading ? (
        <ActivityIndicator size="small" color={ink} />
      ) : (
        icon && <ButtonIcon icon={icon} size={iconSize} color={ink} />
      )}
      {!isLabelHidden && (
        <Text
          style={[styles.label, {color: ink}, tone === 'danger' && styles.dangerLabel, labelStyle]}
        >
          {label}
        </Text>
      )}
      {children}
    </Pressable>
  )
}

const buttonStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    button: {
      minHeight: 46,
      // Only visible when the label has two lines.
      paddingVertical: 6,
      paddingHorizontal: 16,
      borderRadius: 14,
      flexDirection: 'row',
      alignItems: 'center',
      justifyContent: 'center',
      gap: 8,
    },
    filled: {backgroundColor: colors.selectedFill},
    soft: {backgroundColor: colors.cream, borderWidth: 1, borderColor: colors.border},
    outline: {borderWidth: 1, borderColor: colors.border},
    plain: {},
    danger: {backgroundColor: colors.roseSoft, borderWidth: 1, borderColor: '#f5bec7'},
    dangerLabel: {color: colors.rose},
    label: {flexShrink: 1, fontSize: 14, fontWeight: '600', textAlign: 'center'},
  })
