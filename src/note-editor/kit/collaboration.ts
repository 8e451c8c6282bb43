/**
 * The protocol by which the editor page and the service sync a shared note: Socket.IO messages in their own namespace,
 * with Yjs updates in base64. The page and the local service both import this file.
 */

export const NOTE_COLLABORATION_NAMESPACE = '/notes-collaboration'

/** Sent when the connection is opened. */
export interface CollaborationCredentials {
  accessToken: string | null
  fingerprint: string | null
}

/** Keys of the parts of the shared Yjs document. */
export const SHARED_DOCUMENT = {
  /** The note's content, in the format of the editor's Yjs binding. */
  content: 'default',
  /** A map with the note's title under `title`. */
  meta: 'meta',
  title: 'title',
} as const

/** `error` is 401 when the user is signed out, 403 or 404 without access to the note. */
export interface CollaborationRefusal {
  error: number
}

export const isCollaborationRefusal = (answer: object): answer is CollaborationRefusal =>
  'error' in answer

/** Returns whether the user lacks permission to edit the note, so that a retry is pointless. */
export const isPermanentRefusal = ({error}: CollaborationRefusal) => error === 403 || error === 404

interface JoinedNote {
  canEdit: boolean
  /** True until the note's content is in the shared document. An editor page that may edit then sends "note:seed". */
  isEmpty: boolean
  /** The whole shared document as the service has it, in base64. */
  state: string
}

/** The editor page's requests and the service's answers. Any request can also be answered with a refusal. */
export interface CollaborationRequests {
  'note:join': {payload: {noteId: string}; answer: JoinedNote}
  /** Only the first seed is applied. Every sender gets the resulting document. */
  'note:seed': {payload: {noteId: string; update: string}; answer: {state: string}}
  'note:update': {payload: {noteId: string; update: string}; answer: {isStored: true}}
  /** Cursors, names and colours of the users in the note. */
  'note:awareness': {payload: {noteId: string; update: string}; answer: {isSent: true}}
}

/** Events from the service. An editor page gets none for its own updates. */
export interface CollaborationEvents {
  'note:updated': {noteId: string; update: string}
  'note:awareness-updated': {noteId: string; update: string}
  /** The user's permissions for this note may have changed. The editor page joins again to get them. */
  'note:access-changed': {noteId: string}
}
