import {isRecord} from '@/auth/api/errors'
import {noteKeys} from '@/data/model/noteKeys'
import type {Note} from '@/data/types'
import {keyValueStore} from '@/platform/keyValue'
import {readStored} from '@/platform/readStored'
import type {KeyValueStore} from '@/platform/types'
import type {NoteChange} from './noteWriter'

/**
 * What is being typed is on the device before it is saved, in case the app ends: the draft of a new note,
 * and the last words of a saved one.
 */
type KeptKind = 'draft' | 'typing'

export function createKeptTyping(storage: KeyValueStore) {
  const waiting = new Map<string, Partial<Note> | null>()
  let writing: Promise<void> | null = null

  /** Only the newest of what waits is written. */
  async function write() {
    for (const [key, note] of waiting) {
      waiting.delete(key)
      try {
        if (note) await storage.setItem(key, JSON.stringify(note))
        else await storage.removeItem(key)
      } catch (error) {
        console.warn('Typing could not be kept on the device', error)
      }
    }
    writing = null
  }

  return {
    keep(kind: KeptKind, userId: string, note: Partial<Note> | null) {
      waiting.set(noteKeys[kind](userId), note)
      writing ??= write()
    },
    async read(kind: KeptKind, userId: string): Promise<Partial<Note> | null> {
      await writing
      const kept = await readStored(storage, noteKeys[kind](userId))
      return isRecord(kept) ? kept : null
    },
  }
}

export const keptTyping = createKeptTyping(keyValueStore)

const isChange = (kept: Partial<Note> | null): kept is NoteChange => typeof kept?.id === 'string'

/** The last words before the app ended are saved as soon as somebody looks at notes again. */
export async function saveKeptTyping(
  userId: string,
  updateNote: (change: NoteChange) => Promise<unknown>,
  kept = keptTyping,
) {
  const change = await kept.read('typing', userId)
  if (!isChange(change)) return
  await updateNote(change)
  kept.keep('typing', userId, null)
}
