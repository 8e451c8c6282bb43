import {useRef} from 'react'
import type {SwipeableMethods} from 'react-native-gesture-handler/ReanimatedSwipeable'

/** Reached with the keyboard, the buttons would otherwise stay under the card. */
export function useOpenSwipeOnFocus(row: {readonly current: SwipeableMethods | null}) {
  const isOpen = useRef(false)
  const openedByFocus = useRef(false)
  return {
    setOpen: (open: boolean) => {
      isOpen.current = open
    },
    onFocus: (side: 'openLeft' | 'openRight') => {
      if (isOpen.current) return
      openedByFocus.current = true
      row.current?.[side]()
    },
    onBlur: () => {
      // What a finger has opened stays open, for instance beside a popover.
      if (!openedByFocus.current) return
      openedByFocus.current = false
      isOpen.current = false
      row.current?.close()
    },
  }
}
