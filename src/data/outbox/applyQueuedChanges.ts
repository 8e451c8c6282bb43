/** Lays the changes that the service has not confirmed over the records that it sent. */
import {dataCopy} from '../copy'
import {uniqueById} from '../model/lists'
import {rebaseLists} from '../recurrence/rebaseLists'
import {removeFromTaskTree} from '../store/removal'
import {withLocalSync, withSynced} from '../model/syncState'
import type {OutboxItem, RecordKind, SyncedRecord, Task} from '../types'
import {entityIdsOf, getOutboxStatus, isCreateWithRemoteId, isSameRecord} from './queue'

type Payload = Record<string, unknown>

/** What a queued change lays over its record. */
export function getOutboxProjectionPayload(item: OutboxItem): Payload {
  const payload = {...item.payload}
  if (item.operation === 'create') {
    payload.createdAt ??= item.createdAt
    payload.updatedAt ??= item.updatedAt
  }
  return payload
}

export function getUuidOutboxProjectionPayload(item: OutboxItem): Payload {
  const payload = getOutboxProjectionPayload(item)
  const {completedAt, status} = payload
  return {
    ...payload,
    // The status is never sent, so the service's copy still has the one from before the change.
    ...(item.kind === 'task' &&
      completedAt !== undefined && {status: completedAt ? 'completed' : (status ?? 'today')}),
    updatedAt: item.updatedAt,
    ...(item.serverUpdatedAt !== undefined && {serverUpdatedAt: item.serverUpdatedAt}),
  }
}

/** The payload with its lists based on those of the record that it is applied to. */
export function rebaseQueuedLists(
  {kind, listsBefore}: OutboxItem,
  payload: Payload,
  record: SyncedRecord | undefined,
): Payload {
  return listsBefore && record && (kind === 'task' || kind === 'event')
    ? rebaseLists(kind, payload, listsBefore, record)
    : payload
}

/** A change alone makes a record only when it holds what the record can't be shown without. */
const canStandAlone = ({kind, operation, payload = {}}: OutboxItem) =>
  operation === 'create' ||
  (kind === 'event'
    ? 'date' in payload && 'title' in payload
    : 'title' in payload || 'text' in payload)

/** What a queued series shows until the service has worked out its own occurrences. */
function occurrencesOf<Item extends SyncedRecord>(kind: RecordKind, item: OutboxItem): Item[] {
  if (item.kind !== `${kind}Series` || !isCreateWithRemoteId(item)) return []
  const occurrences = item.payload?.localOccurrences
  return Array.isArray(occurrences) ? (occurrences as Item[]) : []
}

/**
 * Every task as an entry of its own that names its parent, so that a queued change of a subtask
 * meets the subtask itself wherever the service put it.
 */
function flattenTasks(tasks: readonly Task[], parentId?: string): Task[] {
  return tasks.flatMap(task => {
    const own = parentId && task.parentId === undefined ? {...task, parentId} : task
    return own.subtasks?.length
      ? [{...own, subtasks: []}, ...flattenTasks(own.subtasks, own.id)]
      : [own]
  })
}

/** The same list unless a subtask is among what has changed. */
function withOwnEntries<Item extends SyncedRecord>(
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
 * The records with what waits laid over them. All have been marked as the service's, and tasks come back
 * as a list that the caller makes a tree of again.
 */
export function applyQueuedChanges<Item extends SyncedRecord>(
  kind: RecordKind,
  given: Item[],
  items: readonly OutboxItem[],
  now: string,
): Item[] {
  // Few records of an account have a change that waits, so only those are looked up.
  const named = new Set(
    items.flatMap(item =>
      item.kind === kind ? [item.localId] : occurrencesOf(kind, item).map(({id}) => id),
    ),
  )
  if (named.size === 0) return given
  const records = kind === 'task' ? withOwnEntries(given, items) : given
  const byId = new Map<string, Item>()
  const places = new Map<string, number>()
  const projected = [...records]
  records.forEach((record, at) => {
    if (!named.has(record.id)) return
    byId.set(record.id, record)
    places.set(record.id, at)
  })

  const getPayload =
    kind === 'workspace' ? getOutboxProjectionPayload : getUuidOutboxProjectionPayload
  const deleted = new Set<string>()
  for (const item of items) {
    const status = getOutboxStatus(item)
    for (const occurrence of occurrencesOf<Item>(kind, item)) {
      byId.set(occurrence.id, withLocalSync(occurrence, status, now, item.error))
    }
    if (item.kind !== kind) continue
    if (item.operation === 'delete') {
      byId.delete(item.localId)
      deleted.add(item.localId)
      // What was made here below it may name a parent that the records no longer hold.
      for (const id of entityIdsOf(item)) if (!places.has(id)) byId.delete(id)
      continue
    }
    const record = byId.get(item.localId)
    if (!record && !canStandAlone(item)) continue
    deleted.delete(item.localId)
    const payload = rebaseQueuedLists(item, getPayload(item), record)
    const changed = {...record, ...payload, id: item.localId} as Item
    byId.set(item.localId, withLocalSync(changed, status, now, item.error))
  }

  const added: Item[] = []
  for (const [id, record] of byId) {
    const place = places.get(id)
    if (place === undefined) added.push(record)
    else projected[place] = record
  }
  // The newest project is the first one, as when it was made; all others have an order of their own.
  if (kind === 'workspace') projected.unshift(...added.reverse())
  else projected.push(...added)
  if (deleted.size === 0) return projected
  return kind === 'task'
    ? (removeFromTaskTree(projected as unknown as Task[], deleted) as unknown as Item[])
    : projected.filter(({id}) => !deleted.has(id))
}

/** The same for records as they come from the service or from the device's storage. */
export function applyOutboxToEntities<Item extends SyncedRecord>(
  kind: RecordKind,
  records: readonly Item[],
  items: readonly OutboxItem[],
  now: string,
): Item[] {
  // Read once: each reading of a text looks up the language.
  const {synced: message} = dataCopy.sync
  const synced = records.map(record => withSynced(record, now, message))
  return applyQueuedChanges<Item>(
    kind,
    kind === 'workspace' ? uniqueById(synced) : synced,
    items,
    now,
  )
}

/** A single record under what waits for it; nothing when that deletes it. */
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
