import {StyleSheet, View} from 'react-native'
import {Text} from '@/ui/Text'
import type {ThemePalette} from '@/ui/theme/palettes'
import {useThemedStyles} from '@/ui/theme/ThemeProvider'

export function TimelineSubsectionLabel({label}: {label: string}) {
  const themed = useThemedStyles(labelStyles)
  return (
    <View style={themed.row}>
      <Text style={themed.label}>{label}</Text>
      <View style={themed.line} />
    </View>
  )
}

const labelStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    row: {paddingBottom: 8, flexDirection: 'row', alignItems: 'center', gap: 8},
    label: {
      fontSize: 10,
      lineHeight: 14,
      fontWeight: '600',
      letterSpacing: 0.6,
      textTransform: 'uppercase',
      color: colors.muted,
    },
    line: {flex: 1, height: 1, backgroundColor: colors.border},
  })
