import {isRecord} from '@/auth/api/errors'
import {noteStorageKeys} from '@/data/model/noteStorageKeys'
import type {Note} from '@/data/types'
import {keyValueStore} from '@/platform/keyValue'
import {readStored} from '@/platform/readStored'
import type {KeyValueStore} from '@/platform/types'
import type {NoteChange} from './noteAutosaver'

/**
 * What is being typed is on the device before it is saved, in case the app ends: the draft of a new note,
 * and the last words of a saved one.
 */
type UnsavedTypingKind = 'draft' | 'typing'

export function createUnsavedTypingStore(storage: KeyValueStore) {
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
    save(kind: UnsavedTypingKind, userId: string, note: Partial<Note> | null) {
      waiting.set(noteStorageKeys[kind](userId), note)
      writing ??= write()
    },
    async read(kind: UnsavedTypingKind, userId: string): Promise<Partial<Note> | null> {
      await writing
      const kept = await readStored(storage, noteStorageKeys[kind](userId))
      return isRecord(kept) ? kept : null
    },
  }
}

export const unsavedTypingStore = createUnsavedTypingStore(keyValueStore)

const isChange = (kept: Partial<Note> | null): kept is NoteChange => typeof kept?.id === 'string'

/** The last words before the app ended are saved as soon as somebody looks at notes again. */
export async function flushUnsavedTyping(
  userId: string,
  updateNote: (change: NoteChange) => Promise<unknown>,
  kept = unsavedTypingStore,
) {
  const change = await kept.read('typing', userId)
  if (!isChange(change)) return
  await updateNote(change)
  kept.save('typing', userId, null)
}
