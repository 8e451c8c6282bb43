import {use, useEffect, useEffectEvent, useMemo, useRef, useState} from 'react'
import {PanResponder} from 'react-native'
import {
  cancelAnimation,
  Easing,
  useSharedValue,
  withSpring,
  withTiming,
} from 'react-native-reanimated'
import {scheduleOnRN} from 'react-native-worklets'
import {AppLockedContext} from './appLockedContext'
import {useLatestCallback} from './useLatestCallback'

const CLOSE_TIMING = {duration: 210, easing: Easing.out(Easing.cubic)}

/**
 * Keeps the window mounted until the closing animation has ended. If the sheet reopens before that, the
 * animation reverses and `onDismiss` isn't called.
 */
export function usePresentation(isRequested: boolean, animated: boolean, onDismiss?: () => void) {
  const isAppLocked = use(AppLockedContext)
  const [shown, setShown] = useState(isRequested && !isAppLocked)
  // An open sheet stays open under the lock screen and keeps its input.
  const visible = isRequested && (shown || !isAppLocked)
  const progress = useSharedValue(visible ? 1 : 0)
  const [openings, setOpenings] = useState(0)
  const opened = useRef(visible)
  if (visible && !shown) {
    setShown(true)
    // Each opening gets a new window, because browsers stack windows in the order of their creation.
    setOpenings(openings + 1)
  }

  const reportDismissal = useEffectEvent(() => {
    opened.current = false
    onDismiss?.()
  })

  useEffect(() => {
    if (visible) {
      opened.current = true
      if (animated) progress.set(withSpring(1, {damping: 24, stiffness: 280, mass: 0.8}))
      return
    }
    if (!opened.current) return

    let isCancelled = false
    let frame: number | undefined
    const handleClosed = () => {
      if (isCancelled) return
      setShown(false)
      frame = requestAnimationFrame(() => reportDismissal())
    }
    if (animated) {
      progress.set(
        withTiming(0, CLOSE_TIMING, finished => {
          if (finished) scheduleOnRN(handleClosed)
        }),
      )
    } else handleClosed()
    return () => {
      isCancelled = true
      if (frame !== undefined) cancelAnimationFrame(frame)
    }
  }, [visible, animated, progress])

  return {windowKey: openings, presented: animated ? visible || shown : visible, progress}
}

/** Lets the user drag the panel down and closes it past a certain distance or speed. */
export function useSwipeToClose(visible: boolean, windowHeight: number, onClose: () => void) {
  const drag = useSharedValue(0)
  useEffect(() => {
    if (visible) drag.set(0)
  }, [visible, drag])

  // Stable, because a new responder would lose the start of the drag.
  const close = useLatestCallback(onClose)
  const {panHandlers} = useMemo(() => {
    const springBack = () => drag.set(withSpring(0, {damping: 24, stiffness: 300, mass: 0.75}))
    return PanResponder.create({
      onMoveShouldSetPanResponder: (_event, {dx, dy}) =>
        dy > 7 && Math.abs(dy) > 1.15 * Math.abs(dx),
      onPanResponderGrant: () => cancelAnimation(drag),
      onPanResponderMove: (_event, {dy}) => drag.set(Math.max(0, dy)),
      onPanResponderRelease: (_event, {dy, vy}) => {
        if (dy <= 80 && vy <= 0.8) return springBack()
        drag.set(withTiming(Math.max(windowHeight, dy), CLOSE_TIMING))
        close()
      },
      onPanResponderTerminate: springBack,
      onPanResponderTerminationRequest: () => false,
    })
  }, [drag, windowHeight, close])
  return {drag, panHandlers}
}
