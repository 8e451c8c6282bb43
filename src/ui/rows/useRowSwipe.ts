import {useState} from 'react'

/**
 * A long list hands its rows on from record to record. A row that was swiped open begins a new life then
 * (give it `life` as its key), so that the next record isn't found open; the others go on, which is what
 * makes scrolling cheap.
 */
export function useRowSwipe(recordId: string) {
  const atRest = {recordId, isActive: false, wasOpened: false}
  const [swipe, setSwipe] = useState({...atRest, life: 0})
  if (swipe.recordId !== recordId) {
    setSwipe({...atRest, life: swipe.wasOpened ? swipe.life + 1 : swipe.life})
  }
  return {
    resetKey: swipe.life,
    isActive: swipe.isActive,
    setActive: (isActive: boolean) =>
      setSwipe(last =>
        last.isActive === isActive
          ? last
          : {...last, isActive, wasOpened: last.wasOpened || isActive},
      ),
  }
}
