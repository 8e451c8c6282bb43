import {noteKeys} from '@/data/model/noteKeys'
import type {FirstFrameStore} from '@/platform/types'

interface JournalEntry {
  key: string
  text: string
}

/** Takes what can't wait for the storage. It has little room, so nothing stays in it for long. */
export function createNoteJournal(storage: FirstFrameStore) {
  /** What it has no room for lasts as long as the app. */
  const large = new Map<string, string>()
  const beginning = (userId: string) => `${noteKeys.unsentEdits(userId)}.`

  return {
    /** Takes the place of an earlier entry under that name. */
    write(userId: string, name: string, text: string) {
      const key = beginning(userId) + name
      large.delete(key)
      try {
        storage.setItem(key, text)
      } catch {
        large.set(key, text)
      }
    },
    read(userId: string): JournalEntry[] {
      const keys = new Set([...storage.keys(), ...large.keys()])
      return [...keys]
        .filter(key => key.startsWith(beginning(userId)))
        .map(key => ({key, text: large.get(key) ?? storage.getItem(key) ?? ''}))
    },
    /** Unless there is a newer one under its name. */
    remove({key, text}: JournalEntry) {
      if (large.get(key) === text) {
        large.delete(key)
        storage.removeItem(key)
      } else if (storage.getItem(key) === text) storage.removeItem(key)
    },
  }
}
