/** Begins a recording, or does nothing when one can't begin now. */
type Listener = () => void

let listener: Listener | null = null

/** Whoever records calls listens here. Returns how to stop. */
export function setManualCallRecordingListener(begin: Listener): () => void {
  listener = begin
  return () => {
    if (listener === begin) listener = null
  }
}

/** Without anybody who records, there is nothing to offer. */
export const canRequestManualCallRecording = () => listener !== null

/** Quick create asks for a recording of a call that stands in no calendar. */
export const requestManualCallRecording = () => listener?.()
