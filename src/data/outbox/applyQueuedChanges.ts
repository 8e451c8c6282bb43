/** Applies unconfirmed changes to the records that the service sent. */
import {dataCopy} from '../copy'
import {uniqueById} from '../model/lists'
import {rebaseLists} from '../recurrence/rebaseLists'
import {removeFromTaskTree} from '../store/removal'
import {withLocalSync, withSynced} from '../model/syncState'
import type {OutboxItem, RecordKind, SyncedRecord, Task} from '../types'
import {getDeletedEntityIds, getOutboxStatus, isCreateWithRemoteId, isSameRecord} from './queue'

type Payload = Record<string, unknown>

/** Returns the fields that a queued change sets on its record. */
function getQueuedFields(item: OutboxItem): Payload {
  const fields = {...item.payload}
  if (item.operation === 'create') {
    fields.createdAt ??= item.createdAt
    fields.updatedAt ??= item.updatedAt
  }
  if (item.kind === 'workspace') return fields
  const {completedAt, status} = fields
  return {
    ...fields,
    // `status` is never sent, so the service still returns the old one.
    ...(item.kind === 'task' &&
      completedAt !== undefined && {status: completedAt ? 'completed' : (status ?? 'today')}),
    updatedAt: item.updatedAt,
    ...(item.serverUpdatedAt !== undefined && {serverUpdatedAt: item.serverUpdatedAt}),
  }
}

/** Merges the lists in the payload into the record's current lists. */
export function rebaseQueuedLists(
  {kind, listsBefore}: OutboxItem,
  payload: Payload,
  record: SyncedRecord | undefined,
): Payload {
  return listsBefore && record && (kind === 'task' || kind === 'event')
    ? rebaseLists(kind, payload, listsBefore, record)
    : payload
}

/** Returns whether the change contains enough fields to show the record by itself. */
const hasRequiredFields = ({kind, operation, payload = {}}: OutboxItem) =>
  operation === 'create' ||
  (kind === 'event'
    ? 'date' in payload && 'title' in payload
    : 'title' in payload || 'text' in payload)

/** Returns the local occurrences of a queued series, shown until the service has generated its own. */
function occurrencesOf<Item extends SyncedRecord>(kind: RecordKind, item: OutboxItem): Item[] {
  if (item.kind !== `${kind}Series` || !isCreateWithRemoteId(item)) return []
  const occurrences = item.payload?.localOccurrences
  return Array.isArray(occurrences) ? (occurrences as Item[]) : []
}

/** Flattens the task tree, so that queued changes of subtasks are found by ID. */
function flattenTasks(tasks: readonly Task[], parentId?: string): Task[] {
  return tasks.flatMap(task => {
    const ownTask = parentId && task.parentId === undefined ? {...task, parentId} : task
    return ownTask.subtasks?.length
      ? [{...ownTask, subtasks: []}, ...flattenTasks(ownTask.subtasks, ownTask.id)]
      : [ownTask]
  })
}

/** Flattens the tasks only if a subtask has queued changes. */
function flattenIfNeeded<Item extends SyncedRecord>(
  records: Item[],
  items: readonly OutboxItem[],
): Item[] {
  const tasks = records as SyncedRecord[] as Task[]
  if (!tasks.some(({subtasks}) => subtasks?.length)) return records
  const roots = new Set(tasks.map(({id}) => id))
  return items.some(({kind, localId}) => kind === 'task' && !roots.has(localId))
    ? (flattenTasks(tasks) as SyncedRecord[] as Item[])
    : records
}

/**
 * Applies the queued changes to records already marked as synced. Tasks can come back as a flat list, from
 * which the caller must rebuild the tree.
 */
export function applyQueuedChanges<Item extends SyncedRecord>(
  kind: RecordKind,
  syncedRecords: Item[],
  items: readonly OutboxItem[],
  now: string,
): Item[] {
  // Few records have queued changes, so look up only those.
  const changedIds = new Set(
    items.flatMap(item =>
      item.kind === kind ? [item.localId] : occurrencesOf(kind, item).map(({id}) => id),
    ),
  )
  if (changedIds.size === 0) return syncedRecords
  const records = kind === 'task' ? flattenIfNeeded(syncedRecords, items) : syncedRecords
  const byId = new Map<string, Item>()
  const indexes = new Map<string, number>()
  const projected = [...records]
  records.forEach((record, at) => {
    if (!changedIds.has(record.id)) return
    byId.set(record.id, record)
    indexes.set(record.id, at)
  })

  const deleted = new Set<string>()
  // A conflict stays visible, because later changes of the record wait for it.
  const conflicts = new Map(items.filter(item => item.conflict).map(item => [item.localId, item]))
  for (const item of items) {
    for (const occurrence of occurrencesOf<Item>(kind, item)) {
      byId.set(occurrence.id, withLocalSync(occurrence, getOutboxStatus(item), now, item.error))
    }
    if (item.kind !== kind) continue
    if (item.operation === 'delete') {
      byId.delete(item.localId)
      deleted.add(item.localId)
      // Also removes its unconfirmed subtasks.
      for (const id of getDeletedEntityIds(item)) if (!indexes.has(id)) byId.delete(id)
      continue
    }
    const record = byId.get(item.localId)
    if (!record && !hasRequiredFields(item)) continue
    deleted.delete(item.localId)
    const payload = rebaseQueuedLists(item, getQueuedFields(item), record)
    const changed = {...record, ...payload, id: item.localId} as Item
    const shown = conflicts.get(item.localId) ?? item
    byId.set(item.localId, withLocalSync(changed, getOutboxStatus(shown), now, shown.error))
  }

  const added: Item[] = []
  for (const [id, record] of byId) {
    const index = indexes.get(id)
    if (index === undefined) added.push(record)
    else projected[index] = record
  }
  // New workspaces come first, other records last.
  if (kind === 'workspace') projected.unshift(...added.reverse())
  else projected.push(...added)
  if (deleted.size === 0) return projected
  return kind === 'task'
    ? (removeFromTaskTree(projected as unknown as Task[], deleted) as unknown as Item[])
    : projected.filter(({id}) => !deleted.has(id))
}

/** Marks records from the service or the cache as synced, then applies the queued changes. */
export function applyOutboxToEntities<Item extends SyncedRecord>(
  kind: RecordKind,
  records: readonly Item[],
  items: readonly OutboxItem[],
  now: string,
): Item[] {
  // Read only once, because each access looks up the language.
  const {synced: message} = dataCopy.sync
  const synced = records.map(record => withSynced(record, now, message))
  return applyQueuedChanges<Item>(
    kind,
    kind === 'workspace' ? uniqueById(synced) : synced,
    items,
    now,
  )
}

/** Applies the queued changes to a single record. Returns undefined if one of them deletes it. */
export const applyQueuedChangesToRecord = <Item extends SyncedRecord>(
  kind: RecordKind,
  record: Item,
  items: readonly OutboxItem[],
  now: string,
): Item | undefined =>
  applyOutboxToEntities(
    kind,
    [record],
    items.filter(item => isSameRecord(item, {kind, localId: record.id})),
    now,
  )[0]
