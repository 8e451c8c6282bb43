import {Pressable, StyleSheet} from 'react-native'
import {Text} from '@/ui/Text'
import type {ThemePalette} from '@/ui/theme/palettes'
import {useThemedStyles} from '@/ui/theme/ThemeProvider'

export function SecondaryButton({label, onPress}: {label: string; onPress: () => void}) {
  const themed = useThemedStyles(buttonStyles)
  return (
    <Pressable
      accessibilityRole="button"
      onPress={onPress}
      style={({pressed}) => [themed.button, pressed && {opacity: 0.72}]}
    >
      <Text style={themed.label}>{label}</Text>
    </Pressable>
  )
}

const buttonStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    button: {
      minHeight: 42,
      paddingHorizontal: 14,
      borderRadius: 12,
      borderWidth: 1,
      borderColor: colors.border,
      backgroundColor: colors.surface,
      alignItems: 'center',
      justifyContent: 'center',
    },
    label: {fontSize: 12, fontWeight: '500', textAlign: 'center', color: colors.ink},
  })
