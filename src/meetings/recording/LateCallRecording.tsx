import {type ComponentType, useEffect, useState} from 'react'
import {whenIdle} from '@/platform/idle'

/** Turns calls into notes, on every screen. Nobody waits for it at the start, so it comes after that. */
export function LateCallRecording() {
  const [Recording, setRecording] = useState<ComponentType | null>(null)
  useEffect(() => {
    let isGone = false
    whenIdle()
      .then(() => import('./CallRecording'))
      .then(loaded => {
        if (!isGone) setRecording(() => loaded.CallRecording)
      })
      // Without a connection quick create offers no recording until the next start.
      .catch((error: unknown) => console.warn('Unable to load call recording', error))
    return () => void (isGone = true)
  }, [])
  return Recording && <Recording />
}
