/** Determines which queued changes can't be sent yet or are obsolete. */
import {findRecordInLists} from '../store/records'
import {isLocalId, isLocalWorkspaceId} from '../model/syncState'
import type {StoreState} from '../store/core'
import type {OutboxItem} from '../types'
import {getDeletedEntityIds, isCreateWithRemoteId, isSameRecord, isSeriesKind} from './queue'

const CONFLICT_RETRY_MS = 30_000
const CONFLICT_RETRY_LIMIT_MS = 600_000

export const getConflictRetryDelayMs = (attempts: number) =>
  Math.min(CONFLICT_RETRY_MS * 2 ** Math.max(0, attempts - 1), CONFLICT_RETRY_LIMIT_MS)

/** Ignores delays longer than the maximum, which occur when the device's clock was changed. */
export function isOutboxItemCoolingDown(item: OutboxItem, now: number): boolean {
  const wait = Date.parse(item.nextAttemptAt ?? '') - now
  return wait > 0 && wait <= CONFLICT_RETRY_LIMIT_MS
}

/** The references in the request: those of the change and of the record that is sent with it. */
export type RecordReferences = {workspaceId?: unknown; parentId?: unknown; eventId?: unknown}

/**
 * Returns whether an unsent change blocks this one: because both change the same record, or because the
 * blocker creates the workspace or parent task that this one refers to. Failed updates don't block new
 * subtasks or other contents.
 */
export const isOutboxItemBlockedByFailure = (
  item: OutboxItem,
  blocker: OutboxItem,
  references: RecordReferences,
): boolean =>
  isSameRecord(item, blocker) ||
  (blocker.operation === 'create' &&
    ((blocker.kind === 'workspace' && references.workspaceId === blocker.localId) ||
      (blocker.kind === 'task' && references.parentId === blocker.localId)))

/**
 * Returns the references in the item's request. Updates of notes send the whole note, so its references count,
 * too.
 */
export function getReferences(
  state: StoreState,
  {kind, operation, localId, payload}: OutboxItem,
): RecordReferences {
  if (isSeriesKind(kind)) return payload?.seriesPayload ?? {}
  const sendsRecord = kind === 'note' && operation === 'update'
  const record = sendsRecord && (findRecordInLists(state, kind, localId) as RecordReferences)
  return {...record, ...payload}
}

/** Returns whether the item depends on another change that hasn't been sent. */
export function isBlockedByDependency(
  {outbox, pendingDelete}: StoreState,
  item: OutboxItem,
  references: RecordReferences,
): boolean {
  if (isLocalWorkspaceId(references.workspaceId)) return true
  if (item.kind === 'note') {
    // A note with a pending delete isn't in the store, so it can't be sent in full.
    if (pendingDelete?.kind === 'note' && pendingDelete.entityId === item.localId) return true
    return outbox.some(
      other =>
        other.kind === 'event' &&
        other.operation === 'create' &&
        other.localId === references.eventId,
    )
  }
  if (item.operation !== 'delete') return false
  // A local ID means that the create is unconfirmed.
  if (isLocalId(item.localId)) return true
  // Sent after the delete, the create of a subtask at any level would restore that subtask alone.
  const deletedIds: unknown[] = [item.localId, ...getDeletedEntityIds(item)]
  return outbox
    .slice(0, outbox.indexOf(item))
    .some(earlier => earlier.kind === 'task' && deletedIds.includes(earlier.payload?.parentId))
}

/**
 * Returns whether the item is obsolete, because its record or parent task is deleted by a later item. If the
 * service refused it, it would block that delete.
 */
export function isSupersededByDelete(state: StoreState, item: OutboxItem): boolean {
  const {kind, operation, localId} = item
  const {outbox} = state
  const isDeletedBy = (item: OutboxItem, id: unknown) =>
    [item.localId, ...getDeletedEntityIds(item)].some(one => one === id)
  const isDeletedLater = (id: unknown) =>
    outbox
      .slice(outbox.indexOf(item) + 1)
      .some(later => later.kind === kind && later.operation === 'delete' && isDeletedBy(later, id))
  if (operation === 'update') return isDeletedLater(localId)
  // Only the response to the create contains the ID needed for the delete.
  if (operation === 'delete' || (item.wasSent && isCreateWithRemoteId(item))) return false
  const parentId = kind === 'task' && getReferences(state, item).parentId
  return item.attempts > 0 && (isDeletedLater(localId) || (!!parentId && isDeletedLater(parentId)))
}
