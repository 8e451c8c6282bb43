import {ActivityIndicator, Pressable, StyleSheet} from 'react-native'
import {Text} from '@/ui/Text'
import {type CardShadow, radii, type ThemePalette} from '@/ui/theme/palettes'
import {useColors, useThemedStyles} from '@/ui/theme/ThemeProvider'

interface SettingsActionButtonProps {
  label: string
  onPress?: () => void
  disabled?: boolean
  danger?: boolean
  /** A spinner stands before the label and presses do nothing. */
  loading?: boolean
  secondary?: boolean
  /** Where several buttons share a label, a screen reader needs more to tell them apart. */
  accessibilityLabel?: string
  testID?: string
}

export function SettingsActionButton({
  label,
  onPress,
  disabled = false,
  danger = false,
  loading = false,
  secondary = false,
  accessibilityLabel = label,
  testID,
}: SettingsActionButtonProps) {
  const styles = useThemedStyles(buttonStyles)
  const colors = useColors()
  const ink = danger ? colors.rose : secondary ? colors.ink : colors.selectedInk
  return (
    <Pressable
      testID={testID}
      accessibilityRole="button"
      accessibilityLabel={accessibilityLabel}
      aria-busy={loading}
      disabled={disabled || loading}
      onPress={onPress}
      style={({pressed}) => [
        styles.button,
        secondary && styles.secondary,
        danger && styles.danger,
        pressed && styles.pressed,
        disabled && styles.disabled,
      ]}
    >
      {loading && <ActivityIndicator size="small" color={ink} />}
      <Text style={[styles.label, {color: ink}]}>{label}</Text>
    </Pressable>
  )
}

const buttonStyles = (colors: ThemePalette, shadow: CardShadow) =>
  StyleSheet.create({
    button: {
      minHeight: 42,
      flexDirection: 'row',
      alignItems: 'center',
      justifyContent: 'center',
      gap: 8,
      paddingHorizontal: 14,
      paddingVertical: 8,
      borderRadius: radii.md,
      borderWidth: 1,
      borderColor: colors.selectedFill,
      backgroundColor: colors.selectedFill,
      ...shadow,
    },
    secondary: {borderColor: colors.border, backgroundColor: colors.surface, elevation: 0},
    danger: {borderColor: colors.roseSoft, backgroundColor: colors.roseSoft, elevation: 0},
    pressed: {opacity: 0.76},
    disabled: {opacity: 0.45},
    label: {flexShrink: 1, fontSize: 13, fontWeight: '600', textAlign: 'center'},
  })
