import {isRecord} from '@/auth/api/errors'
import {noteStorageKeys} from '@/data/model/noteStorageKeys'
import {createSerialQueue} from '@/platform/createSerialQueue'
import {keyValueStore} from '@/platform/keyValue'
import {readStored} from '@/platform/readStored'

interface Transcript {
  transcript: string
  /** Tells whether it belongs to the recording that was found. */
  durationSeconds: number
}

const enqueueWrite = createSerialQueue()

/**
 * The transcripts of recordings that aren't in their notes yet, by recording key. The sound itself is a file, which
 * can't hold them.
 */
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
