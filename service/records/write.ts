/** Writes to records. Every write is stored, logged and pushed to all devices here. */
import {logRecordActivity} from '../activity'
import type {RequestContext, ServiceContext} from '../types'
import {hasPermission, requirePermission, getWorkspaceRole} from './access'
import {publishChange, type ChangeVerb} from './changes'
import {RECORD_SIZE_LIMIT} from './fieldParsers'
import {localizedError} from './localizedErrors'
import {planReminders} from './reminderPlan'
import {
  findSubtasks,
  findCascadeDeletedRecords,
  findRecord,
  isIdOfOtherKind,
  isSeries,
  putRecord,
  getStorageUsed,
  type StoredRecord,
} from './table'
import {toIsoString} from './time'

const MAX_ID_LENGTH = 200

/**
 * Returns the time for `updatedAt`. It is always later than the previous one, even within a millisecond,
 * because the app uses it to distinguish versions.
 */
const nextUpdatedAt = ({now}: Pick<ServiceContext, 'now'>, previous?: string) =>
  toIsoString(previous ? Math.max(now(), Date.parse(previous) + 1) : now())

interface StorageLimits {
  record: number
  /** Limit for all records of a workspace together, or for a user's own records outside of workspaces. */
  total: number
  /** Records up to this size are accepted even when the total is reached. */
  alwaysAccepted: number
}

/** Devices load a workspace as a whole, and would run out of memory with more. */
const recordLimits: StorageLimits = {
  record: 2 * RECORD_SIZE_LIMIT,
  total: 100_000_000,
  alwaysAccepted: 2000,
}
/** A series is sent once for each of its dates, so it takes several hundred times its size. */
const seriesLimits: StorageLimits = {record: 32_000, total: 200_000, alwaysAccepted: 0}

export function requireStorageQuota(context: ServiceContext, record: StoredRecord) {
  const limits = isSeries(record.kind) ? seriesLimits : recordLimits
  const size = JSON.stringify(record.fields).length
  if (size > limits.record) throw localizedError(context, 413, 'tooLarge')
  if (size > limits.alwaysAccepted && getStorageUsed(context.db, record) + size > limits.total)
    throw localizedError(context, 413, 'placeFull')
}

function saveAndPublish(
  context: ServiceContext,
  record: StoredRecord,
  verb: ChangeVerb,
  previous?: StoredRecord,
) {
  // Changes made by the service itself and deletions are always accepted.
  if (context.userId !== '' && verb !== 'deleted') requireStorageQuota(context, record)
  putRecord(context.db, record)
  publishChange(context, record, verb, previous)
  logRecordActivity(context, record, verb, previous)
  planReminders(context, record)
}

type NewRecord = Pick<StoredRecord, 'kind' | 'id' | 'fields'> & Partial<StoredRecord>

export function createRecord(context: ServiceContext, record: NewRecord): StoredRecord {
  const now = nextUpdatedAt(context)
  const created: StoredRecord = {
    ownerId: context.userId,
    workspaceId: null,
    parentId: null,
    seriesId: null,
    occurrenceAt: null,
    createdAt: now,
    updatedAt: now,
    deletedAt: null,
    deletedWith: null,
    ...record,
  }
  saveAndPublish(context, created, 'created')
  return created
}

export function updateRecord(
  context: ServiceContext,
  previous: StoredRecord,
  changes: Partial<StoredRecord>,
  verb: ChangeVerb = 'updated',
): StoredRecord {
  const updated = {
    ...previous,
    ...changes,
    updatedAt: nextUpdatedAt(context, previous.updatedAt),
  }
  saveAndPublish(context, updated, verb, previous)
  return updated
}

/** Deletes a record. Subtasks are deleted with their task and restored with it. */
export function deleteRecord(
  context: ServiceContext,
  record: StoredRecord,
  deletedWith: string | null = null,
) {
  if (record.deletedAt !== null) return
  updateRecord(context, record, {deletedAt: nextUpdatedAt(context), deletedWith}, 'deleted')
  if (record.kind !== 'task') return
  for (const child of findSubtasks(context.db, record)) {
    deleteRecord(context, child, deletedWith ?? record.id)
  }
}

