import {ApiError} from '@/auth/api/errors'
import {hasMeaningfulNoteContent} from '@/data/model/noteContent'
import {getEntityServerUpdatedAt} from '@/data/model/syncState'
import type {Note, NoteContent} from '@/data/types'
import {createStore} from '@/platform/createStore'
import type {Clock} from '@/platform/types'
import {buildSnapshot, getInitialContent, getPersistableNoteContent, isCallNote} from '../content'
import {isDraftNoteId} from '../draftNote'
import type {NoteCopy} from '../kit/messages'
import type {EditorHandle} from '../kit/types'
import {createLocalWriteHistory, isSameDocument} from './localWriteHistory'

/**
 * Keeps what is typed in one open note: what of it is new, when it is saved, and what happens when the
 * note changes on another device meanwhile.
 */

export const AUTOSAVE_MS = 900
/** A page that takes longer to answer has to do with what it reported last. */
const PAGE_TIMEOUT_MS = 450
/** What was typed last is only there: a long note on a slow phone gets the time that it needs. */
const UNREAD_CHANGES_TIMEOUT_MS = 10_000
const LONGEST_RETRY_MS = 60_000

export interface WrittenNote extends NoteCopy {
  pinned: boolean
}

export type NoteChange = Partial<Note> & {id: string}

type SaveStatus = 'saved' | 'saving' | 'error'

/** With the document and the text as the page reported them last, or as the sheet itself put them there. */
interface NoteAutosaverState extends WrittenNote {
  saveStatus: SaveStatus
  /** Something was typed in the user's own editor since the note was opened. */
  hasLocalEdits: boolean
}

export interface WriterNeeds {
  clock: Clock
  canEdit: () => boolean
  /** The text of a shared note reaches the service through the editor's page, not through here. */
  isShared: () => boolean
  /** The note as the store has it now. */
  getStored: () => Note | undefined
  updateNote: (change: NoteChange) => Promise<Note>
  onNoteUpdated: (note: Note) => void
  /** The service refused the user. */
  onForbidden: () => void
  /** Keeps on the device the change that isn't saved yet, in case the app ends; null when there is none. */
  persistUnsaved: (unsaved: NoteChange | null) => void
}

export type NoteAutosaver = ReturnType<typeof createNoteAutosaver>

