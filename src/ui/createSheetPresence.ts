import {type ReactNode, useSyncExternalStore} from 'react'
import {createStore} from '@/platform/createStore'

/**
 * Works around a bug of @gorhom/bottom-sheet 5.2.14: a sheet that rerenders while it closes is registered
 * again with its host and stays there, invisible but blocking all presses. This container renders nothing
 * once the sheet has closed. Remove it when the package unregisters such sheets.
 */
export function createSheetPresence() {
  const isPresent = createStore(false)
  return {
    setPresent: isPresent.set,
    Container: ({children}: {children?: ReactNode}) =>
      useSyncExternalStore(isPresent.subscribe, isPresent.get, isPresent.get) && children,
  }
}
