import {files} from '@/platform/files'
import {isDraftNoteId} from '../draftNote'

/** Terminates each ID, so that no user's prefix matches another user's files. Encoded IDs never contain "@". */
const TERMINATOR = '@'
const getUserPrefix = (userId: string) => encodeURIComponent(userId) + TERMINATOR

/** Returns the name under which the device stores a note's recording. All drafts of an account share one. */
export const noteRecordingKey = (userId: string, noteId: string) =>
  getUserPrefix(userId) + encodeURIComponent(isDraftNoteId(noteId) ? 'draft' : noteId) + TERMINATOR

/**
 * Deletes an account's recordings that aren't in a note yet. Called when the account's data is removed from the device.
 */
export const deleteNoteRecordings = (userId: string) =>
  files.removePersistent(getUserPrefix(userId))
