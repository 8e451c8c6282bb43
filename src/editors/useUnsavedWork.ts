import {useEffect} from 'react'
import {askBeforeUnload} from '@/platform/unload'

/** What we ask about before a form closes, the browser asks about before a reload or a closed tab. */
export function useUnsavedWork(isUnsaved: boolean): void {
  useEffect(() => (isUnsaved ? askBeforeUnload() : undefined), [isUnsaved])
}
