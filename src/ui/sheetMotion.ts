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
 * Keeps the window until the panel has left. A close that is overtaken by a new opening turns round
 * where it stands and reports nothing.
 */
export function usePresentation(wanted: boolean, animated: boolean, onDismiss?: () => void) {
  const isCovered = use(AppLockedContext)
  const [shown, setShown] = useState(wanted && !isCovered)
  // One that is open already lies beneath the lock and keeps what was typed into it.
  const visible = wanted && (shown || !isCovered)
  const progress = useSharedValue(visible ? 1 : 0)
  const [openings, setOpenings] = useState(0)
  const opened = useRef(visible)
  if (visible && !shown) {
    setShown(true)
    // A new window each time: the browser stacks windows in the order in which they were made.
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

    let overtaken = false
    let frame: number | undefined
    const gone = () => {
      if (overtaken) return
      setShown(false)
      frame = requestAnimationFrame(() => reportDismissal())
    }
    if (animated) {
      progress.set(
        withTiming(0, CLOSE_TIMING, finished => {
          if (finished) scheduleOnRN(gone)
        }),
      )
    } else gone()
    return () => {
      overtaken = true
      if (frame !== undefined) cancelAnimationFrame(frame)
    }
  }, [visible, animated, progress])

  return {windowKey: openings, presented: animated ? visible || shown : visible, progress}
}

/** The panel follows a finger that pulls it down, and closes past a certain point or speed. */
export function useSwipeToClose(visible: boolean, windowHeight: number, onClose: () => void) {
  const drag = useSharedValue(0)
  useEffect(() => {
    if (visible) drag.set(0)
  }, [visible, drag])

  // A new responder would lose where the drag began.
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
