import {isRecord} from '@/auth/api/errors'
import {getTaskRunFromSyncPayload} from '../ai/taskRunsApi'
import {findRecord} from '../context'
import {isDeepEqual, filterRecordsWithId} from '../model/lists'
import {isCallRecordingSyncEvent, protectCachedCallNoteContent} from '../model/noteProtection'
import {
  COLLECTIONS,
  findRecordInLists,
  normalizeRecord,
  upsertRecordInLists,
  type RecordLists,
  removeRecord,
} from '../store/records'
import {addRequiredFields, coerceFieldTypes} from '../store/coerceRecords'
import {datePlan} from '../store/overview'
import {isPendingDelete} from '../store/removal'
import type {ConflictResolution} from '../store/moduleInterfaces'
import {applyQueuedChangesToRecord} from '../outbox/applyQueuedChanges'
import {isCreateWithRemoteId, hasQueuedNoteText, isSameRecord} from '../outbox/queue'
import type {OutboxSender} from '../flush/send'
import {isLocallyDeletedSeries} from '../recurrence/tombstones'
import type {StoreCore, StoreState} from '../store/core'
import type {
  Refresh,
  SnapshotApplier,
  SyncChange,
  TaskRunOperations,
} from '../store/moduleInterfaces'
import type {Note, OutboxItem, RecordKind} from '../types'
import {adoptOverview, createListMerger, matchesUnconfirmedCreate} from '../lists/listMerger'

type Fields = Record<string, unknown>

const isId = (value: unknown): value is string => typeof value === 'string' && value !== ''

const REVIVAL_RETRY_MS = 15_000

const KINDS: Record<string, RecordKind> = {
  task: 'task',
  tasks: 'task',
  note: 'note',
  notes: 'note',
  event: 'event',
  events: 'event',
  calendarevent: 'event',
  calendarevents: 'event',
  workspace: 'workspace',
  workspaces: 'workspace',
}

function kindOf({entityType}: SyncChange): RecordKind | null {
  const name = String(entityType ?? '')
    .toLowerCase()
    .replace(/[_-]/g, '')
  return Object.hasOwn(KINDS, name) ? KINDS[name]! : null
}

/** The change with the record in it brought to our types. */
function changeWithRightTypes(change: SyncChange): SyncChange {
  const kind = kindOf(change)
  if (!kind || !isRecord(change.payload)) return change
  return {...change, payload: coerceFieldTypes(kind, change.payload)}
}

/** What a change says, whatever the spelling. */
function readChange(change: SyncChange) {
  const payload = isRecord(change.payload) ? change.payload : {}
  const eventType = String(change.eventType ?? '').toLowerCase()
  return {
    kind: kindOf(change),
    id: [change.entityId, payload.id].find(isId) ?? '',
    isDelete:
      Boolean(change.tombstone) || eventType.includes('delete') || eventType.includes('removed'),
    payload,
  }
}

/** Those that the other queue lacks, or has otherwise. A try that failed makes no difference. */
function listMissing(items: readonly OutboxItem[], others: readonly OutboxItem[]): OutboxItem[] {
  const byId = new Map(others.map(item => [item.id, item]))
  return items.filter(item => {
    const other = byId.get(item.id)
    const {localId, payload, wasSent} = item
    return other?.localId !== localId || other.payload !== payload || other.wasSent !== wasSent
  })
}

interface SnapshotNeeds extends Pick<Refresh, 'refreshAll'> {
  sender: OutboxSender
  runs: TaskRunOperations
  conflict: ConflictResolution
}

