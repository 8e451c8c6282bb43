import {useEffect} from 'react'
import {askBeforeUnload} from '@/platform/unload'
import {useLatestCallback} from '@/ui/useLatestCallback'
import {registerUnsavedChangesGuard} from './confirmUnsavedChangesThen'
import {askToDiscard} from './askToDiscard'

/** The browser asks before a reload or a closed tab would take what stands only on the page. */
export function useBeforeUnloadPrompt(isUnsaved: () => boolean): void {
  const isUnsavedNow = useLatestCallback(isUnsaved)
  useEffect(() => askBeforeUnload(isUnsavedNow), [isUnsavedNow])
}

/**
 * What we ask about before a form closes, the browser asks about before a reload or a closed tab, and we
 * before something else takes the form's place. A phone asks nobody: what it may end waits by `useKeptWork`.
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
