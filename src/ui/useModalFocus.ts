import {type ComponentRef, useEffect, useLayoutEffect, useRef} from 'react'
import type {View} from 'react-native'
import {moveFocusInto} from './trapFocus'

/**
 * Moves the keyboard focus into a modal window and restores it on unmount. Attach the returned ref to the
 * window's root view.
 */
export function useModalFocus() {
  const window = useRef<ComponentRef<typeof View>>(null)
  const restoreFocus = useRef(() => {})
  useLayoutEffect(() => {
    if (window.current) restoreFocus.current = moveFocusInto(window.current)
  }, [])
  // An effect, not a layout effect: by then the window no longer holds the focus.
  useEffect(() => () => restoreFocus.current(), [])
  return window
}
