import {isRecord} from '@/auth/api/errors'
import {noteStorageKeys} from '@/data/model/noteStorageKeys'
import {createSerialQueue} from '@/platform/createSerialQueue'
import {keyValueStore} from '@/platform/keyValue'
import {readStored} from '@/platform/readStored'

interface Transcript {
  transcript: string
  /** Used to check that the transcript belongs to the recording found on the device. */
  durationSeconds: number
}

const enqueueWrite = createSerialQueue()

async function readTranscripts(userId: string) {
  const stored = await readStored(keyValueStore, noteStorageKeys.transcripts(userId))
  return (isRecord(stored) ? stored : {}) as Partial<Record<string, Transcript>>
}

/** Stores transcripts of recordings that aren't in a note yet, by recording key. The audio file can't contain them. */
export const recordingTranscripts = {
  set: (userId: string, recordingKey: string, transcript: Transcript | null): Promise<void> =>
    enqueueWrite(async () => {
      const {[recordingKey]: before, ...others} = await readTranscripts(userId)
      if (!before && !transcript) return
      const next = transcript ? {...others, [recordingKey]: transcript} : others
      await keyValueStore.setItem(noteStorageKeys.transcripts(userId), JSON.stringify(next))
    }),
  async find(userId: string, recordingKey: string, durationSeconds: number): Promise<string> {
    const found = (await readTranscripts(userId))[recordingKey]
    return found?.durationSeconds === durationSeconds ? found.transcript : ''
  },
}
