import {Easing, useAnimatedStyle, useSharedValue, withTiming} from 'react-native-reanimated'

const easing = Easing.bezier(0.22, 1, 0.36, 1)

/** Shrinks a control slightly while it is pressed. */
export function usePressScale(pressMs: number, releaseMs: number, pressedScale = 0.96) {
  const pressProgress = useSharedValue(0)
  return {
    pressHandlers: {
      onPressIn: () => pressProgress.set(withTiming(1, {duration: pressMs, easing})),
      onPressOut: () => pressProgress.set(withTiming(0, {duration: releaseMs, easing})),
    },
    pressedStyle: useAnimatedStyle(() => ({
      transform: [{scale: 1 - (1 - pressedScale) * pressProgress.get()}],
    })),
  }
}
