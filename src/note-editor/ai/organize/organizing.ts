import {UserFacingError} from '@/auth/api/errors'
import type {ApiFetch} from '@/auth/types'
import {normalizeNoteText} from '@/data/model/noteContent'
import type {NoteContent} from '@/data/types'
import {getPersistableNoteContent} from '../../content'
import {noteEditorCopy} from '../../copy'
import type {NoteAutosaver} from '../../sheet/noteAutosaver'
import {isSameDocument} from '../../sheet/localWriteHistory'
import {organizeCopy} from './copy'
import {mergeOrganizedContentWithPreservedBlocks} from './organizedContent'
import {normalizeOrganizeResult} from './organizeResult'

interface SyncOptions {
  autosaver: NoteAutosaver
  /** Waits until the service has the saved note. Resolves with false if that takes too long. */
  waitForSync: () => Promise<boolean>
}

interface OrganizeOptions extends SyncOptions {
  apiFetch: ApiFetch
  canEdit: () => boolean
  rename: (title: string) => void
}

const isSameText = (left: NoteContent, right: NoteContent) =>
  isSameDocument(getPersistableNoteContent(left), getPersistableNoteContent(right))

/** Replaces the editor page's document, and saves it as the page has normalized it. */
export async function replaceAndSaveContent(
  autosaver: NoteAutosaver,
  content: NoteContent,
): Promise<boolean> {
  autosaver.replaceContent(content)
  await autosaver.readLatest()
  return autosaver.save()
}

/**
 * Saves and syncs the note, because AI reads the service's version. Returns the synced note, or null if that fails or
 * takes too long.
 */
export async function saveAndSyncNote({autosaver, waitForSync}: SyncOptions) {
  const latest = await autosaver.readLatest()
  return (await autosaver.save()) && (await waitForSync()) ? latest : null
}

/**
 * Replaces the note's text with a version organized by AI, unless the user has edited the note in the meantime. Rejects
 * with a message for the user.
 */
export async function organizeNote(options: OrganizeOptions): Promise<void> {
  const {autosaver, apiFetch, canEdit} = options
  const syncedNote = await saveAndSyncNote(options)
  if (!syncedNote) throw new UserFacingError(organizeCopy.notSent)
  const reply = await apiFetch('/notes/organize', {
    method: 'POST',
    body: JSON.stringify({noteId: autosaver.noteId}),
  })
  const result = normalizeOrganizeResult(reply, autosaver.noteId, autosaver.get().title)
  const current = await autosaver.readPage()
  if (!canEdit()) return
  if (
    !isSameText(current.content, syncedNote.content) ||
    autosaver.get().title !== syncedNote.title
  ) {
    throw new UserFacingError(organizeCopy.changedMeanwhile)
  }
  const title = normalizeNoteText(result.title) || autosaver.get().title || noteEditorCopy.untitled
  options.rename(title)
  await replaceAndSaveContent(
    autosaver,
    mergeOrganizedContentWithPreservedBlocks(current.content, result.content),
  )
}
