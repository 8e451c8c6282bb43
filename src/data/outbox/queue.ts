import {dataCopy} from '../copy'
import {isRecord} from '@/auth/api/errors'
import {omitUndefined} from '../model/changes'
import {isLocalWorkspaceId, randomCharacters} from '../model/syncState'
import {mergeListsBefore} from '../recurrence/rebaseLists'
import {getEventSeriesId, getTaskSeriesId} from '../recurrence/rules'
import {findRecordInLists, replaceWorkspaceInLists, upsertRecordInLists} from '../store/records'
import type {StoreCore, StoreState} from '../store/core'
import type {OutboxItem, OutboxKind, OutboxOperation, SyncState, SyncStatus} from '../types'

type Payload = Record<string, unknown>

export interface Outbox {
  /** Queues a change. The caller has already applied it to the store's records. */
  enqueueChange: (
    kind: OutboxKind,
    operation: OutboxOperation,
    localId: string,
    change?: Pick<
      OutboxItem,
      | 'payload'
      | 'serverUpdatedAt'
      | 'agentIdAfterCreate'
      | 'recordName'
      | 'phasesBefore'
      | 'listsBefore'
    >,
  ) => void
  createOutboxId: (kind: OutboxKind, operation: OutboxOperation, localId: string) => string
  removeOutboxItem: (id: string) => void
  changeOutboxItem: (id: string, fields: Partial<OutboxItem>) => void
  /** Removes all queued changes of a series deleted on this device. */
  removeSeriesOutboxItems: (
    kind: 'task' | 'event',
    seriesId: string,
    entityIds: readonly string[],
  ) => void
  /** Bases the record's queued updates on the version that the service has now. */
  rebaseQueuedUpdates: (
    record: Pick<OutboxItem, 'kind' | 'localId'>,
    serverUpdatedAt: string,
  ) => void
  recordOutboxFailure: (
    id: string,
    message: string,
    isConflict: boolean,
    retryDelayMs: number | null,
  ) => void
  setEntitySyncState: (
    kind: OutboxKind,
    id: string,
    status: SyncStatus,
    message?: string | null,
  ) => void
  /** Prevents changes to these items until the returned function is called. */
  lockItemsWhileSending: (ids: readonly string[]) => () => void
}

export const isSameRecord = (
  left: Pick<OutboxItem, 'kind' | 'localId'>,
  right: Pick<OutboxItem, 'kind' | 'localId'>,
) => left.kind === right.kind && left.localId === right.localId

/** Returns the outbox without the given item. */
export const getOutboxWithout = ({outbox}: Pick<StoreState, 'outbox'>, item: OutboxItem) =>
  outbox.filter(({id}) => id !== item.id)

export const isSeriesKind = (kind: OutboxKind): kind is 'taskSeries' | 'eventSeries' =>
  kind === 'taskSeries' || kind === 'eventSeries'

/**
 * Returns whether the service assigns the ID of the created record. Only the idempotency key identifies such
 * a create, so a retry returns the record of the first request even if its body differs.
 */
export const isCreateWithRemoteId = ({kind, operation}: Pick<OutboxItem, 'kind' | 'operation'>) =>
  operation === 'create' && kind !== 'task' && kind !== 'note'

/** Returns the IDs of the records that are deleted together with this one. */
export const getDeletedEntityIds = ({payload}: Pick<OutboxItem, 'payload'>): string[] =>
  Array.isArray(payload?.entityIds) ? (payload.entityIds as string[]) : []

/** Returns whether the change contains the note's text, which can cause a conflict. */
export const hasQueuedNoteContent = ({payload = {}}: Pick<OutboxItem, 'payload'>) =>
  'content' in payload || 'text' in payload

/** Returns the changed fields that the service's version of the record doesn't contain yet. */
export const getMissingFields = ({payload = {}}: Pick<OutboxItem, 'payload'>, remote: object) =>
  Object.entries(payload).filter(
    ([field, value]) => !isSameLocalValue(value ?? null, (remote as Payload)[field] ?? null),
  )

/**
 * Returns whether unsent text is queued for the note. Such a note is kept even if it was deleted remotely,
 * because sending the text restores it.
 */
export const hasQueuedNoteText = (outbox: readonly OutboxItem[], noteId: string) =>
  outbox.some(
    item =>
      item.kind === 'note' &&
      item.localId === noteId &&
      item.operation !== 'delete' &&
      hasQueuedNoteContent(item),
  )

export const getOutboxStatus = ({
  conflict,
  error,
}: Pick<OutboxItem, 'conflict' | 'error'>): SyncStatus =>
  conflict ? 'conflict' : error ? 'failed' : 'local'