/** `isRestored`: the note comes with typing that was never saved. */
export function createNoteAutosaver(note: Note, needs: WriterNeeds, isRestored = false) {
  const {clock} = needs
  const isDraft = isDraftNoteId(note.id)
  const start = getInitialContent(note)
  const startHasContent = hasMeaningfulNoteContent(getPersistableNoteContent(start))
  const state = createStore<NoteAutosaverState>({
    title: note.title ?? '',
    content: start,
    text: note.text ?? '',
    pinned: note.pinned === true,
    saveStatus: 'saved',
    hasLocalEdits: isRestored,
  })
  const change = (next: Partial<NoteAutosaverState>) => {
    const before = state.get()
    const names = Object.keys(next) as (keyof NoteAutosaverState)[]
    if (names.some(name => next[name] !== before[name])) state.set({...before, ...next})
  }

  const current = (): WrittenNote => {
    const {title, content, text, pinned} = state.get()
    return {title, content, text, pinned}
  }
  const persistable = (written: WrittenNote): WrittenNote => ({
    ...written,
    content: getPersistableNoteContent(written.content),
  })
  const snapshotOf = ({title, content, text, pinned}: WrittenNote) =>
    buildSnapshot(title, content, text, pinned)

  let saved = persistable(current())
  let savedSnapshot = isRestored ? '' : snapshotOf(saved)
  const setSaved = (written: WrittenNote) => {
    saved = written
    savedSnapshot = snapshotOf(written)
  }
  const hasUnsaved = () => snapshotOf(persistable(current())) !== savedSnapshot
  /** A pin alone is no typing that could get lost when others write in the note, too. */
  const isRewritten = (written: NoteCopy) =>
    snapshotOf(persistable({...written, pinned: saved.pinned})) !== savedSnapshot

  let hasReport = false
  let isOver = false
  let editor: EditorHandle | undefined
  let timer: unknown
  let failures = 0

  const localWrites = createLocalWriteHistory(note)
  let base = getEntityServerUpdatedAt(note)
  /** The version that the typing builds on: the store's newest, unless somebody else wrote that. */
  function findBaseVersion() {
    const stored = needs.getStored()
    if (stored && localWrites.has(stored)) base = getEntityServerUpdatedAt(stored)
    return base
  }

  let isKept = false
  const keep = (unsaved: NoteChange) => {
    isKept = true
    needs.persistUnsaved(unsaved)
  }
  /** Words that were taken back must not return after a restart. */
  const clearPersisted = () => {
    if (!isKept || isDraft) return
    isKept = false
    needs.persistUnsaved(null)
  }

  const cancelTimer = () => {
    clock.clearTimeout(timer)
    timer = undefined
  }

  /** Saves what was changed once the user pauses. */
  function scheduleAutosave() {
    cancelTimer()
    if (isOver || !needs.canEdit()) return
    if (!hasUnsaved()) {
      clearPersisted()
      return change({saveStatus: 'saved'})
    }
    if (!needs.isShared()) {
      keep(toChange(persistable(current())))
      if (!state.get().hasLocalEdits) change({hasLocalEdits: isRewritten(current())})
    }
    if (isDraft) {
      // A draft has no other place than the device until the user creates the note.
      setSaved(persistable(current()))
      return change({saveStatus: 'saved'})
    }
    const pause = Math.min(AUTOSAVE_MS * 2 ** failures, LONGEST_RETRY_MS)
    timer = clock.setTimeout(() => void save(), pause)
  }

  async function savePin({pinned}: WrittenNote) {
    if (pinned !== saved.pinned) {
      needs.onNoteUpdated(await needs.updateNote({id: note.id, pinned}))
    }
  }

  function toChange({title, content, text: typed, pinned}: WrittenNote): NoteChange {
    const known = needs.getStored() ?? note
    const serverUpdatedAt = findBaseVersion()
    // The text of a call is its transcript, which nobody types.
    const text = isCallNote(known) ? (known.text ?? '') : typed
    const from = serverUpdatedAt === null ? {} : {serverUpdatedAt}
    return {id: note.id, title, content, text, summary: known.summary, pinned, ...from}
  }

  async function savePersonal(written: WrittenNote) {
    const update = toChange(written)
    localWrites.add(written)
    try {
      needs.onNoteUpdated(await needs.updateNote(update))
    } catch (error) {
      // The host goes on showing what was typed.
      const known = needs.getStored() ?? note
      const updatedAt = new Date(clock.now()).toISOString()
      const serverUpdatedAt = known.serverUpdatedAt ?? known.updatedAt
      needs.onNoteUpdated({...known, ...update, updatedAt, serverUpdatedAt})
      throw error
    }
  }

  /** False when the note doesn't count as saved. Never fails. */
  async function save(given: WrittenNote = current()): Promise<boolean> {
    cancelTimer()
    if (!needs.canEdit()) {
      change({saveStatus: 'error'})
      return false
    }
    change({content: given.content, text: given.text})
    const isShared = needs.isShared()
    const written = persistable(given)
    if (snapshotOf(written) === savedSnapshot) {
      clearPersisted()
      change({saveStatus: 'saved'})
      return true
    }
    change({saveStatus: 'saving'})
    try {
      if (isDraft) keep(toChange(written))
      else if (isShared) await savePin(written)
      else await savePersonal(written)
    } catch (error) {
      console.warn('The note could not be saved', error)
      if (error instanceof ApiError && error.status === 403) needs.onForbidden()
      change({saveStatus: 'error'})
      failures += 1
      if (!isOver) scheduleAutosave()
      return false
    }
    failures = 0
    setSaved(written)
    change({saveStatus: 'saved'})
    // What was typed or taken back meanwhile is saved next.
    if (hasUnsaved()) scheduleAutosave()
    else clearPersisted()
    return true
  }

  /** What stands in the page now, or what it said last when it doesn't answer in time. */
  async function readLatest(): Promise<WrittenNote> {
    cancelTimer()
    const read = await readPage().catch(() => null)
    if (read) change(read)
    return current()
  }

  /** Fails when the page has gone or takes too long. */
  function readPage(): Promise<{content: NoteContent; text: string}> {
    if (!editor) return Promise.reject(new Error('There is no editor'))
    const {getJSON, getText} = editor
    return new Promise((resolve, reject) => {
      const patience = clock.setTimeout(
        () => reject(new Error('Editor snapshot timeout')),
        editor?.hasUnreadChanges() ? UNREAD_CHANGES_TIMEOUT_MS : PAGE_TIMEOUT_MS,
      )
      Promise.all([getJSON(), getText()])
        .then(([content, text]) => resolve({content, text}), reject)
        .finally(() => clock.clearTimeout(patience))
    })
  }

  /** Another device has changed the note. Unsaved typing stays; saving it brings up the conflict. */
  async function applyRemoteChange(stored: Note) {
    // The last letters may not have been reported yet.
    await readLatest()
    if (isOver || stored !== needs.getStored() || needs.isShared()) return
    if (hasUnsaved()) return scheduleAutosave()
    const {title, pinned, content: known} = state.get()
    const content = getInitialContent(stored)
    let shown: Pick<NoteCopy, 'content' | 'text'> | null = {content, text: stored.text}
    // The page writes some documents differently, which is no typing that would keep out the next text.
    if (editor && !isSameDocument(content, known))
      shown = await editor.replaceContentIfUnchanged(known, content).catch(() => null)
    if (isOver) return
    // A letter came first, or another page.
    if (!shown) return applyRemoteChange(stored)
    const isRenamed = state.get().title !== title
    localWrites.beginWith(stored)
    setSaved(persistable({...shown, title: stored.title, pinned}))
    change(isRenamed ? shown : {...shown, title: stored.title})
    if (hasUnsaved()) scheduleAutosave()
  }

  return {
    get: state.get,
    subscribe: state.subscribe,
    noteId: note.id,
    isDraft,
    connect(next: EditorHandle) {
      editor = next
    },
    current,
    scheduleAutosave,
    save,
    readLatest,
    readPage,
    /** Whether the page has shown the note; until then it may only have been renamed or pinned. */
    hasReport: () => hasReport,
    /** Whether the user has typed anything since the note was opened. */
    isChanged: (written: NoteCopy) => state.get().hasLocalEdits || isRewritten(written),
    /** Takes over what was read from the page. */
    applyPageContent: ({title, content, text}: NoteCopy) => change({title, content, text}),

    /** What the page says stands in it. */
    handlePageReport(content: NoteContent, text: string) {
      const isEmpty = !hasMeaningfulNoteContent(getPersistableNoteContent(content))
      // The page hasn't shown the note yet.
      if (!hasReport && startHasContent && isEmpty) return scheduleAutosave()
      const isFirst = !hasReport
      hasReport = true
      change({content, text})
      // The page writes some documents differently, which is no change of the user's.
      if (isFirst && !isRestored) setSaved(persistable({...saved, content, text}))
      scheduleAutosave()
    },
    rename(title: string) {
      change({title, saveStatus: 'saving'})
      scheduleAutosave()
    },
    /** Somebody else renamed the shared note. */
    applyRemoteTitle(title: string) {
      change({title})
      setSaved({...saved, title})
    },
    togglePinned() {
      change({pinned: !state.get().pinned})
      scheduleAutosave()
    },
    /** Puts another document into the page; it is saved like typing. */
    replaceContent(content: NoteContent) {
      editor?.setContent(content)
      change({content, saveStatus: 'saving'})
      scheduleAutosave()
    },

    /** The store's note may have changed. */
    checkForRemoteChange() {
      const stored = needs.getStored()
      if (!stored || isOver || isDraft) return
      const pinned = stored.pinned === true
      if (pinned !== saved.pinned && state.get().pinned === saved.pinned) {
        change({pinned})
        setSaved({...saved, pinned})
      }
      if (!needs.isShared() && !localWrites.has(stored)) void applyRemoteChange(stored)
    },

    /** Saves at once what is known of the typing. */
    flush: async (): Promise<boolean> => {
      if (isOver || !needs.canEdit() || !hasUnsaved()) return true
      // On the device first: an app that ends now may not get as far as saving.
      scheduleAutosave()
      return save()
    },
    /** Nothing is saved any more. */
    end() {
      isOver = true
      cancelTimer()
    },
    /** The note has been created, or nobody wants it. */
    discard() {
      isOver = true
      cancelTimer()
      needs.persistUnsaved(null)
    },
  }
}
