import {ApiError, getUserFacingMessage, UserFacingError} from '@/auth/api/errors'
import type {AccountCache} from '../cache/accountCache'
import {dataCopy} from '../copy'
import {findRecordInLists} from '../store/records'
import {isLocalId} from '../model/syncState'
import type {StoreCore} from '../store/core'
import type {OutboxFlush, Refresh, ApplyRemoteRecord} from '../store/moduleInterfaces'
import type {Note, OutboxItem, SyncedRecord, Workspace, WorkspacePhase} from '../types'
import type {ConfirmChange} from './confirm'
import {rebaseQueuedLists} from '../outbox/applyQueuedChanges'
import {getListsBefore} from '../recurrence/rebaseLists'
import {rebasePhases} from '../outbox/phases'
import {
  hasQueuedNoteContent,
  isSameLocalValue,
  isSameRecord,
  isSeriesKind,
  type Outbox,
} from '../outbox/queue'
import {createRefusedChangeHandler, getParentReferences} from './refusedChangeHandler'
import {
  buildOutboxNoteUpsertPayload,
  getOutboxErrorMessage,
  hasValidRemoteEntityId,
  isConflictError,
  isForbidden,
  isNotFoundError,
  isRefusedByService,
  type OutboxSender,
} from './send'
import {
  getConflictRetryDelayMs,
  getReferences,
  isOutboxItemBlockedByFailure,
  isOutboxItemCoolingDown,
  isSupersededByDelete,
  isBlockedByDependency,
} from '../outbox/sendEligibility'

const FLUSH_INTERVAL_MS = 15_000

interface FlushNeeds extends Pick<Refresh, 'refreshAll'> {
  outbox: Outbox
  sender: OutboxSender
  confirmChange: ConfirmChange
  cache: AccountCache
  showRecord: ApplyRemoteRecord
}

