import type {ShareAccess, ShareRole} from '../sharing/shareAccess'

/** What is known of a user's rights in an open note. Every function here returns a new record. */
export interface NoteAccessSession {
  noteId: string
  /** "" when nobody is signed in. */
  userId: string
  /** Once a note is known to be shared, it stays so while it is open. */
  knownShared: boolean
  isOwner: boolean
  /** Counts the questions, so that the answer to an older one is told apart. */
  requestId: number
  status: 'pending' | 'ready' | 'error' | 'revoked'
  /** The last access that could be read. */
  access: ShareAccess | null
  errorStatus: number | null
}

interface NoteAccessFacts {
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
}: NoteAccessFacts): NoteAccessSession => ({
  noteId,
  userId,
  knownShared,
  isOwner,
  requestId: 0,
  status: 'pending',
  access: null,
  errorStatus: null,
})

/** The session for what the note's record says now. */
export function applyNoteToAccessSession(
  session: NoteAccessSession,
  facts: Required<NoteAccessFacts>,
): NoteAccessSession {
  if (session.noteId !== facts.noteId || session.userId !== facts.userId)
    return createNoteAccessSession(facts)
  const knownShared = session.knownShared || facts.knownShared
  return session.isOwner === facts.isOwner && session.knownShared === knownShared
    ? session
    : {...session, isOwner: facts.isOwner, knownShared}
}

export const startNoteAccessRequest = (session: NoteAccessSession): NoteAccessSession => ({
  ...session,
  requestId: session.requestId + 1,
})

const isStale = (session: NoteAccessSession, request: NoteAccessSession) =>
  session.noteId !== request.noteId ||
  session.userId !== request.userId ||
  session.requestId !== request.requestId

const roleIn = (access: ShareAccess | null, userId: string): ShareRole | null =>
  access?.role ?? access?.members.find(member => member.userId === userId)?.role ?? null

export function resolveNoteAccessRequest(
  session: NoteAccessSession,
  request: NoteAccessSession,
  access: ShareAccess,
): NoteAccessSession {
  if (isStale(session, request)) return session
  if (!session.isOwner && !access.membersKnown)
    return {...session, status: 'error', errorStatus: null}
  const role = session.isOwner ? 'owner' : roleIn(access, session.userId)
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

/** Takes over an access that somebody else has read. Answers to earlier questions no longer count. */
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

export const getNoteAccessMode = ({knownShared, isOwner, access}: NoteAccessSession) =>
  knownShared ? 'shared' : isOwner || access ? 'personal' : 'checking'

export const getNoteAccessRole = ({isOwner, access, userId}: NoteAccessSession) =>
  isOwner ? 'owner' : roleIn(access, userId)

export function canEditNoteAccessSession(session: NoteAccessSession): boolean {
  if (session.isOwner) return true
  const role = getNoteAccessRole(session)
  return session.status === 'ready' && role !== null && role !== 'viewer'
}