/**
 * Adds a change to the queue. It is merged into the last change of the same record if possible. An item that
 * may have reached the service is never modified: the service applies each idempotency key only once, so
 * later modifications would be lost.
 */
export function mergeChangeIntoQueue(
  items: readonly OutboxItem[],
  added: OutboxItem,
  isSending: (item: OutboxItem) => boolean,
): OutboxItem[] {
  const last = items.findLast(item => isSameRecord(item, added))
  if (!last || isSending(last) || last.wasSent || last.refusal) return [...items, added]

  const isPlainRecord = added.kind === 'task' || added.kind === 'note' || added.kind === 'event'
  const merged = {
    ...last,
    payload: {...last.payload, ...added.payload},
    updatedAt: added.updatedAt,
  }
  const replaceLast = (item: OutboxItem) => items.map(other => (other === last ? item : other))

  if (added.operation === 'update' && isPlainRecord && last.operation !== 'delete') {
    return replaceLast({
      ...merged,
      // For a new record there are no remote changes to merge with.
      ...(last.operation === 'update' && {listsBefore: mergeListsBefore(last, added)}),
      serverUpdatedAt: last.serverUpdatedAt ?? added.serverUpdatedAt,
      conflict: last.conflict ?? false,
      nextAttemptAt: null,
      error: last.conflict ? last.error : null,
    })
  }
  if (!isPlainRecord && last.operation === 'create') {
    if (added.operation === 'update') return replaceLast({...merged, error: null})
    // Created and deleted before it was sent, so nothing is sent.
    if (added.operation === 'delete') return items.filter(item => item !== last)
  }
  return [...items, added]
}

/** Clears conflicts saved by older app versions for records that can no longer have any. */
export const releaseObsoleteOutboxConflicts = (items: readonly OutboxItem[]): OutboxItem[] =>
  items.map(item =>
    item.conflict && !(item.kind === 'note' && hasQueuedNoteContent(item))
      ? {...item, conflict: false, error: null, nextAttemptAt: null}
      : item,
  )

const withWorkspaceId = <Value>(value: Value, oldId: string, newId: string | null): Value =>
  isRecord(value) && value.workspaceId === oldId ? {...value, workspaceId: newId} : value

/** Replaces a workspace's local ID in all queued changes. */
export function remapWorkspaceReferencesInOutbox(
  items: readonly OutboxItem[],
  oldId: string,
  newId: string | null,
): OutboxItem[] {
  return items.map(item => {
    if (!item.payload) return item
    let payload = withWorkspaceId(item.payload, oldId, newId)
    const {seriesPayload, localOccurrences} = payload
    const series = withWorkspaceId(seriesPayload, oldId, newId)
    if (series !== seriesPayload) payload = {...payload, seriesPayload: series}
    if (Array.isArray(localOccurrences)) {
      const occurrences = localOccurrences.map(one => withWorkspaceId(one as unknown, oldId, newId))
      if (occurrences.some((one, at) => one !== localOccurrences[at])) {
        payload = {...payload, localOccurrences: occurrences}
      }
    }
    return payload === item.payload ? item : {...item, payload}
  })
}

/** Compares two values by their JSON, in which undefined fields are omitted. */
export function isSameLocalValue(left: unknown, right: unknown): boolean {
  if (Object.is(left, right)) return true
  if (typeof left !== 'object' || typeof right !== 'object' || !left || !right) return false
  try {
    return JSON.stringify(left) === JSON.stringify(right)
  } catch {
    return false
  }
}

/** Returns whether a note update changes anything. Undefined fields are ignored. */
export const hasNoteUpdateChanges = (cached: object | undefined, patch: object): boolean =>
  !cached ||
  Object.entries(patch).some(
    ([field, value]) =>
      field !== 'id' && value !== undefined && !isSameLocalValue(value, (cached as Payload)[field]),
  )

