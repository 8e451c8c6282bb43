import {useEffect, useState} from 'react'
import {AccessibilityInfo} from 'react-native'

/** Whether the system asks for less motion; follows the setting while it is watched. */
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
