import {failureText, isRecord, WordedError} from '@/auth/api/errors'
import {dataCopy} from '../copy'
import {COLLECTIONS, findIn, getRecordName, removeRecord} from '../model/records'
import {getEntityServerUpdatedAt, isLocalId, isLocalWorkspaceId} from '../model/syncState'
import {findTaskInTree, replaceTaskInTaskTree} from '../model/taskTree'
import {
  addDiscardedSeriesCreateResponseTombstone,
  shouldDiscardSeriesCreateResponse,
} from '../recurrence/tombstones'
import type {StoreCore} from '../store/core'
import type {Note, OutboxItem, RecordKind, Task, Workspace, WorkspacePhase} from '../types'
import {rebasePhases} from './phases'
import {
  getOutboxStatus,
  hasQueuedNoteContent,
  isCreatedByKey,
  isSameLocalValue,
  isSameRecord,
  isSeriesKind,
  remapWorkspaceReferencesInOutbox,
  type Outbox,
} from './queue'
import {
  buildOutboxNoteUpsertPayload,
  getCreatedSeriesResponseIdentity,
  getOutboxErrorMessage,
  hasValidRemoteEntityId,
  isConflictError,
  isForbidden,
  type EventSeriesSyncResult,
  isNotFoundError,
  isRefusal,
  type TaskSeriesSyncResult,
  type OutboxSender,
} from './send'
import {readList} from '../sync/listed'
import type {Refresh} from '../sync/refresh'
import type {WriteResults} from './apply'
import type {Snapshots} from '../sync/snapshots'
import type {AccountCache} from '../cache/persist'

const FLUSH_INTERVAL_MS = 15_000
const CONFLICT_RETRY_MS = 30_000
const CONFLICT_RETRY_LIMIT_MS = 600_000

export interface OutboxFlush {
  /** Sends what is queued, in order. Returns at once while a run is going. */
  flushOutbox: () => Promise<void>
  /** Resolves when no run is going. */
  whenFlushed: () => Promise<void>
  /**
   * The id under which the service knows a series or a project, after the flush that creates it where
   * needed.
   * Throws when there is no connection to create it.
   */
  confirmId: (temporaryId: string) => Promise<string>
  /** Takes over the service's answer to a queued change of a record and ends the item. */
  confirmRecord: (item: OutboxItem, reply: unknown) => void
}

export const getConflictRetryDelayMs = (attempts: number) =>
  Math.min(CONFLICT_RETRY_MS * 2 ** Math.max(0, attempts - 1), CONFLICT_RETRY_LIMIT_MS)

/** A wait that a changed clock stretched beyond the longest one there is has ended. */
export function isOutboxItemCoolingDown(item: OutboxItem, now: number): boolean {
  const wait = Date.parse(item.nextAttemptAt ?? '') - now
  return wait > 0 && wait <= CONFLICT_RETRY_LIMIT_MS
}

/** What the change's request would name: its own fields, over those of the record it sends along. */
type References = {workspaceId?: unknown; parentId?: unknown; eventId?: unknown}

interface Place {
  kind: 'workspace' | 'task'
  id: string
}

/**
 * Something that failed or waits keeps back later changes of its record, and what is added to a record
 * that doesn't exist yet. A change that is always refused must not keep back what is added.
 */
export const isOutboxItemBlockedByFailure = (
  item: OutboxItem,
  blocker: OutboxItem,
  references: References = item.payload ?? {},
): boolean =>
  isSameRecord(item, blocker) ||
  (blocker.operation === 'create' &&
    ((blocker.kind === 'workspace' && references.workspaceId === blocker.localId) ||
      (blocker.kind === 'task' && references.parentId === blocker.localId)))

export function hasUnresolvedLocalWorkspaceReference(
  {payload}: OutboxItem,
  references: References = payload ?? {},
): boolean {
  const series = payload?.seriesPayload as {workspaceId?: unknown} | undefined
  return isLocalWorkspaceId(references.workspaceId) || isLocalWorkspaceId(series?.workspaceId)
}

interface FlushNeeds extends Pick<Refresh, 'refreshAll'> {
  outbox: Outbox
  sender: OutboxSender
  results: WriteResults
  cache: AccountCache
  /** Takes over what the service says of a record. */
  showRecord: Snapshots['applySyncEvent']
}

