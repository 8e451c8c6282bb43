import {UserFacingError} from '@/auth/api/errors'
import type {KeyValueStore, SoundRecorder} from '@/platform/types'
import {callRecordingCopy} from './copy'
import {createRecordingStorage, type StoredRecording} from './recordingStorage'

interface SoundDevice {
  storage: KeyValueStore
  recorder: SoundRecorder
  log: (text: string, error?: unknown) => void
}

/** The sound of a call and the device's note of it, from the first word until there is nothing to keep. */
export function createRecordingRecovery({storage, recorder, log}: SoundDevice) {
  const {active, waiting} = createRecordingStorage(storage)

  async function persistPending(recording: StoredRecording) {
    try {
      await waiting.add(recording)
      await active.remove(recording.sessionId)
    } catch (error) {
      // There may be no room left to note it down; it can still be sent.
      log('Unable to keep the recording', error)
    }
  }

  return {
    /** So that it is found should the app be killed. */
    persistActive: (recording: StoredRecording) =>
      void active
        .set(recording)
        .catch((error: unknown) => log('Unable to persist call recording recovery state', error)),

    /**
     * Ends the sound and enters it among those that wait, before anything else can go wrong. One that an
     * earlier run of the app began may still be recorded without this one.
     */
    async end(recording: StoredRecording, isOfEarlierRun: boolean) {
      const isLeftover = isOfEarlierRun && !recorder.isRecording()
      // Also one that the system has ended, which would still hold the microphone.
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
     * What the user recorded before the app ended, and hasn't put off. For anybody else, or nobody, it only
     * sees to it that the phone no longer records.
     */
    async findRecoverable(userId: string | null, putOff: ReadonlySet<string>) {
      const last = await active.get()
      const isRunning = last && (await recorder.isStillRecorded(last.uri))
      if (last && isRunning && last.userId === userId) return {recording: last, isRunning}
      if (last && isRunning !== null) {
        if (isRunning) await recorder.stopOrphaned()
        await waiting.add(last)
        await active.remove(last.sessionId)
      }
      for (const recording of await waiting.list()) {
        if (recording.userId !== userId || putOff.has(recording.sessionId)) continue
        if (await recorder.claimRecording(recording.uri)) return {recording, isRunning: false}
      }
      return null
    },
  }
}
