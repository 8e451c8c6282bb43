import {useState} from 'react'

/**
 * Swipe state of a row in a virtualized list, which reuses row components for other records. Use `resetKey`
 * as the key of the row: it changes if the row was swiped open, so that the next record starts closed. Rows
 * that weren't swiped are reused, which keeps scrolling fast.
 */
export function useRowSwipe(recordId: string) {
  const closed = {recordId, isActive: false, wasOpened: false}
  const [swipe, setSwipe] = useState({...closed, resetKey: 0})
  if (swipe.recordId !== recordId) {
    setSwipe({...closed, resetKey: swipe.wasOpened ? swipe.resetKey + 1 : swipe.resetKey})
  }
  return {
    resetKey: swipe.resetKey,
    isActive: swipe.isActive,
    setActive: (isActive: boolean) =>
      setSwipe(last =>
        last.isActive === isActive
          ? last
          : {...last, isActive, wasOpened: last.wasOpened || isActive},
      ),
  }
}
