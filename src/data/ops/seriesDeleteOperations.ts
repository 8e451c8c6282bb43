/**
 * Deletes occurrences and series. After the undo period, a delete is persisted until the service confirms it,
 * so that it isn't lost when the app ends.
 */
import {UserFacingError} from '@/auth/api/errors'
import {sendOnce} from '@/auth/api/sendOnce'
import {dataCopy} from '../copy'
import {insertAt} from '../model/lists'
import {isLocalId} from '../model/syncState'
import type {Outbox} from '../outbox/queue'
import {getDeleteFailureDetails, isNotFoundError} from '../flush/send'
import {seriesPath} from '../recurrence/payloads'
import {promptMissingEventSeriesDelete, promptMissingTaskSeriesDelete} from '../recurrence/prompts'
import {getTaskRecurringValue} from '../recurrence/rules'
import {addLocalSeriesTombstone, commitTaskSeriesDelete} from '../recurrence/tombstones'
import type {StoreCore} from '../store/core'
import type {OutboxFlush, Refresh} from '../store/moduleInterfaces'
import type {CalendarEvent, Task} from '../types'
import type {SeriesAdapter} from './seriesAdapters'
import type {SeriesClient} from './seriesClient'
import {createUnconfirmedDeleteTracker} from './unconfirmedDeleteTracker'
import type {UndoDeletes} from './undo'

export interface SeriesDependencies {
  outbox: Outbox
  flush: OutboxFlush
  undo: UndoDeletes
  refresh: Refresh
}

