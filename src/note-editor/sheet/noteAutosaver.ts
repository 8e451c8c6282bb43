import {ApiError} from '@/auth/api/errors'
import {hasMeaningfulNoteContent} from '@/data/model/noteContent'
import {getEntityServerUpdatedAt} from '@/data/model/syncState'
import type {Note, NoteContent} from '@/data/types'
import {createStore} from '@/platform/createStore'
import type {Clock} from '@/platform/types'
import {getInitialContent, getPersistableNoteContent, isCallNote} from '../content'
import {isDraftNoteId} from '../draftNote'
import type {NoteCopy, PageContent} from '../kit/messages'
import type {EditorHandle} from '../kit/types'
import {createLocalWriteHistory, isSameDocument} from './localWriteHistory'

/**
 * Saves the edits of one open note: detects what has changed, debounces saving, and handles changes made on another
 * device meanwhile.
 */

export const AUTOSAVE_MS = 900
/** If the editor page doesn't answer within this time, its last reported content is used. */
const PAGE_TIMEOUT_MS = 450
/**
 * Timeout while the editor page has unread changes, which would be lost. A slow phone needs this long for a long note.
 */
const UNREAD_CHANGES_TIMEOUT_MS = 10_000
const MAX_RETRY_DELAY_MS = 60_000

export interface EditedNote extends NoteCopy {
  pinned: boolean
}

export type NoteChange = Partial<Note> & {id: string}

type SaveStatus = 'saved' | 'saving' | 'error'

/** `content` and `text` are what the editor page last reported or the sheet last set. */
interface NoteAutosaverState extends EditedNote {
  saveStatus: SaveStatus
  /** Whether the user has changed the title or content since the note was opened. */
  hasLocalEdits: boolean
}

export interface NoteAutosaverOptions {
  clock: Clock
  editor: EditorHandle
  canEdit: () => boolean
  /** Whether the note is shared. The editor page then sends its text to the service, so it isn't saved here. */
  isShared: () => boolean
  /** Returns the store's current version of the note. */
  getStored: () => Note | undefined
  updateNote: (change: NoteChange) => Promise<Note>
  onNoteUpdated: (note: Note) => void
  /** Called when the service refuses a save with 403. */
  onForbidden: () => void
  /** Persists the unsaved change on the device in case the app is terminated; null removes it. */
  persistUnsaved: (unsaved: NoteChange | null) => void
}

export type NoteAutosaver = ReturnType<typeof createNoteAutosaver>

