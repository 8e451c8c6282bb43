import {isRecord} from '@/auth/api/errors'
import type {KeyValueStore} from '@/platform/types'
import type {UnsentEdits} from './messages'

const keyOf = (userId: string) => `tandeo.note-unsent-edits.${userId}`

/** Edits of shared notes that the service doesn't have yet, kept on the device for each user. */
export function createUnsentEditsStore(storage: KeyValueStore) {
  /** One write after the other, or the later one would take back the earlier. */
  let last: Promise<unknown> = Promise.resolve()

  async function readAll(userId: string): Promise<Record<string, UnsentEdits>> {
    const text = await storage.getItem(keyOf(userId))
    try {
      const edits: unknown = JSON.parse(text ?? '{}')
      return isRecord(edits) ? (edits as Record<string, UnsentEdits>) : {}
    } catch {
      return {}
    }
  }

  const inTurn = <Result>(work: () => Promise<Result>): Promise<Result> => {
    const result = last.then(work)
    last = result.catch(() => {})
    return result
  }

  return {
    readAll: (userId: string) => inTurn(() => readAll(userId)),
    read: (userId: string, noteId: string) =>
      inTurn(async () => (await readAll(userId))[noteId] ?? null),
    write: (userId: string, noteId: string, edits: UnsentEdits | null) =>
      inTurn(async () => {
        const {[noteId]: _earlier, ...others} = await readAll(userId)
        const next = edits ? {...others, [noteId]: edits} : others
        if (Object.keys(next).length > 0) await storage.setItem(keyOf(userId), JSON.stringify(next))
        else await storage.removeItem(keyOf(userId))
      }),
  }
}
