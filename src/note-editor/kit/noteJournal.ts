import {noteStorageKeys} from '@/data/model/noteStorageKeys'
import type {SynchronousStore} from '@/platform/types'

interface JournalEntry {
  key: string
  text: string
}

/**
 * Creates a journal of unsent edits in synchronous storage, so that they survive even if the app is terminated right
 * after. That storage is small, so entries are soon moved to the main storage.
 */
export function createNoteJournal(storage: SynchronousStore) {
  /** Entries that the storage rejected, for example because it is full. They are lost when the app is terminated. */
  const inMemory = new Map<string, string>()
  const getKeyPrefix = (userId: string) => `${noteStorageKeys.unsentEdits(userId)}.`

  /** Lists keys without reading values: on mobile this storage also holds the account's documents, which are large. */
  function listKeys(): string[] {
    try {
      return storage.keys()
    } catch {
      return []
    }
  }

  return {
    /** Replaces an earlier entry with the same name. */
    write(userId: string, name: string, text: string) {
      const key = getKeyPrefix(userId) + name
      inMemory.delete(key)
      try {
        storage.setItem(key, text)
      } catch {
        inMemory.set(key, text)
      }
    },
    read: (userId: string): JournalEntry[] =>
      [...new Set([...listKeys(), ...inMemory.keys()])]
        .filter(key => key.startsWith(getKeyPrefix(userId)))
        .map(key => ({key, text: inMemory.get(key) ?? storage.getItem(key) ?? ''})),
    /** Removes the entry unless a newer one with the same name has replaced it. */
    remove({key, text}: JournalEntry) {
      const isInMemory = inMemory.get(key) === text
      if (isInMemory) inMemory.delete(key)
      if (listKeys().includes(key) && (isInMemory || storage.getItem(key) === text))
        storage.removeItem(key)
    },
  }
}
