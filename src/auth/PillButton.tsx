import {StyleSheet} from 'react-native'
import {Button} from '@/ui/kit/Button'
import type {ThemePalette} from '@/ui/theme/palettes'

export const LOCK_ACCENT = '#D97824'

interface PillButtonProps {
  label: string
  colors: ThemePalette
  fill?: string
  /** Outlined instead of filled. */
  secondary?: boolean
  disabled?: boolean
  /** Shows a spinner instead of the label. */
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
  <Button
    label={label}
    tone={secondary ? 'outline' : 'filled'}
    ink={secondary ? colors.ink : colors.surface}
    loading={loading}
    spinner="label"
    disabled={disabled && !loading}
    disabledOpacity={0.5}
    pressedOpacity={0.82}
    onPress={onPress}
    labelStyle={styles.label}
    style={[styles.button, secondary ? {borderColor: colors.border} : {backgroundColor: fill}]}
  />
)

const styles = StyleSheet.create({
  button: {
    width: '100%',
    minHeight: 52,
    paddingVertical: 8,
    paddingHorizontal: 20,
    borderRadius: 26,
  },
  label: {fontSize: 16},
})