export function createOutbox(core: StoreCore): Outbox {
  const lockCounts = new Map<string, number>()
  const isLocked = ({id}: OutboxItem) => lockCounts.has(id)
  const change = (next: (items: OutboxItem[]) => OutboxItem[]) =>
    core.update(({outbox: items}) => ({outbox: next(items)}))

  /** Removes a workspace that was never sent from all records that refer to it. */
  const detachFromWorkspace = (workspaceId: string) => {
    core.ids.forget(workspaceId)
    core.update(state => ({
      ...replaceWorkspaceInLists(state, workspaceId, null),
      outbox: remapWorkspaceReferencesInOutbox(state.outbox, workspaceId, null),
    }))
  }

  function enqueueOutboxItem(item: OutboxItem) {
    const after = mergeChangeIntoQueue(core.get().outbox, item, isLocked)
    core.update({outbox: after})
    if (item.operation === 'delete' && isLocalWorkspaceId(item.localId) && !after.includes(item))
      detachFromWorkspace(item.localId)
  }

  const outbox: Outbox = {
    enqueueChange(kind, operation, localId, fields = {}) {
      const now = core.nowIso()
      enqueueOutboxItem({
        ...omitUndefined(fields),
        id: outbox.createOutboxId(kind, operation, localId),
        kind,
        operation,
        localId,
        createdAt: now,
        updatedAt: now,
        attempts: 0,
      })
    },
    createOutboxId: (kind, operation, localId) =>
      [kind, operation, localId, core.now(), randomCharacters(5, core.deps.random)].join(':'),
    removeOutboxItem: id => change(items => items.filter(item => item.id !== id)),
    changeOutboxItem(id, fields) {
      const item = core.get().outbox.find(one => one.id === id)
      const names = Object.keys(fields) as (keyof OutboxItem)[]
      // Avoids a write when nothing changes, since offline this is called every few seconds.
      if (!item || names.every(name => item[name] === fields[name])) return
      change(items => items.map(one => (one === item ? {...item, ...fields} : one)))
    },
    removeSeriesOutboxItems(kind, seriesId, entityIds) {
      const getSeriesId = kind === 'task' ? getTaskSeriesId : getEventSeriesId
      const seriesKind = kind === 'task' ? 'taskSeries' : 'eventSeries'
      const create = core
        .get()
        .outbox.find(item => item.kind === seriesKind && item.localId === seriesId)
      // The service may already have created the series, so it must also be deleted there.
      const mayExist = create && (isLocked(create) || create.wasSent)
      change(items =>
        items.filter(item =>
          item.kind === seriesKind
            ? item.localId !== seriesId || mayExist
            : item.kind !== kind ||
              !(entityIds.includes(item.localId) || getSeriesId(item.payload) === seriesId),
        ),
      )
      if (mayExist) outbox.enqueueChange(seriesKind, 'delete', seriesId)
    },
    rebaseQueuedUpdates(record, serverUpdatedAt) {
      change(items =>
        items.map(item =>
          item.operation === 'update' && isSameRecord(item, record)
            ? {...item, serverUpdatedAt}
            : item,
        ),
      )
    },
    recordOutboxFailure(id, message, isConflict, retryDelayMs) {
      const now = core.now()
      const {outbox: items} = core.get()
      const failed = {
        error: message,
        conflict: isConflict,
        nextAttemptAt: retryDelayMs === null ? null : new Date(now + retryDelayMs).toISOString(),
      }
      // Offline, the same failure repeats every few seconds. It isn't saved, because that would rewrite the
      // document each time.
      const before = items.find(item => item.id === id)
      const isRepeatedFailure = before?.error === message && !isConflict && retryDelayMs === null
      const update = isRepeatedFailure ? core.updateWithoutPersisting : core.update
      update({
        outbox: items.map(item =>
          item.id === id
            ? {
                ...item,
                ...failed,
                attempts: item.attempts + 1,
                updatedAt: new Date(now).toISOString(),
              }
            : item,
        ),
      })
    },
    setEntitySyncState(kind, id, status, message) {
      const setStatus = <Item extends {sync?: SyncState}>(record: Item): Item =>
        record.sync?.status === status && record.sync.message === (message ?? dataCopy.sync[status])
          ? record
          : core.withLocalSync(record, status, message)
      const setStatusInLists = (state: StoreState): Partial<StoreState> => {
        const {tasks, events} = state
        if (kind === 'taskSeries')
          return {tasks: tasks.map(one => (getTaskSeriesId(one) === id ? setStatus(one) : one))}
        if (kind === 'eventSeries')
          return {events: events.map(one => (getEventSeriesId(one) === id ? setStatus(one) : one))}
        const record = findRecordInLists(state, kind, id)
        return record ? upsertRecordInLists(state, kind, setStatus(record)) : {}
      }
      // Not persisted: it is derived from the outbox after a restart.
      core.updateWithoutPersisting(setStatusInLists)
    },
    lockItemsWhileSending(ids) {
      for (const id of ids) lockCounts.set(id, (lockCounts.get(id) ?? 0) + 1)
      return () => {
        for (const id of ids) {
          const count = (lockCounts.get(id) ?? 0) - 1
          if (count > 0) lockCounts.set(id, count)
          else lockCounts.delete(id)
        }
      }
    },
  }
  core.onReset(() => lockCounts.clear())
  return outbox
}
