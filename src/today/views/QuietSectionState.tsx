import {StyleSheet, View} from 'react-native'
import {Text} from '@/ui/Text'
import {radii, type ThemePalette} from '@/ui/theme/palettes'
import {useThemedStyles} from '@/ui/theme/ThemeProvider'

/** Placeholder for a section without items. */
export function QuietSectionState({text}: {text: string}) {
  const themed = useThemedStyles(quietStyles)
  return (
    <View style={themed.box}>
      <Text style={themed.text}>{text}</Text>
    </View>
  )
}

const quietStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    box: {
      marginBottom: 10,
      padding: 14,
      borderRadius: radii.lg,
      borderWidth: 1,
      borderStyle: 'dashed',
      borderColor: colors.border,
    },
    text: {fontSize: 13, lineHeight: 18, textAlign: 'center', color: colors.muted},
  })
