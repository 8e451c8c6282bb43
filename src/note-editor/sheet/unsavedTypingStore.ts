import {isRecord} from '@/auth/api/errors'
import {noteStorageKeys} from '@/data/model/noteStorageKeys'
import type {Note} from '@/data/types'
import {keyValueStore} from '@/platform/keyValue'
import {readStored} from '@/platform/readStored'
import type {KeyValueStore} from '@/platform/types'
import type {NoteChange} from './noteAutosaver'

/**
 * Persists typing that isn't saved yet, in case the app is terminated: the draft of a new note, and the latest edits of
 * an existing one.
 */
type UnsavedTypingKind = 'draft' | 'typing'

export function createUnsavedTypingStore(storage: KeyValueStore) {
  const pendingValues = new Map<string, Partial<Note> | null>()
  let currentWrite: Promise<void> | null = null

  /** Writes the pending values. Each key has only its newest one. */
  async function write() {
    for (const [key, note] of pendingValues) {
      pendingValues.delete(key)
      try {
        if (note) await storage.setItem(key, JSON.stringify(note))
        else await storage.removeItem(key)
      } catch (error) {
        console.warn('Typing could not be kept on the device', error)
      }
    }
    currentWrite = null
  }

  return {
    save(kind: UnsavedTypingKind, userId: string, note: Partial<Note> | null) {
      pendingValues.set(noteStorageKeys[kind](userId), note)
      currentWrite ??= write()
    },
    async read(kind: UnsavedTypingKind, userId: string): Promise<Partial<Note> | null> {
      await currentWrite
      const kept = await readStored(storage, noteStorageKeys[kind](userId))
      return isRecord(kept) ? kept : null
    },
  }
}

export const unsavedTypingStore = createUnsavedTypingStore(keyValueStore)

const isChange = (kept: Partial<Note> | null): kept is NoteChange => typeof kept?.id === 'string'

/** Saves typing that was persisted before the app was terminated. Called when notes are shown again. */
export async function flushUnsavedTyping(
  userId: string,
  updateNote: (change: NoteChange) => Promise<unknown>,
  store = unsavedTypingStore,
) {
  const change = await store.read('typing', userId)
  if (!isChange(change)) return
  await updateNote(change)
  store.save('typing', userId, null)
}
