import {isRecord} from '@/auth/api/errors'
import {getTaskRunFromSyncPayload} from '../ai/taskRunsApi'
import {findRecord} from '../context'
import {isDeepEqual, filterRecordsWithId} from '../model/lists'
import {isCallRecordingSyncEvent, protectCachedCallNoteContent} from '../model/noteProtection'
import {findTaskInTree} from '../model/taskTree'
import {
  COLLECTIONS,
  findRecordInLists,
  normalizeRecord,
  upsertRecordInLists,
  type RecordLists,
  removeRecord,
} from '../store/records'
import {addRequiredFields, coerceFieldTypes} from '../store/coerceRecords'
import {setPlanDate, withOverviewEvents, withOverviewTasks} from '../store/overview'
import {isPendingDelete} from '../store/removal'
import {applyQueuedChangesToRecord} from '../outbox/applyQueuedChanges'
import {isCreateWithRemoteId, hasQueuedNoteText, isSameRecord} from '../outbox/queue'
import type {OutboxSender} from '../flush/send'
import {isLocallyDeletedSeries} from '../recurrence/tombstones'
import type {StoreCore, StoreState} from '../store/core'
import type {
  ConflictResolution,
  Refresh,
  SnapshotApplier,
  SyncChange,
  TaskRunOperations,
} from '../store/moduleInterfaces'
import type {Note, OutboxItem, RecordKind} from '../types'
import {createListMerger, matchesUnconfirmedCreate} from '../lists/listMerger'

type Fields = Record<string, unknown>

const isNonEmptyString = (value: unknown): value is string =>
  typeof value === 'string' && value !== ''

const RESTORED_RECORD_RETRY_MS = 15_000

const KINDS = new Map<string, RecordKind>([
  ['task', 'task'],
  ['note', 'note'],
  ['event', 'event'],
  ['calendarevent', 'event'],
  ['workspace', 'workspace'],
])

interface RecordChange {
  /** Null if the change isn't about a record of the store. */
  kind: RecordKind | null
  id: string
  isDelete: boolean
  /** The record's fields, or only the changed ones. */
  payload: Fields
}

/** Parses a change. The names of kinds and events vary between services. */
function parseChange(change: SyncChange): RecordChange {
  const name = String(change.entityType ?? '')
    .toLowerCase()
    .replace(/[_-]/g, '')
    .replace(/s$/, '')
  const kind = (!isCallRecordingSyncEvent(change) && KINDS.get(name)) || null
  const payload = isRecord(change.payload) ? change.payload : {}
  const eventType = String(change.eventType ?? '').toLowerCase()
  return {
    kind,
    id: [change.entityId, payload.id].find(isNonEmptyString) ?? '',
    isDelete:
      Boolean(change.tombstone) || eventType.includes('delete') || eventType.includes('removed'),
    payload: kind ? coerceFieldTypes(kind, payload) : payload,
  }
}

/** Returns the items that are missing or different in `others`. Failed attempts are ignored. */
function findDifferences(
  items: readonly OutboxItem[],
  others: readonly OutboxItem[],
): OutboxItem[] {
  const byId = new Map(others.map(item => [item.id, item]))
  return items.filter(item => {
    const other = byId.get(item.id)
    const {localId, payload, wasSent} = item
    return other?.localId !== localId || other.payload !== payload || other.wasSent !== wasSent
  })
}

interface SnapshotDependencies extends Pick<Refresh, 'refreshAll'> {
  sender: OutboxSender
  runs: TaskRunOperations
  conflict: ConflictResolution
}

