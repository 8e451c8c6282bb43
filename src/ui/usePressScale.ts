import {Easing, useAnimatedStyle, useSharedValue, withTiming} from 'react-native-reanimated'

const easing = Easing.bezier(0.22, 1, 0.36, 1)

/** A control that gives way a little while it is held. */
export function usePressScale(pressMs: number, releaseMs: number, heldScale = 0.96) {
  const pressProgress = useSharedValue(0)
  return {
    pressHandlers: {
      onPressIn: () => pressProgress.set(withTiming(1, {duration: pressMs, easing})),
      onPressOut: () => pressProgress.set(withTiming(0, {duration: releaseMs, easing})),
    },
    pressedStyle: useAnimatedStyle(() => ({
      transform: [{scale: 1 - (1 - heldScale) * pressProgress.get()}],
    })),
  }
}
