import {type ComponentType, useEffect, useState} from 'react'
import {systemClock} from '@/platform/clock'
import {createRetryScheduler} from '@/platform/createRetryScheduler'
import {whenIdle} from '@/platform/idle'

/**
 * Records calls and creates notes from them, on every screen. Loaded only after the app has
 * started.
 */
export function CallRecordingCoordinator() {
  const [Recording, setRecording] = useState<ComponentType | null>(null)
  useEffect(() => {
    let isUnmounted = false
    async function load() {
      try {
        const loaded = await import('./CallRecordingHost')
        if (!isUnmounted) setRecording(() => loaded.CallRecordingHost)
      } catch (error) {
        console.warn('Unable to load call recording', error)
        if (!isUnmounted) retries.scheduleRetry()
      }
    }
    const retries = createRetryScheduler(() => void load(), systemClock)
    void whenIdle().then(load)
    return () => {
      isUnmounted = true
      retries.stop()
    }
  }, [])
  return Recording && <Recording />
}
