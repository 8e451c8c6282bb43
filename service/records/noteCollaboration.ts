/** Notes that several write in at the same time: one shared document for each, kept beside the note's record. */
import type {
  CollaborationEvents,
  CollaborationRequests,
} from '../../src/note-editor/kit/collaboration'
import {
  contentOf,
  mergeNoteIntoDocument,
  titleOf,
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

/** Every device of everybody in the note hears of its record: not with every letter. */
const WRITE_BACK_MS = 1000

/** In bytes, with all that the note doesn't show: every device loads the whole document. */
const LARGEST_DOCUMENT = 8 * 1024 * 1024

interface OpenDocument {
  document: Y.Doc
  /** The record's title and text as they were when the two last agreed. */
  agreed: string
  writtenAt: number
}

const fingerprintOf = ({fields}: StoredRecord) => JSON.stringify([fields.title, fields.content])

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
  tools: ServiceContext,
  note: StoredRecord,
  name: Name,
  payload: CollaborationEvents[Name],
  writer?: Connection,
) {
  tools.push(getUserIdsWithAccess(tools.db, note), name, payload, writer)
}

/** What was written into the record past the shared document comes into that, too. */
function mergeRecordIntoDocument(tools: ServiceContext, note: StoredRecord, open: OpenDocument) {
  if (open.agreed === fingerprintOf(note)) return
  const before = Y.encodeStateVector(open.document)
  mergeNoteIntoDocument(open.document, {
    title: stringOrEmpty(note.fields.title),
    content: note.fields.content as NoteContent,
  })
  open.agreed = fingerprintOf(note)
  const update = encodeBase64(Y.encodeStateAsUpdate(open.document, before))
  broadcastToNote(tools, note, 'note:updated', {noteId: note.id, update})
  saveDocument(tools, note.id, open, false)
}

/** What it says; nothing where the note would have no title or text that a device can show. */
function readDocument(document: Y.Doc) {
  try {
    const title: unknown = titleOf(document) ?? ''
    const content = contentOf(document)
    return typeof title === 'string' && !isInvalidPayload(content) ? {title, content} : undefined
  } catch {
    return undefined
  }
}

/** Refuses an update that would make the note unreadable or too large for the others, or replace their edits. */
function acceptUpdate(tools: ServiceContext, note: StoredRecord, document: Y.Doc, update: string) {
  // Base64 takes four characters for three bytes. Decoding a larger update would block the service.
  if (update.length > (LARGEST_DOCUMENT / 3) * 4) throw localizedError(tools, 413, 'tooLarge')
  try {
    const bytes = decodeBase64(update)
    requireOwnEdits(tools, note.id, document, bytes)
    Y.applyUpdate(document, bytes)
  } catch (error) {
    if (error instanceof ServiceError) throw error
    throw localizedError(tools, 400, 'invalid', 'update')
  }
  const read = readDocument(document)
  if (!read) throw localizedError(tools, 400, 'invalid', 'update')
  if (Y.encodeStateAsUpdate(document).length > LARGEST_DOCUMENT)
    throw localizedError(tools, 413, 'tooLarge')
  requireStorageQuota(tools, {...note, fields: read})
}

function writeBack(tools: ServiceContext, note: StoredRecord, open: OpenDocument) {
  const read = readDocument(open.document)
  // Only from before such updates were refused. The record stays as it is.
  if (!read) return saveDocument(tools, note.id, open, false)
  const {title, content} = read
  const fields = {...note.fields, title, content, text: readText(content)}
  const isNew = JSON.stringify([title, content]) !== fingerprintOf(note)
  const written = isNew ? updateRecord(tools, note, {fields}) : note
  open.agreed = fingerprintOf(written)
  open.writtenAt = tools.now()
  saveDocument(tools, note.id, open, false)
}

