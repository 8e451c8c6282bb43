import {ActivityIndicator, Pressable, StyleSheet} from 'react-native'
import {Text} from '@/ui/Text'
import type {ThemePalette} from '@/ui/theme/palettes'

export const LOCK_ACCENT = '#D97824'

interface PillButtonProps {
  label: string
  colors: ThemePalette
  fill?: string
  /** Outlined in place of filled. */
  secondary?: boolean
  disabled?: boolean
  /** A spinner stands in place of the label. */
  loading?: boolean
  onPress: () => void
}

export const PillButton = ({
  label,
  colors,
  fill = LOCK_ACCENT,
  secondary = false,
  disabled = false,
  loading = false,
  onPress,
}: PillButtonProps) => (
  <Pressable
    role="button"
    accessibilityLabel={label}
    aria-busy={loading}
    disabled={disabled}
    onPress={onPress}
    style={({pressed}) => [
      styles.button,
      secondary ? {borderWidth: 1, borderColor: colors.border} : {backgroundColor: fill},
      {opacity: pressed ? 0.82 : disabled && !loading ? 0.5 : 1},
    ]}
  >
    {loading ? (
      <ActivityIndicator size="small" color={colors.surface} />
    ) : (
      <Text style={[styles.label, {color: secondary ? colors.ink : colors.surface}]}>{label}</Text>
    )}
  </Pressable>
)

const styles = StyleSheet.create({
  button: {
    width: '100%',
    minHeight: 52,
    paddingVertical: 8,
    paddingHorizontal: 20,
    alignItems: 'center',
    justifyContent: 'center',
    borderRadius: 26,
  },
  label: {fontSize: 16, fontWeight: '600', textAlign: 'center'},
})
