import {isRecord} from '@/auth/api/errors'
import {noteStorageKeys} from '@/data/model/noteStorageKeys'
import {createStore} from '@/platform/createStore'
import {createSerialQueue} from '@/platform/createSerialQueue'
import {deviceCrypto} from '@/platform/crypto'
import {synchronousStore, keyValueStore} from '@/platform/keyValue'
import {browserTabs} from '@/platform/browserTabs'
import type {SynchronousStore, KeyValueStore, Tabs} from '@/platform/types'
import type {NoteCopy, UnsentEdits} from './messages'
import {createNoteJournal} from './noteJournal'

/** Identifies edits by the editor page that saved them and that page's version counter. */
interface Version {
  page: string
  version: number
}

/** Unsent edits of one editor page. Each version includes the page's earlier ones, so only the last is stored. */
interface StoredEdits extends UnsentEdits, Version {}

/** A journal entry: the edits of one editor page, with their note. */
interface JournalEdits extends StoredEdits {
  noteId: string
  /** Edits of earlier pages that this editor page started with. They are included in its own edits. */
  replaces: readonly Version[]
}

type StoredEditsByNote = Readonly<Record<string, readonly StoredEdits[]>>

/** Removes the known versions and older ones of the same pages. Newer ones stay. */
const dropVersions = (kept: readonly StoredEdits[] = [], known: readonly Version[]) =>
  kept.filter(({page, version}) => !known.some(one => one.page === page && one.version >= version))

function setNoteEdits(
  notes: StoredEditsByNote,
  noteId: string,
  edits: readonly StoredEdits[],
): StoredEditsByNote {
  const {[noteId]: _earlier, ...others} = notes
  return edits.length > 0 ? {...others, [noteId]: edits} : others
}

function parseJournalEdits(text: string): JournalEdits | null {
  try {
    return JSON.parse(text) as JournalEdits
  } catch {
    return null
  }
}

/** Concatenates the copies of several tabs into one note. */
const concatCopies = (copies: readonly NoteCopy[]): NoteCopy =>
  copies.reduce((first, {title, text, content}) => ({
    title,
    text: `${first.text}\n${text}`,
    content: {...first.content, content: [...first.content.content, ...content.content]},
  }))

/**
 * Creates the store for unsent edits of shared notes, which are persisted for each user. An editor page can be
 * terminated at any moment, so its edits are first written to a synchronous journal and then moved to the main storage,
 * which is larger but asynchronous.
 */
export function createUnsentEditsStore(
  storage: KeyValueStore,
  quickStorage: SynchronousStore,
  {runExclusive}: Pick<Tabs, 'runExclusive'>,
) {
  /** Notes that are open in this tab. Their pages send the edits themselves. */
  const openNotes = createStore<readonly string[]>([])
  const inThisTab = createSerialQueue()
  const journal = createNoteJournal(quickStorage)

  /** Runs writes one at a time across all tabs, so that none overwrites the result of another. */
  const withStorageLock = <Result>(work: () => Promise<Result>): Promise<Result> =>
    inThisTab(() => runExclusive('tandeo.note-unsent-edits', work))

  async function readStored(userId: string): Promise<StoredEditsByNote> {
    const text = await storage.getItem(noteStorageKeys.unsentEdits(userId))
    try {
      const notes: unknown = JSON.parse(text ?? '{}')
      return isRecord(notes) ? (notes as StoredEditsByNote) : {}
    } catch {
      return {}
    }
  }

  async function write(userId: string, notes: StoredEditsByNote) {
    const key = noteStorageKeys.unsentEdits(userId)
    if (Object.keys(notes).length > 0) await storage.setItem(key, JSON.stringify(notes))
    else await storage.removeItem(key)
  }

  /** Moves all journal entries, including those of other tabs, to the storage and returns everything stored. */
  async function readAll(userId: string): Promise<StoredEditsByNote> {
    let notes = await readStored(userId)
    const entries = journal.read(userId)
    if (entries.length === 0) return notes
    for (const {text} of entries) {
      const journalEdits = parseJournalEdits(text)
      if (!journalEdits) continue
      const {noteId, replaces, ...edits} = journalEdits
      const others = dropVersions(notes[noteId], [...replaces, edits])
      notes = setNoteEdits(notes, noteId, [...others, edits])
    }
    await write(userId, notes)
    for (const entry of entries) journal.remove(entry)
    return notes
  }

  const forget = (userId: string, noteId: string, known: readonly Version[]) =>
    withStorageLock(async () => {
      const notes = await readAll(userId)
      await write(userId, setNoteEdits(notes, noteId, dropVersions(notes[noteId], known)))
    })

  return {
    openNotes: {get: openNotes.get, subscribe: openNotes.subscribe},
    /** Marks the note as open. Returns a function that marks it as closed. */
    open(noteId: string) {
      openNotes.set([...openNotes.get(), noteId])
      return () => openNotes.set(openNotes.get().filter(id => id !== noteId))
    },
    readAll: (userId: string) => withStorageLock(() => readAll(userId)),
    /** Removes edits that the service has confirmed. Newer ones stay. */
    forget,
    /** Returns the functions with which one editor page persists its unsent edits. */
    startPage(userId: string, noteId: string) {
      const page = deviceCrypto.randomUUID()
      let version = 0
      let replaces: readonly Version[] = []
      return {
        /**
         * Returns the unsent edits that earlier editor pages stored for the note. Edits that this page stores replace
         * them.
         */
        async begin(): Promise<string[]> {
          const kept = (await withStorageLock(() => readAll(userId)))[noteId] ?? []
          replaces = kept.map(earlier => ({page: earlier.page, version: earlier.version}))
          return kept.map(({update}) => update)
        },
        /**
         * The edits are in the journal as soon as this returns. The promise resolves once they are in the main storage.
         */
        async keep(edits: UnsentEdits) {
          version += 1
          const entry: JournalEdits = {noteId, page, version, replaces, ...edits}
          journal.write(userId, `${noteId}.${page}`, JSON.stringify(entry))
          await withStorageLock(() => readAll(userId))
        },
        /** Called when the service has confirmed all edits. */
        forget: () => forget(userId, noteId, [...replaces, {page, version}]),
      }
    },
    /** Returns the note's edits as a copy, or null. They stay stored. */
    readCopy: (userId: string, noteId: string) =>
      withStorageLock(async () => {
        const kept = (await readAll(userId))[noteId]
        return kept ? concatCopies(kept.map(({copy}) => copy)) : null
      }),
    /** Removes edits that the service permanently refuses, after `keep` has saved them as a copy. */
    moveToCopy: (userId: string, noteId: string, keep: (copy: NoteCopy) => Promise<unknown>) =>
      withStorageLock(async () => {
        const notes = await readAll(userId)
        const kept = notes[noteId]
        if (!kept) return
        await keep(concatCopies(kept.map(({copy}) => copy)))
        await write(userId, setNoteEdits(notes, noteId, []))
      }),
    /** Called when the account's data is removed from the device. */
    removeAll: (userId: string) =>
      withStorageLock(async () => {
        for (const entry of journal.read(userId)) journal.remove(entry)
        await write(userId, {})
      }),
  }
}

export type UnsentEditsStore = ReturnType<typeof createUnsentEditsStore>

export const unsentEdits = createUnsentEditsStore(keyValueStore, synchronousStore, browserTabs)
