import {useEffect, useSyncExternalStore} from 'react'
import {createStore} from '@/platform/createStore'

/** The open `BottomSheet`s; the last one is on top. */
const openSheets = createStore<readonly object[]>([])

export function useRegisterOpenSheet(sheet: object, isOpen: boolean) {
  useEffect(() => {
    if (!isOpen) return
    openSheets.set([...openSheets.get(), sheet])
    return () => openSheets.set(openSheets.get().filter(other => other !== sheet))
  }, [sheet, isOpen])
}

/**
 * Returns props that hide a sheet from TalkBack unless it is the topmost. Without a sheet, they hide the app
 * while any sheet is open. Sheets have no windows of their own, which would do this.
 */
export function useHiddenBehindSheets(sheet?: object) {
  const read = () => openSheets.get().at(-1) === sheet
  const isTopmost = useSyncExternalStore(openSheets.subscribe, read, read)
  return {importantForAccessibility: isTopmost ? 'auto' : 'no-hide-descendants'} as const
}
