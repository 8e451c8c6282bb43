import {type ComponentType, useEffect, useState} from 'react'
import {whenIdle} from '@/platform/idle'

const FIRST_PAUSE_MS = 5000
const LONGEST_PAUSE_MS = 10 * 60_000

/** Turns calls into notes, on every screen. Nobody waits for it at the start, so it comes after that. */
export function LateCallRecording() {
  const [Recording, setRecording] = useState<ComponentType | null>(null)
  useEffect(() => {
    let timer: ReturnType<typeof setTimeout>
    let isGone = false
    async function load(pause: number) {
      try {
        const loaded = await import('./CallRecording')
        if (!isGone) setRecording(() => loaded.CallRecording)
      } catch (error) {
        console.warn('Unable to load call recording', error)
        if (!isGone)
          timer = setTimeout(() => void load(Math.min(2 * pause, LONGEST_PAUSE_MS)), pause)
      }
    }
    void whenIdle().then(() => load(FIRST_PAUSE_MS))
    return () => {
      isGone = true
      clearTimeout(timer)
    }
  }, [])
  return Recording && <Recording />
}
