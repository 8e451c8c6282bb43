import {type ComponentRef, useEffect, useLayoutEffect, useRef} from 'react'
import type {View} from 'react-native'
import {moveFocusInto} from './trapFocus'

/** For what fills a modal window: the keyboard's focus starts there and returns to where it was. */
export function useModalFocus() {
  const window = useRef<ComponentRef<typeof View>>(null)
  const giveBack = useRef(() => {})
  useLayoutEffect(() => {
    if (window.current) giveBack.current = moveFocusInto(window.current)
  }, [])
  // Later than the layout's end, when the window no longer holds the focus.
  useEffect(() => () => giveBack.current(), [])
  return window
}
