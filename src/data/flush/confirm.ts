import {UserFacingError} from '@/auth/api/errors'
import {dataCopy} from '../copy'
import {omitUndefined} from '../model/changes'
import {getEntityServerUpdatedAt} from '../model/syncState'
import {
  addDiscardedSeriesCreateResponseTombstone,
  removeLocalSeriesTombstone,
  shouldDiscardSeriesCreateResponse,
} from '../recurrence/tombstones'
import type {StoreCore} from '../store/core'
import type {ApplyRemoteRecord, Refresh} from '../store/moduleInterfaces'
import type {Note, OutboxItem, RecordKind} from '../types'
import {createSeriesResultApplier} from './seriesResultApplier'
import {createWriteResultApplier} from './writeResultApplier'
import {
  getDeletedEntityIds,
  getOutboxStatus,
  isCreateWithRemoteId,
  getMissingFields,
  isSameRecord,
  isSeriesKind,
  type Outbox,
} from '../outbox/queue'
import {
  getCreatedSeriesResponseIdentity,
  hasValidRemoteEntityId,
  type SeriesSyncResult,
} from './send'

const UNLISTED_SERIES_RETRY_MS = 15_000

/** Applies the service's response to a queued change and removes the change from the outbox. */
export type ConfirmChange = (item: OutboxItem, reply: unknown) => void

interface ConfirmDependencies extends Pick<Refresh, 'refreshRecurringOccurrences'> {
  outbox: Outbox
  showRecord: ApplyRemoteRecord
}

export function createConfirmChange(
  core: StoreCore,
  {outbox, showRecord, refreshRecurringOccurrences}: ConfirmDependencies,
): ConfirmChange {
  const applyResult = createWriteResultApplier(core, showRecord)
  const applySeriesResult = createSeriesResultApplier(core, refreshRecurringOccurrences)

  /** Removes from later changes what the request already included, since it sends the whole note. */
  function removeIncludedChanges(noteId: string, reply: unknown) {
    for (const item of core.get().outbox) {
      const isUpdate =
        item.operation === 'update' && isSameRecord(item, {kind: 'note', localId: noteId})
      if (!isUpdate || item.conflict) continue
      const missing = Object.fromEntries(getMissingFields(item, reply as Note))
      // New formatting changes only the content, but the text must stay with it.
      if ('content' in missing) missing.text = item.payload?.text
      if (Object.keys(missing).length === 0) outbox.removeOutboxItem(item.id)
      else outbox.changeOutboxItem(item.id, {payload: omitUndefined(missing)})
    }
  }

  function confirmRecord(item: OutboxItem, reply: unknown) {
    const kind = item.kind as RecordKind
    const replyId = hasValidRemoteEntityId(reply) ? reply.id : null
    if (item.operation === 'create') {
      if (!replyId || (replyId !== item.localId && !isCreateWithRemoteId(item))) {
        const {createNotConfirmed, uuidNotConfirmed} = dataCopy.errors
        throw new UserFacingError(kind === 'workspace' ? createNotConfirmed : uuidNotConfirmed)
      }
      applyResult(item, reply)
    } else if (item.operation === 'update') {
      // For a workspace, a response without the record also confirms the update.
      if (replyId !== item.localId && kind !== 'workspace') {
        throw new UserFacingError(dataCopy.errors.wrongObject)
      }
      if (replyId) applyResult(item, reply)
    }
    outbox.removeOutboxItem(item.id)
    const id = (item.operation === 'create' && replyId) || item.localId
    if (item.operation === 'delete')
      for (const one of [id, ...getDeletedEntityIds(item)])
        core.writeTracker.confirmDelete(kind, one)
    else {
      const version = getEntityServerUpdatedAt(reply as {updatedAt?: unknown})
      core.writeTracker.confirmWrite(kind, id, version)
      if (version) outbox.rebaseQueuedUpdates({kind, localId: id}, version)
    }
    if (kind === 'note' && item.operation !== 'delete') removeIncludedChanges(id, reply)
    const last = core
      .get()
      .outbox.findLast(
        other => other.operation !== 'delete' && isSameRecord(other, {kind, localId: id}),
      )
    outbox.setEntitySyncState(kind, id, last ? getOutboxStatus(last) : 'synced', last?.error)
  }

  function confirmSeries(item: OutboxItem, result: SeriesSyncResult) {
    if (item.operation === 'create') {
      const {localSeriesTombstones} = core.get()
      const {kind, remoteSeriesId, entityIds} = getCreatedSeriesResponseIdentity(result)
      const isQueued = core.get().outbox.some(({id}) => id === item.id)
      if (shouldDiscardSeriesCreateResponse(localSeriesTombstones, kind, item.localId, isQueued)) {
        // The ID is needed for the delete, and its lookup failed. The retry looks it up again.
        if (!remoteSeriesId && result.occurrences === null)
          throw new UserFacingError(dataCopy.errors.uuidNotConfirmed)
        core.setTombstones(
          addDiscardedSeriesCreateResponseTombstone(
            localSeriesTombstones,
            kind,
            item.localId,
            remoteSeriesId,
            entityIds,
          ),
        )
        deleteDiscardedSeries(item, remoteSeriesId, entityIds)
        return
      }
      applySeriesResult(item, result)
      if (!remoteSeriesId) {
        // The response has no ID. The local occurrences stay until the service lists its own.
        outbox.setEntitySyncState(item.kind, item.localId, 'synced')
        core.scheduleTimeout(UNLISTED_SERIES_RETRY_MS, () => void refreshRecurringOccurrences())
      }
    } else clearSeriesTombstone(item)
    outbox.removeOutboxItem(item.id)
  }

  /**
   * Removes the tombstones of a confirmed delete, so that a series restored by another user is shown again.
   */
  function clearSeriesTombstone({kind, localId, payload}: OutboxItem) {
    const entityIds = getDeletedEntityIds({payload})
    const recordKind = kind === 'taskSeries' ? 'task' : 'event'
    for (const id of entityIds) core.writeTracker.confirmDelete(recordKind, id)
    core.setTombstones(
      removeLocalSeriesTombstone(core.get().localSeriesTombstones, recordKind, localId, entityIds),
    )
    // Makes lists requested before the delete stale.
    void refreshRecurringOccurrences()
  }

  /** Deletes a series on the service that was deleted locally while its create was in flight. */
  function deleteDiscardedSeries(
    item: OutboxItem,
    remoteSeriesId: string | null,
    entityIds: string[],
  ) {
    core.update(({outbox}) => ({
      outbox: outbox.filter(other => !(isSameRecord(other, item) && isSeriesKind(other.kind))),
    }))
    if (!remoteSeriesId) return
    core.ids.add(item.localId, remoteSeriesId)
    outbox.enqueueChange(item.kind, 'delete', remoteSeriesId, {payload: {entityIds}})
  }

  return (item, reply) => {
    if (isSeriesKind(item.kind)) {
      confirmSeries(item, reply as SeriesSyncResult)
    } else confirmRecord(item, reply)
  }
}
