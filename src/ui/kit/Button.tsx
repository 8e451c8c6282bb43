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

/** How loud a button is: the one thing to do, another way on, a quiet one, or one that takes something away. */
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
  /** It works: it can't be pressed, and a spinner turns. */
  loading?: boolean
  /** What the spinner takes the place of: the icon, or all that the button shows. */
  spinner?: 'icon' | 'label'
  disabled?: boolean
  /** Where the label alone doesn't say what happens. */
  accessibilityLabel?: string
  /** Measures and colours that differ from the tone's own. */
  style?: StyleProp<ViewStyle>
  labelStyle?: StyleProp<TextStyle>
  /** Of label, icon and spinner. */
  ink?: string
  pressedOpacity?: number
  disabledOpacity?: number
  /** Stands after the label. */
  children?: ReactNode
}

/** Every button with words on it. */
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
      // Of a label that takes two lines.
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
