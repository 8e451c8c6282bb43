import {isRecord} from '@/auth/api/errors'
import {noteStorageKeys} from '@/data/model/noteStorageKeys'
import {createStore} from '@/platform/createStore'
import {createSerialQueue} from '@/platform/createSerialQueue'
import {deviceCrypto} from '@/platform/crypto'
import {synchronousStore, keyValueStore} from '@/platform/keyValue'
import {tabs} from '@/platform/tabs'
import type {SynchronousStore, KeyValueStore, Tabs} from '@/platform/types'
import type {NoteCopy, UnsentEdits} from './messages'
import {createNoteJournal} from './noteJournal'

/** Which page kept something, and in which of its versions. */
interface Version {
  page: string
  version: number
}

/** What one page couldn't send. Each version holds all that the page had, so the last one is enough. */
interface StoredEdits extends UnsentEdits, Version {}

/** As a page hands them over, in one piece. */
interface JournalEdits extends StoredEdits {
  noteId: string
  /** These began the page, so they are in it. */
  replaces: readonly Version[]
}

type StoredEditsByNote = Readonly<Record<string, readonly StoredEdits[]>>

/** What a page has kept since then stays. */
const dropVersions = (kept: readonly StoredEdits[] = [], known: readonly Version[]) =>
  kept.filter(({page, version}) => !known.some(one => one.page === page && one.version >= version))

function change(
  notes: StoredEditsByNote,
  noteId: string,
  edits: readonly StoredEdits[],
): StoredEditsByNote {
  const {[noteId]: _earlier, ...others} = notes
  return edits.length > 0 ? {...others, [noteId]: edits} : others
}

/** Earlier versions of the app kept one page's edits for each note. */
const parseStoredEdits = (value: unknown): readonly StoredEdits[] =>
  Array.isArray(value) ? value : [{...(value as UnsentEdits), page: '', version: 0}]

function parseJournalEdits(text: string): JournalEdits | null {
  try {
    return JSON.parse(text) as JournalEdits
  } catch {
    return null
  }
}

/** What was written in two tabs stands one below the other. */
const concatCopies = (copies: readonly NoteCopy[]): NoteCopy =>
  copies.reduce((first, {title, text, content}) => ({
    title,
    text: `${first.text}\n${text}`,
    content: {...first.content, content: [...first.content.content, ...content.content]},
  }))

/**
 * Edits of shared notes that the service doesn't have yet, kept on the device for each user. A page may end in
 * the same moment, so they are first written down in a journal that takes them at once, and then go over to
 * the storage, which has room for them and takes its time.
 */
export function createUnsentEditsStore(
  storage: KeyValueStore,
  quickStorage: SynchronousStore,
  {runExclusive}: Pick<Tabs, 'runExclusive'>,
) {
  /** The notes that are open here: each page sends its edits itself. */
  const openNotes = createStore<readonly string[]>([])
  const inThisTab = createSerialQueue()
  const journal = createNoteJournal(quickStorage)

  /** One write after the other, in all tabs, or the later one would take back the earlier. */
  const withStorageLock = <Result>(work: () => Promise<Result>): Promise<Result> =>
    inThisTab(() => runExclusive('tandeo.note-unsent-edits', work))

  async function readStored(userId: string): Promise<StoredEditsByNote> {
    const text = await storage.getItem(noteStorageKeys.unsentEdits(userId))
    try {
      const notes: unknown = JSON.parse(text ?? '{}')
      if (!isRecord(notes)) return {}
      return Object.fromEntries(
        Object.entries(notes).map(([id, kept]) => [id, parseStoredEdits(kept)]),
      )
    } catch {
      return {}
    }
  }

  async function write(userId: string, notes: StoredEditsByNote) {
    const key = noteStorageKeys.unsentEdits(userId)
    if (Object.keys(notes).length > 0) await storage.setItem(key, JSON.stringify(notes))
    else await storage.removeItem(key)
  }

  /** With what still stands in the journal, whichever tab wrote it. */
  async function readAll(userId: string): Promise<StoredEditsByNote> {
    let notes = await readStored(userId)
    const entries = journal.read(userId)
    if (entries.length === 0) return notes
    for (const {text} of entries) {
      const hasty = parseJournalEdits(text)
      if (!hasty) continue
      const {noteId, replaces, ...edits} = hasty
      const others = dropVersions(notes[noteId], [...replaces, edits])
      notes = change(notes, noteId, [...others, edits])
    }
    await write(userId, notes)
    for (const entry of entries) journal.remove(entry)
    return notes
  }

  const forget = (userId: string, noteId: string, known: readonly Version[]) =>
    withStorageLock(async () => {
      const notes = await readAll(userId)
      await write(userId, change(notes, noteId, dropVersions(notes[noteId], known)))
    })

  return {
    openNotes: {get: openNotes.get, subscribe: openNotes.subscribe},
    /** Returns how to tell that the note has been closed. */
    open(noteId: string) {
      openNotes.set([...openNotes.get(), noteId])
      return () => openNotes.set(openNotes.get().filter(id => id !== noteId))
    },
    readAll: (userId: string) => withStorageLock(() => readAll(userId)),
    /** The service has these now; what was typed since then is kept. */
    forget,
    /** What one page of a note keeps here. */
    startPage(userId: string, noteId: string) {
      const page = deviceCrypto.randomUUID()
      let version = 0
      let replaces: readonly Version[] = []
      return {
        /** What earlier pages left, to begin with. */
        async begin(): Promise<string[]> {
          const kept = (await withStorageLock(() => readAll(userId)))[noteId] ?? []
          replaces = kept.map(earlier => ({page: earlier.page, version: earlier.version}))
          return kept.map(({update}) => update)
        },
        /** On the device when this returns; settles once the storage has them. */
        async keep(edits: UnsentEdits) {
          version += 1
          const entry: JournalEdits = {noteId, page, version, replaces, ...edits}
          journal.write(userId, `${noteId}.${page}`, JSON.stringify(entry))
          await withStorageLock(() => readAll(userId))
        },
        /** The service has everything. */
        forget: () => forget(userId, noteId, [...replaces, {page, version}]),
      }
    },
    /** For edits that the service will never take: `keep` gets them to read. */
    moveToCopy: (userId: string, noteId: string, keep: (copy: NoteCopy) => Promise<unknown>) =>
      withStorageLock(async () => {
        const notes = await readAll(userId)
        const kept = notes[noteId]
        if (!kept) return
        await keep(concatCopies(kept.map(({copy}) => copy)))
        await write(userId, change(notes, noteId, []))
      }),
    /** The account's data leave the device. */
    removeAll: (userId: string) =>
      withStorageLock(async () => {
        for (const entry of journal.read(userId)) journal.remove(entry)
        await write(userId, {})
      }),
  }
}

export type UnsentEditsStore = ReturnType<typeof createUnsentEditsStore>

export const unsentEdits = createUnsentEditsStore(keyValueStore, synchronousStore, tabs)
