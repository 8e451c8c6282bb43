import {useEffect} from 'react'
import {BackHandler} from 'react-native'
import {useLatestCallback} from './useLatestCallback'

/** While active, the back key does this and nothing else. The one that became active last comes first. */
export function useBackKey(active: boolean, onBack: () => void) {
  const back = useLatestCallback(onBack)
  useEffect(() => {
    if (!active) return
    const subscription = BackHandler.addEventListener('hardwareBackPress', () => {
      back()
      return true
    })
    return () => subscription.remove()
  }, [active, back])
}
