import {useEffect} from 'react'
import {askBeforeUnload} from '@/platform/unload'
import {useLatestCallback} from '@/ui/useLatestCallback'
import {registerUnsavedChangesGuard} from './confirmUnsavedChangesThen'
import {askToDiscard} from './askToDiscard'

/** Makes the browser ask before a reload or closing the tab would discard unsaved changes. */
export function useBeforeUnloadPrompt(isUnsaved: () => boolean): void {
  const isUnsavedNow = useLatestCallback(isUnsaved)
  useEffect(() => askBeforeUnload(isUnsavedNow), [isUnsavedNow])
}

/**
 * Asks before unsaved changes are discarded by a reload, by closing the tab or by opening another form. Phones don't
 * ask when the app is terminated; `useDraftPersistence` stores the input instead.
 */
export function useUnsavedChangesGuard(isUnsaved: () => boolean): void {
  useBeforeUnloadPrompt(isUnsaved)
  const isUnsavedNow = useLatestCallback(isUnsaved)
  useEffect(
    () =>
      registerUnsavedChangesGuard(go => {
        const isHeldUp = isUnsavedNow()
        if (isHeldUp) askToDiscard(go)
        return isHeldUp
      }),
    [isUnsavedNow],
  )
}
