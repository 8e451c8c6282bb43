/*
 * Animates the highlight behind the active tab. A change of column starts two animations on shared
 * values, a spring for the position and a short pulse for the stretch, and `getPillGeometry`
 * combines them into a width and a transform for each frame.
 */
import {useEffect, useRef} from 'react'
import {StyleSheet} from 'react-native'
import Animated, {
  Easing,
  useAnimatedStyle,
  useSharedValue,
  withSequence,
  withSpring,
  withTiming,
} from 'react-native-reanimated'
import type {BarLayout} from './barLayout'
import {getPillGeometry} from './pill'

interface SlidingPillProps {
  column: number
  gridWidth: number
  shape: BarLayout['pill']
  color: string
}

const PILL_SPRING = {damping: 19, mass: 0.78, stiffness: 285, overshootClamping: false}
const PUSH = {duration: 50, easing: Easing.bezier(0.22, 1, 0.36, 1)}
const RELEASE = {duration: 260, easing: Easing.bezier(0.16, 1, 0.3, 1)}
/** Initial speed of the sliding pill, in columns per second. */
const INITIAL_VELOCITY = 3.5

/** Highlights the active tab and slides to it with a spring animation. */
export function SlidingPill({column, gridWidth, shape, color}: SlidingPillProps) {
  const progress = useSharedValue(column)
  const direction = useSharedValue(0)
  const impulse = useSharedValue(0)
  // Remembers where the last move ended, which gives the next one its direction.
  const previousColumn = useRef(column)

  useEffect(() => {
    // From column 1 to 4 this is 1, from 4 to 1 it is -1, and on mount 0, so the pill starts in
    // place.
    const moveDirection = Math.sign(column - previousColumn.current)
    previousColumn.current = column
    direction.set(moveDirection)
    impulse.set(0)
    // Set to 0 first, so that a quick second tap restarts the pulse. It lasts 50 + 260 ms.
    // Direction is not reset afterwards, because it has no effect once the impulse is 0.
    impulse.set(withSequence(withTiming(1, PUSH), withTiming(0, RELEASE)))
    // Springs from the current position, even in mid-move. The velocity carries the sign: -3.5
    // when moving left.
    progress.set(withSpring(column, {...PILL_SPRING, velocity: moveDirection * INITIAL_VELOCITY}))
  }, [column, direction, impulse, progress])

  const moving = useAnimatedStyle(() => {
    const {width, left, scaleX, scaleY} = getPillGeometry({
      gridWidth,
      restWidth: shape.width,
      activeColumn: column,
      progress: progress.get(),
      direction: direction.get(),
      impulse: impulse.get(),
    })
    return {width, transform: [{translateX: left}, {scaleX}, {scaleY}]}
  })
  return (
    <Animated.View
      testID="tab-pill"
      style={[
        styles.pill,
        {
          top: shape.top,
          height: shape.height,
          borderRadius: shape.radius,
          backgroundColor: color,
        },
        moving,
      ]}
    />
  )
}

const styles = StyleSheet.create({pill: {position: 'absolute', left: 0, pointerEvents: 'none'}})