export function createSeriesDeleteOperations<Item extends Task | CalendarEvent>(
  core: StoreCore,
  {outbox, undo, refresh}: SeriesDependencies,
  adapter: SeriesAdapter<Item>,
  client: SeriesClient<Item>,
) {
  const {collection} = adapter
  const refreshItems = refresh[adapter.refreshItems]
  const {isOccurrence, isOfSeries, withItems} = client
  const itemsOf = () => adapter.itemsOf(core.get())

  const remove = (isGone: (item: Item) => boolean) =>
    core.update(state => withItems(adapter.itemsOf(state).filter(item => !isGone(item))))

  /** Updates removed occurrences whose series has been confirmed meanwhile. */
  function moveToConfirmedSeries(items: Item[], seriesId: string): Item[] {
    const currentId = core.ids.resolve(seriesId)
    const rule = items[0] && getTaskRecurringValue(items[0] as Task)
    return currentId === seriesId || !rule
      ? items
      : adapter.replaceSeriesId(items, seriesId, currentId, rule)
  }

  // Requests

  async function deleteStored(id: string, position: number) {
    try {
      await sendOnce(core.request)(`/${collection}/${encodeURIComponent(id)}`, {method: 'DELETE'})
    } catch (error) {
      // The record is already deleted if the service answers 404, or if the websocket reported the delete.
      if (!isNotFoundError(error) && !core.writeTracker.isDeletedSince(adapter.kind, id, position))
        throw error
    }
  }

  let exclusionsInFlight = 0
  function excludeOccurrenceRemotely(givenSeriesId: string, occurrenceAt: string, item?: Item) {
    exclusionsInFlight += 1
    return client
      .runInOrder(givenSeriesId, async () => {
        const seriesId = await client.confirm(givenSeriesId)
        let remoteOccurrence: Item | undefined
        /** Set once the series is read: excluding the occurrence from the rule may already delete its stored record. */
        let position: number | undefined
        async function buildPatch() {
          const {rule, occurrences} = await client.read(seriesId, [
            Date.parse(occurrenceAt),
            core.now(),
          ])
          position ??= core.writeTracker.getPosition()
          const recurring = rule ?? (item ? getTaskRecurringValue(item as Task) : null)
          // In a retry the occurrence is missing if the first attempt was applied.
          remoteOccurrence = client.findOccurrence(occurrences, occurrenceAt) ?? remoteOccurrence
          return adapter.buildExclusionPatch(
            {...item, recurring} as Item,
            remoteOccurrence?.occurrenceAt ?? occurrenceAt,
          )
        }
        try {
          await client.patch(seriesId, buildPatch)
        } catch (error) {
          // A 404 to the change means that the series is deleted. An occurrence in another workspace remains.
          if (position === undefined || !isNotFoundError(error)) throw error
        }
        const known = remoteOccurrence ?? item
        if (known?.isVirtual === false) await deleteStored(known.id, position!)
      })
      .finally(() => {
        exclusionsInFlight -= 1
      })
  }

  const deleteRemoteSeries = (id: string) =>
    client.runInOrder(id, () =>
      sendOnce(core.request)(seriesPath(collection, id), {method: 'DELETE'}),
    )

  const unconfirmedDeletes = createUnconfirmedDeleteTracker(core, adapter, {
    refreshItems,
    async send({seriesId, occurrenceAt}) {
      if (occurrenceAt) return excludeOccurrenceRemotely(seriesId, occurrenceAt)
      const id = await client.confirm(seriesId)
      return deleteRemoteSeries(id)
    },
  })

  /** Refreshes the occurrences after a failed delete, because the restored ones may have changed remotely. */
  const refreshLater = () =>
    void core.scheduleTimeout(0, () => void refresh.refreshRecurringOccurrences())

  /**
   * Occurrence deletes that can still be undone. `stored` is set when the response to an earlier change
   * arrives meanwhile.
   */
  const removedOccurrences = new Set<{seriesId: string; occurrenceAt: string; stored?: Item}>()
  core.onReset(() => removedOccurrences.clear())

  return {
    /** Replaces all copies of an occurrence by the service's record. */
    putOccurrence(item: Item, seriesId: string, occurrenceAt: string) {
      // A newer remote change has already arrived.
      if (core.writeTracker.isOutdated(adapter.kind, item.id, item.updatedAt)) return
      core.writeTracker.confirmWrite(adapter.kind, item.id, item.updatedAt)
      for (const removedOccurrence of removedOccurrences) {
        if (isOccurrence(item, removedOccurrence.seriesId, removedOccurrence.occurrenceAt))
          removedOccurrence.stored = item
      }
      const isThis = (other: Item) => isOccurrence(other, seriesId, occurrenceAt)
      core.update(state =>
        withItems(
          adapter.itemsOf(state).map(other =>
            isThis(other)
              ? // The response doesn't include subtasks.
                {...other, ...item, ...('subtasks' in other && {subtasks: other.subtasks})}
              : other,
          ),
        ),
      )
    },

    /**
     * Commits a pending occurrence delete before its series is moved. Otherwise the occurrence would reappear
     * on its new day.
     */
    commitPendingOccurrenceDelete(seriesId: string) {
      const {pendingDelete} = core.get()
      if (pendingDelete?.kind !== adapter.kind) return
      const isPending = (removedOccurrence: object) =>
        isOfSeries(removedOccurrence as Item, seriesId) &&
        pendingDelete.isGone?.(removedOccurrence as Item)
      if ([...removedOccurrences].some(isPending)) undo.commitPendingDelete(pendingDelete)
    },

    deleteOccurrence(item: Item, seriesId: string, occurrenceAt: string) {
      if (!adapter.buildExclusionPatch(item, occurrenceAt)) {
        core.deps.showAlert(dataCopy.toasts.repeatDeleteFailed, adapter.copy().settingsMissing)
        return
      }
      const isThis = (other: Item) => isOccurrence(other, seriesId, occurrenceAt)
      const position = itemsOf().findIndex(isThis)
      const writePosition = core.writeTracker.getPosition()
      remove(isThis)
      const removedOccurrence: {seriesId: string; occurrenceAt: string; stored?: Item} = {
        seriesId,
        occurrenceAt,
      }
      removedOccurrences.add(removedOccurrence)

      undo.scheduleUndoDelete({
        kind: adapter.kind,
        entityId: item.id,
        isGone: record => isThis(record as Item),
        message: dataCopy.toasts.repeatDeleted,
        async commit() {
          const isCurrent = core.createFreshnessCheck()
          const unconfirmedDelete = {
            kind: adapter.kind,
            seriesId: core.ids.resolve(seriesId),
            occurrenceAt,
          }
          unconfirmedDeletes.add(unconfirmedDelete)
          try {
            await excludeOccurrenceRemotely(seriesId, occurrenceAt, item)
          } catch (error) {
            if (isCurrent()) unconfirmedDeletes.settle(unconfirmedDelete)
            // The whole series was deleted locally before it was sent.
            if (core.get().localSeriesTombstones[adapter.kind].seriesIds.includes(seriesId)) return
            refreshLater()
            throw new UserFacingError(
              dataCopy.toasts.repeatNotDeleted(getDeleteFailureDetails(error)),
            )
          }
          if (!isCurrent()) return
          removedOccurrences.delete(removedOccurrence)
          core.writeTracker.confirmDelete(adapter.kind, item.id)
          unconfirmedDeletes.settle(unconfirmedDelete)
          // Refreshes only after the last of several deletes, because the service still returns the other
          // occurrences.
          if (exclusionsInFlight === 0) await refreshItems().catch(() => {})
        },
        restore() {
          removedOccurrences.delete(removedOccurrence)
          const current =
            removedOccurrence.stored ?? moveToConfirmedSeries([item], seriesId)[0] ?? item
          // Don't restore an occurrence that has also been deleted remotely.
          if (core.writeTracker.isDeletedSince(adapter.kind, current.id, writePosition)) return
          core.update(state => {
            const items = adapter.itemsOf(state)
            return items.some(isThis) ? {} : withItems(insertAt(items, position, current))
          })
        },
      })
    },

    deleteSeries(item: Item, seriesId: string) {
      const isGone = (other: Item) => isOfSeries(other, seriesId)
      const listed = itemsOf().filter(isGone)
      const ids = [...new Set([item, ...listed].map(({id}) => id))]
      const position = core.writeTracker.getPosition()
      remove(isGone)

      undo.scheduleUndoDelete({
        kind: adapter.kind,
        entityId: item.id,
        isGone: record => isGone(record as Item),
        message: dataCopy.toasts.allOccurrencesDeleted,
        async commit() {
          const id = core.ids.resolve(seriesId)
          if (isLocalId(id)) {
            const {localSeriesTombstones} = core.get()
            core.setTombstones(
              addLocalSeriesTombstone(localSeriesTombstones, adapter.kind, id, ids),
            )
            outbox.removeSeriesOutboxItems(adapter.kind, id, ids)
            return undefined
          }
          const isCurrent = core.createFreshnessCheck()
          const unconfirmedDelete = {kind: adapter.kind, seriesId: id}
          unconfirmedDeletes.add(unconfirmedDelete)
          try {
            const outcome = await commitTaskSeriesDelete({
              async deleteRemote() {
                await deleteRemoteSeries(id)
                if (!isCurrent()) return
                // Responses still in flight use the service's IDs, so both are marked as deleted.
                const confirmedItems = moveToConfirmedSeries(listed, seriesId)
                for (const one of [id, ...ids, ...confirmedItems.map(other => other.id)])
                  core.writeTracker.confirmDelete(adapter.kind, one)
              },
              isNotFound: isNotFoundError,
              promptMissingLocalCopy: () =>
                (adapter.kind === 'task'
                  ? promptMissingTaskSeriesDelete
                  : promptMissingEventSeriesDelete)(core.deps.showAlert),
              refresh: refreshItems,
              logFailure: () => {},
              createFailure(error) {
                refreshLater()
                return new UserFacingError(
                  adapter.copy().seriesNotDeleted(getDeleteFailureDetails(error)),
                )
              },
            })
            // The service doesn't have the series, so its queued changes are obsolete.
            if (outcome === 'deletedLocally' && isCurrent())
              outbox.removeSeriesOutboxItems(adapter.kind, id, ids)
            return outcome
          } finally {
            if (isCurrent()) unconfirmedDeletes.settle(unconfirmedDelete)
          }
        },
        restore() {
          // Some occurrences may have been deleted even though the request failed.
          const isThere = ({id}: Item) =>
            !core.writeTracker.isDeletedSince(adapter.kind, id, position)
          const restored = moveToConfirmedSeries(listed, seriesId).filter(isThere)
          const known = new Set(itemsOf().map(adapter.getIdentity))
          const missing = restored.filter(one => !known.has(adapter.getIdentity(one)))
          core.update(current => withItems([...adapter.itemsOf(current), ...missing]))
        },
      })
    },
  }
}