export function createSnapshotApplier(
  core: StoreCore,
  {sender, runs, conflict: versions, refreshAll}: SnapshotNeeds,
): SnapshotApplier {
  /** What the connection brings was read after this moment. */
  let connectionMark = core.writeTracker.getPosition()
  /** Records whose delete the connection has reported, so that it may bring them back. */
  const reported = new Set<string>()
  /**
   * By record, changes to look at again once the queue or the pending delete has changed: those of records
   * that can't be shown yet, and those that lie under a change of this device. Its confirmation may be older.
   */
  const deferredChanges = new Map<string, SyncChange[]>()
  const isWaiting = (id: string) => Boolean(deferredChanges.get(id)?.length)
  const kindOfWaiting = (id: string) => readChange(deferredChanges.get(id)?.[0] ?? {}).kind
  function deferChange(id: string, change: SyncChange) {
    const earlier = deferredChanges.get(id) ?? []
    deferredChanges.set(id, earlier)
    const last = earlier.at(-1)
    if (!last || readChange(last).isDelete || readChange(change).isDelete) {
      earlier.push(change)
      return
    }
    // A message may hold only the changed fields, which are no whole record without the earlier message.
    const [before, after] = [last, change].map(one => readChange(one).payload)
    const isOvertaken = Date.parse(String(after!.updatedAt)) < Date.parse(String(before!.updatedAt))
    const payload = isOvertaken ? {...after, ...before} : {...before, ...after}
    earlier.splice(-1, 1, {...change, payload})
  }

  /**
   * A record whose delete can still be undone stays away until that is settled, and its subtasks with
   * it. So does the service's copy of a record that was made here and isn't confirmed: it would stand
   * beside the one that is shown already, under another id.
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
        isId(payload.parentId) &&
        !findRecordInLists(lists, 'task', payload.parentId)
      ) {
        return true
      }
    }
    return (
      isWaiting(id) || matchesUnconfirmedCreate(outbox, kind, payload, lists[COLLECTIONS[kind]])
    )
  }

  /** Somebody may have brought a deleted record back, and only the service knows which of the two came first. */
  async function refetchRestoredRecord(kind: RecordKind, id: string) {
    // What the service has told since then is newer than the news that led here.
    const isKnown = () => reported.has(`${kind}:${id}`)
    if (isKnown()) return
    const isCurrent = core.createFreshnessCheck()
    try {
      const payload = await sender.fetchRecord(kind, id)
      if (!payload || !isCurrent() || isKnown()) return
      reported.add(`${kind}:${id}`)
      applyChanges([{entityType: kind, entityId: id, payload}], null)
    } catch {
      if (isCurrent())
        core.scheduleTimeout(REVIVAL_RETRY_MS, () => void refetchRestoredRecord(kind, id))
    }
  }

  function applyRecord(
    lists: RecordLists,
    kind: RecordKind,
    id: string,
    payload: Fields,
  ): RecordLists {
    if (core.writeTracker.isOutdated(kind, id, payload.updatedAt)) return lists
    const held = findRecordInLists(lists, kind, id)
    const isDeletedHere =
      !held &&
      !reported.has(`${kind}:${id}`) &&
      core.writeTracker.isDeletedHereSince(kind, id, connectionMark)
    if (isDeletedHere) {
      // Either the connection hasn't come to that yet, or somebody has brought the record back since.
      if (core.writeTracker.versionOf(kind, id) !== payload.updatedAt) {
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
    const merged = addRequiredFields(kind, {...held, ...payload, id})
    const record =
      kind === 'note'
        ? protectCachedCallNoteContent(held as Note | undefined, merged as unknown as Note)
        : normalizeRecord(kind, merged)
    if (isLocallyDeletedSeries(kind, record, localSeriesTombstones)) return lists
    const current = applyQueuedChangesToRecord(kind, record, outbox, core.nowIso())
    // Usually the message repeats this device's own change. Storing it again would cost another render.
    if (held && isDeepEqual(held, current)) return lists
    return {
      ...lists,
      ...(current ? upsertRecordInLists(lists, kind, current) : removeRecord(lists, kind, id)),
    }
  }

  /** What this device has yet to hear or to put back may be older than what arrives now. */
  function isUnsettled(kind: RecordKind, id: string): boolean {
    const {outbox, pendingDelete} = core.get()
    if (pendingDelete?.kind === kind) return true
    return outbox.some(
      item =>
        isSameRecord(item, {kind, localId: id}) ||
        // Which record it makes is known only once it is confirmed.
        (item.kind === kind && isCreateWithRemoteId(item) && item.wasSent),
    )
  }

  function applyChange(lists: RecordLists, change: SyncChange): RecordLists {
    const {kind, id, isDelete, payload} = readChange(change)
    if (!kind || !id) return lists
    if (isDelete) deferredChanges.delete(id)
    const isHidden = !isDelete && mustDefer(lists, kind, id, payload)
    if (isHidden || isUnsettled(kind, id)) deferChange(id, change)
    if (isHidden) return lists
    if (!isDelete) return applyRecord(lists, kind, id, payload)
    core.writeTracker.trackRemoteDelete(kind, id)
    reported.add(`${kind}:${id}`)
    return kind === 'note' && hasQueuedNoteText(core.get().outbox, id)
      ? lists
      : {...lists, ...removeRecord(lists, kind, id)}
  }

  /** Each change builds on what the one before it left, and all of them are shown at once. */
  function applyChanges(changes: readonly SyncChange[], cursor: unknown) {
    const plain = changes.filter(change => !isCallRecordingSyncEvent(change))
    const position = [cursor, ...changes.map(one => one.cursor).reverse()].find(
      one => typeof one === 'string' && one !== '',
    )
    core.update(state => {
      const {tasks, notes, events, workspaces} = state
      const before: RecordLists = {tasks, notes, events, workspaces}
      return {
        ...plain.reduce(applyChange, before),
        ...(position !== undefined && {cursor: position as string}),
      }
    })
    for (const change of changes) {
      const {kind, id, isDelete, payload} = readChange(change)
      const {conflict} = core.get()
      if (isDelete && conflict?.kind === kind && conflict.entityId === id) {
        // One of the two versions that the user is choosing from has gone.
        versions.retrySyncConflictLoad()
      }
      runs.upsertTaskRun(getTaskRunFromSyncPayload(payload, {taskId: id || null}))
    }
    if (plain.length < changes.length) void refreshAll()
  }

  let wholeLists = 0
  let seen: Pick<StoreState, 'pendingDelete' | 'outbox'> = core.get()

  /** The records of which something waits and for which what has changed since the last look can matter. */
  function findAffected(): string[] {
    const before = seen
    const {pendingDelete, outbox} = core.get()
    seen = {pendingDelete, outbox}
    if (deferredChanges.size === 0) return []
    const queued = listMissing(outbox, before.outbox)
    // A delete on this device makes all earlier messages about the record obsolete.
    for (const {id, operation, localId} of queued)
      if (operation === 'delete' && !before.outbox.some(item => item.id === id))
        deferredChanges.delete(localId)
    const changed = [...listMissing(before.outbox, outbox), ...queued]
    /** Kinds of which any record may have been deferred, not only the one that the queued change names. */
    const kinds = new Set<string | null | undefined>()
    if (pendingDelete !== before.pendingDelete) {
      kinds.add(before.pendingDelete?.kind).add(pendingDelete?.kind)
    }
    for (const item of changed) {
      const isDelete = item.operation === 'delete'
      if (isDelete || isCreateWithRemoteId(item)) kinds.add(item.kind.replace('Series', ''))
    }
    const ids = new Set(changed.map(({localId}) => localId))
    return kinds.size === 0
      ? [...ids].filter(isWaiting)
      : [...deferredChanges.keys()].filter(id => ids.has(id) || kinds.has(kindOfWaiting(id)))
  }

  core.watch(
    () => [core.get().pendingDelete, core.get().outbox],
    () => {
      const ids = findAffected()
      if (ids.length === 0) return
      const changes = ids.flatMap(id => deferredChanges.get(id)!)
      // Those that have to wait on keep their place.
      for (const id of ids) deferredChanges.set(id, [])
      applyChanges(changes, null)
      for (const id of ids) if (!isWaiting(id)) deferredChanges.delete(id)
    },
  )
  core.onReset(() => {
    deferredChanges.clear()
    reported.clear()
  })

  const storeCursor: SnapshotApplier['storeCursor'] = cursor => {
    if (typeof cursor === 'string' && cursor) core.update({cursor})
  }

  const snapshots: SnapshotApplier = {
    storeCursor,
    deferRecord: (kind, record) =>
      deferChange(record.id, {entityType: kind, entityId: record.id, payload: record}),
    hasDeferredRecords: () =>
      [...deferredChanges.keys()].some(id => {
        const kind = kindOfWaiting(id)
        return kind && !findRecord(core.get(), kind, id)
      }),
    getSnapshotCount: () => wholeLists,
    markConnection() {
      connectionMark = core.writeTracker.getPosition()
      reported.clear()
    },

    applyAppSnapshot(snapshot) {
      const {todayOverview, todayPlan, cursor} = snapshot
      const merger = createListMerger(core, connectionMark, snapshots.deferRecord)
      // The list merger coerces only new records: coercing thousands of unchanged ones would be slow.
      const read = <Item extends {id: string}>(list: Item[] | undefined) =>
        Array.isArray(list) ? filterRecordsWithId<Item>(list) : null
      if (snapshot.tasks ?? snapshot.notes ?? snapshot.events ?? snapshot.workspaces)
        wholeLists += 1
      core.update(state => {
        const lists = merger.all(state, {
          tasks: read(snapshot.tasks),
          notes: read(snapshot.notes),
          events: read(snapshot.events),
          workspaces: read(snapshot.workspaces),
        })
        return {
          ...lists,
          ...('todayPlan' in snapshot && {
            todayPlan: datePlan(todayPlan ?? null, new Date(core.now())),
          }),
          ...(typeof cursor === 'string' && cursor && {cursor}),
          error: null,
        }
      })
      if (snapshot.tasks && snapshot.events) adoptOverview(core, merger, todayOverview)
    },

    applyWorkspaceSnapshot(snapshot) {
      const {workspace, members, tasks, events, notes, cursor} = snapshot
      const asChanges = (entityType: RecordKind, records: unknown): SyncChange[] =>
        filterRecordsWithId(records).map(payload =>
          changeWithRightTypes({entityType, entityId: payload.id, payload}),
        )
      const place = workspace && {...workspace, ...(members && {members})}
      const content = [...asChanges('task', tasks), ...asChanges('event', events)]
      const {todayOverview} = core.get()
      applyChanges(
        [...asChanges('workspace', place && [place]), ...content, ...asChanges('note', notes)],
        cursor,
      )
      // Without its workspace a snapshot leaves the overview as it was.
      core.update({error: null, ...(!workspace?.id && {todayOverview})})
    },

    applySyncEvent: change => applyChanges([changeWithRightTypes(change)], null),
    applySyncChanges: ({changes, cursor}) =>
      applyChanges(
        Array.isArray(changes) ? changes.filter(isRecord).map(changeWithRightTypes) : [],
        cursor,
      ),
  }
  return snapshots
}
