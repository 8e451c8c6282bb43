import {type ComponentType, useEffect, useState} from 'react'
import {systemClock} from '@/platform/clock'
import {createRetryScheduler} from '@/platform/createRetryScheduler'
import {whenIdle} from '@/platform/idle'

/** Turns calls into notes, on every screen. Nobody waits for it at the start, so it comes after that. */
export function CallRecordingCoordinator() {
  const [Recording, setRecording] = useState<ComponentType | null>(null)
  useEffect(() => {
    let isGone = false
    async function load() {
      try {
        const loaded = await import('./CallRecordingHost')
        if (!isGone) setRecording(() => loaded.CallRecordingHost)
      } catch (error) {
        console.warn('Unable to load call recording', error)
        if (!isGone) retries.scheduleRetry()
      }
    }
    const retries = createRetryScheduler(() => void load(), systemClock)
    void whenIdle().then(load)
    return () => {
      isGone = true
      retries.stop()
    }
  }, [])
  return Recording && <Recording />
}
