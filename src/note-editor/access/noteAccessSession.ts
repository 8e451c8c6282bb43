import type {ShareAccess, ShareRole} from '../sharing/shareAccess'

/** The known permissions of a user for an open note. It is immutable; the functions here return a new one. */
export interface NoteAccessSession {
  noteId: string
  /** "" when nobody is signed in. */
  userId: string
  /** Stays true while the note is open, once it is known to be shared. */
  knownShared: boolean
  isOwner: boolean
  /** Counts requests, so that a stale response can be ignored. */
  requestId: number
  status: 'pending' | 'ready' | 'error' | 'revoked'
  /** The last permissions that were loaded. */
  access: ShareAccess | null
  errorStatus: number | null
}

interface AccessedNote {
  noteId: string
  userId: string
  knownShared?: boolean
  isOwner?: boolean
}

export const createNoteAccessSession = ({
  noteId,
  userId,
  knownShared = false,
  isOwner = false,
}: AccessedNote): NoteAccessSession => ({
  noteId,
  userId,
  knownShared,
  isOwner,
  requestId: 0,
  status: 'pending',
  access: null,
  errorStatus: null,
})

/** Updates the session from the note's record. Another note or user gets a new session. */
export function applyNoteToAccessSession(
  session: NoteAccessSession,
  note: Required<AccessedNote>,
): NoteAccessSession {
  if (session.noteId !== note.noteId || session.userId !== note.userId)
    return createNoteAccessSession(note)
  const knownShared = session.knownShared || note.knownShared
  return session.isOwner === note.isOwner && session.knownShared === knownShared
    ? session
    : {...session, isOwner: note.isOwner, knownShared}
}

export const startNoteAccessRequest = (session: NoteAccessSession): NoteAccessSession => ({
  ...session,
  requestId: session.requestId + 1,
})

const isStale = (session: NoteAccessSession, request: NoteAccessSession) =>
  session.noteId !== request.noteId ||
  session.userId !== request.userId ||
  session.requestId !== request.requestId

const findRole = (access: ShareAccess | null, userId: string): ShareRole | null =>
  access?.role ?? access?.members.find(member => member.userId === userId)?.role ?? null

export function resolveNoteAccessRequest(
  session: NoteAccessSession,
  request: NoteAccessSession,
  access: ShareAccess,
): NoteAccessSession {
  if (isStale(session, request)) return session
  if (!session.isOwner && !access.membersKnown)
    return {...session, status: 'error', errorStatus: null}
  const role = session.isOwner ? 'owner' : findRole(access, session.userId)
  if (!role) return {...session, status: 'revoked', errorStatus: 403}
  const isShared = role !== 'owner' || access.members.some(member => member.role !== 'owner')
  return {
    ...session,
    access,
    status: 'ready',
    errorStatus: null,
    knownShared: session.knownShared || isShared,
  }
}

/** Applies permissions that were loaded elsewhere. Responses to earlier requests become stale. */
export function acceptNoteAccess(session: NoteAccessSession, access: ShareAccess) {
  const request = startNoteAccessRequest(session)
  return resolveNoteAccessRequest(request, request, access)
}

export function failNoteAccessRequest(
  session: NoteAccessSession,
  request: NoteAccessSession,
  httpStatus?: number,
): NoteAccessSession {
  if (isStale(session, request)) return session
  const isRevoked = !session.isOwner && (httpStatus === 403 || httpStatus === 404)
  return {
    ...session,
    status: isRevoked ? 'revoked' : 'error',
    errorStatus: httpStatus ?? null,
  }
}

export type NoteAccessMode = 'personal' | 'shared' | 'checking'

export const getNoteAccessMode = (session: NoteAccessSession): NoteAccessMode =>
  session.knownShared ? 'shared' : session.isOwner || session.access ? 'personal' : 'checking'

export const getNoteAccessRole = ({isOwner, access, userId}: NoteAccessSession) =>
  isOwner ? 'owner' : findRole(access, userId)

export function canEditNoteAccessSession(session: NoteAccessSession): boolean {
  if (session.isOwner) return true
  const role = getNoteAccessRole(session)
  return session.status === 'ready' && role !== null && role !== 'viewer'
}
