import {type ReactNode, useEffect, useLayoutEffect, useState, useSyncExternalStore} from 'react'
import {createStore} from '@/platform/createStore'

/** The open modal windows; the last one is on top. */
const windows = createStore<readonly object[]>([])
const notice = createStore<ReactNode>(null)

const isAppInFront = () => windows.get().length === 0

/** Renders its children in the topmost window, so that no modal covers them. */
export function TopmostWindowPortal({children}: {children: ReactNode}) {
  const isAppTopmost = useSyncExternalStore(windows.subscribe, isAppInFront, isAppInFront)
  useLayoutEffect(() => notice.set(children), [children])
  useLayoutEffect(() => () => notice.set(null), [])
  return isAppTopmost ? children : null
}

/** Renders the portal's children if this window is the topmost. */
export function TopmostWindowPortalHost({isOpen}: {isOpen: boolean}) {
  const [windowId] = useState({})
  useEffect(() => {
    if (!isOpen) return
    windows.set([...windows.get(), windowId])
    return () => windows.set(windows.get().filter(other => other !== windowId))
  }, [isOpen, windowId])
  const read = () => (windows.get().at(-1) === windowId ? notice.get() : null)
  const subscribeToBoth = (listener: () => void) => {
    const unsubscribes = [windows.subscribe(listener), notice.subscribe(listener)]
    return () => unsubscribes.forEach(unsubscribe => unsubscribe())
  }
  return useSyncExternalStore(subscribeToBoth, read, read)
}
