import {ActivityIndicator, Pressable, StyleSheet} from 'react-native'
import {Text} from '@/ui/Text'
import {radii, type ThemePalette} from '@/ui/theme/palettes'
import {useColors, useThemedStyles} from '@/ui/theme/ThemeProvider'

export function ConsentButton({
  label,
  loading,
  onPress,
  secondary = false,
  compact = false,
  testID,
}: {
  label: string
  loading: boolean
  onPress: () => void
  secondary?: boolean
  /** For a low window. */
  compact?: boolean
  testID?: string
}) {
  const styles = useThemedStyles(buttonStyles)
  const colors = useColors()
  return (
    <Pressable
      testID={testID}
      accessibilityRole="button"
      accessibilityLabel={label}
      aria-busy={loading}
      disabled={loading}
      onPress={onPress}
      style={({pressed}) => [
        styles.button,
        compact && styles.compact,
        secondary ? styles.secondary : styles.primary,
        pressed && styles.pressed,
        loading && styles.loading,
      ]}
    >
      {loading ? (
        <ActivityIndicator size="small" color={secondary ? colors.ink : colors.background} />
      ) : (
        <Text style={[styles.label, secondary && styles.secondaryLabel]}>{label}</Text>
      )}
    </Pressable>
  )
}

const buttonStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    button: {
      width: '100%',
      minHeight: 52,
      paddingHorizontal: 20,
      paddingVertical: 12,
      alignItems: 'center',
      justifyContent: 'center',
      borderRadius: radii.round,
    },
    compact: {minHeight: 44, paddingVertical: 8},
    primary: {backgroundColor: colors.amber},
    secondary: {borderWidth: 1, borderColor: colors.border, backgroundColor: colors.surface},
    pressed: {opacity: 0.86},
    loading: {opacity: 0.7},
    label: {fontSize: 16, fontWeight: '700', textAlign: 'center', color: colors.background},
    secondaryLabel: {color: colors.ink},
  })