export function createOutboxFlush(
  core: StoreCore,
  {outbox, sender, confirmChange, cache, refreshAll, showRecord}: FlushNeeds,
): OutboxFlush {
  let running: Promise<void> | null = null
  /** Nothing answered when it was last tried: until that can be otherwise, each try only costs time. */
  let isServiceUnreachable = false
  const refusals = createRefusedChangeHandler(core, {outbox, sender, showRecord})

  const canSend = () => core.session().isAuthenticated && core.get().isHydrated
  const find = (id: string) => core.get().outbox.find(item => item.id === id)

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

  /** A change of lists that others edit too, based on the lists that the service has now. */
  async function rebase(item: OutboxItem): Promise<Partial<OutboxItem>> {
    const {kind, localId, payload = {}, phasesBefore, listsBefore} = item
    if (isSeriesKind(kind)) return {}
    const record = (await sender.fetchRecord(kind, localId)) as SyncedRecord | null
    if (!record) return {}
    if (listsBefore) {
      return {
        payload: rebaseQueuedLists(item, payload, record),
        listsBefore: getListsBefore(payload, record),
      }
    }
    const {phases} = record as Workspace
    return phases && phasesBefore
      ? {
          payload: {
            ...payload,
            phases: rebasePhases(phases, phasesBefore, payload.phases as WorkspacePhase[]),
          },
          phasesBefore: phases,
        }
      : {}
  }

  async function send(item: OutboxItem, isCurrent: () => boolean) {
    const rebased = (item.phasesBefore || item.listsBefore) && (await rebase(item))
    if (!isCurrent()) return undefined
    // The first try may never have arrived, and others have changed the lists since.
    if (item.wasSent) return sender.sendOutboxItem({...item, ...rebased})
    outbox.changeOutboxItem(item.id, {...rebased, wasSent: true})
    // From here on the change stays what it is, also across a restart.
    await cache.save()
    return isCurrent() ? sender.sendOutboxItem({...item, ...rebased}) : undefined
  }

  /** The answer to a repeated change is that to the first try: others may have been there since. */
  async function refetchRecord(item: OutboxItem, isCurrent: () => boolean) {
    const {kind, operation, localId} = item
    if (operation === 'delete' || isSeriesKind(kind)) return
    const id = core.ids.resolve(localId)
    const isHere = () => isCurrent() && Boolean(findRecordInLists(core.get(), kind, id))
    if (!isHere()) return
    const record = await sender.fetchRecord(kind, id).catch(() => undefined)
    // It may have been deleted while the answer was on its way, also together with its task.
    if (!isHere()) return
    if (record !== undefined) showRecord(kind, id, record)
    // The next list may be hours away.
    else core.scheduleTimeout(FLUSH_INTERVAL_MS, () => void refetchRecord(item, isCurrent))
  }

  /** What the refused change wanted is already there: an earlier answer got lost on its way. */
  function isAlreadyApplied(cloud: Note, item: OutboxItem): boolean {
    const cached = core.get().notes.find(({id}) => id === item.localId)
    const wanted = buildOutboxNoteUpsertPayload(item, cached) as unknown as Record<string, unknown>
    return Object.keys(item.payload ?? {}).every(
      field =>
        !(field in wanted) ||
        isSameLocalValue(wanted[field] ?? null, (cloud as unknown as typeof wanted)[field] ?? null),
    )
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
    if (isRefusedByService(error)) outbox.changeOutboxItem(item.id, {wasSent: false})
    // The note is there, so whatever the user chooses is a change of it.
    if (needsReview && item.operation === 'create')
      outbox.changeOutboxItem(item.id, {operation: 'update'})
    outbox.setEntitySyncState(item.kind, item.localId, needsReview ? 'conflict' : 'failed', message)
  }

  /** Sends one item. Says whether it is still queued afterwards, and so holds others back. */
  async function sendOne(item: OutboxItem, isCurrent: () => boolean): Promise<boolean> {
    try {
      if (item.refusal) {
        await refusals.replaceWithRemoteVersion(item, item.refusal, isCurrent)
        return false
      }
      const isRepeated = item.wasSent
      const reply = await send(item, isCurrent)
      if (!isCurrent()) return false
      confirmChange(item, reply)
      if (isRepeated) await refetchRecord(item, isCurrent)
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
        for (const place of getParentReferences(core.get(), item)) {
          if ((await sender.fetchRecord(place.kind, place.id)) !== null) continue
          if (!isCurrent()) return false
          refusals.detachFromParent(item, place)
          return sendOne(find(item.id)!, isCurrent)
        }
        const {kind, localId, operation} = item
        const isUpdate = operation === 'update' && !isSeriesKind(kind)
        if (isUpdate && (await sender.fetchRecord(kind, localId)) === null) {
          if (isCurrent()) refusals.forgetRecord(item)
          return false
        }
      }
      if (isForbidden(error) && item.operation === 'create') {
        const [place] = getParentReferences(core.get(), item)
        if (place) {
          refusals.detachFromParent(item, place)
          return sendOne(find(item.id)!, isCurrent)
        }
      } else if (isForbidden(error) && !isSeriesKind(item.kind)) {
        await refusals.replaceWithRemoteVersion(
          item,
          getUserFacingMessage(error, dataCopy.errors.notAllowed),
          isCurrent,
        )
        return false
      }
    } catch (unreachable) {
      // What the service has to say about it can't be had now: try again later.
      reason = unreachable
    }
    if (item.kind === 'note' && isConflictError(error)) {
      try {
        const cloud = await sender.fetchNote(item.localId)
        if (!isCurrent()) return false
        if (hasValidRemoteEntityId(cloud) && isAlreadyApplied(cloud, item)) {
          confirmChange(item, cloud)
          return false
        }
      } catch (unreadable) {
        // Without the other version nobody can say whether there is a conflict: try again later.
        reason = unreadable
      }
    }
    if (!isCurrent()) return true
    recordFailure(item, reason)
    if (!(reason instanceof ApiError)) isServiceUnreachable = !(await core.isReachable())
    return true
  }

  /** Changes that came while others were sent go at once, too, and not with the next try. */
  async function runUntilSent() {
    const tried = new Set<string>()
    const failed = new Set<string>()
    const hasNew = () => core.get().outbox.some(({id}) => !tried.has(id))
    while (hasNew() && canSend() && !isServiceUnreachable) {
      for (const {id} of core.get().outbox) tried.add(id)
      await run(failed)
    }
  }

  /** What is in `failed` has had its try, and goes on keeping others back. */
  async function run(failed: Set<string>) {
    const isCurrent = core.createFreshnessCheck()
    const blockers: OutboxItem[] = []
    const held: OutboxItem[] = []
    for (const {id} of core.get().outbox) {
      if (!isCurrent() || !canSend()) return
      const item = find(id)
      if (!item) continue
      if (isSupersededByDelete(core.get(), item)) {
        drop(item)
        continue
      }
      if (failed.has(id)) {
        blockers.push(item)
        continue
      }
      const references = getReferences(core.get(), item)
      if (
        item.conflict ||
        isOutboxItemCoolingDown(item, core.now()) ||
        blockers.some(blocker => isOutboxItemBlockedByFailure(item, blocker, references)) ||
        held.some(other => isSameRecord(other, item)) ||
        isBlockedByDependency(core.get(), item, references)
      ) {
        // Whatever builds on a record that doesn't exist yet has to wait with it. What this one waits for
        // may end before the turn of a newer change, which must not overtake it.
        if (item.operation === 'create') blockers.push(item)
        else held.push(item)
        continue
      }
      outbox.setEntitySyncState(item.kind, item.localId, 'syncing')
      const release = outbox.lockItemsWhileSending([id])
      try {
        if (await sendOne(item, isCurrent)) {
          failed.add(id)
          blockers.push(item)
        }
        if (isServiceUnreachable) return
      } finally {
        release()
      }
    }
  }

  const flush: OutboxFlush = {
    async flushOutbox() {
      if (running || core.get().outbox.length === 0 || !canSend()) return
      isServiceUnreachable = false
      running = runUntilSent().finally(() => {
        running = null
        refusals.showRefusedChanges()
      })
      await running
    },
    whenFlushed: async () => {
      while (running) await running
    },
    async waitForRemoteId(temporaryId) {
      if (isLocalId(core.ids.resolve(temporaryId))) {
        await flush.whenFlushed()
        await flush.flushOutbox()
        await flush.whenFlushed()
      }
      const id = core.ids.resolve(temporaryId)
      if (isLocalId(id)) throw new UserFacingError(dataCopy.socket.noConnection)
      return id
    },
  }

  core.watch(
    () => [canSend(), core.get().outbox.length],
    () => {
      if (!canSend()) isServiceUnreachable = false
      else if (!isServiceUnreachable) void flush.flushOutbox()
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
        cancel = core.scheduleTimeout(FLUSH_INTERVAL_MS, () => {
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
