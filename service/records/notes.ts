import type {Context, Family, Tools} from '../types'
import {bodyOf, isObject, textOf} from '../wire'
import {canSee, placeOf, readable, requireEditableWorkspace} from './access'
import {flag, id, instant, list, object, readFields, type Reader, text} from './input'
import {refusal} from './refusals'
import {type Fields, findRecord, listRecords, type StoredRecord} from './table'
import {createViews} from './views'
import {
  createRecord,
  removeRecord,
  requireRestorable,
  restoreRecord,
  updateRecord,
  writeDigest,
} from './write'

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
}

const reservedNoteFields = [
  'id',
  'userId',
  'createdAt',
  'updatedAt',
  'serverUpdatedAt',
  'sync',
  'workspace',
  'collaborators',
  'isCollaboration',
]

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
  const {workspaceId, ...given} = readFields(tools, body, noteReaders, reservedNoteFields)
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

/** Nothing is in the way when the newer version came from this device and this base: its reply got lost. */
function isOverwritten(
  context: Context,
  stored: StoredRecord,
  write: {fields: Fields; workspaceId: string | null},
  writtenFrom: string | null,
) {
  const base = instant(context.request.body && bodyOf(context.request.body).updatedAt, context)
  return (
    typeof base === 'string' &&
    base < stored.updatedAt &&
    !(writtenFrom !== null && stored.writtenFrom === writtenFrom) &&
    (write.workspaceId !== stored.workspaceId ||
      JSON.stringify(write.fields) !== JSON.stringify(stored.fields))
  )
}

function putNote(context: Context): StoredRecord {
  const {db, request, params} = context
  const body = bodyOf(request.body)
  const fingerprint = request.headers['x-fingerprint']
  const writtenFrom = fingerprint ? writeDigest(fingerprint, body.updatedAt ?? null) : null
  const madeFrom = writeDigest(context.userId, body)
  const stored = findRecord(db, 'note', params.id!)
  if (!stored) {
    return createRecord(context, {
      kind: 'note',
      id: params.id!,
      madeFrom,
      writtenFrom,
      ...readNote(context, body),
    })
  }
  if (!canSee(context, stored)) throw refusal(context, 403, 'noAccess')
  // Text typed for a note that was deleted elsewhere brings the note back.
  if (stored.deletedAt !== null) {
    requireRestorable(context, stored)
    const restored = restoreRecord(context, stored)
    return updateRecord(context, restored, {...readNote(context, body, restored), writtenFrom})
  }
  if ((body.updatedAt ?? null) === null && stored.madeFrom === madeFrom) return stored
  requireEditableWorkspace(context, stored.workspaceId)
  const write = readNote(context, body, stored)
  if (isOverwritten(context, stored, write, writtenFrom)) throw refusal(context, 409, 'newerNote')
  return updateRecord(context, stored, {...write, writtenFrom})
}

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
