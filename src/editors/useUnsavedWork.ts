import {useEffect} from 'react'
import {askBeforeUnload} from '@/platform/unload'
import {useLatestCallback} from '@/ui/useLatestCallback'

/** What we ask about before a form closes, the browser asks about before a reload or a closed tab. */
export function useUnsavedWork(isUnsaved: () => boolean): void {
  const isUnsavedNow = useLatestCallback(isUnsaved)
  useEffect(() => askBeforeUnload(isUnsavedNow), [isUnsavedNow])
}