/** Records that were restored while their workspace was still deleted. */
export const orphanedRecordsSchema = `
  CREATE TABLE IF NOT EXISTS stranded_records (
    kind TEXT NOT NULL, id TEXT NOT NULL, workspaceId TEXT NOT NULL, PRIMARY KEY (kind, id)
  ) WITHOUT ROWID;
  CREATE INDEX IF NOT EXISTS stranded_records_by_workspace ON stranded_records (workspaceId);
`

/** Moves such records back when their workspace is restored, unless they were moved elsewhere. */
function reattachOrphanedRecords(context: ServiceContext, workspaceId: string) {
  const {db} = context
  const rows = db
    .prepare('DELETE FROM stranded_records WHERE workspaceId = ? RETURNING kind, id')
    .all(workspaceId)
  for (const {kind, id} of rows) {
    const record = findRecord(db, kind as StoredRecord['kind'], id as string)
    if (record?.workspaceId === null && getWorkspaceRole(db, workspaceId, record.ownerId))
      updateRecord({...context, userId: ''}, record, {workspaceId})
  }
}

export function restoreRecord(context: ServiceContext, record: StoredRecord) {
  const {db} = context
  const parent = record.parentId && findRecord(db, 'task', record.parentId)
  const restore = (each: StoredRecord, changes: Partial<StoredRecord> = {}) => {
    // A subtask may be in another workspace than its task.
    const workspace = each.workspaceId && findRecord(db, 'workspace', each.workspaceId)
    const isWorkspaceDeleted = workspace && workspace.id !== each.id && workspace.deletedAt !== null
    // Set if the series deleted its occurrence, see series.ts.
    const {isOrphaned: _, ...fields} = each.fields
    if (isWorkspaceDeleted)
      db.prepare('INSERT OR REPLACE INTO stranded_records VALUES (?, ?, ?)').run(
        each.kind,
        each.id,
        workspace.id,
      )
    return updateRecord(
      context,
      each,
      {
        ...changes,
        fields,
        deletedAt: null,
        deletedWith: null,
        ...(isWorkspaceDeleted && {workspaceId: null}),
      },
      'restored',
    )
  }
  const restored = restore(record, {parentId: parent && !parent.deletedAt ? parent.id : null})
  for (const companion of findCascadeDeletedRecords(db, record)) restore(companion)
  if (record.kind === 'workspace') reattachOrphanedRecords(context, record.id)
  return restored
}

/** Restores a record for the user. From a deleted workspace, only the owner can restore it. */
export function restoreWithPermission(context: ServiceContext, record: StoredRecord) {
  requirePermission(context, 'restore', record)
  const restored = restoreRecord(context, record)
  requirePermission(context, 'edit', restored)
  return restored
}

/**
 * Returns the record to update, or undefined if it must be created. A deleted record is restored, since the
 * writing device shows it from now on.
 */
export function findOrRestoreForUpsert(context: ServiceContext, kind: 'task' | 'note', id: string) {
  const stored = findRecord(context.db, kind, id)
  if (!stored) {
    if (id.length > MAX_ID_LENGTH || isIdOfOtherKind(context.db, kind, id))
      throw localizedError(context, 400, 'invalid', 'id')
    return undefined
  }
  if (!hasPermission(context, 'see', stored)) throw localizedError(context, 403, 'noAccess')
  if (stored.deletedAt !== null) return restoreWithPermission(context, stored)
  requirePermission(context, 'edit', stored)
  return stored
}

/** Deletes a record. Succeeds if it is already deleted, because the app retries until it gets a success. */
export function deleteRequestedRecord(context: RequestContext, kind: 'task' | 'note' | 'event') {
  const stored = findRecord(context.db, kind, context.params.id!)
  if (!stored || stored.deletedAt !== null || !hasPermission(context, 'see', stored)) return
  requirePermission(context, 'restore', stored)
  deleteRecord(context, stored)
}
