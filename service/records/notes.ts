import type {Context, Family, Tools} from '../types'
import {bodyOf, isObject, textOf} from '../wire'
import {belongsTo, may, placeOf, readable, requireRight} from './access'
import {flag, id, instant, list, number, object, readFields, type Reader, text} from './input'
import {bringDocumentUpToDate, bringNoteUpToDate} from './noteCollaboration'
import {refusal} from './refusals'
import {type Fields, findRecord, listRecords, type StoredRecord} from './table'
import {createViews} from './views'
import {createRecord, removeRecord, takeUp, updateRecord} from './write'

/** The root of a note's document. Its nodes belong to the editor. */
const document: Reader = (value, tools) =>
  isObject(value) &&
  value.type === 'doc' &&
  list(100_000, object)(value.content, tools) !== undefined
    ? value
    : undefined

const noteReaders: Readonly<Record<string, Reader>> = {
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
  audioDuration: number,
  recordingDuration: number,
  callRecordingUrl: text(4000),
  archivedAt: instant,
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

/** A document with one paragraph for each line. */
export const documentOf = (plainText: string) => ({
  type: 'doc',
  content: plainText
    .split('\n')
    .map(line => ({type: 'paragraph', content: line ? [{type: 'text', text: line}] : []})),
})

function readNote(tools: Tools, body: Fields, stored?: StoredRecord) {
  const {workspaceId, ...given} = readFields(
    tools,
    body,
    noteReaders,
    reservedNoteFields,
    newNoteFields,
  )
  const place = placeOf(tools, workspaceId, stored)
  // A note comes whole, and one without a summary comes without the field.
  const isWhole = given.text !== undefined || given.content !== undefined
  const fields: Fields = {
    ...(stored ? stored.fields : newNoteFields),
    ...(isWhole && {summary: null}),
    ...given,
  }
  fields.content ??= documentOf(textOf(fields.text))
  return {fields, workspaceId: place}
}

/** Whether the write began from an older version and would take back what was written since. */
function isOverwritten(
  context: Context,
  stored: StoredRecord,
  write: {fields: Fields; workspaceId: string | null},
) {
  const base = instant(bodyOf(context.request.body).updatedAt, context)
  return (
    typeof base === 'string' &&
    base < stored.updatedAt &&
    (write.workspaceId !== stored.workspaceId ||
      JSON.stringify(write.fields) !== JSON.stringify(stored.fields))
  )
}

/** With whom a note is shared may pin it; its text they write in the shared document. */
function putAsGuest(context: Context, stored: StoredRecord, body: Fields): StoredRecord {
  requireRight(context, 'edit', stored)
  const {pinned = stored.fields.pinned} = readFields(context, body, noteReaders, reservedNoteFields)
  return updateRecord(context, stored, {fields: {...stored.fields, pinned}})
}

function putNote(context: Context): StoredRecord {
  const id = context.params.id!
  const body = bodyOf(context.request.body)
  bringNoteUpToDate(context, id)
  const shared = findRecord(context.db, 'note', id)
  if (shared?.deletedAt === null && may(context, 'see', shared) && !belongsTo(context, shared))
    return putAsGuest(context, shared, body)
  const isDeleted = typeof shared?.deletedAt === 'string'
  const stored = takeUp(context, 'note', id)
  const write = readNote(context, body, stored)
  if (!stored) return createRecord(context, {kind: 'note', id, ...write})
  // Text typed for a note that was deleted elsewhere is never in the way.
  if (!isDeleted && isOverwritten(context, stored, write)) throw refusal(context, 409, 'newerNote')
  const written = updateRecord(context, stored, write)
  bringDocumentUpToDate(context, written)
  return written
}

export const addNote = (tools: Tools, body: Fields): StoredRecord =>
  createRecord(tools, {kind: 'note', id: tools.newId(), ...readNote(tools, body)})

export const listNotes = (tools: Tools) =>
  listRecords(tools.db, tools.userId, 'note').map(createViews(tools).note)

export const notes: Family = {
  routes: [
    {method: 'GET', path: '/notes', handle: listNotes},
    {
      method: 'GET',
      path: '/notes/:id',
      handle: context => createViews(context).note(readable(context, 'note', context.params.id!)),
    },
    {
      method: 'PUT',
      path: '/notes/:id',
      handle: context => createViews(context).note(putNote(context)),
    },
    {method: 'DELETE', path: '/notes/:id', handle: context => removeRecord(context, 'note')},
  ],
}
