import {memo} from 'react'
import {StyleSheet, View} from 'react-native'
import {useColors} from '@/ui/theme/ThemeProvider'
import type {HourLinesProps} from './dayTimeline'

/**
 * Renders one view per half-hour line. Android renders an `Svg` into a bitmap of its full size;
 * with large text, that of a whole day takes up to 100 MB, more than Android can draw.
 */
export const HourLines = memo(function HourLines({hours, height}: HourLinesProps) {
  const {border} = useColors()
  return Array.from({length: 2 * hours + 1}, (_, half) => (
    <View
      key={half}
      style={[
        styles.line,
        half % 2 === 1 && styles.half,
        {top: (half * height) / 2, borderColor: border},
      ]}
    />
  ))
})

const styles = StyleSheet.create({
  line: {
    position: 'absolute',
    left: 0,
    right: 0,
    height: 1,
    borderTopWidth: 1,
    pointerEvents: 'none',
  },
  half: {borderStyle: 'dashed'},
})
