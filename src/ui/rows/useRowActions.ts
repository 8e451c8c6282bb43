import {type ComponentRef, useLayoutEffect, useRef, useState} from 'react'
import type {FocusEvent, View} from 'react-native'
import type {SwipeableMethods} from 'react-native-gesture-handler/ReanimatedSwipeable'
import {suppressClickAfterDrag, isKeyboardFocus, moveActionsAfterRow} from './rowGestures'
import {useOpenSwipeOnFocus} from './useOpenSwipeOnFocus'

/** A row of a long list whose buttons lie under its edges. */
export function useRowActions(onSwipeActiveChange?: (active: boolean) => void) {
  const row = useRef<SwipeableMethods>(null)
  // Above its neighbours while it moves.
  const [isRaised, setIsRaised] = useState(false)
  // A long list is drawn faster without the buttons that nobody has asked for yet.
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
    /** For each of the buttons at the right edge. */
    focus: focus('openRight'),
    /** For those at the left. */
    leftFocus: focus('openLeft'),
  }
}

/** The keyboard meets a row before what can be done with it. */
export function useActionsTabOrder() {
  const pane = useRef<ComponentRef<typeof View>>(null)
  useLayoutEffect(() => {
    if (pane.current) moveActionsAfterRow(pane.current)
  }, [])
  return pane
}
