import {useEffect, useState} from 'react'
import {AccessibilityInfo} from 'react-native'

/** Returns whether the system's "reduce motion" setting is on, and follows its changes. */
export function useReduceMotion() {
  const [reduceMotion, setReduceMotion] = useState(false)
  useEffect(() => {
    let mounted = true
    AccessibilityInfo.isReduceMotionEnabled().then(
      enabled => {
        if (mounted) setReduceMotion(enabled)
      },
      () => {},
    )
    const subscription = AccessibilityInfo.addEventListener('reduceMotionChanged', setReduceMotion)
    return () => {
      mounted = false
      subscription.remove()
    }
  }, [])
  return reduceMotion
}
