import type {LucideIcon} from 'lucide-react-native'
import {ActivityIndicator, Pressable, StyleSheet} from 'react-native'
import {Text} from '@/ui/Text'
import type {ThemePalette} from '@/ui/theme/palettes'
import {useColors, useThemedStyles} from '@/ui/theme/ThemeProvider'
import {todayAiCopy} from '../aiCopy'

interface NextStepActionButtonProps {
  label: string
  icon?: LucideIcon
  primary?: boolean
  disabled?: boolean
  loading?: boolean
  onPress: () => void
}

/** Says itself that it is adding. */
export function NextStepActionButton({
  label,
  icon: Icon,
  primary = false,
  disabled = false,
  loading = false,
  onPress,
}: NextStepActionButtonProps) {
  const themed = useThemedStyles(buttonStyles)
  const colors = useColors()
  const ink = primary ? colors.selectedInk : colors.ink
  const isResting = disabled || loading
  return (
    <Pressable
      accessibilityRole="button"
      aria-busy={loading}
      disabled={isResting}
      onPress={onPress}
      style={({pressed}) => [
        themed.button,
        primary && themed.primary,
        pressed && styles.pressed,
        isResting && styles.resting,
      ]}
    >
      {loading ? (
        <ActivityIndicator size="small" color={ink} />
      ) : (
        Icon && <Icon size={16} color={ink} />
      )}
      <Text style={[styles.label, {color: ink}]}>
        {loading ? todayAiCopy.nextSteps.adding : label}
      </Text>
    </Pressable>
  )
}

const styles = StyleSheet.create({
  pressed: {opacity: 0.78},
  resting: {opacity: 0.6},
  label: {flexShrink: 1, fontSize: 14, fontWeight: '600', textAlign: 'center'},
})

const buttonStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    button: {
      minHeight: 46,
      paddingHorizontal: 16,
      borderRadius: 14,
      borderWidth: 1,
      borderColor: colors.border,
      flexDirection: 'row',
      alignItems: 'center',
      justifyContent: 'center',
      gap: 8,
    },
    primary: {borderColor: colors.ink, backgroundColor: colors.selectedFill},
  })
