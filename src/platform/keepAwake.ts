import {activateKeepAwakeAsync, deactivateKeepAwake} from 'expo-keep-awake'
import {useEffect} from 'react'
import {registerUnsavedWork} from './unsavedWork'

/**
 * Ignores errors, for example in a hidden page or without wake lock support. The screen may then turn off.
 */
const ignoreErrors = (request: Promise<void>) => void request.catch(() => {})

/** Keeps the screen on and registers unsaved work while `active`. Each feature uses its own tag. */
export function useKeepAwake(tag: string, active: boolean) {
  useEffect(() => {
    if (!active) return
    ignoreErrors(activateKeepAwakeAsync(tag))
    const finish = registerUnsavedWork(() => true)
    return () => {
      finish()
      ignoreErrors(deactivateKeepAwake(tag))
    }
  }, [tag, active])
}
