import {useEffect, useState} from 'react'
import {
  cancelAnimation,
  Easing,
  interpolate,
  useAnimatedStyle,
  useSharedValue,
  withSpring,
  withTiming,
} from 'react-native-reanimated'
import {scheduleOnRN} from 'react-native-worklets'
import {useLatestCallback} from '@/ui/useLatestCallback'

const OPENING = {damping: 24, stiffness: 280, mass: 0.8, overshootClamping: true}
const CLOSING = {duration: 210, easing: Easing.out(Easing.cubic)}

/**
 * Animates opening and closing a panel: it rises by `offset` while the backdrop fades in. `shouldRender` stays true
 * until the closing animation has ended.
 */
export function useModalPresentation(visible: boolean, offset = 34) {
  const [shouldRender, setShouldRender] = useState(visible)
  if (visible && !shouldRender) setShouldRender(true)

  const progress = useSharedValue(visible ? 1 : 0)
  // The panel may have been reopened since the animation ended.
  const onClosed = useLatestCallback(() => setShouldRender(visible))
  useEffect(() => {
    cancelAnimation(progress)
    progress.set(
      visible
        ? withSpring(1, OPENING)
        : withTiming(0, CLOSING, finished => {
            if (finished) scheduleOnRN(onClosed)
          }),
    )
  }, [visible, progress, onClosed])

  const backdropStyle = useAnimatedStyle(() => ({opacity: progress.get()}))
  const panelStyle = useAnimatedStyle(() => {
    const shown = progress.get()
    return {
      opacity: interpolate(shown, [0, 0.35, 1], [0, 0.98, 1]),
      transform: [{translateY: offset * (1 - shown)}, {scale: 0.985 + 0.015 * shown}],
    }
  })
  return {shouldRender, backdropStyle, panelStyle}
}
