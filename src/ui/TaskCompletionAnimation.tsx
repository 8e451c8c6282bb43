import {useEffect} from 'react'
import {Platform, StyleSheet, View} from 'react-native'
import Animated, {
  Easing,
  interpolate,
  ReduceMotion,
  useAnimatedProps,
  useAnimatedStyle,
  useReducedMotion,
  useSharedValue,
  withTiming,
} from 'react-native-reanimated'
import Svg, {Polyline} from 'react-native-svg'
import {scheduleOnRN} from 'react-native-worklets'
import {haptics} from '@/platform/haptics'
import {TASK_COMPLETION_ANIMATION_DURATION, TASK_COMPLETION_COLORS} from './theme/taskCompletion'
import {useColors} from './theme/ThemeProvider'
import {useLatestCallback} from './useLatestCallback'

const CHECK_PATH_LENGTH = 27

const AnimatedPolyline = Animated.createAnimatedComponent(Polyline)

interface TaskCompletionAnimationProps {
  /** Called once at the end, but not if the animation is unmounted before. */
  onComplete?: () => void
  /** Diameter of the circles in pixels. */
  size?: number
}

/** The animation over a checkbox when a task is completed. The caller completes the task in `onComplete`. */
export function TaskCompletionAnimation({onComplete, size = 20}: TaskCompletionAnimationProps) {
  const {amber} = useColors()
  // With reduced motion, only the opacity is animated.
  const hasReducedMotion = useReducedMotion()
  const progress = useSharedValue(0)
  const complete = useLatestCallback(() => onComplete?.())

  useEffect(() => {
    let mounted = true
    const finish = () => {
      if (mounted) complete()
    }
    haptics.lightImpact()
    progress.set(0)
    progress.set(
      withTiming(
        1,
        {
          duration: TASK_COMPLETION_ANIMATION_DURATION,
          easing: Easing.out(Easing.cubic),
          // Callers complete the task at the end, so reduced motion must not shorten the duration.
          reduceMotion: ReduceMotion.Never,
        },
        finished => {
          if (finished) scheduleOnRN(finish)
        },
      ),
    )
    return () => {
      mounted = false
      progress.set(0)
    }
  }, [progress, complete])

  const outerRing = useAnimatedStyle(() => ({
    opacity: interpolate(progress.get(), [0, 0.91], [0.9, 0], 'clamp'),
    transform: [{scale: interpolate(progress.get(), [0, 0.91], [0.7, 3], 'clamp')}],
  }))
  const innerRing = useAnimatedStyle(() => ({
    opacity: interpolate(progress.get(), [0.09, 0.81], [0.7, 0], 'clamp'),
    transform: [{scale: interpolate(progress.get(), [0.09, 0.81], [0.7, 2.35], 'clamp')}],
  }))
  const disc = useAnimatedStyle(() => ({
    opacity: interpolate(progress.get(), [0, 0.49], [0, 1], 'clamp'),
    transform: hasReducedMotion
      ? []
      : [
          {scale: interpolate(progress.get(), [0, 0.49], [0.5, 1], 'clamp')},
          {rotate: `${interpolate(progress.get(), [0, 0.49], [-10, 0], 'clamp')}deg`},
        ],
  }))
  const tick = useAnimatedProps(() => ({
    strokeDashoffset: hasReducedMotion
      ? 0
      : interpolate(progress.get(), [0.09, 0.42], [CHECK_PATH_LENGTH, 0], 'clamp'),
  }))

  const circle = {width: size, height: size, borderRadius: size / 2}
  const tickSize = Math.round(size * 0.65)
  return (
    <View testID="task-completion-animation" style={styles.layer}>
      {!hasReducedMotion && (
        <>
          <Animated.View style={[styles.ring, styles.outerRing, circle, outerRing]} />
          <Animated.View style={[styles.ring, styles.innerRing, circle, innerRing]} />
        </>
      )}
      <Animated.View style={[styles.disc, circle, discShadow(amber), disc]}>
        <Svg width={tickSize} height={tickSize} viewBox="0 0 32 32">
          <AnimatedPolyline
            points="6,16 13,23 26,9"
            fill="none"
            stroke={TASK_COMPLETION_COLORS.check}
            strokeWidth={3}
            strokeLinecap="round"
            strokeLinejoin="round"
            strokeDasharray={[CHECK_PATH_LENGTH, CHECK_PATH_LENGTH]}
            animatedProps={tick}
          />
        </Svg>
      </Animated.View>
    </View>
  )
}

const discShadow = (color: string) =>
  Platform.OS === 'web'
    ? {boxShadow: `0 4px 12px color-mix(in srgb, ${color} 34%, transparent)`}
    : {shadowColor: color, elevation: 3}

const styles = StyleSheet.create({
  layer: {
    ...StyleSheet.absoluteFill,
    alignItems: 'center',
    justifyContent: 'center',
    overflow: 'visible',
    pointerEvents: 'none',
  },
  ring: {position: 'absolute'},
  outerRing: {borderWidth: 2, borderColor: TASK_COMPLETION_COLORS.ringOuter},
  innerRing: {borderWidth: 1, borderColor: TASK_COMPLETION_COLORS.ringInner},
  disc: {
    position: 'absolute',
    alignItems: 'center',
    justifyContent: 'center',
    backgroundColor: TASK_COMPLETION_COLORS.accent,
  },
})
