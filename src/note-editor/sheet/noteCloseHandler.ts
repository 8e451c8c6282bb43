import type {Note} from '@/data/types'
import {getPersistableNoteContent, hasNotePayload} from '../content'
import {noteEditorCopy} from '../copy'
import {type PendingInsertion, pendingInsertionCopy} from '../toolbar/copy'
import type {NoteAutosaver, EditedNote} from './noteAutosaver'

/** Closes, creates, discards or deletes the open note. Only one of these runs at a time. */

export interface ConfirmationPrompt {
  title: string
  body: string
  /** Label of the button that changes nothing. Dismissing the dialog counts as pressing it. */
  cancel: string
  confirm: string
}

export interface NoteCloseOptions {
  autosaver: NoteAutosaver
  canEdit: () => boolean
  canDelete: () => boolean
  /** Whether the latest text exists only on this device and can't be saved, so that it must be saved as a copy. */
  mustSaveCopy: () => boolean
  saveCopy: (written: EditedNote) => Promise<void>
  /** Creates a new note from the user's edits if access to this note was lost. */
  moveCopyToNewNote: () => Promise<void>
  /** Resolves when a recording that has just been finished is in the note, or after a few seconds. */
  waitForRecording: () => Promise<void>
  /** Returns a recording or file that isn't in the note yet and would be lost, or null. */
  getUnfinished: () => PendingInsertion | null
  ask: (question: ConfirmationPrompt) => Promise<boolean>
  /** Moves the focus back to the note's text. */
  focusText: () => void
  showMessage: (title: string, body: string) => void
  /** Closes the sheet. Resolves after the closing animation. */
  dismiss: () => Promise<void>
  createNote: ((note: Partial<Note>) => Promise<Note>) | undefined
  /** The workspace in which a draft is created. */
  workspaceId: () => string | null
  deleteNote: (noteId: string) => Promise<void>
  onClose: () => void
  onDeleted: (noteId: string) => void
}

const hasPayload = ({title, text, content}: EditedNote) =>
  hasNotePayload(title, text, getPersistableNoteContent(content))

export function createNoteCloseHandler(options: NoteCloseOptions) {
  const {autosaver} = options
  let isBusy = false
  let hasFailed = false

  /** Runs one action at a time. Returns false if another one is running. */
  async function runExclusively(run: () => Promise<boolean>): Promise<boolean> {
    if (isBusy) return false
    isBusy = true
    try {
      return await run()
    } finally {
      isBusy = false
    }
  }

  /** Returns false if the user wants to wait for a pending recording or upload. */
  async function confirmDiscardPendingInsertion(): Promise<boolean> {
    await options.waitForRecording()
    const unfinished = options.getUnfinished()
    if (!unfinished) return true
    return options.ask({...pendingInsertionCopy[unfinished], cancel: noteEditorCopy.stay})
  }

  async function leave(): Promise<true> {
    await options.dismiss()
    options.onClose()
    return true
  }

  async function saveCopyAndLeave(written: EditedNote) {
    try {
      await options.saveCopy(written)
    } catch (error) {
      console.warn('The copy of a note could not be kept', error)
      options.showMessage(noteEditorCopy.saveFailed, noteEditorCopy.joinFailed)
      return false
    }
    // The copy replaces the edits that couldn't be saved.
    autosaver.discard()
    return leave()
  }

  async function saveAndLeave() {
    if (await autosaver.save()) return leave()
    // After a second failure, save a copy and close. Otherwise a permanent refusal would keep the sheet open forever.
    if (hasFailed) return saveCopyAndLeave(autosaver.current())
    hasFailed = true
    options.showMessage(noteEditorCopy.saveFailed, noteEditorCopy.closeRetry)
    return false
  }

  function keepEditing(): false {
    options.focusText()
    return false
  }

  async function closeDraft(written: EditedNote) {
    const isDiscarded =
      !hasPayload(written) ||
      (await options.ask({
        title: noteEditorCopy.deleteDraftTitle,
        body: noteEditorCopy.deleteDraftBody,
        cancel: noteEditorCopy.continueEditing,
        confirm: noteEditorCopy.deleteDraft,
      }))
    if (!isDiscarded) return keepEditing()
    autosaver.discard()
    return leave()
  }

  async function deleteEmptied() {
    const isWanted = await options.ask({
      title: noteEditorCopy.deleteEmptyTitle,
      body: noteEditorCopy.deleteEmptyBody,
      cancel: noteEditorCopy.stay,
      confirm: noteEditorCopy.delete,
    })
    if (!isWanted) return keepEditing()
    try {
      await options.deleteNote(autosaver.noteId)
    } catch (error) {
      console.warn('An emptied note could not be deleted', error)
      options.showMessage(noteEditorCopy.deleteFailed, noteEditorCopy.closeRetry)
      return false
    }
    return leaveDeleted()
  }

  async function leaveDeleted(): Promise<true> {
    autosaver.discard()
    await options.dismiss()
    options.onDeleted(autosaver.noteId)
    return true
  }

  /** The user may have typed until the note became read-only a moment ago. */
  async function closeReadOnly(): Promise<boolean> {
    // The editor page saves a shared note's unsent edits on the device before it answers.
    const written = autosaver.hasReport() ? await autosaver.readLatest() : autosaver.current()
    if (!options.mustSaveCopy()) await options.moveCopyToNewNote()
    // Without edits, a copy would only repeat the note.
    else if (autosaver.isChanged(written)) return saveCopyAndLeave(written)
    return leave()
  }

  async function close(): Promise<boolean> {
    if (!autosaver.isDraft && !options.canEdit()) return closeReadOnly()
    // The editor page never loaded the note, so only its title or pin can have changed.
    if (!autosaver.isDraft && !autosaver.hasReport()) return saveAndLeave()
    const written = await autosaver.readLatest()
    if (autosaver.isDraft) return closeDraft(written)
    return hasPayload(written) || !options.canDelete() ? saveAndLeave() : deleteEmptied()
  }

  async function create(): Promise<boolean> {
    const {createNote} = options
    if (!createNote) {
      options.showMessage(noteEditorCopy.createFailed, noteEditorCopy.tryAgain)
      return false
    }
    const written = await autosaver.readLatest()
    if (!hasPayload(written)) {
      options.showMessage(noteEditorCopy.addContentTitle, noteEditorCopy.addContentBody)
      return false
    }
    const {title, content, text, pinned} = written
    try {
      const workspaceId = options.workspaceId()
      const stored = getPersistableNoteContent(content)
      await createNote({title, content: stored, text, pinned, workspaceId})
    } catch (error) {
      console.warn('A note could not be created', error)
      options.showMessage(noteEditorCopy.createFailed, noteEditorCopy.checkConnection)
      return false
    }
    autosaver.discard()
    return leave()
  }

  return {
    /** Returns true once the sheet is closed, false if the user stays. */
    close: () => runExclusively(async () => (await confirmDiscardPendingInsertion()) && close()),
    createFromDraft: () =>
      runExclusively(async () => (await confirmDiscardPendingInsertion()) && create()),
    deleteNote: () =>
      runExclusively(async () => {
        // Save the last edits first, because undoing the delete restores them.
        await autosaver.readLatest()
        await autosaver.flush()
        // The store shows an error message if the delete fails.
        options.deleteNote(autosaver.noteId).catch(() => {})
        return leaveDeleted()
      }),
  }
}
