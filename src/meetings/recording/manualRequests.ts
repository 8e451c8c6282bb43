import {useSyncExternalStore} from 'react'
import {createStore} from '@/platform/createStore'

/** Begins a recording, or does nothing when one can't begin now. */
type Listener = () => void

const listener = createStore<Listener | null>(null)

/** Whoever records calls listens here. Returns how to stop. */
export function setManualCallRecordingListener(begin: Listener): () => void {
  listener.set(begin)
  return () => {
    if (listener.get() === begin) listener.set(null)
  }
}

/**
 * Without anybody who records, there is nothing to offer. Right after a start nobody does yet: what
 * records is loaded once the first screen stands.
 */
export const useCanRecordManually = (): boolean =>
  useSyncExternalStore(listener.subscribe, listener.get) !== null

/** Quick create asks for a recording of a call that stands in no calendar. */
export const requestManualCallRecording = () => listener.get()?.()
