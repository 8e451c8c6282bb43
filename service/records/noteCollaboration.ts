/** Collaborative editing: each shared note has a Yjs document, stored in addition to the note's record. */
import type {
  CollaborationEvents,
  CollaborationRequests,
} from '../../src/note-editor/kit/collaboration'
import {
  getSharedContent,
  mergeNoteIntoDocument,
  getSharedTitle,
  Y,
} from '../../src/note-editor/page/sharedDocument'
import {readText} from '../../src/note-editor/page/documentText'
import type {NoteContent} from '../../src/data/types'
import {ServiceError} from '../serviceError'
import type {Connection, ServiceModule, ServiceContext} from '../types'
import {decodeBase64, encodeBase64, isObject, isInvalidPayload, stringOrEmpty} from '../payload'
import {
  getUserIdsWithAccess,
  hasPermission,
  requireReadableRecord,
  requirePermission,
} from './access'
import {publishChange} from './changes'
import {notePagesSchema, requireOwnEdits, sanitizePresence} from './presence'
import {localizedError} from './localizedErrors'
import {findRecord, type StoredRecord} from './table'
import {requireStorageQuota, updateRecord} from './write'

/** Each write of the record is pushed to all devices of everybody in the note, so it is throttled. */
const WRITE_BACK_MS = 1000

/** In bytes, with the shared document's history, since every device loads the whole document. */
const MAX_DOCUMENT_BYTES = 8 * 1024 * 1024

interface OpenDocument {
  document: Y.Doc
  /** The record's title and content when it last matched the shared document. */
  agreed: string
  writtenAt: number
}

export const fingerprintContent = ({fields}: Pick<StoredRecord, 'fields'>) =>
  JSON.stringify([fields.title, fields.content])

function openDocument({db}: Pick<ServiceContext, 'db'>, noteId: string): OpenDocument | undefined {
  const row = db.prepare('SELECT * FROM note_documents WHERE noteId = ?').get(noteId)
  if (!row) return undefined
  const document = new Y.Doc()
  Y.applyUpdate(document, row.state as Uint8Array)
  return {document, agreed: row.agreed as string, writtenAt: row.writtenAt as number}
}

function saveDocument(
  {db}: Pick<ServiceContext, 'db'>,
  noteId: string,
  open: OpenDocument,
  isAhead: boolean,
) {
  db.prepare(
    `INSERT INTO note_documents (noteId, state, agreed, writtenAt, isAhead) VALUES (?, ?, ?, ?, ?)
      ON CONFLICT (noteId) DO UPDATE SET state = excluded.state, agreed = excluded.agreed,
        writtenAt = excluded.writtenAt, isAhead = excluded.isAhead`,
  ).run(noteId, Y.encodeStateAsUpdate(open.document), open.agreed, open.writtenAt, Number(isAhead))
}

function broadcastToNote<Name extends keyof CollaborationEvents>(
  context: ServiceContext,
  note: StoredRecord,
  name: Name,
  payload: CollaborationEvents[Name],
  writer?: Connection,
) {
  context.push(getUserIdsWithAccess(context.db, note), name, payload, writer)
}

/** Merges changes that were written directly to the record into the shared document. */
function mergeRecordIntoDocument(context: ServiceContext, note: StoredRecord, open: OpenDocument) {
  if (open.agreed === fingerprintContent(note)) return
  const before = Y.encodeStateVector(open.document)
  mergeNoteIntoDocument(open.document, {
    title: stringOrEmpty(note.fields.title),
    content: note.fields.content as NoteContent,
  })
  open.agreed = fingerprintContent(note)
  const update = encodeBase64(Y.encodeStateAsUpdate(open.document, before))
  broadcastToNote(context, note, 'note:updated', {noteId: note.id, update})
  saveDocument(context, note.id, open, false)
}

/** Returns the title and content, or undefined if devices couldn't display them. */
function readDocument(document: Y.Doc) {
  try {
    const title: unknown = getSharedTitle(document) ?? ''
    const content = getSharedContent(document)
    return typeof title === 'string' && !isInvalidPayload(content) ? {title, content} : undefined
  } catch {
    return undefined
  }
}

/** Refuses an update that would make the note unreadable or too large for the others, or replace their edits. */
function acceptUpdate(
  context: ServiceContext,
  note: StoredRecord,
  document: Y.Doc,
  update: string,
) {
  // Base64 takes four characters for three bytes. Decoding a larger update would block the service.
  if (update.length > (MAX_DOCUMENT_BYTES / 3) * 4) throw localizedError(context, 413, 'tooLarge')
  try {
    const bytes = decodeBase64(update)
    requireOwnEdits(context, note.id, document, bytes)
    Y.applyUpdate(document, bytes)
  } catch (error) {
    if (error instanceof ServiceError) throw error
    throw localizedError(context, 400, 'invalid', 'update')
  }
  const read = readDocument(document)
  if (!read) throw localizedError(context, 400, 'invalid', 'update')
  if (Y.encodeStateAsUpdate(document).length > MAX_DOCUMENT_BYTES)
    throw localizedError(context, 413, 'tooLarge')
  requireStorageQuota(context, {...note, fields: read})
}

