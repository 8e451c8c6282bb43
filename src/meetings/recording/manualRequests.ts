import {useSyncExternalStore} from 'react'
import {createStore} from '@/platform/createStore'

/** Starts a recording, or does nothing if that isn't possible now. */
type Listener = () => void

const listener = createStore<Listener | null>(null)

/** Registers the function that starts a recording. Returns a function that unregisters it. */
export function setManualCallRecordingListener(begin: Listener): () => void {
  listener.set(begin)
  return () => {
    if (listener.get() === begin) listener.set(null)
  }
}

/**
 * Returns whether a recorder is registered. It loads after the first screen, so not immediately
 * after the app's start.
 */
export const useCanRecordManually = (): boolean =>
  useSyncExternalStore(listener.subscribe, listener.get) !== null

/** Called by quick create to record a call without a calendar event. */
export const requestManualCallRecording = () => listener.get()?.()
