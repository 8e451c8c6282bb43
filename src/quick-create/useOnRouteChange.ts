import {useGlobalSearchParams, usePathname} from 'expo-router'
import {useEffect, useEffectEvent, useRef} from 'react'

/** Path and parameters of a navigation change in separate renders. */
const DEBOUNCE_MS = 100

type Address = Record<string, unknown>

/** Ignores removed parameters: a screen removes its own after handling it. */
const isDifferentRoute = (before: Address, now: Address) =>
  Object.keys(now).some(name => String(now[name]) !== String(before[name]))

/** Calls `onOpened` when the app navigates, for example after a tapped notification. */
export function useOnRouteChange(onOpened: () => void): void {
  const path = usePathname()
  const address = JSON.stringify({...useGlobalSearchParams(), path})
  const last = useRef(address)
  const hasRouteChanged = useRef(false)
  const notify = useEffectEvent(onOpened)
  useEffect(() => {
    // Remembered until the timer fires, because a screen may remove its parameter at once.
    hasRouteChanged.current ||= isDifferentRoute(JSON.parse(last.current), JSON.parse(address))
    last.current = address
    const timer = setTimeout(() => {
      if (hasRouteChanged.current) notify()
      hasRouteChanged.current = false
    }, DEBOUNCE_MS)
    return () => clearTimeout(timer)
  }, [address])
}
