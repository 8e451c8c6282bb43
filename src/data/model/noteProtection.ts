import type {Note, NoteCollaborator} from '@/data/types'
import {mapPreservingIdentity} from './changes'
import {extractTextFromNoteContent, normalizeNoteText, textToContent} from './noteContent'

/**
 * Preserves note data that a response can omit: the full text of a recorded call, for which the service may
 * send only the summary, and the collaborators.
 */

const byId = (notes: readonly Note[]) => new Map(notes.map(note => [note.id, note]))

// Recorded calls

export const CALL_KINDS = new Set([
  'call',
  'call_audio',
  'call-audio',
  'meeting_audio',
  'meeting-audio',
  'recording',
])

const isCallKind = (kind: unknown): boolean =>
  typeof kind === 'string' && CALL_KINDS.has(kind.trim().toLowerCase())

/** Returns whether the note was created from a recorded call. */
export const hasCallKind = ({kind, type, noteType}: Partial<Note>): boolean =>
  [kind, type, noteType].some(isCallKind)

/** Returns the note's plain text and the text of its document, without empty ones. */
const bodiesOf = (note: Note) =>
  [normalizeNoteText(note.text), extractTextFromNoteContent(note.content)].filter(
    body => body !== '',
  )

/** Returns the incoming note. When it contains only the summary of a call, the cached text is kept. */
export function protectCachedCallNoteContent(
  cached: Note | null | undefined,
  incoming: Note,
): Note {
  if (cached?.id !== incoming.id) return incoming
  if (!hasCallKind(cached) || !hasCallKind(incoming)) return incoming
  const summary = normalizeNoteText(cached.summary)
  if (bodiesOf(cached).every(body => body === summary)) return incoming
  const newSummary = normalizeNoteText(incoming.summary)
  if (newSummary === '' || bodiesOf(incoming).some(body => body !== newSummary)) return incoming

  const document = extractTextFromNoteContent(cached.content)
  const hasFullDocument = document !== '' && document !== summary
  return {
    ...incoming,
    text: cached.text,
    content:
      hasFullDocument || normalizeNoteText(cached.text) === ''
        ? cached.content
        : textToContent(cached.text),
    transcript: cached.transcript ?? incoming.transcript,
  }
}

const eventName = (value: unknown) =>
  typeof value === 'string' ? value.trim().toLowerCase().replace(/[_-]/g, '') : ''

/** Returns whether a sync event concerns a call recording. After those, all records are fetched again. */
export function isCallRecordingSyncEvent(event: {
  entityType?: unknown
  eventType?: unknown
}): boolean {
  const entity = eventName(event.entityType)
  return (
    entity === 'callrecording' ||
    entity === 'callrecordings' ||
    eventName(event.eventType).startsWith('callrecording.')
  )
}

// Shared notes

const isActiveCollaborator = ({role, isActive, removedAt}: NoteCollaborator) =>
  isActive !== false && !removedAt && role !== 'owner'

export const isSharedNote = (note: Pick<Note, 'isCollaboration' | 'collaborators'>): boolean =>
  note.isCollaboration === true ||
  (Array.isArray(note.collaborators) && note.collaborators.some(isActiveCollaborator))

export const isNoteOwner = (
  note: Pick<Note, 'userId'>,
  user: {id?: string | null} | null | undefined,
): boolean => Boolean(user?.id) && user?.id === note.userId

/** Returns the open note with the current collaborators. */
export function mergeOpenNoteSharing(open: Note, fresh: Note): Note {
  if (open.id !== fresh.id) return open
  const collaborators = fresh.collaborators ?? open.collaborators
  const isCollaboration = fresh.isCollaboration ?? open.isCollaboration
  const isSame =
    isCollaboration === open.isCollaboration &&
    JSON.stringify(collaborators) === JSON.stringify(open.collaborators)
  return isSame ? open : {...open, collaborators, isCollaboration}
}

/** Adds cached shared notes that the service's list omitted. */
export function preserveCachedSharedNotes(next: Note[], cached: readonly Note[]): Note[] {
  const shared = cached.filter(isSharedNote)
  if (shared.length === 0) return next
  const ids = new Set(next.map(note => note.id))
  const missing = shared.filter(note => !ids.has(note.id))
  return missing.length > 0 ? [...next, ...missing] : next
}

/** Returns the note with the collaborators from `preferred`, or from `other` when `preferred` has none. */
function withSharing(note: Note, preferred: Note, other: Note): Note {
  const collaborators = Array.isArray(preferred.collaborators)
    ? preferred.collaborators
    : other.collaborators
  const isCollaboration = preferred.isCollaboration ?? other.isCollaboration
  return collaborators === note.collaborators && isCollaboration === note.isCollaboration
    ? note
    : {...note, collaborators, isCollaboration}
}

/** Keeps the previous collaborators of notes whose new version omits them. */
export function preserveNoteSharingMetadata(next: Note[], previous: readonly Note[]): Note[] {
  const known = byId(previous)
  return mapPreservingIdentity(next, note => {
    const before = known.get(note.id)
    return before && before !== note ? withSharing(note, note, before) : note
  })
}

/** Copies only the collaborators from the fetched notes. */
export function applyNoteSharingMetadata(current: Note[], fetched: readonly Note[]): Note[] {
  const read = byId(fetched)
  return mapPreservingIdentity(current, note => {
    const fresh = read.get(note.id)
    return fresh ? withSharing(note, fresh, note) : note
  })
}
