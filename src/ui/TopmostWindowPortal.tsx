import {type ReactNode, useEffect, useLayoutEffect, useState, useSyncExternalStore} from 'react'
import {createStore} from '@/platform/createStore'

/** The open windows above the app's own; the last one is in front. */
const windows = createStore<readonly object[]>([])
const notice = createStore<ReactNode>(null)

const isAppInFront = () => windows.get().length === 0

/** Shows in the window that is in front what would else stand behind it, in the app's own. */
export function TopmostWindowPortal({children}: {children: ReactNode}) {
  const isHere = useSyncExternalStore(windows.subscribe, isAppInFront, isAppInFront)
  useLayoutEffect(() => notice.set(children), [children])
  useLayoutEffect(() => () => notice.set(null), [])
  return isHere ? children : null
}

/** A window's room for such a notice. */
export function TopmostWindowPortalHost({isOpen}: {isOpen: boolean}) {
  const [own] = useState({})
  useEffect(() => {
    if (!isOpen) return
    windows.set([...windows.get(), own])
    return () => windows.set(windows.get().filter(other => other !== own))
  }, [isOpen, own])
  const read = () => (windows.get().at(-1) === own ? notice.get() : null)
  const followBoth = (listener: () => void) => {
    const stops = [windows.subscribe(listener), notice.subscribe(listener)]
    return () => stops.forEach(stop => stop())
  }
  return useSyncExternalStore(followBoth, read, read)
}
