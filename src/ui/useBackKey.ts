import {createContext, use, useEffect} from 'react'
import {subscribeToBackKey} from './backKey'
import {useLatestCallback} from './useLatestCallback'

/** Where the key comes from: a modal window keeps it from the rest of the app. */
export const BackKeyContext = createContext(subscribeToBackKey)

/** While active, the back key does this and nothing else. The one that became active last comes first. */
export function useBackKey(active: boolean, onBack: () => void) {
  const back = useLatestCallback(onBack)
  const listen = use(BackKeyContext)
  useEffect(() => (active ? listen(back) : undefined), [active, back, listen])
}
