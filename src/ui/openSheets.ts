import {useEffect} from 'react'
import {createStore} from '@/platform/createStore'

/** How many `BottomSheet`s are open. They are no windows of their own, so the app behind them must be hidden. */
export const openSheetCount = createStore(0)

export function useCountOpenSheet(isOpen: boolean) {
  useEffect(() => {
    if (!isOpen) return
    openSheetCount.set(openSheetCount.get() + 1)
    return () => openSheetCount.set(openSheetCount.get() - 1)
  }, [isOpen])
}
