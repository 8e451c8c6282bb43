import ChevronDown from 'lucide-react-native/icons/chevron-down'
import ChevronUp from 'lucide-react-native/icons/chevron-up'
import {Pressable, StyleSheet, View} from 'react-native'
import {Text} from '@/ui/Text'
import {radii, type ThemePalette} from '@/ui/theme/palettes'
import {useColors, useThemedStyles} from '@/ui/theme/ThemeProvider'

interface RevealMoreActionProps {
  label: string
  direction?: 'up' | 'down'
  /** With less space around it. */
  compact?: boolean
  tone?: 'default' | 'danger'
  onPress: () => void
}

/** Shows what a list has folded away. */
export function RevealMoreAction({
  label,
  direction = 'down',
  compact = false,
  tone = 'default',
  onPress,
}: RevealMoreActionProps) {
  const themed = useThemedStyles(buttonStyles)
  const {muted, rose} = useColors()
  const isDanger = tone === 'danger'
  const Chevron = direction === 'up' ? ChevronUp : ChevronDown
  return (
    <View style={[styles.row, compact && styles.compactRow]}>
      <Pressable
        accessibilityRole="button"
        hitSlop={6}
        onPress={onPress}
        style={({pressed}) => [
          themed.button,
          isDanger && themed.dangerButton,
          pressed && styles.pressed,
        ]}
      >
        <Text style={[themed.label, isDanger && themed.dangerLabel]}>{label}</Text>
        <Chevron size={14} color={isDanger ? rose : muted} />
      </Pressable>
    </View>
  )
}

const styles = StyleSheet.create({
  row: {paddingTop: 2, paddingBottom: 14, alignItems: 'center'},
  compactRow: {paddingTop: 0, paddingBottom: 10},
  pressed: {opacity: 0.78},
})

const buttonStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    button: {
      minHeight: 32,
      paddingHorizontal: 14,
      paddingVertical: 6,
      borderRadius: radii.round,
      borderWidth: 1,
      borderColor: colors.border,
      backgroundColor: colors.surface,
      flexDirection: 'row',
      alignItems: 'center',
      gap: 5,
    },
    dangerButton: {borderColor: colors.roseSoft, backgroundColor: colors.roseSoft},
    label: {flexShrink: 1, fontSize: 12, fontWeight: '600', color: colors.muted},
    dangerLabel: {color: colors.rose},
  })
