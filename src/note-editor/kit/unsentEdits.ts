import {isRecord} from '@/auth/api/errors'
import {noteKeys} from '@/data/model/noteKeys'
import {createStore} from '@/platform/createStore'
import {createTurns} from '@/platform/createTurns'
import {keyValueStore} from '@/platform/keyValue'
import {tabs} from '@/platform/tabs'
import type {KeyValueStore, Tabs} from '@/platform/types'
import type {NoteCopy, UnsentEdits} from './messages'

/** Edits of shared notes that the service doesn't have yet, kept on the device for each user. */
export function createUnsentEditsStore(storage: KeyValueStore, {takeTurn}: Pick<Tabs, 'takeTurn'>) {
  /** The notes that are open here: each page sends its edits itself. */
  const openNotes = createStore<readonly string[]>([])
  const inThisTab = createTurns()

  async function readAll(userId: string): Promise<Record<string, UnsentEdits>> {
    const text = await storage.getItem(noteKeys.unsentEdits(userId))
    try {
      const edits: unknown = JSON.parse(text ?? '{}')
      return isRecord(edits) ? (edits as Record<string, UnsentEdits>) : {}
    } catch {
      return {}
    }
  }

  /** One write after the other, in all tabs, or the later one would take back the earlier. */
  const inTurn = <Result>(work: () => Promise<Result>): Promise<Result> =>
    inThisTab(() => takeTurn('tandeo.note-unsent-edits', work))

  const read = async (userId: string, noteId: string) => (await readAll(userId))[noteId] ?? null

  async function write(userId: string, noteId: string, edits: UnsentEdits | null) {
    const {[noteId]: _earlier, ...others} = await readAll(userId)
    const next = edits ? {...others, [noteId]: edits} : others
    if (Object.keys(next).length > 0)
      await storage.setItem(noteKeys.unsentEdits(userId), JSON.stringify(next))
    else await storage.removeItem(noteKeys.unsentEdits(userId))
  }

  return {
    openNotes: {get: openNotes.get, subscribe: openNotes.subscribe},
    /** Returns how to tell that the note has been closed. */
    open(noteId: string) {
      openNotes.set([...openNotes.get(), noteId])
      return () => openNotes.set(openNotes.get().filter(id => id !== noteId))
    },
    readAll: (userId: string) => inTurn(() => readAll(userId)),
    read: (userId: string, noteId: string) => inTurn(() => read(userId, noteId)),
    write: (userId: string, noteId: string, edits: UnsentEdits | null) =>
      inTurn(() => write(userId, noteId, edits)),
    /** The service has these now; what was typed since then is kept. */
    forget: (userId: string, noteId: string, {update}: UnsentEdits) =>
      inTurn(async () => {
        const edits = await read(userId, noteId)
        if (edits?.update === update) await write(userId, noteId, null)
      }),
    /** For edits that the service will never take: `keep` gets them to read. */
    giveUp: (userId: string, noteId: string, keep: (copy: NoteCopy) => Promise<unknown>) =>
      inTurn(async () => {
        const edits = await read(userId, noteId)
        if (!edits) return
        await keep(edits.copy)
        await write(userId, noteId, null)
      }),
  }
}

export type UnsentEditsStore = ReturnType<typeof createUnsentEditsStore>

export const unsentEdits = createUnsentEditsStore(keyValueStore, tabs)
