import type {RequestContext, ServiceModule, ServiceContext} from '../types'
import {objectOrEmpty, isObject, stringOrEmpty} from '../payload'
import {
  belongsTo,
  hasPermission,
  resolveWorkspaceId,
  requireReadableRecord,
  requirePermission,
} from './access'
import {
  flag,
  id,
  parseInstantField,
  list,
  parseNumberField,
  parseObjectField,
  parseFields,
  type FieldParser,
  text,
} from './fieldParsers'
import {
  fingerprintContent,
  mergeRecordIntoOpenDocument,
  flushDocumentToRecord,
} from './noteCollaboration'
import {localizedError} from './localizedErrors'
import {type Fields, findRecord, listRecords, type StoredRecord} from './table'
import {createRecordSerializers} from './recordSerializers'
import {createRecord, deleteRequestedRecord, findOrRestoreForUpsert, updateRecord} from './write'

/** Validates only the document's root. Its nodes are defined by the editor. */
const document: FieldParser = (value, context) =>
  isObject(value) &&
  value.type === 'doc' &&
  list(100_000, parseObjectField)(value.content, context) !== undefined
    ? value
    : undefined

const noteParsers: Readonly<Record<string, FieldParser>> = {
  title: text(2000),
  summary: text(100_000),
  text: text(4_000_000),
  content: document,
  workspaceId: id,
  eventId: id,
  categoryId: id,
  pinned: flag,
  kind: text(100),
  type: text(100),
  noteType: text(100),
  audioUrl: text(4000),
  audioDuration: parseNumberField,
  recordingDuration: parseNumberField,
  callRecordingUrl: text(4000),
  archivedAt: parseInstantField,
}

const reservedNoteFields = ['agent', 'collaborators', 'isCollaboration']

const newNoteFields: Fields = {
  title: '',
  summary: null,
  text: '',
  eventId: null,
  categoryId: null,
  pinned: false,
}

/** Returns a document with one paragraph per line. */
export const createDocumentFromText = (plainText: string) => ({
  type: 'doc',
  content: plainText
    .split('\n')
    .map(line => ({type: 'paragraph', content: line ? [{type: 'text', text: line}] : []})),
})

function parseNote(context: ServiceContext, body: Fields, stored?: StoredRecord) {
  const {workspaceId, ...given} = parseFields(
    context,
    body,
    noteParsers,
    reservedNoteFields,
    newNoteFields,
  )
  const newWorkspaceId = resolveWorkspaceId(context, workspaceId, stored)
  // The app sends all fields of a note except an empty summary, so a missing summary clears the stored one.
  const isWhole = given.text !== undefined || given.content !== undefined
  const fields: Fields = {
    ...(stored ? stored.fields : newNoteFields),
    ...(isWhole && {summary: null}),
    ...given,
  }
  fields.content ??= createDocumentFromText(stringOrEmpty(fields.text))
  return {fields, workspaceId: newWorkspaceId}
}

/** Returns whether the write is based on an older version and would undo later changes. */
function isConflictingWrite(
  context: RequestContext,
  stored: StoredRecord,
  write: {fields: Fields; workspaceId: string | null},
) {
  const base = parseInstantField(objectOrEmpty(context.request.body).updatedAt, context)
  return (
    typeof base === 'string' &&
    base < stored.updatedAt &&
    (write.workspaceId !== stored.workspaceId ||
      JSON.stringify(write.fields) !== JSON.stringify(stored.fields))
  )
}

/** Guests can only pin the note. They edit its text in the shared document. */
function putAsGuest(context: RequestContext, stored: StoredRecord, body: Fields): StoredRecord {
  requirePermission(context, 'edit', stored)
  const {pinned = stored.fields.pinned} = parseFields(
    context,
    body,
    noteParsers,
    reservedNoteFields,
  )
  return updateRecord(context, stored, {fields: {...stored.fields, pinned}})
}

function putNote(context: RequestContext): StoredRecord {
  const id = context.params.id!
  const body = objectOrEmpty(context.request.body)
  const known = findRecord(context.db, 'note', id)
  // A write that leaves the text alone can't conflict with what others are typing.
  if (known && fingerprintContent(known) !== fingerprintContent({fields: body}))
    flushDocumentToRecord(context, id)
  const shared = findRecord(context.db, 'note', id)
  if (
    shared?.deletedAt === null &&
    hasPermission(context, 'see', shared) &&
    !belongsTo(context, shared)
  )
    return putAsGuest(context, shared, body)
  const isDeleted = typeof shared?.deletedAt === 'string'
  const stored = findOrRestoreForUpsert(context, 'note', id)
  const write = parseNote(context, body, stored)
  if (!stored) return createRecord(context, {kind: 'note', id, ...write})
  // Writing to a deleted note restores it, so there is no conflict.
  if (!isDeleted && isConflictingWrite(context, stored, write))
    throw localizedError(context, 409, 'newerNote')
  const written = updateRecord(context, stored, write)
  mergeRecordIntoOpenDocument(context, written)
  return written
}

export const addNote = (context: ServiceContext, body: Fields): StoredRecord =>
  createRecord(context, {kind: 'note', id: context.newId(), ...parseNote(context, body)})

export const listNotes = (context: ServiceContext) =>
  listRecords(context.db, context.userId, 'note').map(createRecordSerializers(context).note)

export const notes: ServiceModule = {
  routes: [
    {method: 'GET', path: '/notes', handle: listNotes},
    {
      method: 'GET',
      path: '/notes/:id',
      handle: context =>
        createRecordSerializers(context).note(
          requireReadableRecord(context, 'note', context.params.id!),
        ),
    },
    {
      method: 'PUT',
      path: '/notes/:id',
      handle: context => createRecordSerializers(context).note(putNote(context)),
    },
    {
      method: 'DELETE',
      path: '/notes/:id',
      handle: context => deleteRequestedRecord(context, 'note'),
    },
  ],
}