export function createNoteAutosaver(note: Note, options: NoteAutosaverOptions) {
  const {clock, editor} = options
  const isDraft = isDraftNoteId(note.id)
  const state = createStore<NoteAutosaverState>({
    title: note.title ?? '',
    content: getInitialContent(note),
    text: note.text ?? '',
    pinned: note.pinned === true,
    saveStatus: 'saved',
    hasLocalEdits: false,
  })
  const {change} = state

  const current = (): EditedNote => {
    const {title, content, text, pinned} = state.get()
    return {title, content, text, pinned}
  }
  const persistable = (written: EditedNote): EditedNote => ({
    ...written,
    content: getPersistableNoteContent(written.content),
  })
  /** Serializes what is saved, so that two versions can be compared. */
  const snapshotOf = ({title, content, text, pinned}: EditedNote) =>
    JSON.stringify({title, content, text, pinned})

  let saved = persistable(current())
  let savedSnapshot = snapshotOf(saved)
  const setSaved = (written: EditedNote) => {
    saved = written
    savedSnapshot = snapshotOf(written)
  }
  const hasUnsaved = () => snapshotOf(persistable(current())) !== savedSnapshot
  /**
   * Returns whether title or content differ from the saved version. A changed pin doesn't count, because it can't
   * conflict with other edits.
   */
  const isTextChanged = (written: NoteCopy) =>
    snapshotOf(persistable({...written, pinned: saved.pinned})) !== savedSnapshot

  let hasReport = false
  let hasEnded = false
  let timer: unknown
  let failures = 0

  const localWrites = createLocalWriteHistory(note)
  let base = getEntityServerUpdatedAt(note)
  /** Returns the version on which the local edits are based: the store's newest, unless another device wrote it. */
  function findBaseVersion() {
    const stored = options.getStored()
    if (stored && localWrites.has(stored)) base = getEntityServerUpdatedAt(stored)
    return base
  }

  let isPersisted = false
  const persistUnsaved = (unsaved: NoteChange) => {
    isPersisted = true
    options.persistUnsaved(unsaved)
  }
  /** Removes the persisted change, so that undone typing doesn't return after a restart. */
  const clearPersisted = () => {
    if (!isPersisted || isDraft) return
    isPersisted = false
    options.persistUnsaved(null)
  }

  const cancelTimer = () => {
    clock.clearTimeout(timer)
    timer = undefined
  }

  /** Debounces saving until the user pauses. */
  function scheduleAutosave() {
    cancelTimer()
    if (hasEnded || !options.canEdit()) return
    if (!hasUnsaved()) {
      clearPersisted()
      return change({saveStatus: 'saved'})
    }
    if (!options.isShared()) {
      persistUnsaved(toChange(persistable(current())))
      if (!state.get().hasLocalEdits) change({hasLocalEdits: isTextChanged(current())})
    }
    if (isDraft) {
      // A draft is only stored on the device until the user creates the note.
      setSaved(persistable(current()))
      return change({saveStatus: 'saved'})
    }
    const delay = Math.min(AUTOSAVE_MS * 2 ** failures, MAX_RETRY_DELAY_MS)
    timer = clock.setTimeout(() => void save(), delay)
  }

  async function savePin({pinned}: EditedNote) {
    if (pinned !== saved.pinned) {
      options.onNoteUpdated(await options.updateNote({id: note.id, pinned}))
    }
  }

  function toChange({title, content, text: typed, pinned}: EditedNote): NoteChange {
    const known = options.getStored() ?? note
    const serverUpdatedAt = findBaseVersion()
    // The text of a call note is its transcript, which can't be edited.
    const text = isCallNote(known) ? (known.text ?? '') : typed
    const from = serverUpdatedAt === null ? {} : {serverUpdatedAt}
    return {id: note.id, title, content, text, summary: known.summary, pinned, ...from}
  }

  async function savePersonal(written: EditedNote) {
    const update = toChange(written)
    localWrites.add(written)
    try {
      options.onNoteUpdated(await options.updateNote(update))
    } catch (error) {
      // The parent keeps showing the typed text.
      const known = options.getStored() ?? note
      const updatedAt = new Date(clock.now()).toISOString()
      const serverUpdatedAt = known.serverUpdatedAt ?? known.updatedAt
      options.onNoteUpdated({...known, ...update, updatedAt, serverUpdatedAt})
      throw error
    }
  }

  /** Returns whether the note is saved. Never rejects. */
  async function save(): Promise<boolean> {
    cancelTimer()
    if (!options.canEdit()) {
      change({saveStatus: 'error'})
      return false
    }
    const written = persistable(current())
    if (snapshotOf(written) === savedSnapshot) {
      clearPersisted()
      change({saveStatus: 'saved'})
      return true
    }
    change({saveStatus: 'saving'})
    try {
      // Without the text, a changed pin can't conflict with what another device has typed.
      if (options.isShared() || !isTextChanged(written)) await savePin(written)
      else await savePersonal(written)
    } catch (error) {
      console.warn('The note could not be saved', error)
      if (error instanceof ApiError && error.status === 403) options.onForbidden()
      change({saveStatus: 'error'})
      failures += 1
      if (!hasEnded) scheduleAutosave()
      return false
    }
    failures = 0
    setSaved(written)
    change({saveStatus: 'saved'})
    // Save changes made in the meantime.
    if (hasUnsaved()) scheduleAutosave()
    else clearPersisted()
    return true
  }

  /** Applies content that was read from the editor page. */
  const applyPageContent = ({content, text}: PageContent) => change({content, text})

  /** Returns the editor page's current content, or its last reported one if it doesn't answer in time. */
  async function readLatest(): Promise<EditedNote> {
    cancelTimer()
    const read = await readPage().catch(() => null)
    if (read) applyPageContent(read)
    return current()
  }

  /** Rejects when the editor page is unloaded or doesn't answer in time. */
  function readPage(): Promise<PageContent> {
    return new Promise((resolve, reject) => {
      const timeout = clock.setTimeout(
        () => reject(new Error('Editor snapshot timeout')),
        editor.hasUnreadChanges() ? UNREAD_CHANGES_TIMEOUT_MS : PAGE_TIMEOUT_MS,
      )
      editor
        .readNote()
        .then(resolve, reject)
        .finally(() => clock.clearTimeout(timeout))
    })
  }

  /** Applies a change made on another device. Unsaved typing is kept; saving it causes a conflict. */
  async function applyRemoteChange(stored: Note) {
    // The last typed letters may not have been reported yet.
    await readLatest()
    if (hasEnded || stored !== options.getStored() || options.isShared()) return
    if (hasUnsaved()) return scheduleAutosave()
    const {title, pinned, content: known} = state.get()
    const content = getInitialContent(stored)
    let shown: PageContent | null = {content, text: stored.text}
    // The editor page normalizes some documents. Using its version keeps that from counting as typing, which would
    // block the next remote change.
    if (!isSameDocument(content, known))
      shown = await editor.replaceContentIfUnchanged(known, content).catch(() => null)
    if (hasEnded) return
    // The user typed meanwhile, or the editor page was reloaded, so try again with the current content.
    if (!shown) return applyRemoteChange(stored)
    const isRenamed = state.get().title !== title
    localWrites.resetTo(stored)
    setSaved(persistable({...shown, title: stored.title, pinned}))
    change(isRenamed ? shown : {...shown, title: stored.title})
    if (hasUnsaved()) scheduleAutosave()
  }

  return {
    get: state.get,
    subscribe: state.subscribe,
    noteId: note.id,
    isDraft,
    current,
    scheduleAutosave,
    save,
    readLatest,
    readPage,
    /** Whether the editor page has loaded the note. Before that, only title and pin can have changed. */
    hasReport: () => hasReport,
    /** Returns whether the user has changed the title or content since the note was opened. */
    isChanged: (written: NoteCopy) => state.get().hasLocalEdits || isTextChanged(written),
    applyPageContent,

    /** Handles the content that the editor page reports. */
    handlePageReport(content: NoteContent, text: string) {
      const isFirst = !hasReport
      const isEmpty = !hasMeaningfulNoteContent(getPersistableNoteContent(content))
      // The page hasn't loaded the note's content yet.
      if (isFirst && hasMeaningfulNoteContent(saved.content) && isEmpty) return scheduleAutosave()
      hasReport = true
      change({content, text})
      // The editor page normalizes some documents when it loads them, which is no edit by the user.
      if (isFirst) setSaved(persistable({...saved, content, text}))
      scheduleAutosave()
    },
    rename(title: string) {
      change({title, saveStatus: 'saving'})
      scheduleAutosave()
    },
    /** Applies a title that another user gave the shared note. */
    applyRemoteTitle(title: string) {
      change({title})
      setSaved({...saved, title})
    },
    togglePinned() {
      change({pinned: !state.get().pinned})
      scheduleAutosave()
    },
    /** Replaces the editor page's document. The change is saved like typing. */
    replaceContent(content: NoteContent) {
      editor.setContent(content)
      change({content, saveStatus: 'saving'})
      scheduleAutosave()
    },

    /** Called when the store's note may have changed. */
    checkForRemoteChange() {
      const stored = options.getStored()
      if (!stored || hasEnded || isDraft) return
      const pinned = stored.pinned === true
      if (pinned !== saved.pinned && state.get().pinned === saved.pinned) {
        change({pinned})
        setSaved({...saved, pinned})
      }
      if (!options.isShared() && !localWrites.has(stored)) void applyRemoteChange(stored)
    },

    /** Saves the last reported edits immediately. */
    flush: async (): Promise<boolean> => {
      if (hasEnded || !options.canEdit() || !hasUnsaved()) return true
      // Persist on the device first, because the app may be terminated before the save starts.
      scheduleAutosave()
      return save()
    },
    /** Stops saving. */
    end() {
      hasEnded = true
      cancelTimer()
    },
    /** Removes the persisted edits, because the draft was created or the edits were discarded. */
    discard() {
      hasEnded = true
      cancelTimer()
      options.persistUnsaved(null)
    },
  }
}
