import {useRef} from 'react'
import type {SwipeableMethods} from 'react-native-gesture-handler/ReanimatedSwipeable'

/**
 * Opens a swipeable card when one of its buttons gets keyboard focus, since the button would otherwise be
 * hidden under the card.
 */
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
      // Cards opened by touch stay open, for example while a popover is open.
      if (!openedByFocus.current) return
      openedByFocus.current = false
      isOpen.current = false
      row.current?.close()
    },
  }
}
