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

interface SendNeeds {
  writer: NoteAutosaver
  /** Waits until the service has what was saved; false when that takes too long. */
  waitForSync: () => Promise<boolean>
}

interface OrganizeNeeds extends SendNeeds {
  apiFetch: ApiFetch
  canEdit: () => boolean
  rename: (title: string) => void
}

const isSameText = (left: NoteContent, right: NoteContent) =>
  isSameDocument(getPersistableNoteContent(left), getPersistableNoteContent(right))

/** Puts a document into the page and saves it as the page shows it. */
export async function replaceAndSaveContent(
  writer: NoteAutosaver,
  content: NoteContent,
): Promise<boolean> {
  writer.replaceContent(content)
  return writer.save(await writer.readLatest())
}

/** AI works on what the service has, so that must be the text in the editor. Null when it won't be soon. */
export async function saveAndSyncNote({writer, waitForSync}: SendNeeds) {
  const latest = await writer.readLatest()
  return (await writer.save(latest)) && (await waitForSync()) ? latest : null
}

/**
 * Lets AI put the note in order. Its answer replaces only the text that it was given, not what was typed
 * since. Fails with words for the user.
 */
export async function organizeNote(needs: OrganizeNeeds): Promise<void> {
  const {writer, apiFetch, canEdit} = needs
  const asked = await saveAndSyncNote(needs)
  if (!asked) throw new UserFacingError(organizeCopy.notSent)
  const reply = await apiFetch('/notes/organize', {
    method: 'POST',
    body: JSON.stringify({noteId: writer.noteId}),
  })
  const result = normalizeOrganizeResult(reply, writer.noteId, writer.get().title)
  const current = await writer.readPage()
  if (!canEdit()) return
  if (!isSameText(current.content, asked.content) || writer.get().title !== asked.title) {
    throw new UserFacingError(organizeCopy.changedMeanwhile)
  }
  const title = normalizeNoteText(result.title) || writer.get().title || noteEditorCopy.untitled
  needs.rename(title)
  await replaceAndSaveContent(
    writer,
    mergeOrganizedContentWithPreservedBlocks(current.content, result.content),
  )
}
