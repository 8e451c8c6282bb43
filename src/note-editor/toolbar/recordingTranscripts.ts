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

/** Stores transcripts of recordings that aren't in a note yet, by recording key. The audio file can't contain them. */
export function createRecordingTranscripts(storage = keyValueStore) {
  const read = async (userId: string) => {
    const stored = await readStored(storage, noteStorageKeys.transcripts(userId))
    return (isRecord(stored) ? stored : {}) as Partial<Record<string, Transcript>>
  }
  return {
    set: (userId: string, recordingKey: string, transcript: Transcript | null): Promise<void> =>
      enqueueWrite(async () => {
        const {[recordingKey]: before, ...others} = await read(userId)
        if (!before && !transcript) return
        const next = transcript ? {...others, [recordingKey]: transcript} : others
        await storage.setItem(noteStorageKeys.transcripts(userId), JSON.stringify(next))
      }),
    async find(userId: string, recordingKey: string, durationSeconds: number): Promise<string> {
      const found = (await read(userId))[recordingKey]
      return found?.durationSeconds === durationSeconds ? found.transcript : ''
    },
  }
}

export const recordingTranscripts = createRecordingTranscripts()
