/**
 * How the editor page and the service keep a shared note in step: over Socket.IO, in a namespace of its own.
 * The document is Yjs's; its updates travel in base64. The page and the local service are built from this file.
 */

export const NOTE_COLLABORATION_NAMESPACE = '/notes-collaboration'

/** What a connection is opened with. */
export interface CollaborationCredentials {
  accessToken: string | null
  fingerprint: string | null
}

/** The parts of a shared document. */
export const SHARED_DOCUMENT = {
  /** The note's text, as the editor's binding keeps it. */
  content: 'default',
  /** A map with the note's title under `title`. */
  meta: 'meta',
  title: 'title',
} as const

/** 401: signed out. 403 and 404: no right, or not any more. */
export interface CollaborationRefusal {
  error: number
}

export const isCollaborationRefusal = (answer: object): answer is CollaborationRefusal =>
  'error' in answer

/** The user has no right to write in the note, or not any more. */
export const isPermanentRefusal = ({error}: CollaborationRefusal) => error === 403 || error === 404

interface JoinedNote {
  canEdit: boolean
  /** Nobody has put the note's text into the shared document yet; whoever may edit sends "note:seed". */
  isEmpty: boolean
  /** All that the service has. */
  state: string
}

/** What the page sends, and what the service answers. A refusal can answer each. */
export interface CollaborationRequests {
  'note:join': {payload: {noteId: string}; answer: JoinedNote}
  /** The first one counts; everybody who seeds gets the document that stands then. */
  'note:seed': {payload: {noteId: string; update: string}; answer: {state: string}}
  'note:update': {payload: {noteId: string; update: string}; answer: {isStored: true}}
  /** Cursors, names and colours. */
  'note:awareness': {payload: {noteId: string; update: string}; answer: {isSent: true}}
}

/** What the service sends by itself; nobody hears of their own writing. */
export interface CollaborationEvents {
  'note:updated': {noteId: string; update: string}
  'note:awareness-updated': {noteId: string; update: string}
  /** The rights in this note may have changed: join again to learn them. */
  'note:access-changed': {noteId: string}
}
