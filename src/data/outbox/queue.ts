import {dataCopy} from '../copy'
import {isRecord} from '@/auth/api/errors'
import {canonicalizeNoteCollection} from '../model/lists'
import {isLocalWorkspaceId, randomCharacters} from '../model/syncState'
import {findTaskInTree, replaceTaskInTaskTree} from '../model/taskTree'
import {mergeListsBefore} from '../recurrence/rebaseLists'
import {getEventSeriesId, getTaskSeriesId} from '../recurrence/rules'
import type {StoreCore, StoreState} from '../store/core'
import type {OutboxItem, OutboxKind, OutboxOperation, SyncState, SyncStatus} from '../types'

type Payload = Record<string, unknown>

export interface Outbox {
  /** Queues a change that the caller has already applied to the store's records. */
  enqueueOutboxItem: (item: OutboxItem) => void
  /** The same, with the item's id, times and counters filled in. */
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
  /** Drops what is queued for a series that was deleted here. */
  removeSeriesOutboxItems: (
    kind: 'task' | 'event',
    seriesId: string,
    entityIds: readonly string[],
  ) => void
  rebaseQueuedUpdates: (
    sentItem: Pick<OutboxItem, 'id' | 'kind' | 'localId'>,
    serverUpdatedAt: string | null,
  ) => void
  recordOutboxFailure: (
    id: string,
    message: string,
    isConflict?: boolean,
    retryDelayMs?: number | null,
  ) => void
  setEntitySyncState: (
    kind: OutboxKind,
    id: string,
    status: SyncStatus,
    message?: string | null,
  ) => void
  getLaterOutboxItems: (item: OutboxItem) => OutboxItem[]
  /** Nothing merges into these items or cancels them until the returned function is called. */
  lockItemsWhileSending: (ids: readonly string[]) => () => void
}

export const isSameRecord = (
  left: Pick<OutboxItem, 'kind' | 'localId'>,
  right: Pick<OutboxItem, 'kind' | 'localId'>,
) => left.kind === right.kind && left.localId === right.localId

/** What waits beside that change. */
export const queueWithout = ({outbox}: Pick<StoreState, 'outbox'>, item: OutboxItem) =>
  outbox.filter(({id}) => id !== item.id)

export const isSeriesKind = (kind: OutboxKind): kind is 'taskSeries' | 'eventSeries' =>
  kind === 'taskSeries' || kind === 'eventSeries'

/**
 * Creates of these kinds are told apart by their key alone: the service answers a repeated one with
 * the record of the first, whatever the second says.
 */
export const isCreateWithRemoteId = ({kind, operation}: Pick<OutboxItem, 'kind' | 'operation'>) =>
  operation === 'create' && kind !== 'task' && kind !== 'note'

/** What a delete takes along. */
export const entityIdsOf = ({payload}: Pick<OutboxItem, 'payload'>): string[] =>
  Array.isArray(payload?.entityIds) ? (payload.entityIds as string[]) : []

/** The note's text travels with this change, so two versions of it can be in conflict. */
export const hasQueuedNoteContent = ({payload = {}}: Pick<OutboxItem, 'payload'>) =>
  'content' in payload || 'text' in payload

/**
 * Text typed for a note that was deleted elsewhere brings the note back, so the note stays here with
 * all that it holds until the text has been sent.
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
 * The queue after a new change. It merges into the newest queued change of its record, so that the
 * last value made is the last one sent. What may have reached the service already stays as it was sent:
 * the service takes one change once, and a changed one would be lost. `isSending` names the items that
 * are on their way.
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
      // Nobody else can have changed the lists of a record that is still to be created.
      ...(last.operation === 'update' && {listsBefore: mergeListsBefore(last, added)}),
      serverUpdatedAt: last.serverUpdatedAt ?? added.serverUpdatedAt,
      conflict: last.conflict ?? false,
      nextAttemptAt: null,
      error: last.conflict ? last.error : null,
    })
  }
  if (!isPlainRecord && last.operation === 'create') {
    if (added.operation === 'update') return replaceLast({...merged, error: null})
    // The service never hears of what was made and deleted here.
    if (added.operation === 'delete') return items.filter(item => item !== last)
  }
  return [...items, added]
}

/** Clears the conflicts and waits that only an earlier version of the app knew. */
export const releaseObsoleteOutboxConflicts = (items: readonly OutboxItem[]): OutboxItem[] =>
  items.map(item =>
    item.conflict && !(item.kind === 'note' && hasQueuedNoteContent(item))
      ? {...item, conflict: false, error: null, nextAttemptAt: null}
      : item,
  )

