import {activateKeepAwakeAsync, deactivateKeepAwake} from 'expo-keep-awake'
import {useEffect} from 'react'
import type {KeepAwake} from './types'
import {registerUnsavedWork} from './unsavedWork'

/** A refusal (a hidden browser page, a missing wake lock) only means that the screen may sleep. */
const quietly = (request: Promise<void>) => void request.catch(() => {})

const keepAwake: KeepAwake = {
  activate: tag => quietly(activateKeepAwakeAsync(tag)),
  deactivate: tag => quietly(deactivateKeepAwake(tag)),
}

/** Keeps the screen on while `active`; each feature names its own tag. */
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
