import {noteStorageKeys} from '@/data/model/noteStorageKeys'
import type {SynchronousStore} from '@/platform/types'

interface JournalEntry {
  key: string
  text: string
}

/** Takes what can't wait for the storage. It has little room, so nothing stays in it for long. */
export function createNoteJournal(storage: SynchronousStore) {
  /** What it has no room for, or doesn't take at all, lasts as long as the app. */
  const inMemory = new Map<string, string>()
  const beginning = (userId: string) => `${noteStorageKeys.unsentEdits(userId)}.`

  /** On a phone the account's own documents stand there, too, so only names are listed. */
  function listKeys(): string[] {
    try {
      return storage.keys()
    } catch {
      return []
    }
  }

  return {
    /** Takes the place of an earlier entry under that name. */
    write(userId: string, name: string, text: string) {
      const key = beginning(userId) + name
      inMemory.delete(key)
      try {
        storage.setItem(key, text)
      } catch {
        inMemory.set(key, text)
      }
    },
    read: (userId: string): JournalEntry[] =>
      [...new Set([...listKeys(), ...inMemory.keys()])]
        .filter(key => key.startsWith(beginning(userId)))
        .map(key => ({key, text: inMemory.get(key) ?? storage.getItem(key) ?? ''})),
    /** Unless there is a newer one under its name. */
    remove({key, text}: JournalEntry) {
      const isInMemory = inMemory.get(key) === text
      if (isInMemory) inMemory.delete(key)
      if (listKeys().includes(key) && (isInMemory || storage.getItem(key) === text))
        storage.removeItem(key)
    },
  }
}
