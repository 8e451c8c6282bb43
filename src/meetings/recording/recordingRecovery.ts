import {UserFacingError} from '@/auth/api/errors'
import type {KeyValueStore, SoundRecorder} from '@/platform/types'
import {callRecordingCopy} from './copy'
import {createRecordingStorage, type StoredRecording} from './recordingStorage'

interface RecoveryDependencies {
  storage: KeyValueStore
  recorder: SoundRecorder
  log: (text: string, error?: unknown) => void
}

/** Stores recordings on the device until they have become notes or are discarded. */
export function createRecordingRecovery({storage, recorder, log}: RecoveryDependencies) {
  const {active, waiting} = createRecordingStorage(storage)

  async function persistPending(recording: StoredRecording) {
    try {
      await waiting.add(recording)
      await active.remove(recording.sessionId)
    } catch (error) {
      // The device may be full. The recording can still be uploaded.
      log('Unable to keep the recording', error)
    }
  }

  return {
    /** Saved so that the recording is found if the app is terminated. */
    persistActive: (recording: StoredRecording) =>
      void active
        .set(recording)
        .catch((error: unknown) => log('Unable to persist call recording recovery state', error)),

    /**
     * Stops the recording and adds it to the waiting list before anything else can fail. A
     * recording from before a restart may still be running in the system, so that is stopped too.
     */
    async end(recording: StoredRecording, isRecovered: boolean) {
      const isLeftover = isRecovered && !recorder.isRecording()
      // Also needed if the system has ended the recording, which would otherwise still occupy the
      // microphone.
      await recorder.stop()
      if (
        isLeftover &&
        !(await recorder.stopOrphaned()) &&
        (await recorder.isStillRecorded(recording.uri)) !== false
      )
        throw new UserFacingError(callRecordingCopy.finishFailed)
      if (!recording.uri) throw new UserFacingError(callRecordingCopy.fileMissing)
      await persistPending(recording)
    },

    persistPending,

    async forget({sessionId, uri}: StoredRecording) {
      await Promise.allSettled([
        waiting.remove(sessionId),
        active.remove(sessionId),
        recorder.remove(uri),
      ])
    },

    /**
     * Returns a recording of this user from before the app's termination, except dismissed ones. A
     * recording of another user is only stopped.
     */
    async findRecoverable(userId: string | null, dismissedSessionIds: ReadonlySet<string>) {
      const last = await active.get()
      const isRunning = last && (await recorder.isStillRecorded(last.uri))
      if (last && isRunning && last.userId === userId) return {recording: last, isRunning}
      if (last && isRunning !== null) {
        if (isRunning) await recorder.stopOrphaned()
        await waiting.add(last)
        await active.remove(last.sessionId)
      }
      for (const recording of await waiting.list()) {
        if (recording.userId !== userId || dismissedSessionIds.has(recording.sessionId)) continue
        if (await recorder.claimRecording(recording.uri)) return {recording, isRunning: false}
      }
      return null
    },
  }
}