const withWorkspaceId = <Value>(value: Value, oldId: string, newId: string | null): Value =>
  isRecord(value) && value.workspaceId === oldId ? {...value, workspaceId: newId} : value

/** The queue with every mention of a workspace's temporary id replaced. */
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

/** Identical, or records that read the same as JSON, where a field without a value isn't there. */
export function isSameLocalValue(left: unknown, right: unknown): boolean {
  if (Object.is(left, right)) return true
  if (typeof left !== 'object' || typeof right !== 'object' || !left || !right) return false
  try {
    return JSON.stringify(left) === JSON.stringify(right)
  } catch {
    return false
  }
}

/** Whether a change of a note changes anything. A field without a value says nothing. */
export const hasNoteUpdateChanges = (cached: object | undefined, patch: object): boolean =>
  !cached ||
  Object.entries(patch).some(
    ([field, value]) =>
      field !== 'id' && value !== undefined && !isSameLocalValue(value, (cached as Payload)[field]),
  )

export function createOutbox(core: StoreCore): Outbox {
  const held = new Map<string, number>()
  const isHeld = ({id}: OutboxItem) => held.has(id)
  const change = (next: (items: OutboxItem[]) => OutboxItem[]) =>
    core.update(({outbox: items}) => ({outbox: next(items)}))

  /** A project that the service never saw leaves no trace in what was added to it. */
  const detachFromWorkspace = (workspaceId: string) => {
    const release = <Item extends {workspaceId?: string | null; subtasks?: Item[]}>(
      items: Item[],
    ): Item[] =>
      items.map(item => {
        const subtasks = item.subtasks && release(item.subtasks)
        return item.workspaceId === workspaceId
          ? {...item, ...(subtasks && {subtasks}), workspaceId: null, workspace: null}
          : subtasks && subtasks.some((one, at) => one !== item.subtasks![at])
            ? {...item, subtasks}
            : item
      })
    core.ids.forget(workspaceId)
    core.update(({tasks, notes, events, outbox: items}) => ({
      tasks: release(tasks),
      notes: release(notes as ((typeof notes)[number] & {subtasks?: never})[]),
      events: release(events as ((typeof events)[number] & {subtasks?: never})[]),
      outbox: remapWorkspaceReferencesInOutbox(items, workspaceId, null),
    }))
  }

  const outbox: Outbox = {
    enqueueOutboxItem(item) {
      const before = core.get().outbox
      const after = mergeChangeIntoQueue(before, item, isHeld)
      core.update({outbox: after})
      if (
        item.operation === 'delete' &&
        isLocalWorkspaceId(item.localId) &&
        !after.includes(item)
      ) {
        detachFromWorkspace(item.localId)
      }
    },
    enqueueChange(kind, operation, localId, fields = {}) {
      const now = core.nowIso()
      outbox.enqueueOutboxItem({
        id: outbox.createOutboxId(kind, operation, localId),
        kind,
        operation,
        localId,
        ...(fields.payload && {payload: fields.payload}),
        createdAt: now,
        updatedAt: now,
        ...('serverUpdatedAt' in fields && {serverUpdatedAt: fields.serverUpdatedAt}),
        ...(fields.agentIdAfterCreate && {agentIdAfterCreate: fields.agentIdAfterCreate}),
        ...(fields.recordName && {recordName: fields.recordName}),
        ...(fields.phasesBefore && {phasesBefore: fields.phasesBefore}),
        ...(fields.listsBefore && {listsBefore: fields.listsBefore}),
        attempts: 0,
      })
    },
    createOutboxId: (kind, operation, localId) =>
      [kind, operation, localId, core.now(), randomCharacters(5, core.deps.random)].join(':'),
    removeOutboxItem: id => change(items => items.filter(item => item.id !== id)),
    changeOutboxItem(id, fields) {
      const item = core.get().outbox.find(one => one.id === id)
      const names = Object.keys(fields) as (keyof OutboxItem)[]
      // Offline the same is said every few seconds.
      if (!item || names.every(name => item[name] === fields[name])) return
      change(items => items.map(one => (one === item ? {...item, ...fields} : one)))
    },
    removeSeriesOutboxItems(kind, seriesId, entityIds) {
      const getSeriesId = kind === 'task' ? getTaskSeriesId : getEventSeriesId
      const seriesKind = kind === 'task' ? 'taskSeries' : 'eventSeries'
      const create = core
        .get()
        .outbox.find(item => item.kind === seriesKind && item.localId === seriesId)
      // The service may have the series already, so its delete has to follow the create.
      const mayExist = create && (isHeld(create) || create.wasSent)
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
    rebaseQueuedUpdates({id, kind, localId}, serverUpdatedAt) {
      if (!serverUpdatedAt || kind === 'workspace' || isSeriesKind(kind)) return
      change(items =>
        items.map(item =>
          item.id !== id && item.operation === 'update' && isSameRecord(item, {kind, localId})
            ? {...item, serverUpdatedAt}
            : item,
        ),
      )
    },
    recordOutboxFailure(id, message, isConflict = false, retryDelayMs = null) {
      const now = core.now()
      const {outbox: items} = core.get()
      const failed = {
        error: message,
        conflict: isConflict,
        nextAttemptAt: retryDelayMs === null ? null : new Date(now + retryDelayMs).toISOString(),
      }
      // Offline the same happens every few seconds, and the whole document would be written each time.
      const before = items.find(item => item.id === id)
      const isKnown = before?.error === message && !isConflict && retryDelayMs === null
      const update = isKnown ? core.updateWithoutPersisting : core.update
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
      const mark = <Item extends {sync?: SyncState}>(record: Item): Item =>
        record.sync?.status === status && record.sync.message === (message ?? dataCopy.sync[status])
          ? record
          : core.withLocalSync(record, status, message)
      const markIn = <Item extends {id: string; sync?: SyncState}>(records: Item[]): Item[] =>
        records.some(record => record.id === id)
          ? records.map(record => (record.id === id ? mark(record) : record))
          : records

      // A restart works it out from the queue.
      const change = (lists: Partial<StoreState>) => core.updateWithoutPersisting(lists)
      const {tasks, notes, events, workspaces} = core.get()
      if (kind === 'taskSeries') {
        change({tasks: tasks.map(one => (getTaskSeriesId(one) === id ? mark(one) : one))})
      } else if (kind === 'eventSeries') {
        change({events: events.map(one => (getEventSeriesId(one) === id ? mark(one) : one))})
      } else if (kind === 'task') {
        const task = findTaskInTree(tasks, id)
        if (task) change({tasks: replaceTaskInTaskTree(tasks, id, mark(task))})
      } else if (kind === 'note') {
        change({notes: canonicalizeNoteCollection(markIn(notes))})
      } else if (kind === 'event') {
        change({events: markIn(events)})
      } else {
        change({workspaces: markIn(workspaces)})
      }
    },
    getLaterOutboxItems(item) {
      const items = core.get().outbox
      const at = items.findIndex(({id}) => id === item.id)
      return at < 0 ? [] : items.slice(at + 1).filter(later => isSameRecord(later, item))
    },
    lockItemsWhileSending(ids) {
      for (const id of ids) held.set(id, (held.get(id) ?? 0) + 1)
      return () => {
        for (const id of ids) {
          const count = (held.get(id) ?? 0) - 1
          if (count > 0) held.set(id, count)
          else held.delete(id)
        }
      }
    },
  }
  core.onReset(() => held.clear())
  return outbox
}
