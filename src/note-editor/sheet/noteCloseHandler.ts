import type {Note} from '@/data/types'
import {getPersistableNoteContent, hasNotePayload} from '../content'
import {noteEditorCopy} from '../copy'
import {type PendingInsertion, pendingInsertionCopy} from '../toolbar/copy'
import type {NoteAutosaver, WrittenNote} from './noteAutosaver'

/** How an open note ends: closed, created, discarded or deleted. Only one of these runs at a time. */

export interface ConfirmationPrompt {
  title: string
  body: string
  /** The answer that changes nothing, also given by closing the question. */
  cancel: string
  confirm: string
}

export interface ClosingNeeds {
  writer: NoteAutosaver
  canEdit: () => boolean
  canDelete: () => boolean
  /** The note's text is only on this device, and the editor no longer takes any: it is kept as a copy. */
  mustKeepCopy: () => boolean
  keepCopy: (written: WrittenNote) => Promise<void>
  /** The user has lost the note, but not what they wrote in it. */
  rescueCopy: () => Promise<void>
  /** Settles when a recording that the user has just finished is in the note, or after a few seconds. */
  waitForRecording: () => Promise<void>
  /** What isn't in the note yet, and goes with the sheet. */
  getUnfinished: () => PendingInsertion | null
  ask: (question: ConfirmationPrompt) => Promise<boolean>
  /** Puts the cursor back into the text. */
  focusText: () => void
  showMessage: (title: string, body: string) => void
  /** Resolves when the sheet has gone. */
  dismiss: () => Promise<void>
  createNote: ((note: Partial<Note>) => Promise<Note>) | undefined
  /** Of a draft. */
  workspaceId: () => string | null
  deleteNote: (noteId: string) => Promise<void>
  onClose: () => void
  onDeleted: (noteId: string) => void
}

const hasPayload = ({title, text, content}: WrittenNote) =>
  hasNotePayload(title, text, getPersistableNoteContent(content))

export function createNoteCloseHandler(needs: ClosingNeeds) {
  const {writer} = needs
  let isBusy = false
  let hasFailed = false

  /** Skipped while another way of ending the note is under way. */
  async function runExclusively(run: () => Promise<boolean>): Promise<boolean> {
    if (isBusy) return false
    isBusy = true
    try {
      return await run()
    } finally {
      isBusy = false
    }
  }

  /** False when the user would rather wait for it. */
  async function confirmDiscardPendingInsertion(): Promise<boolean> {
    await needs.waitForRecording()
    const unfinished = needs.getUnfinished()
    if (!unfinished) return true
    return needs.ask({...pendingInsertionCopy[unfinished], cancel: noteEditorCopy.stay})
  }

  async function leave(): Promise<true> {
    await needs.dismiss()
    needs.onClose()
    return true
  }

  async function keepCopyAndLeave(written: WrittenNote) {
    try {
      await needs.keepCopy(written)
    } catch (error) {
      console.warn('The copy of a note could not be kept', error)
      needs.showMessage(noteEditorCopy.saveFailed, noteEditorCopy.joinFailed)
      return false
    }
    // From now on the copy stands for what could not be saved.
    writer.discard()
    return leave()
  }

  async function saveAndLeave(save: () => Promise<boolean>) {
    if (await save()) return leave()
    // What is refused for good must not hold the user here for ever.
    if (hasFailed) return keepCopyAndLeave(writer.current())
    hasFailed = true
    needs.showMessage(noteEditorCopy.saveFailed, noteEditorCopy.closeRetry)
    return false
  }

  function stayInText(): false {
    needs.focusText()
    return false
  }

  async function closeDraft(written: WrittenNote) {
    const isDiscarded =
      !hasPayload(written) ||
      (await needs.ask({
        title: noteEditorCopy.deleteDraftTitle,
        body: noteEditorCopy.deleteDraftBody,
        cancel: noteEditorCopy.continueEditing,
        confirm: noteEditorCopy.deleteDraft,
      }))
    if (!isDiscarded) return stayInText()
    writer.discard()
    return leave()
  }

  async function deleteEmptied() {
    const isWanted = await needs.ask({
      title: noteEditorCopy.deleteEmptyTitle,
      body: noteEditorCopy.deleteEmptyBody,
      cancel: noteEditorCopy.stay,
      confirm: noteEditorCopy.delete,
    })
    if (!isWanted) return stayInText()
    try {
      await needs.deleteNote(writer.noteId)
    } catch (error) {
      console.warn('An emptied note could not be deleted', error)
      needs.showMessage(noteEditorCopy.deleteFailed, noteEditorCopy.closeRetry)
      return false
    }
    return leaveDeleted()
  }

  async function leaveDeleted(): Promise<true> {
    writer.discard()
    await needs.dismiss()
    needs.onDeleted(writer.noteId)
    return true
  }

  async function close(): Promise<boolean> {
    if (!writer.isDraft && !needs.canEdit()) {
      if (needs.mustKeepCopy()) return keepCopyAndLeave(await writer.readLatest())
      await needs.rescueCopy()
      return leave()
    }
    // The page never showed the note, which can only have been renamed or pinned.
    if (!writer.isDraft && !writer.hasReport()) return saveAndLeave(writer.flush)
    const written = await writer.readLatest()
    if (writer.isDraft) return closeDraft(written)
    if (hasPayload(written) || !needs.canDelete()) return saveAndLeave(() => writer.save(written))
    return deleteEmptied()
  }

  async function create(): Promise<boolean> {
    const {createNote} = needs
    if (!createNote) {
      needs.showMessage(noteEditorCopy.createFailed, noteEditorCopy.tryAgain)
      return false
    }
    const written = await writer.readLatest()
    if (!hasPayload(written)) {
      needs.showMessage(noteEditorCopy.addContentTitle, noteEditorCopy.addContentBody)
      return false
    }
    const {title, content, text, pinned} = written
    try {
      const workspaceId = needs.workspaceId()
      const stored = getPersistableNoteContent(content)
      await createNote({title, content: stored, text, pinned, workspaceId})
    } catch (error) {
      console.warn('A note could not be created', error)
      needs.showMessage(noteEditorCopy.createFailed, noteEditorCopy.checkConnection)
      return false
    }
    writer.discard()
    return leave()
  }

  return {
    /** True once the sheet has gone; false when the user stays. */
    close: () => runExclusively(async () => (await confirmDiscardPendingInsertion()) && close()),
    createFromDraft: () =>
      runExclusively(async () => (await confirmDiscardPendingInsertion()) && create()),
    deleteNote: () =>
      runExclusively(async () => {
        // The delete can be undone, and the last words come back with the note.
        await writer.readLatest()
        await writer.flush()
        // What goes wrong with it is said by the store.
        needs.deleteNote(writer.noteId).catch(() => {})
        return leaveDeleted()
      }),
  }
}
