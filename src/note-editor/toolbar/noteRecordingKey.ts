import {files} from '@/platform/files'
import {isDraftNoteId} from '../draftNote'

/** Encoded ids hold no such sign, so nobody's name begins another's. */
const END = '@'
const ofUser = (userId: string) => encodeURIComponent(userId) + END

/** Under this name the device keeps what is recorded in a note. An account has one draft, whatever its id. */
export const noteRecordingKey = (userId: string, noteId: string) =>
  ofUser(userId) + encodeURIComponent(isDraftNoteId(noteId) ? 'draft' : noteId) + END

/** What an account has recorded in notes, and is in none yet, goes with its other data. */
export const deleteNoteRecordings = (userId: string) => files.removePersistent(ofUser(userId))
