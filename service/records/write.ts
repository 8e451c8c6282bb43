/** Every confirmed write goes through here: it's stored, entered in the log of changes and told to all devices. */
import {createHash} from 'node:crypto'
import type {Context, Tools} from '../types'
import {canSee, requireEditableWorkspace, roleIn} from './access'
import {announce, type ChangeVerb} from './changes'
import {refusal} from './refusals'
import {childrenOf, deletedAlongWith, findRecord, putRecord, type StoredRecord} from './table'
import {isoOf} from './time'

/** Later than the version before, even within one millisecond: the app tells versions apart by it. */
const timeAfter = ({now}: Pick<Tools, 'now'>, previous?: string) =>
  isoOf(previous ? Math.max(now(), Date.parse(previous) + 1) : now())

type NewRecord = Pick<StoredRecord, 'kind' | 'id' | 'fields'> & Partial<StoredRecord>

export function createRecord(tools: Tools, record: NewRecord): StoredRecord {
  const now = timeAfter(tools)
  const created: StoredRecord = {
    ownerId: tools.userId,
    workspaceId: null,
    parentId: null,
    seriesId: null,
    occurrenceAt: null,
    createdAt: now,
    updatedAt: now,
    deletedAt: null,
    deletedWith: null,
    madeFrom: null,
    writtenFrom: null,
    ...record,
  }
  putRecord(tools.db, created)
  announce(tools, created, 'created')
  return created
}

export function updateRecord(
  tools: Tools,
  previous: StoredRecord,
  changes: Partial<StoredRecord>,
  verb: ChangeVerb = 'updated',
): StoredRecord {
  const updated = {
    ...previous,
    writtenFrom: null,
    ...changes,
    updatedAt: timeAfter(tools, previous.updatedAt),
  }
  putRecord(tools.db, updated)
  announce(tools, updated, verb, previous)
  return updated
}

/** Subtasks go with their task, and come back with it. */
export function deleteRecord(
  tools: Tools,
  record: StoredRecord,
  deletedWith: string | null = null,
) {
  if (record.deletedAt !== null) return
  updateRecord(tools, record, {deletedAt: timeAfter(tools), deletedWith}, 'deleted')
  if (record.kind !== 'task') return
  for (const child of childrenOf(tools.db, record.id)) {
    deleteRecord(tools, child, deletedWith ?? record.id)
  }
}

export function restoreRecord(tools: Tools, record: StoredRecord) {
  const {db} = tools
  const workspace = record.workspaceId && findRecord(db, 'workspace', record.workspaceId)
  const parent = record.parentId && findRecord(db, 'task', record.parentId)
  const isProjectGone = workspace && workspace.id !== record.id && workspace.deletedAt !== null
  const place = {
    workspaceId: isProjectGone ? null : record.workspaceId,
    parentId: parent && parent.deletedAt === null ? parent.id : null,
  }
  const restored = updateRecord(
    tools,
    record,
    {...place, deletedAt: null, deletedWith: null},
    'restored',
  )
  for (const companion of deletedAlongWith(db, record.id)) {
    updateRecord(
      tools,
      companion,
      {
        deletedAt: null,
        deletedWith: null,
        ...(isProjectGone && {workspaceId: null}),
      },
      'restored',
    )
  }
  return restored
}

/** A write by its content. */
export const writeDigest = (...parts: readonly unknown[]) =>
  createHash('sha1').update(JSON.stringify(parts)).digest('base64url')

/** The id of a record that the service names itself: the same for every repeat of one request. */
export function idOfCreate({userId, newId, request}: Context) {
  const key = request.headers['idempotency-key'] ?? request.headers['x-mutation-id']
  if (!key) return newId()
  const hex = createHash('sha256')
    .update(JSON.stringify([userId, request.path, key]))
    .digest('hex')
  return `${hex.slice(0, 8)}-${hex.slice(8, 12)}-5${hex.slice(13, 16)}-8${hex.slice(17, 20)}-${hex.slice(20, 32)}`
}

/** Whoever may only look can't bring a record back either; that of a deleted project comes back without it. */
export function requireRestorable(tools: Tools, {workspaceId}: StoredRecord) {
  if (workspaceId !== null && roleIn(tools.db, workspaceId, tools.userId) === 'viewer')
    throw refusal(tools, 403, 'viewOnly')
}

/**
 * Makes the record, or takes up the one that an earlier try made: the app repeats a create until it has
 * heard an answer. The same content again changes nothing, so that what others did in between stays. A
 * record that was deleted in between comes back, because the writing device will show it from now on.
 */
export function createOnce(
  context: Context,
  kind: StoredRecord['kind'],
  id: string,
  read: (stored?: StoredRecord) => Pick<StoredRecord, 'fields'> & Partial<StoredRecord>,
): StoredRecord {
  const madeFrom = writeDigest(context.userId, context.request.body ?? null)
  const stored = findRecord(context.db, kind, id)
  if (!stored) return createRecord(context, {kind, id, madeFrom, ...read()})
  if (!canSee(context, stored)) throw refusal(context, 403, 'noAccess')
  if (stored.deletedAt !== null) {
    requireRestorable(context, stored)
    const restored = restoreRecord(context, stored)
    return updateRecord(context, restored, {...read(restored), madeFrom})
  }
  if (stored.madeFrom === madeFrom) return stored
  requireEditableWorkspace(context, stored.workspaceId)
  return updateRecord(context, stored, {...read(stored), madeFrom})
}

/** What is gone already counts as deleted: the app repeats a delete until it succeeds. */
export function removeRecord(context: Context, kind: 'task' | 'note' | 'event') {
  const stored = findRecord(context.db, kind, context.params.id!)
  if (!stored || stored.deletedAt !== null || !canSee(context, stored)) return
  requireEditableWorkspace(context, stored.workspaceId)
  deleteRecord(context, stored)
}
