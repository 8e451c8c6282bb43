import {createContext, use, useEffect} from 'react'
import {subscribeToBackKey} from './backKey'
import {useLatestCallback} from './useLatestCallback'

/**
 * Subscribes to the back key. A modal window provides its own function, so that handlers outside it aren't
 * called.
 */
export const BackKeyContext = createContext(subscribeToBackKey)

/** Handles the back key while `active`. If several components do, only the one activated last is called. */
export function useBackKey(active: boolean, onBack: () => void) {
  const back = useLatestCallback(onBack)
  const subscribe = use(BackKeyContext)
  useEffect(() => (active ? subscribe(back) : undefined), [active, back, subscribe])
}
