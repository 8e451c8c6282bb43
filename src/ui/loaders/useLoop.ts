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
  /** Has to keep its identity, or the loop starts anew with every drawing. */
  easing: EasingFunction
  backAndForth?: boolean
  /** Where the value stands while motion is reduced. */
  held?: number
}

/** A value that runs for ever on the UI thread, or stands still while motion is reduced. */
export function useLoop(reducedMotion: boolean, loop: Loop) {
  const {from, to, duration, easing, backAndForth = false, held = from} = loop
  const value = useSharedValue(from)
  useEffect(() => {
    cancelAnimation(value)
    value.set(reducedMotion ? held : from)
    if (!reducedMotion) {
      // The caller has weighed the system's setting already and may overrule it.
      const reduceMotion = ReduceMotion.Never
      const run = withTiming(to, {duration, easing, reduceMotion})
      value.set(withRepeat(run, -1, backAndForth, undefined, reduceMotion))
    }
    return () => cancelAnimation(value)
  }, [value, reducedMotion, from, to, duration, easing, backAndForth, held])
  return value
}
