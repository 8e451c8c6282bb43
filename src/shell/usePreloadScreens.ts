import {useEffect} from 'react'
import {whenIdle} from '@/platform/idle'
import {preloadAllComponents} from '@/ui/lazyComponent'
// Registers the lazy screens.
import './screens'

/** Delay until the first screen has its data, even on a slow device. */
const AFTER_START_MS = 3000

/** Loads all lazy screens after the start, so that they also open offline. */
export function usePreloadScreens(): void {
  useEffect(() => {
    const timer = setTimeout(() => void preloadAllComponents(whenIdle), AFTER_START_MS)
    return () => clearTimeout(timer)
  }, [])
}
