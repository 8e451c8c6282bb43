import Clock from 'lucide-react-native/icons/clock'
import {StyleSheet, View} from 'react-native'
import {formatTime} from '@/i18n/dates'
import {Text} from '@/ui/Text'
import {radii, type ThemePalette} from '@/ui/theme/palettes'
import {useColors, useThemedStyles} from '@/ui/theme/ThemeProvider'

interface GapRowProps {
  label: string
  start: Date
  end: Date
}

/** Shows the free time between two items. */
export function GapRow({label, start, end}: GapRowProps) {
  const themed = useThemedStyles(gapStyles)
  const {faint} = useColors()
  return (
    <View style={styles.row}>
      <View style={themed.line} />
      <View style={themed.pill}>
        <Clock size={12} color={faint} />
        <Text numberOfLines={1} style={themed.label}>
          {`${formatTime(start)}–${formatTime(end)} / ${label}`}
        </Text>
      </View>
      <View style={themed.line} />
    </View>
  )
}

const styles = StyleSheet.create({
  row: {paddingBottom: 10, flexDirection: 'row', alignItems: 'center', gap: 8},
})

const gapStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    line: {flex: 1, height: 1, backgroundColor: colors.border},
    pill: {
      flexShrink: 1,
      minHeight: 24,
      paddingHorizontal: 10,
      borderRadius: radii.round,
      backgroundColor: colors.cream,
      flexDirection: 'row',
      alignItems: 'center',
      gap: 5,
    },
    label: {flexShrink: 1, fontSize: 11, lineHeight: 15, color: colors.muted},
  })