function writeDocumentToRecord(context: ServiceContext, note: StoredRecord, open: OpenDocument) {
  // Only readable documents are stored.
  const {title, content} = readDocument(open.document)!
  const fields = {...note.fields, title, content, text: readText(content)}
  const isNew = JSON.stringify([title, content]) !== fingerprintContent(note)
  const written = isNew ? updateRecord(context, note, {fields}) : note
  open.agreed = fingerprintContent(written)
  open.writtenAt = context.now()
  saveDocument(context, note.id, open, false)
}

/** Writes pending edits of the shared document to the note's record. */
export function flushDocumentToRecord(context: ServiceContext, noteId: string) {
  const row = context.db
    .prepare('SELECT isAhead FROM note_documents WHERE noteId = ? AND isAhead = 1')
    .get(noteId)
  const note = row && findRecord(context.db, 'note', noteId)
  // Without a userId, because the caller may not have made these edits.
  if (note) writeDocumentToRecord({...context, userId: ''}, note, openDocument(context, noteId)!)
}

/** Shows changes of the record to everybody who has the note open. */
export function mergeRecordIntoOpenDocument(context: ServiceContext, note: StoredRecord) {
  const open = openDocument(context, note.id)
  if (open) mergeRecordIntoDocument(context, note, open)
}

function requireEditor(context: ServiceContext, noteId: string) {
  const note = requireReadableRecord(context, 'note', noteId)
  requirePermission(context, 'edit', note)
  return note
}

type SocketContext = ServiceContext & {connection: Connection}

type Handlers = {
  [Name in keyof CollaborationRequests]: (
    context: SocketContext,
    payload: CollaborationRequests[Name]['payload'],
  ) => CollaborationRequests[Name]['answer']
}

const handlers: Handlers = {
  'note:join'(context, {noteId}) {
    const note = requireReadableRecord(context, 'note', noteId)
    const open = openDocument(context, noteId)
    if (open) mergeRecordIntoDocument(context, note, open)
    return {
      canEdit: hasPermission(context, 'edit', note),
      isEmpty: !open,
      state: encodeBase64(Y.encodeStateAsUpdate(open?.document ?? new Y.Doc())),
    }
  },

  'note:seed'(context, {noteId, update}) {
    const note = requireEditor(context, noteId)
    const existing = openDocument(context, noteId)
    if (existing) return {state: encodeBase64(Y.encodeStateAsUpdate(existing.document))}
    const document = new Y.Doc()
    acceptUpdate(context, note, document, update)
    // The sender's copy of the note can be older than the record.
    mergeRecordIntoDocument(context, note, {document, agreed: '', writtenAt: 0})
    // The note is shared from now on. A device that has it open must know this before its next edit.
    publishChange(context, note, 'updated')
    return {state: encodeBase64(Y.encodeStateAsUpdate(document))}
  },

  'note:update'(context, {noteId, update}) {
    const note = requireEditor(context, noteId)
    const open = openDocument(context, noteId)
    if (!open) throw localizedError(context, 404, 'notFound')
    mergeRecordIntoDocument(context, note, open)
    acceptUpdate(context, note, open.document, update)
    if (context.now() - open.writtenAt < WRITE_BACK_MS) saveDocument(context, noteId, open, true)
    else writeDocumentToRecord(context, note, open)
    broadcastToNote(context, note, 'note:updated', {noteId, update}, context.connection)
    return {isStored: true}
  },

  'note:awareness'(context, {noteId, update}) {
    const note = requireReadableRecord(context, 'note', noteId)
    const presence = {noteId, update: sanitizePresence(context, noteId, update)}
    broadcastToNote(context, note, 'note:awareness-updated', presence, context.connection)
    return {isSent: true}
  },
}

const catchServiceErrors =
  (handle: (context: SocketContext, payload: {noteId: string; update: string}) => unknown) =>
  (context: SocketContext, payload: unknown) => {
    const {noteId, update} = isObject(payload) ? payload : {}
    try {
      return handle(context, {noteId: stringOrEmpty(noteId), update: stringOrEmpty(update)})
    } catch (error) {
      if (error instanceof ServiceError) return {error: error.status}
      throw error
    }
  }

export const noteCollaboration: ServiceModule = {
  schema: `
    CREATE TABLE IF NOT EXISTS note_documents (
      noteId TEXT PRIMARY KEY, state BLOB NOT NULL, agreed TEXT NOT NULL,
      writtenAt INTEGER NOT NULL, isAhead INTEGER NOT NULL
    );
    ${notePagesSchema}
  `,
  routes: [],
  socket: Object.fromEntries(
    Object.entries(handlers).map(([name, handle]) => [name, catchServiceErrors(handle)]),
  ),
  tick(context) {
    const rows = context.db
      .prepare('SELECT noteId FROM note_documents WHERE isAhead = 1 AND writtenAt <= ?')
      .all(context.now() - WRITE_BACK_MS)
    return rows.map(
      ({noteId}) =>
        later =>
          flushDocumentToRecord(later, noteId as string),
    )
  },
}
