import {useEffect} from 'react'
import {whenIdle} from '@/platform/idle'
import {preloadAllComponents} from '@/ui/lazyComponent'
// Names what there is to load.
import './screens'

/** The first screen has its records by then, also on a slow device. */
const AFTER_START_MS = 3000

/** Loads what the first screen doesn't need as soon as that one stands, for a time without a connection. */
export function usePreloadScreens(): void {
  useEffect(() => {
    const timer = setTimeout(() => void preloadAllComponents(whenIdle), AFTER_START_MS)
    return () => clearTimeout(timer)
  }, [])
}
