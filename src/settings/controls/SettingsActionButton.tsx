/*
 * Gives the shared `Button` the look of the settings panels. Two flags pick the variant, and
 * `danger` wins over `secondary` in both the text color and the box.
 */
import {StyleSheet} from 'react-native'
import {Button} from '@/ui/kit/Button'
import {type CardShadow, radii, type ThemePalette} from '@/ui/theme/palettes'
import {useColors, useThemedStyles} from '@/ui/theme/ThemeProvider'

interface SettingsActionButtonProps {
  label: string
  onPress?: () => void
  disabled?: boolean
  danger?: boolean
  /** Shows a spinner before the label and ignores presses. */
  loading?: boolean
  secondary?: boolean
  /** Needed when several buttons have the same label. */
  accessibilityLabel?: string
  testID?: string
}

/**
 * The props left in `rest` reach `Button` unchanged. The empty default means that `Button` gets a
 * function even if the caller passes no `onPress`.
 */
export function SettingsActionButton({
  danger = false,
  secondary = false,
  onPress = () => {},
  ...rest
}: SettingsActionButtonProps) {
  const styles = useThemedStyles(buttonStyles)
  const colors = useColors()
  return (
    <Button
      {...rest}
      onPress={onPress}
      ink={danger ? colors.rose : secondary ? colors.ink : colors.selectedInk}
      disabledOpacity={0.45}
      labelStyle={styles.label}
      style={[styles.button, secondary && styles.secondary, danger && styles.danger]}
    />
  )
}

/**
 * The variants come after `button` in the style array, so their `elevation: 0` cancels an Android
 * elevation from `shadow`, while its other keys stay.
 */
const buttonStyles = (colors: ThemePalette, shadow: CardShadow) =>
  StyleSheet.create({
    button: {
      minHeight: 42,
      paddingHorizontal: 14,
      paddingVertical: 8,
      borderRadius: radii.md,
      borderWidth: 1,
      borderColor: colors.selectedFill,
      ...shadow,
    },
    secondary: {borderColor: colors.border, backgroundColor: colors.surface, elevation: 0},
    danger: {borderColor: colors.roseSoft, backgroundColor: colors.roseSoft, elevation: 0},
    label: {fontSize: 13},
  })
