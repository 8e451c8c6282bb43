import {ApiError, getUserFacingMessage, UserFacingError} from '@/auth/api/errors'
import type {AccountCache} from '../cache/accountCache'
import {dataCopy} from '../copy'
import {findRecordInLists} from '../store/records'
import {isLocalId} from '../model/syncState'
import type {StoreCore} from '../store/core'
import type {OutboxFlush} from '../store/moduleInterfaces'
import type {Note, OutboxItem, SyncedRecord, Workspace, WorkspacePhase} from '../types'
import type {ConfirmChange} from './confirm'
import {rebaseQueuedLists} from '../outbox/applyQueuedChanges'
import {getPreviousRemindersAndAttendees} from '../recurrence/rebaseLists'
import {rebasePhases} from '../outbox/phases'
import {hasQueuedNoteContent, isSameLocalValue, isSeriesKind} from '../outbox/queue'
import {
  createRefusedChangeHandler,
  getParentReferences,
  type RefusedChangeDependencies,
} from './refusedChangeHandler'
import {
  buildOutboxNoteUpsertPayload,
  getOutboxErrorMessage,
  hasValidRemoteEntityId,
  isConflictError,
  isForbidden,
  isNotFoundError,
  isRefusedByService,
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

interface FlushDependencies extends RefusedChangeDependencies {
  confirmChange: ConfirmChange
  cache: AccountCache
}

export function createOutboxFlush(
  core: StoreCore,
  {outbox, sender, confirmChange, cache, showRecord, notes}: FlushDependencies,
): OutboxFlush {
  let running: Promise<void> | null = null
  /**
   * True after the service didn't respond at all. The flush then stops until the next attempt, because every
   * request would have to time out.
   */
  let isServiceUnreachable = false
  const refusals = createRefusedChangeHandler(core, {outbox, sender, showRecord, notes})

  const canSend = () => core.session().isAuthenticated && core.get().isHydrated
  const find = (id: string) => core.get().outbox.find(item => item.id === id)

  /**
   * Removes an item, and with a create also the creates of all its subtasks. Otherwise they would reappear
   * once nothing marks their parent as deleted.
   */
  function removeWithSubtasks(item: OutboxItem) {
    const {outbox: items} = core.get()
    const removedItems = new Set([item])
    // Iterating a `Set` includes items added meanwhile, so this reaches all levels.
    for (const {operation, localId} of removedItems) {
      if (operation !== 'create') continue
      for (const one of items)
        if (one.operation === 'create' && one.payload?.parentId === localId) removedItems.add(one)
    }
    core.update({outbox: items.filter(one => !removedItems.has(one))})
  }

  /** Merges the item's lists into those that the service has now. */
  async function mergeLists(item: OutboxItem): Promise<Partial<OutboxItem>> {
    const {kind, localId, payload = {}, phasesBefore, listsBefore} = item
    if (isSeriesKind(kind)) return {}
    const record = (await sender.fetchRecord(kind, localId)) as SyncedRecord | null
    if (!record) return {}
    if (listsBefore) {
      return {
        payload: rebaseQueuedLists(item, payload, record),
        listsBefore: getPreviousRemindersAndAttendees(payload, record),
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
    const mergedLists = (item.phasesBefore || item.listsBefore) && (await mergeLists(item))
    if (!isCurrent()) return undefined
    // A retry is merged again, too: the first request may not have arrived, and others may have edited the
    // lists since.
    if (item.wasSent) return sender.sendOutboxItem({...item, ...mergedLists})
    outbox.changeOutboxItem(item.id, {...mergedLists, wasSent: true})
    // Saved before sending, so that a retry after a restart sends the same change.
    await cache.save()
    return isCurrent() ? sender.sendOutboxItem({...item, ...mergedLists}) : undefined
  }

  /** Fetches the record after a retry. The service repeats its first response, which may be outdated. */
  async function refetchRecord(item: OutboxItem, isCurrent: () => boolean) {
    const {kind, operation, localId} = item
    if (operation === 'delete' || isSeriesKind(kind)) return
    const id = core.ids.resolve(localId)
    const isInStore = () => isCurrent() && Boolean(findRecordInLists(core.get(), kind, id))
    if (!isInStore()) return
    const record = await sender.fetchRecord(kind, id).catch(() => undefined)
    // The record or its parent may have been deleted meanwhile.
    if (!isInStore()) return
    if (record !== undefined) showRecord(kind, id, record)
    // Retries, because lists are fetched rarely.
    else core.scheduleTimeout(FLUSH_INTERVAL_MS, () => void refetchRecord(item, isCurrent))
  }

  /**
   * Returns whether the remote note already contains the change, because the response to an earlier request
   * was lost.
   */
  function isAlreadyApplied(remoteNote: Note, item: OutboxItem): boolean {
    const cached = core.get().notes.find(({id}) => id === item.localId)
    const expectedNote = buildOutboxNoteUpsertPayload(item, cached) as unknown as Record<
      string,
      unknown
    >
    return Object.keys(item.payload ?? {}).every(
      field =>
        !(field in expectedNote) ||
        isSameLocalValue(
          expectedNote[field] ?? null,
          (remoteNote as unknown as typeof expectedNote)[field] ?? null,
        ),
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
    // The service didn't apply the change, so it may be modified before the retry.
    if (isRefusedByService(error)) outbox.changeOutboxItem(item.id, {wasSent: false})
    // A conflict means that the service already has the note, so the create becomes an update.
    if (needsReview && item.operation === 'create')
      outbox.changeOutboxItem(item.id, {operation: 'update'})
    outbox.setEntitySyncState(item.kind, item.localId, needsReview ? 'conflict' : 'failed', message)
  }

  /** Sends one item. Returns true if it is still queued and so blocks others. */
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
        for (const parent of getParentReferences(core.get(), item)) {
          if ((await sender.fetchRecord(parent.kind, parent.id)) !== null) continue
          if (!isCurrent()) return false
          refusals.detachFromParent(item, parent, dataCopy.errors.leftProject)
          return sendOne(find(item.id)!, isCurrent)
        }
        const {kind, localId, operation} = item
        // Some proxies answer every PATCH or DELETE with 404, so the record is fetched to check.
        const isGone =
          operation !== 'create' &&
          (isSeriesKind(kind) || (await sender.fetchRecord(kind, localId)) === null)
        if (isGone) {
          if (!isCurrent()) return false
          if (operation === 'delete') confirmChange(item, undefined)
          else refusals.forgetRecord(item)
          return false
        }
      }
      if (isForbidden(error) && item.operation === 'create') {
        const [parent] = getParentReferences(core.get(), item)
        if (parent) {
          const message = getUserFacingMessage(error, dataCopy.errors.leftProject)
          refusals.detachFromParent(item, parent, message)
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
      if (item.kind === 'note' && isConflictError(error)) {
        const remoteNote = await sender.fetchNote(item.localId)
        if (!isCurrent()) return false
        if (hasValidRemoteEntityId(remoteNote) && isAlreadyApplied(remoteNote, item)) {
          confirmChange(item, remoteNote)
          return false
        }
      }
    } catch (fetchError) {
      // The service couldn't be asked, so the item is retried later.
      reason = fetchError
    }
    if (!isCurrent()) return true
    recordFailure(item, reason)
    if (!(reason instanceof ApiError)) isServiceUnreachable = !(await core.isReachable())
    return true
  }

  /** Sends all items, including those queued meanwhile. */
  async function runUntilSent() {
    const attempted = new Set<string>()
    const failed = new Set<string>()
    const hasNew = () => core.get().outbox.some(({id}) => !attempted.has(id))
    while (hasNew() && canSend() && !isServiceUnreachable) {
      for (const {id} of core.get().outbox) attempted.add(id)
      await run(failed)
    }
  }

  /** Sends each item once. Items in `failed` aren't retried, but still block others. */
  async function run(failed: Set<string>) {
    const isCurrent = core.createFreshnessCheck()
    const blockers: OutboxItem[] = []
    for (const {id} of core.get().outbox) {
      if (!isCurrent() || !canSend()) return
      const item = find(id)
      if (!item) continue
      if (isSupersededByDelete(core.get(), item)) {
        removeWithSubtasks(item)
        continue
      }
      const references = getReferences(core.get(), item)
      if (
        failed.has(id) ||
        item.conflict ||
        isOutboxItemCoolingDown(item, core.now()) ||
        blockers.some(blocker => isOutboxItemBlockedByFailure(item, blocker, references)) ||
        isBlockedByDependency(core.get(), item, references)
      ) {
        blockers.push(item)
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
      const tick = () => {
        cancel = core.scheduleTimeout(FLUSH_INTERVAL_MS, () => {
          void flush.flushOutbox()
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