export function createOutboxFlush(
  core: StoreCore,
  {outbox, sender, results, cache, refreshAll, showRecord}: FlushNeeds,
): OutboxFlush {
  let running: Promise<void> | null = null
  let refused: {name: string; reason: string}[] = []

  const canSend = () => core.session().isAuthenticated && core.get().isHydrated
  const find = (id: string) => core.get().outbox.find(item => item.id === id)

  /** Creates and whole notes carry the stored record along, so its references travel too. */
  function getReferences({kind, operation, localId, payload}: OutboxItem): References {
    const sendsRecord = kind === 'note' || operation === 'create'
    if (!sendsRecord || operation === 'delete' || isSeriesKind(kind)) return payload ?? {}
    return {...(findIn(core.get(), kind, localId) as References | undefined), ...payload}
  }

  /** Why this change can't go now, although nothing before it failed. */
  function isWaiting(item: OutboxItem, references: References): boolean {
    const {outbox, pendingDelete} = core.get()
    if (hasUnresolvedLocalWorkspaceReference(item, references)) return true
    if (item.kind === 'note') {
      // The text of a note whose delete can be undone is not here to be sent along.
      if (pendingDelete?.kind === 'note' && pendingDelete.entityId === item.localId) return true
      return outbox.some(
        other =>
          other.kind === 'event' &&
          other.operation === 'create' &&
          other.localId === references.eventId,
      )
    }
    if (item.operation !== 'delete') return false
    // A temporary id means that the create has not been confirmed yet.
    if (isLocalId(item.localId)) return true
    const at = outbox.indexOf(item)
    return outbox
      .slice(0, at)
      .some(earlier => earlier.kind === 'task' && earlier.payload?.parentId === item.localId)
  }

  /**
   * Whether nobody will see this change any more, since its record was deleted after it, or the task that
   * it belongs to. Refusing it must not keep the delete back.
   */
  function isPointless(item: OutboxItem): boolean {
    const {kind, operation, localId} = item
    const {outbox} = core.get()
    const isDeletedLater = (id: unknown) =>
      outbox
        .slice(outbox.indexOf(item) + 1)
        .some(later => later.kind === kind && later.operation === 'delete' && later.localId === id)
    if (operation === 'update') return isDeletedLater(localId)
    // Only the answer to such a create tells what has to be deleted.
    if (operation === 'delete' || (item.wasSent && isCreatedByKey(item))) return false
    const parentId = kind === 'task' && getReferences(item).parentId
    return (
      item.attempts > 0 && (isDeletedLater(localId) || (!!parentId && isDeletedLater(parentId)))
    )
  }

  /**
   * Drops a change, and with a create all that was to be made below its record. What stayed in the queue
   * longer would be shown again, since nothing would tell any more that it belongs to a deleted task.
   */
  function drop(item: OutboxItem) {
    const {outbox: items} = core.get()
    const dropped = new Set([item])
    // A set hands out what is added while it is walked, so this reaches every depth.
    for (const {operation, localId} of dropped) {
      if (operation !== 'create') continue
      for (const one of items)
        if (one.operation === 'create' && one.payload?.parentId === localId) dropped.add(one)
    }
    core.update({outbox: items.filter(one => !dropped.has(one))})
  }

  /** The change of a project's phases as one of those that it has by now. */
  async function rebase(
    item: OutboxItem,
    phasesBefore: readonly WorkspacePhase[],
  ): Promise<Partial<OutboxItem>> {
    const project = (await readRecord('workspace', item.localId)) as Workspace | null
    if (!project?.phases) return {}
    const phases = item.payload?.phases as WorkspacePhase[]
    return {
      payload: {...item.payload, phases: rebasePhases(project.phases, phasesBefore, phases)},
      phasesBefore: project.phases,
    }
  }

  async function send(item: OutboxItem, isCurrent: () => boolean) {
    if (item.wasSent) return sender.sendOutboxItem(item)
    const rebased = item.phasesBefore && (await rebase(item, item.phasesBefore))
    if (!isCurrent()) return undefined
    outbox.changeOutboxItem(item.id, {...rebased, wasSent: true})
    // From here on the change stays what it is, also across a restart.
    await cache.save()
    return isCurrent() ? sender.sendOutboxItem({...item, ...rebased}) : undefined
  }

  /** A note travels whole, so what was changed after the sent change may have gone along with it. */
  function dropCarried(noteId: string, reply: unknown) {
    const stored = reply as Record<string, unknown>
    for (const {id, kind, localId, operation, payload, conflict} of core.get().outbox) {
      if (kind !== 'note' || localId !== noteId || operation !== 'update' || conflict) continue
      const isThere = Object.entries(payload ?? {}).every(([field, value]) =>
        isSameLocalValue(value ?? null, stored[field] ?? null),
      )
      if (isThere) outbox.removeOutboxItem(id)
    }
  }

  function confirmRecord(item: OutboxItem, reply: unknown) {
    const kind = item.kind as RecordKind
    const replyId = hasValidRemoteEntityId(reply) ? reply.id : null
    if (item.operation === 'create') {
      if (!replyId || (replyId !== item.localId && !isCreatedByKey(item))) {
        const {createNotConfirmed, uuidNotConfirmed} = dataCopy.errors
        throw new WordedError(kind === 'workspace' ? createNotConfirmed : uuidNotConfirmed)
      }
      results.applyCreateResult(item, reply)
    } else if (item.operation === 'update') {
      // For a project an answer without the record is a yes, too.
      if (replyId !== item.localId && kind !== 'workspace') {
        throw new WordedError(dataCopy.errors.wrongObject)
      }
      if (replyId) results.applyUpdateResult(item, reply)
    }
    const id = (item.operation === 'create' && replyId) || item.localId
    if (item.operation === 'delete') core.confirmed.confirmDelete(kind, id)
    else {
      const version = getEntityServerUpdatedAt(reply as {updatedAt?: unknown})
      core.confirmed.confirmWrite(kind, id, version)
      outbox.rebaseQueuedUpdates({...item, localId: id}, version)
    }
    outbox.removeOutboxItem(item.id)
    if (kind === 'note' && item.operation !== 'delete') dropCarried(id, reply)
    const last = core
      .get()
      .outbox.findLast(
        other => other.operation !== 'delete' && isSameRecord(other, {kind, localId: id}),
      )
    outbox.setEntitySyncState(kind, id, last ? getOutboxStatus(last) : 'synced', last?.error)
  }

  function confirmSeries(item: OutboxItem, result: TaskSeriesSyncResult | EventSeriesSyncResult) {
    if (item.operation === 'create') {
      const {localSeriesTombstones} = core.get()
      const {kind, remoteSeriesId, entityIds} = getCreatedSeriesResponseIdentity(result)
      const isQueued = Boolean(find(item.id))
      if (shouldDiscardSeriesCreateResponse(localSeriesTombstones, kind, item.localId, isQueued)) {
        core.setTombstones(
          addDiscardedSeriesCreateResponseTombstone(
            localSeriesTombstones,
            kind,
            item.localId,
            remoteSeriesId,
            entityIds,
          ),
        )
        deleteDiscardedSeries(item, remoteSeriesId)
        return
      }
      if (!remoteSeriesId) throw new WordedError(dataCopy.errors.createNotConfirmed)
      results.applyCreateResult(item, result)
    }
    outbox.removeOutboxItem(item.id)
  }

  /** The series was deleted here while the service was creating it: it has to go there too. */
  function deleteDiscardedSeries(item: OutboxItem, remoteSeriesId: string | null) {
    core.update(({outbox}) => ({
      outbox: outbox.filter(other => !(isSameRecord(other, item) && isSeriesKind(other.kind))),
    }))
    if (!remoteSeriesId) return
    core.ids.add(item.localId, remoteSeriesId)
    outbox.enqueueChange(item.kind, 'delete', remoteSeriesId)
  }

  function confirm(item: OutboxItem, reply: unknown) {
    if (isSeriesKind(item.kind)) {
      confirmSeries(item, reply as TaskSeriesSyncResult | EventSeriesSyncResult)
    } else confirmRecord(item, reply)
  }

  /** What the refused change wanted is already there: an earlier answer got lost on its way. */
  function holdsChange(cloud: Note, item: OutboxItem): boolean {
    const cached = core.get().notes.find(({id}) => id === item.localId)
    const wanted = buildOutboxNoteUpsertPayload(item, cached) as unknown as Record<string, unknown>
    return Object.keys(item.payload ?? {}).every(
      field =>
        !(field in wanted) ||
        isSameLocalValue(wanted[field] ?? null, (cloud as unknown as typeof wanted)[field] ?? null),
    )
  }

  /** Drops the changes of a record that was deleted elsewhere or is no longer shared. */
  function forgetRecord(item: OutboxItem) {
    const {kind, localId} = item
    noteRefusal(namedBy(item), dataCopy.errors.recordGone)
    core.update(state => ({
      outbox: state.outbox.filter(other => !isSameRecord(other, {kind, localId})),
      ...(!isSeriesKind(kind) && removeRecord(state, kind, localId)),
    }))
  }

  function recordFailure(item: OutboxItem, error: unknown) {
    const message = getOutboxErrorMessage(error)
    const isConflict = isConflictError(error)
    const needsReview = isConflict && item.kind === 'note' && hasQueuedNoteContent(item)
    if (isConflict) {
      core.deps.capture('sync conflict unresolved', {
        kind: item.kind,
        operation: item.operation,
        needs_review: needsReview,
        message,
        fields: Object.keys(item.payload ?? {}).join(','),
      })
    }
    outbox.recordOutboxFailure(
      item.id,
      message,
      needsReview,
      isConflict ? getConflictRetryDelayMs(item.attempts + 1) : null,
    )
    // Nothing came of it, so it may change again before it is sent anew.
    if (isRefusal(error)) outbox.changeOutboxItem(item.id, {wasSent: false})
    // The note is there, so whatever the user chooses is a change of it.
    if (needsReview && item.operation === 'create')
      outbox.changeOutboxItem(item.id, {operation: 'update'})
    outbox.setEntitySyncState(item.kind, item.localId, needsReview ? 'conflict' : 'failed', message)
  }

  /** The project or the task that this change puts its record into. */
  function placesOf(item: OutboxItem): Place[] {
    const {workspaceId, parentId} = getReferences(item)
    const series = item.payload?.seriesPayload as References | undefined
    return [
      {kind: 'workspace' as const, id: workspaceId ?? series?.workspaceId},
      {kind: 'task' as const, id: parentId},
    ].filter((place): place is Place => typeof place.id === 'string' && place.id !== '')
  }

  /** The record is kept outside the place that can't take it. */
  function leavePlace(item: OutboxItem, {kind, id: placeId}: Place) {
    if (kind === 'workspace') noteRefusal(namedBy(item), dataCopy.errors.leftProject)
    const place = kind === 'workspace' ? {workspaceId: null, workspace: null} : {parentId: null}
    const leave = <Item extends {id: string}>(records: Item[]) =>
      records.map(record => (record.id === item.localId ? {...record, ...place} : record))
    core.update(({outbox, tasks, notes, events}) => {
      const task = item.kind === 'task' && findTaskInTree(tasks, item.localId)
      return {
        outbox: outbox.map(queued => {
          if (queued.id !== item.id) return queued
          if (isSeriesKind(item.kind)) {
            return remapWorkspaceReferencesInOutbox([queued], placeId, null)[0]!
          }
          const {workspace: _workspace, ...fields} = place as {workspace?: null}
          return {...queued, payload: {...queued.payload, ...fields}}
        }),
        ...(task && {tasks: replaceTaskInTaskTree(tasks, task.id, {...task, ...place})}),
        ...(item.kind === 'note' && {notes: leave(notes)}),
        ...(item.kind === 'event' && {events: leave(events)}),
      }
    })
  }

  /** As the service has it now; null where the user can't see it. */
  async function readRecord(kind: RecordKind, id: string): Promise<unknown> {
    try {
      return await core.request(`/${COLLECTIONS[kind]}/${encodeURIComponent(id)}`)
    } catch (error) {
      if (isNotFoundError(error) || isForbidden(error)) return null
      throw error
    }
  }
  const show = (kind: RecordKind, id: string, record: unknown) =>
    showRecord({entityType: kind, entityId: id, tombstone: record === null, payload: record})

  /** The answer to a repeated change is that to the first try: others may have been there since. */
  async function showNow({kind, operation, localId}: OutboxItem, isCurrent: () => boolean) {
    if (operation === 'delete' || isSeriesKind(kind)) return
    const id = core.ids.resolve(localId)
    const isHere = () => Boolean(findIn(core.get(), kind, id))
    const wasHere = isHere()
    // Whoever can't be reached now tells it with the next list.
    const record = await readRecord(kind, id).catch(() => undefined)
    // It may have been deleted while the answer was on its way, also together with its task.
    if (record !== undefined && isCurrent() && isHere() === wasHere) show(kind, id, record)
  }

  /** All that stands below a task, each after the one that it belongs to. */
  async function readSubtasks(taskId: string): Promise<Task[]> {
    const tasks = await readList<Task>(core, '/tasks')
    const below = (id: string): Task[] =>
      tasks
        .filter(({parentId}) => parentId === id)
        .flatMap(subtask => [subtask, ...below(subtask.id)])
    return below(taskId)
  }

  /**
   * The service won't take this change from this user, now or later. Its own version takes the change's
   * place, or nothing where the user may no longer see it.
   */
  async function giveUp(item: OutboxItem, reason: string, isCurrent: () => boolean) {
    const kind = item.kind as RecordKind
    const held = findIn(core.get(), kind, item.localId)
    outbox.changeOutboxItem(item.id, {refusal: reason})
    const record = await readRecord(kind, item.localId)
    // They were taken away here together with their task.
    const isDeletedTask = record !== null && kind === 'task' && item.operation === 'delete'
    const subtasks = isDeletedTask ? await readSubtasks(item.localId) : []
    if (!isCurrent()) return
    outbox.removeOutboxItem(item.id)
    // A field that was empty there may be missing from the record, and would keep what was refused.
    const refusedFields = Object.keys(item.payload ?? {}).map(field => [field, undefined])
    show(
      kind,
      item.localId,
      isRecord(record) ? {...Object.fromEntries(refusedFields), ...record} : record,
    )
    for (const subtask of subtasks) show(kind, subtask.id, subtask)
    noteRefusal(held ?? record, reason)
  }

  const namedBy = ({kind, localId, payload, recordName}: OutboxItem): unknown =>
    isSeriesKind(kind)
      ? payload?.seriesPayload
      : (findIn(core.get(), kind, localId) ?? {name: recordName, ...payload})

  /** The user looks for the name that he gave it, not for that of somebody else's version. */
  function noteRefusal(record: unknown, reason: string) {
    refused.push({name: getRecordName(record), reason})
  }

  /** One message for all that was refused in one run. */
  function tellRefused() {
    if (refused.length === 0) return
    const reasons = new Set(refused.map(({reason}) => reason))
    const lines = [...reasons].map(reason => {
      const names = new Set(refused.filter(one => one.reason === reason).map(({name}) => name))
      return dataCopy.errors.changeRefused([...names].filter(Boolean), reason)
    })
    refused = []
    core.deps.showAlert(dataCopy.errors.changeRefusedTitle, lines.join('\n'))
  }

  /** Sends one item. Says whether it is still queued afterwards, and so holds others back. */
  async function sendOne(item: OutboxItem, isCurrent: () => boolean): Promise<boolean> {
    try {
      if (item.refusal) {
        await giveUp(item, item.refusal, isCurrent)
        return false
      }
      const isRepeated = item.wasSent
      const reply = await send(item, isCurrent)
      if (!isCurrent()) return false
      confirm(item, reply)
      if (isRepeated) await showNow(item, isCurrent)
      return false
    } catch (error) {
      return isCurrent() && settleFailure(item, error, isCurrent)
    }
  }

  async function settleFailure(
    item: OutboxItem,
    error: unknown,
    isCurrent: () => boolean,
  ): Promise<boolean> {
    let reason = error
    try {
      if (isNotFoundError(error)) {
        for (const place of placesOf(item)) {
          if (!(await sender.isMissing(place.kind, place.id))) continue
          if (!isCurrent()) return false
          leavePlace(item, place)
          return sendOne(find(item.id)!, isCurrent)
        }
        const {kind, localId, operation} = item
        const isUpdate = operation === 'update' && !isSeriesKind(kind)
        if (isUpdate && (await sender.isMissing(kind, localId))) {
          if (isCurrent()) forgetRecord(item)
          return false
        }
      }
      if (isForbidden(error) && item.operation === 'create') {
        const [place] = placesOf(item)
        if (place) {
          leavePlace(item, place)
          return sendOne(find(item.id)!, isCurrent)
        }
      } else if (isForbidden(error) && !isSeriesKind(item.kind)) {
        await giveUp(item, failureText(error, dataCopy.errors.notAllowed), isCurrent)
        return false
      }
    } catch (unreachable) {
      // What the service has to say about it can't be had now: try again later.
      reason = unreachable
    }
    if (item.kind === 'note' && isConflictError(error)) {
      try {
        const cloud = await sender.readNote(item.localId)
        if (!isCurrent()) return false
        if (hasValidRemoteEntityId(cloud) && holdsChange(cloud, item)) {
          confirmRecord(item, cloud)
          return false
        }
      } catch (unreadable) {
        // Without the other version nobody can say whether there is a conflict: try again later.
        reason = unreadable
      }
    }
    if (isCurrent()) recordFailure(item, reason)
    return true
  }

  /** Changes that came while others were sent go at once, too, and not with the next try. */
  async function runUntilSent() {
    const tried = new Set<string>()
    const failed = new Set<string>()
    const hasNew = () => core.get().outbox.some(({id}) => !tried.has(id))
    while (hasNew() && canSend()) {
      for (const {id} of core.get().outbox) tried.add(id)
      await run(failed)
    }
  }

  /** What is in `failed` has had its try, and goes on keeping others back. */
  async function run(failed: Set<string>) {
    const isCurrent = core.guard()
    const blockers: OutboxItem[] = []
    const held: OutboxItem[] = []
    for (const {id} of core.get().outbox) {
      if (!isCurrent() || !canSend()) return
      const item = find(id)
      if (!item) continue
      if (isPointless(item)) {
        drop(item)
        continue
      }
      if (failed.has(id)) {
        blockers.push(item)
        continue
      }
      if (item.conflict || isOutboxItemCoolingDown(item, core.now())) {
        if (item.operation === 'create') blockers.push(item)
        else held.push(item)
        continue
      }
      const references = getReferences(item)
      if (
        blockers.some(blocker => isOutboxItemBlockedByFailure(item, blocker, references)) ||
        held.some(other => isSameRecord(other, item)) ||
        isWaiting(item, references)
      ) {
        // Whatever builds on a record that doesn't exist yet has to wait with it. What this one waits for
        // may end before the turn of a newer change, which must not overtake it.
        if (item.operation === 'create') blockers.push(item)
        else held.push(item)
        continue
      }
      outbox.setEntitySyncState(item.kind, item.localId, 'syncing')
      const release = outbox.holdWhileSending([id])
      try {
        if (await sendOne(item, isCurrent)) {
          failed.add(id)
          blockers.push(item)
        }
      } finally {
        release()
      }
    }
  }

  const flush: OutboxFlush = {
    confirmRecord,
    async flushOutbox() {
      if (running || core.get().outbox.length === 0 || !canSend()) return
      running = runUntilSent().finally(() => {
        running = null
        tellRefused()
      })
      await running
    },
    whenFlushed: async () => {
      while (running) await running
    },
    async confirmId(temporaryId) {
      if (isLocalId(core.ids.resolve(temporaryId))) {
        await flush.whenFlushed()
        await flush.flushOutbox()
        await flush.whenFlushed()
      }
      const id = core.ids.resolve(temporaryId)
      if (isLocalId(id)) throw new WordedError(dataCopy.socket.noConnection)
      return id
    },
  }

  core.watch(
    () => [canSend(), core.get().outbox.length],
    () => {
      void flush.flushOutbox()
    },
  )
  core.watch(
    () => [canSend()],
    () => {
      if (!canSend()) return undefined
      let cancel = () => {}
      const retry = async () => {
        const waiting = core.get().outbox.length
        await flush.flushOutbox()
        // The service can be reached again: load also what it could not be asked for.
        const {error, outbox} = core.get()
        if (error && outbox.length < waiting) await refreshAll()
      }
      const tick = () => {
        cancel = core.later(FLUSH_INTERVAL_MS, () => {
          void retry()
          tick()
        })
      }
      tick()
      const stopListening = core.deps.appState.subscribe(state => {
        if (state === 'active') void flush.flushOutbox()
      })
      return () => {
        cancel()
        stopListening()
      }
    },
  )
  return flush
}