export function createSnapshotApplier(
  core: StoreCore,
  {sender, runs, conflict: conflictResolution, refreshAll}: SnapshotDependencies,
): SnapshotApplier {
  /** Position in the write tracker when the connection began. Everything it sends is newer. */
  let connectionPosition = core.writeTracker.getPosition()
  /** Records whose delete was reported on this connection, so later messages may restore them. */
  const reportedDeletes = new Set<string>()
  /**
   * Changes by record ID that are applied again when the outbox or the pending delete changes: those of
   * records that can't be shown yet, and those of records with a queued change, whose confirmation may be
   * older.
   */
  const deferredChanges = new Map<string, RecordChange[]>()
  const isDeferred = (id: string) => Boolean(deferredChanges.get(id)?.length)
  function deferChange(change: RecordChange) {
    const earlier = deferredChanges.get(change.id) ?? []
    deferredChanges.set(change.id, earlier)
    const last = earlier.at(-1)
    if (!last || last.isDelete || change.isDelete) {
      earlier.push(change)
      return
    }
    // A message may contain only the changed fields, so it is merged into the previous one.
    const [before, after] = [last.payload, change.payload]
    const isOlder = Date.parse(String(after.updatedAt)) < Date.parse(String(before.updatedAt))
    const payload = isOlder ? {...after, ...before} : {...before, ...after}
    earlier.splice(-1, 1, {...change, payload})
  }

  /**
   * Returns whether a record must stay hidden for now: because its delete, or its parent's, can still be
   * undone, or because it may be the service's copy of an unconfirmed local record, which would be shown
   * twice.
   */
  function mustDefer(lists: RecordLists, kind: RecordKind, id: string, payload: Fields): boolean {
    const {pendingDelete, outbox} = core.get()
    if (isPendingDelete(pendingDelete, kind, {...payload, id})) return true
    if (kind === 'note' || findRecordInLists(lists, kind, id)) return false
    if (kind === 'task') {
      const isDeleting =
        pendingDelete?.kind === 'task' ||
        outbox.some(item => item.kind === 'task' && item.operation === 'delete')
      if (
        isDeleting &&
        // A message with only the changed fields can lack the parent.
        payload.parentId !== null &&
        !findTaskInTree(lists.tasks, payload.parentId)
      ) {
        return true
      }
    }
    return (
      isDeferred(id) || matchesUnconfirmedCreate(outbox, kind, payload, lists[COLLECTIONS[kind]])
    )
  }

  /**
   * Fetches a record that was deleted here but appears in a new message: another user may have restored it.
   */
  async function refetchRestoredRecord(kind: RecordKind, id: string) {
    // A newer message has arrived meanwhile.
    const isReported = () => reportedDeletes.has(`${kind}:${id}`)
    if (isReported()) return
    const isCurrent = core.createFreshnessCheck()
    try {
      const payload = await sender.fetchRecord(kind, id)
      if (!payload || !isCurrent() || isReported()) return
      reportedDeletes.add(`${kind}:${id}`)
      snapshots.applySyncEvent({entityType: kind, entityId: id, payload})
    } catch {
      if (isCurrent())
        core.scheduleTimeout(RESTORED_RECORD_RETRY_MS, () => void refetchRestoredRecord(kind, id))
    }
  }

  function applyRecord(
    lists: RecordLists,
    kind: RecordKind,
    id: string,
    payload: Fields,
  ): RecordLists {
    if (core.writeTracker.isOutdated(kind, id, payload.updatedAt)) return lists
    const existing = findRecordInLists(lists, kind, id)
    const isDeletedHere =
      !existing &&
      !reportedDeletes.has(`${kind}:${id}`) &&
      core.writeTracker.isDeletedHereSince(kind, id, connectionPosition)
    if (isDeletedHere) {
      // Either this message is older than the delete, or another user has restored the record.
      if (core.writeTracker.getOwnVersion(kind, id) !== payload.updatedAt) {
        core.scheduleTimeout(0, () => void refetchRestoredRecord(kind, id))
      }
      return lists
    }

    core.writeTracker.trackRemoteWrite(
      kind,
      id,
      typeof payload.updatedAt === 'string' ? payload.updatedAt : null,
    )
    const {outbox, localSeriesTombstones} = core.get()
    const merged = addRequiredFields(kind, {...existing, ...payload, id})
    const record =
      kind === 'note'
        ? protectCachedCallNoteContent(existing as Note | undefined, merged as unknown as Note)
        : normalizeRecord(kind, merged)
    if (isLocallyDeletedSeries(kind, record, localSeriesTombstones)) return lists
    const current = applyQueuedChangesToRecord(kind, record, outbox, core.nowIso())
    // Usually the message only repeats this device's own change. Storing it again would cause a render.
    if (existing && isDeepEqual(existing, current)) return lists
    return {
      ...lists,
      ...(current ? upsertRecordInLists(lists, kind, current) : removeRecord(lists, kind, id)),
    }
  }

  /**
   * Returns whether a queued change or pending delete could later overwrite this change with an older
   * version.
   */
  function isUnsettled(kind: RecordKind, id: string): boolean {
    const {outbox, pendingDelete} = core.get()
    if (pendingDelete?.kind === kind) return true
    return outbox.some(
      item =>
        isSameRecord(item, {kind, localId: id}) ||
        // An unconfirmed create can turn out to be this record.
        (item.kind === kind && isCreateWithRemoteId(item) && item.wasSent),
    )
  }

  function applyChange(lists: RecordLists, change: RecordChange): RecordLists {
    const {kind, id, isDelete, payload} = change
    if (!kind || !id) return lists
    if (isDelete) deferredChanges.delete(id)
    const isHidden = !isDelete && mustDefer(lists, kind, id, payload)
    if (isHidden || isUnsettled(kind, id)) deferChange(change)
    if (isHidden) return lists
    if (!isDelete) return applyRecord(lists, kind, id, payload)
    core.writeTracker.trackRemoteDelete(kind, id)
    reportedDeletes.add(`${kind}:${id}`)
    return kind === 'note' && hasQueuedNoteText(core.get().outbox, id)
      ? lists
      : {...lists, ...removeRecord(lists, kind, id)}
  }

  /** Applies changes in order, with a single state update. */
  function applyChanges(changes: readonly RecordChange[], cursor?: string) {
    core.update(state => {
      const {tasks, notes, events, workspaces} = state
      const before: RecordLists = {tasks, notes, events, workspaces}
      return {...changes.reduce(applyChange, before), ...(cursor && {cursor})}
    })
    for (const {kind, id, isDelete, payload} of changes) {
      const {conflict} = core.get()
      if (isDelete && conflict?.kind === kind && conflict.entityId === id) {
        // The remote version in the open conflict sheet has been deleted, so load the conflict again.
        conflictResolution.retrySyncConflictLoad()
      }
      runs.upsertTaskRun(getTaskRunFromSyncPayload(payload, {taskId: id || null}))
    }
  }

  /** Applies changes from the service and stores the last cursor. */
  function receiveChanges(changes: readonly SyncChange[], cursor?: unknown) {
    const cursors = [...changes.map(change => change.cursor), cursor]
    applyChanges(changes.map(parseChange), cursors.findLast(isNonEmptyString))
    if (changes.some(isCallRecordingSyncEvent)) void refreshAll()
  }

  let snapshotCount = 0
  let lastSeen: Pick<StoreState, 'pendingDelete' | 'outbox'> = core.get()

  /** Returns the IDs of the deferred changes that may be affected by what has changed since the last call. */
  function findAffected(): string[] {
    const before = lastSeen
    const {pendingDelete, outbox} = core.get()
    lastSeen = {pendingDelete, outbox}
    if (deferredChanges.size === 0) return []
    const queued = findDifferences(outbox, before.outbox)
    // A local delete makes all earlier messages about the record obsolete.
    for (const {id, operation, localId} of queued)
      if (operation === 'delete' && !before.outbox.some(item => item.id === id))
        deferredChanges.delete(localId)
    const changed = [...findDifferences(before.outbox, outbox), ...queued]
    /** Kinds for which all deferred records must be checked, not only the one in the queued change. */
    const kinds = new Set<string | null | undefined>()
    if (pendingDelete !== before.pendingDelete) {
      kinds.add(before.pendingDelete?.kind).add(pendingDelete?.kind)
    }
    for (const item of changed) {
      const isDelete = item.operation === 'delete'
      if (isDelete || isCreateWithRemoteId(item)) kinds.add(item.kind.replace('Series', ''))
    }
    const ids = new Set(changed.map(({localId}) => localId))
    return [...deferredChanges.keys()].filter(
      id => ids.has(id) || kinds.has(deferredChanges.get(id)![0]?.kind),
    )
  }

  core.watch(
    () => [core.get().pendingDelete, core.get().outbox],
    () => {
      const ids = findAffected()
      if (ids.length === 0) return
      const changes = ids.flatMap(id => deferredChanges.get(id)!)
      // Clears the lists but keeps the keys, so that changes deferred again stay in order.
      for (const id of ids) deferredChanges.set(id, [])
      applyChanges(changes)
      for (const id of ids) if (!isDeferred(id)) deferredChanges.delete(id)
    },
  )
  core.onReset(() => {
    deferredChanges.clear()
    reportedDeletes.clear()
  })

  const snapshots: SnapshotApplier = {
    deferRecord: (kind, record) =>
      deferChange({kind, id: record.id, isDelete: false, payload: {...record}}),
    hasDeferredRecords: () =>
      [...deferredChanges.values()].some(
        ([change]) => change?.kind && !findRecord(core.get(), change.kind, change.id),
      ),
    getSnapshotCount: () => snapshotCount,
    markConnection() {
      connectionPosition = core.writeTracker.getPosition()
      reportedDeletes.clear()
    },

    applyAppSnapshot(snapshot) {
      const {todayOverview, todayPlan, cursor} = snapshot
      const merger = createListMerger(core, connectionPosition, snapshots.deferRecord)
      // The list merger coerces only new records: coercing thousands of unchanged ones would be slow.
      const getRecords = <Item extends {id: string}>(list: Item[] | undefined) =>
        Array.isArray(list) ? filterRecordsWithId<Item>(list) : null
      if (snapshot.tasks ?? snapshot.notes ?? snapshot.events ?? snapshot.workspaces)
        snapshotCount += 1
      const tasks = getRecords(snapshot.tasks)
      const events = getRecords(snapshot.events)
      core.update(state => {
        const lists = merger.all(state, {
          tasks: tasks && events ? withOverviewTasks(tasks, todayOverview) : tasks,
          notes: getRecords(snapshot.notes),
          events: tasks && events ? withOverviewEvents(events, todayOverview) : events,
          workspaces: getRecords(snapshot.workspaces),
        })
        return {
          ...lists,
          ...('todayPlan' in snapshot && {
            todayPlan: setPlanDate(todayPlan ?? null, new Date(core.now())),
          }),
          ...(typeof cursor === 'string' && cursor && {cursor}),
          error: null,
        }
      })
    },

    applyWorkspaceSnapshot(snapshot) {
      const {workspace, members, tasks, events, notes, cursor} = snapshot
      const asChanges = (entityType: RecordKind, records: unknown): SyncChange[] =>
        filterRecordsWithId(records).map(payload => ({entityType, payload}))
      const completeWorkspace = workspace && {...workspace, ...(members && {members})}
      receiveChanges(
        [
          ...asChanges('workspace', completeWorkspace && [completeWorkspace]),
          ...asChanges('task', tasks),
          ...asChanges('event', events),
          ...asChanges('note', notes),
        ],
        cursor,
      )
      core.update({error: null})
    },

    applySyncEvent: change => receiveChanges([change]),
    applySyncChanges: ({changes, cursor}) =>
      receiveChanges(Array.isArray(changes) ? changes.filter(isRecord) : [], cursor),
  }
  return snapshots
}
