import {useEffect} from 'react'
import {askBeforeUnload} from '@/platform/unload'
import {useLatestCallback} from '@/ui/useLatestCallback'
import {askToDiscard} from './askToDiscard'

const forms = new Set<() => boolean>()

/** What we ask about before a form closes, the browser asks about before a reload or a closed tab. */
export function useUnsavedWork(isUnsaved: () => boolean): void {
  const isUnsavedNow = useLatestCallback(isUnsaved)
  useEffect(() => {
    const stopAsking = askBeforeUnload(isUnsavedNow)
    forms.add(isUnsavedNow)
    return () => {
      stopAsking()
      forms.delete(isUnsavedNow)
    }
  }, [isUnsavedNow])
}

/** For what takes an open form's place by itself, such as a tapped notification. */
export function afterUnsavedWork(go: () => void) {
  if ([...forms].some(isUnsaved => isUnsaved())) askToDiscard(go)
  else go()
}
