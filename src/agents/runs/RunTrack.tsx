import Check from 'lucide-react-native/icons/check'
import {Animated, type DimensionValue, StyleSheet, View} from 'react-native'
import {useColors} from '@/ui/theme/ThemeProvider'

interface RunTrackProps {
  stage: number
  stageCount: number
  /** Shows a check mark in the last node. */
  completed: boolean
  /** Colour of the current node, or of the last one if completed. */
  accent: string
  /** Colour of the completed stages. */
  progressAccent: string
  /** Animated scale of the current node. */
  scale?: Animated.Value
}

/**
 * Shows a run's stages as nodes on a line. Hidden from screen readers, because the label next to it
 * says the same.
 */
export function RunTrack({
  stage,
  stageCount,
  completed,
  accent,
  progressAccent,
  scale,
}: RunTrackProps) {
  const colors = useColors()
  const reached = stageCount > 1 ? Math.min(100, Math.max(0, (stage * 100) / (stageCount - 1))) : 0
  const ring = [styles.ring, {borderColor: accent, backgroundColor: colors.surface}]
  return (
    <View aria-hidden importantForAccessibility="no-hide-descendants" style={styles.track}>
      <View style={[styles.line, {backgroundColor: colors.border}]} />
      <View
        style={[
          styles.line,
          {
            right: undefined,
            width: `${reached}%` as DimensionValue,
            backgroundColor: progressAccent,
          },
        ]}
      />
      {Array.from({length: stageCount}, (_, node) => {
        if (completed && node === stageCount - 1) {
          return (
            <View key={node} style={ring}>
              <Check size={7} color={accent} strokeWidth={3} />
            </View>
          )
        }
        if (!completed && node === stage) {
          return (
            <Animated.View key={node} style={[ring, scale && {transform: [{scale}]}]}>
              <View style={[styles.core, {backgroundColor: accent}]} />
            </Animated.View>
          )
        }
        const color = completed || node < stage ? progressAccent : colors.border
        return <View key={node} style={[styles.dot, {backgroundColor: color}]} />
      })}
    </View>
  )
}

const styles = StyleSheet.create({
  track: {
    width: '40%',
    minWidth: 100,
    maxWidth: 156,
    height: 10,
    flexShrink: 0,
    flexDirection: 'row',
    alignItems: 'center',
    justifyContent: 'space-between',
  },
  line: {position: 'absolute', left: 0, right: 0, height: 1.25},
  ring: {
    width: 10,
    height: 10,
    borderRadius: 5,
    borderWidth: 1.5,
    alignItems: 'center',
    justifyContent: 'center',
  },
  core: {width: 4, height: 4, borderRadius: 2},
  dot: {width: 6, height: 6, borderRadius: 3},
})