/** Brings the note's record up to what is typed in it right now, for whoever reads or changes the record. */
export function flushDocumentToRecord(tools: ServiceContext, noteId: string) {
  const row = tools.db
    .prepare('SELECT isAhead FROM note_documents WHERE noteId = ? AND isAhead = 1')
    .get(noteId)
  const note = row && findRecord(tools.db, 'note', noteId)
  // Those who wrote needn't be who asks.
  if (note) writeBack({...tools, userId: ''}, note, openDocument(tools, noteId)!)
}

/** Whoever has the note open sees at once what was written into its record past them. */
export function mergeRecordIntoOpenDocument(tools: ServiceContext, note: StoredRecord) {
  const open = openDocument(tools, note.id)
  if (open) mergeRecordIntoDocument(tools, note, open)
}

function requireEditor(tools: ServiceContext, noteId: string) {
  const note = requireReadableRecord(tools, 'note', noteId)
  requirePermission(tools, 'edit', note)
  return note
}

type SocketTools = ServiceContext & {connection: Connection}

type Handlers = {
  [Name in keyof CollaborationRequests]: (
    tools: SocketTools,
    payload: CollaborationRequests[Name]['payload'],
  ) => CollaborationRequests[Name]['answer']
}

const handlers: Handlers = {
  'note:join'(tools, {noteId}) {
    const note = requireReadableRecord(tools, 'note', noteId)
    const open = openDocument(tools, noteId)
    if (open) mergeRecordIntoDocument(tools, note, open)
    return {
      canEdit: hasPermission(tools, 'edit', note),
      isEmpty: !open,
      state: encodeBase64(Y.encodeStateAsUpdate(open?.document ?? new Y.Doc())),
    }
  },

  'note:seed'(tools, {noteId, update}) {
    const note = requireEditor(tools, noteId)
    const standing = openDocument(tools, noteId)
    if (standing) return {state: encodeBase64(Y.encodeStateAsUpdate(standing.document))}
    const document = new Y.Doc()
    acceptUpdate(tools, note, document, update)
    writeBack(tools, note, {document, agreed: fingerprintOf(note), writtenAt: 0})
    // It counts as shared from now on. Whoever has it open alone has to learn that before typing on.
    publishChange(tools, findRecord(tools.db, 'note', noteId)!, 'updated')
    return {state: encodeBase64(Y.encodeStateAsUpdate(document))}
  },

  'note:update'(tools, {noteId, update}) {
    const note = requireEditor(tools, noteId)
    const open = openDocument(tools, noteId)
    if (!open) throw localizedError(tools, 404, 'notFound')
    mergeRecordIntoDocument(tools, note, open)
    acceptUpdate(tools, note, open.document, update)
    if (tools.now() - open.writtenAt < WRITE_BACK_MS) saveDocument(tools, noteId, open, true)
    else writeBack(tools, note, open)
    broadcastToNote(tools, note, 'note:updated', {noteId, update}, tools.connection)
    return {isStored: true}
  },

  'note:awareness'(tools, {noteId, update}) {
    const note = requireReadableRecord(tools, 'note', noteId)
    const presence = {noteId, update: sanitizePresence(tools, noteId, update)}
    broadcastToNote(tools, note, 'note:awareness-updated', presence, tools.connection)
    return {isSent: true}
  },
}

const answered =
  (handle: (tools: SocketTools, payload: {noteId: string; update: string}) => unknown) =>
  (tools: SocketTools, payload: unknown) => {
    const {noteId, update} = isObject(payload) ? payload : {}
    try {
      return handle(tools, {noteId: stringOrEmpty(noteId), update: stringOrEmpty(update)})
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
    Object.entries(handlers).map(([name, handle]) => [name, answered(handle)]),
  ),
  tick(tools) {
    const rows = tools.db
      .prepare('SELECT noteId FROM note_documents WHERE isAhead = 1 AND writtenAt <= ?')
      .all(tools.now() - WRITE_BACK_MS)
    return rows.map(
      ({noteId}) =>
        later =>
          flushDocumentToRecord(later, noteId as string),
    )
  },
}
