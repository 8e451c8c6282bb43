import {type ComponentRef, useLayoutEffect, useRef, useState} from 'react'
import type {FocusEvent, View} from 'react-native'
import type {SwipeableMethods} from 'react-native-gesture-handler/ReanimatedSwipeable'
import {suppressClickAfterDrag, isKeyboardFocus, putRowActionsLastInTabOrder} from './rowGestures'
import {useOpenSwipeOnFocus} from './useOpenSwipeOnFocus'

/** State and handlers of a swipeable row with buttons at its edges. */
export function useRowActions(onSwipeActiveChange?: (active: boolean) => void) {
  const row = useRef<SwipeableMethods>(null)
  // While the row moves, it is rendered above its neighbors.
  const [isRaised, setIsRaised] = useState(false)
  // The buttons are rendered only after the first swipe or focus, which makes long lists faster.
  const [isUncovered, setIsUncovered] = useState(false)
  const keyboard = useOpenSwipeOnFocus(row)
  const setActive = (isActive: boolean) => {
    setIsRaised(isActive)
    onSwipeActiveChange?.(isActive)
  }
  const focus = (side: 'openLeft' | 'openRight') => ({
    onFocus: (event: FocusEvent) => {
      if (!isKeyboardFocus(event)) return
      setIsUncovered(true)
      keyboard.onFocus(side)
    },
    onBlur: keyboard.onBlur,
  })
  return {
    row,
    isRaised,
    isUncovered,
    setActive,
    closeAnd: (act: () => void) => () => {
      setActive(false)
      row.current?.close()
      act()
    },
    swipe: {
      onSwipeableOpenStartDrag: () => {
        suppressClickAfterDrag()
        setIsUncovered(true)
      },
      onSwipeableCloseStartDrag: suppressClickAfterDrag,
      onSwipeableWillOpen: () => {
        keyboard.setOpen(true)
        setActive(true)
      },
      onSwipeableOpen: () => setActive(false),
      onSwipeableClose: () => {
        keyboard.setOpen(false)
        setActive(false)
      },
    },
    /** Props for the buttons at the right edge. */
    focus: focus('openRight'),
    /** Props for the buttons at the left edge. */
    leftFocus: focus('openLeft'),
  }
}

/** Makes keyboard users reach a row before its actions. Attach the returned ref to the pane. */
export function useActionsTabOrder() {
  const pane = useRef<ComponentRef<typeof View>>(null)
  useLayoutEffect(() => {
    if (pane.current) putRowActionsLastInTabOrder(pane.current)
  }, [])
  return pane
}
