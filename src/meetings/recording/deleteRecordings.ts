import {keyValueStore} from '@/platform/keyValue'
import {soundRecorder} from '@/platform/recorder'
import {createRecordingStorage} from './recordingStorage'

/** Deletes the account's recordings that haven't become notes. */
export async function deleteRecordingsOf(userId: string): Promise<void> {
  const {waiting} = createRecordingStorage(keyValueStore)
  for (const recording of await waiting.list()) {
    if (recording.userId !== userId) continue
    await soundRecorder.remove(recording.uri)
    await waiting.remove(recording.sessionId)
  }
}
