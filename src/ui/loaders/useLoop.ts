import {useEffect} from 'react'
import {
  cancelAnimation,
  type EasingFunction,
  ReduceMotion,
  useSharedValue,
  withRepeat,
  withTiming,
} from 'react-native-reanimated'

interface Loop {
  from: number
  to: number
  duration: number
  /** Must be stable across renders, otherwise the loop restarts. */
  easing: EasingFunction
  backAndForth?: boolean
  /** The constant value when motion is reduced. Default: `from`. */
  staticValue?: number
}

/** Returns a value that loops on the UI thread, or stays constant when motion is reduced. */
export function useLoop(reducedMotion: boolean, loop: Loop) {
  const {from, to, duration, easing, backAndForth = false, staticValue = from} = loop
  const value = useSharedValue(from)
  useEffect(() => {
    cancelAnimation(value)
    value.set(reducedMotion ? staticValue : from)
    if (!reducedMotion) {
      // The caller has already applied the system setting and may override it.
      const reduceMotion = ReduceMotion.Never
      const animation = withTiming(to, {duration, easing, reduceMotion})
      value.set(withRepeat(animation, -1, backAndForth, undefined, reduceMotion))
    }
    return () => cancelAnimation(value)
  }, [value, reducedMotion, from, to, duration, easing, backAndForth, staticValue])
  return value
}
