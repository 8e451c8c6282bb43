import {useGlobalSearchParams, usePathname} from 'expo-router'
import {useEffect, useEffectEvent, useRef} from 'react'

/** Path and parameters change one after the other. */
const SETTLING_MS = 100

type Address = Record<string, unknown>

/** A parameter that has only gone was taken: what it named is open. */
const isDifferentRoute = (before: Address, now: Address) =>
  Object.keys(now).some(name => String(now[name]) !== String(before[name]))

/** Tells when the app goes elsewhere by itself, as after a tapped notification. */
export function useOnRouteChange(onOpened: () => void): void {
  const path = usePathname()
  const address = JSON.stringify({...useGlobalSearchParams(), path})
  const last = useRef(address)
  const isElsewhere = useRef(false)
  const tell = useEffectEvent(onOpened)
  useEffect(() => {
    // A screen may take its parameter at once.
    isElsewhere.current ||= isDifferentRoute(JSON.parse(last.current), JSON.parse(address))
    last.current = address
    const timer = setTimeout(() => {
      if (isElsewhere.current) tell()
      isElsewhere.current = false
    }, SETTLING_MS)
    return () => clearTimeout(timer)
  }, [address])
}
