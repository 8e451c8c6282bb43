import {activateKeepAwakeAsync, deactivateKeepAwake} from 'expo-keep-awake'
import {useEffect} from 'react'
import type {KeepAwake} from './types'
import {registerUnsavedWork} from './unsavedWork'

/**
 * Ignores errors, for example in a hidden page or without wake lock support. The screen may then turn off.
 */
const ignoreErrors = (request: Promise<void>) => void request.catch(() => {})

const keepAwake: KeepAwake = {
  activate: tag => ignoreErrors(activateKeepAwakeAsync(tag)),
  deactivate: tag => ignoreErrors(deactivateKeepAwake(tag)),
}

/** Keeps the screen on and registers unsaved work while `active`. Each feature uses its own tag. */
export function useKeepAwake(tag: string, active: boolean) {
  useEffect(() => {
    if (!active) return
    keepAwake.activate(tag)
    const finish = registerUnsavedWork(() => true)
    return () => {
      finish()
      keepAwake.deactivate(tag)
    }
  }, [tag, active])
}
