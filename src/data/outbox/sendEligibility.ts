/** Which queued changes can't go yet, or needn't any more. */
import {findRecordInLists} from '../store/records'
import {isLocalId, isLocalWorkspaceId} from '../model/syncState'
import type {StoreState} from '../store/core'
import type {OutboxItem} from '../types'
import {entityIdsOf, isCreateWithRemoteId, isSameRecord, isSeriesKind} from './queue'

const CONFLICT_RETRY_MS = 30_000
const CONFLICT_RETRY_LIMIT_MS = 600_000

export const getConflictRetryDelayMs = (attempts: number) =>
  Math.min(CONFLICT_RETRY_MS * 2 ** Math.max(0, attempts - 1), CONFLICT_RETRY_LIMIT_MS)

/** A wait that a changed clock stretched beyond the longest one there is has ended. */
export function isOutboxItemCoolingDown(item: OutboxItem, now: number): boolean {
  const wait = Date.parse(item.nextAttemptAt ?? '') - now
  return wait > 0 && wait <= CONFLICT_RETRY_LIMIT_MS
}

/** What the change's request would name: its own fields, over those of the record it sends along. */
export type RecordReferences = {workspaceId?: unknown; parentId?: unknown; eventId?: unknown}

/**
 * Something that failed or waits keeps back later changes of its record, and what is added to a record
 * that doesn't exist yet. A change that is always refused must not keep back what is added.
 */
export const isOutboxItemBlockedByFailure = (
  item: OutboxItem,
  blocker: OutboxItem,
  references: RecordReferences = item.payload ?? {},
): boolean =>
  isSameRecord(item, blocker) ||
  (blocker.operation === 'create' &&
    ((blocker.kind === 'workspace' && references.workspaceId === blocker.localId) ||
      (blocker.kind === 'task' && references.parentId === blocker.localId)))

export function hasUnresolvedLocalWorkspaceReference(
  {payload}: OutboxItem,
  references: RecordReferences = payload ?? {},
): boolean {
  const series = payload?.seriesPayload as {workspaceId?: unknown} | undefined
  return isLocalWorkspaceId(references.workspaceId) || isLocalWorkspaceId(series?.workspaceId)
}

/** Creates and whole notes carry the stored record along, so its references travel too. */
export function getReferences(
  state: StoreState,
  {kind, operation, localId, payload}: OutboxItem,
): RecordReferences {
  const sendsRecord = kind === 'note' || operation === 'create'
  if (!sendsRecord || operation === 'delete' || isSeriesKind(kind)) return payload ?? {}
  return {...(findRecordInLists(state, kind, localId) as RecordReferences | undefined), ...payload}
}

/** Why this change can't go now, although nothing before it failed. */
export function isBlockedByDependency(
  {outbox, pendingDelete}: StoreState,
  item: OutboxItem,
  references: RecordReferences,
): boolean {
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
export function isSupersededByDelete(state: StoreState, item: OutboxItem): boolean {
  const {kind, operation, localId} = item
  const {outbox} = state
  const isDeletedBy = (item: OutboxItem, id: unknown) =>
    [item.localId, ...entityIdsOf(item)].some(one => one === id)
  const isDeletedLater = (id: unknown) =>
    outbox
      .slice(outbox.indexOf(item) + 1)
      .some(later => later.kind === kind && later.operation === 'delete' && isDeletedBy(later, id))
  if (operation === 'update') return isDeletedLater(localId)
  // Only the answer to such a create tells what has to be deleted.
  if (operation === 'delete' || (item.wasSent && isCreateWithRemoteId(item))) return false
  const parentId = kind === 'task' && getReferences(state, item).parentId
  return item.attempts > 0 && (isDeletedLater(localId) || (!!parentId && isDeletedLater(parentId)))
}
