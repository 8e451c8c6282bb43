import {useEffect} from 'react'
import {
  cancelAnimation,
  useAnimatedStyle,
  useSharedValue,
  withSpring,
} from 'react-native-reanimated'

/** Returns the style of a toast that slides up and fades in. */
export function useToastEnterStyle() {
  const entry = useSharedValue(0)
  useEffect(() => {
    entry.set(withSpring(1, {damping: 18, stiffness: 220, mass: 0.8}))
    return () => cancelAnimation(entry)
  }, [entry])
  return useAnimatedStyle(() => ({
    opacity: entry.get(),
    transform: [{translateY: 18 * (1 - entry.get())}],
  }))
}
