import {StyleSheet, View} from 'react-native'
import Animated, {useAnimatedStyle, withTiming} from 'react-native-reanimated'
import {useColors} from '@/ui/theme/ThemeProvider'
import {resampleLevels} from './waveformBars'

interface SmartCaptureWaveformProps {
  /** Levels from 0 to 1, newest last. */
  bars: readonly number[]
  barCount?: number
  barWidth?: number
  gap?: number
}

const HEIGHT = 34

/** Shows the current loudness of a recording. */
export function SmartCaptureWaveform({
  bars,
  barCount,
  barWidth = 3,
  gap = 3,
}: SmartCaptureWaveformProps) {
  return (
    <View aria-hidden importantForAccessibility="no-hide-descendants" style={[styles.row, {gap}]}>
      {resampleLevels(bars, barCount).map((level, position) => (
        // Keyed by position, so that each bar animates from its old level to the new one.
        // oxlint-disable-next-line react/no-array-index-key
        <Bar key={position} level={level} width={barWidth} />
      ))}
    </View>
  )
}

function Bar({level, width}: {level: number; width: number}) {
  const {amber} = useColors()
  const height = Math.max(4, level * HEIGHT)
  const animatedHeight = useAnimatedStyle(() => ({height: withTiming(height, {duration: 80})}))
  return (
    <Animated.View
      style={[styles.bar, {width, borderRadius: width, backgroundColor: amber}, animatedHeight]}
    />
  )
}

const styles = StyleSheet.create({
  row: {
    height: HEIGHT,
    flexShrink: 1,
    minWidth: 0,
    flexDirection: 'row',
    alignItems: 'center',
    justifyContent: 'center',
    overflow: 'hidden',
  },
  bar: {flexShrink: 0},
})
