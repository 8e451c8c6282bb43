/**
 * Deletes of an occurrence and of a whole series. They can be undone for a moment; from then on they stand
 * in the account's document until the service has answered, so that the end of the app takes none along.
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

export interface RepeatNeeds {
  outbox: Outbox
  flush: OutboxFlush
  undo: UndoDeletes
  refresh: Refresh
}

export function createSeriesDeleteOperations<Item extends Task | CalendarEvent>(
  core: StoreCore,
  {outbox, undo, refresh}: RepeatNeeds,
  kind: SeriesAdapter<Item>,
  access: SeriesClient<Item>,
) {
  const {collection} = kind
  const refreshItems = refresh[kind.refreshItems]
  const {isOccurrence, isOfSeries, withItems} = access
  const itemsOf = () => kind.itemsOf(core.get())

  const remove = (isGone: (item: Item) => boolean) =>
    core.update(state => withItems(kind.itemsOf(state).filter(item => !isGone(item))))

  /** The series may have been confirmed since these occurrences were taken out of the lists. */
  function moveToConfirmedSeries(items: Item[], seriesId: string): Item[] {
    const currentId = core.ids.resolve(seriesId)
    const rule = items[0] && getTaskRecurringValue(items[0] as Task)
    return currentId === seriesId || !rule ? items : kind.retag(items, seriesId, currentId, rule)
  }

  // On the service

  async function deleteStored(id: string, mark: number) {
    try {
      await sendOnce(core.request)(`/${collection}/${encodeURIComponent(id)}`, {method: 'DELETE'})
    } catch (error) {
      // The record is already deleted if the service answers 404, or if the websocket reported the delete.
      if (!isNotFoundError(error) && !core.writeTracker.isDeletedSince(kind.kind, id, mark))
        throw error
    }
  }

  let exclusionsUnderWay = 0
  function excludeOccurrenceRemotely(givenSeriesId: string, occurrenceAt: string, item?: Item) {
    exclusionsUnderWay += 1
    return access
      .inTurn(givenSeriesId, async () => {
        const seriesId = await access.confirm(givenSeriesId)
        const {rule, occurrences} = await access.read(seriesId, [
          Date.parse(occurrenceAt),
          core.now(),
        ])
        const recurring = rule ?? (item ? getTaskRecurringValue(item as Task) : null)
        const there = access.findOccurrence(occurrences, occurrenceAt)
        const patch = kind.buildExclusionPatch(
          {...item, recurring} as Item,
          there?.occurrenceAt ?? occurrenceAt,
        )
        const known = there ?? item
        const stored = known?.isVirtual === false ? [known] : []
        // Excluding the occurrence from the rule may already delete its stored record.
        const mark = core.writeTracker.getPosition()
        try {
          if (patch) {
            const body = JSON.stringify(patch)
            await sendOnce(core.request)(seriesPath(collection, seriesId), {method: 'PATCH', body})
          }
          for (const {id} of stored) await deleteStored(id, mark)
        } catch (error) {
          // The whole series was deleted elsewhere, and the occurrence with it.
          if (!isNotFoundError(error)) throw error
        }
      })
      .finally(() => {
        exclusionsUnderWay -= 1
      })
  }

  const deleteWhole = (id: string) =>
    access.inTurn(id, () => sendOnce(core.request)(seriesPath(collection, id), {method: 'DELETE'}))

  const unanswered = createUnconfirmedDeleteTracker(core, kind, {
    refreshItems,
    async send({seriesId, occurrenceAt}) {
      if (occurrenceAt) return excludeOccurrenceRemotely(seriesId, occurrenceAt)
      const id = await access.confirm(seriesId)
      return deleteWhole(id)
    },
  })

  /** What is back on the screen may be gone on the service, or others may have changed it meanwhile. */
  const checkAfter = () =>
    void core.scheduleTimeout(0, () => void refresh.refreshRecurringOccurrences())

  /** Deletes that can still be undone, with the record that a late answer gave their occurrence. */
  const removed = new Set<{seriesId: string; occurrenceAt: string; stored?: Item}>()
  core.onReset(() => removed.clear())

  return {
    /** Puts the service's record in the place of every copy of that occurrence. */
    putOccurrence(item: Item, seriesId: string, occurrenceAt: string) {
      // Another device's later change has arrived before this answer.
      if (core.writeTracker.isOutdated(kind.kind, item.id, item.updatedAt)) return
      core.writeTracker.confirmWrite(kind.kind, item.id, item.updatedAt)
      for (const gone of removed) {
        if (isOccurrence(item, gone.seriesId, gone.occurrenceAt)) gone.stored = item
      }
      const isThis = (other: Item) => isOccurrence(other, seriesId, occurrenceAt)
      core.update(state =>
        withItems(
          kind.itemsOf(state).map(other =>
            isThis(other)
              ? // The reply says nothing of subtasks.
                {...other, ...item, ...('subtasks' in other && {subtasks: other.subtasks})}
              : other,
          ),
        ),
      )
    },

    /** For a series that moves: a date that is deleted only later would reappear on its new day. */
    commitPendingOccurrenceDelete(seriesId: string) {
      const {pendingDelete} = core.get()
      if (pendingDelete?.kind !== kind.kind) return
      const isPending = (gone: object) =>
        isOfSeries(gone as Item, seriesId) && pendingDelete.isGone?.(gone as Item)
      if ([...removed].some(isPending)) undo.commitPendingDelete(pendingDelete)
    },

    deleteOccurrence(item: Item, seriesId: string, occurrenceAt: string) {
      if (!kind.buildExclusionPatch(item, occurrenceAt)) {
        core.deps.showAlert(dataCopy.toasts.repeatDeleteFailed, kind.copy().settingsMissing)
        return
      }
      const isThis = (other: Item) => isOccurrence(other, seriesId, occurrenceAt)
      const position = itemsOf().findIndex(isThis)
      const mark = core.writeTracker.getPosition()
      remove(isThis)
      const gone: {seriesId: string; occurrenceAt: string; stored?: Item} = {seriesId, occurrenceAt}
      removed.add(gone)

      undo.scheduleUndoDelete({
        kind: kind.kind,
        entityId: item.id,
        isGone: record => isThis(record as Item),
        message: dataCopy.toasts.repeatDeleted,
        async commit() {
          const isCurrent = core.createFreshnessCheck()
          const own = {kind: kind.kind, seriesId: core.ids.resolve(seriesId), occurrenceAt}
          unanswered.add(own)
          try {
            await excludeOccurrenceRemotely(seriesId, occurrenceAt, item)
          } catch (error) {
            if (isCurrent()) unanswered.settle(own)
            // The whole series was deleted here before the service knew it.
            if (core.get().localSeriesTombstones[kind.kind].seriesIds.includes(seriesId)) return
            checkAfter()
            throw new UserFacingError(
              dataCopy.toasts.repeatNotDeleted(getDeleteFailureDetails(error)),
            )
          }
          if (!isCurrent()) return
          removed.delete(gone)
          core.writeTracker.confirmDelete(kind.kind, item.id)
          unanswered.settle(own)
          // The service still lists the occurrences whose turn comes next.
          if (exclusionsUnderWay === 0) await refreshItems().catch(() => {})
        },
        restore() {
          removed.delete(gone)
          const current = gone.stored ?? moveToConfirmedSeries([item], seriesId)[0] ?? item
          // It was deleted elsewhere too.
          if (core.writeTracker.isDeletedSince(kind.kind, current.id, mark)) return
          core.update(state => {
            const items = kind.itemsOf(state)
            return items.some(isThis) ? {} : withItems(insertAt(items, position, current))
          })
        },
      })
    },

    deleteSeries(item: Item, seriesId: string) {
      const isGone = (other: Item) => isOfSeries(other, seriesId)
      const listed = itemsOf().filter(isGone)
      const ids = [...new Set([item, ...listed].map(({id}) => id))]
      const mark = core.writeTracker.getPosition()
      remove(isGone)

      undo.scheduleUndoDelete({
        kind: kind.kind,
        entityId: item.id,
        isGone: record => isGone(record as Item),
        message: dataCopy.toasts.allOccurrencesDeleted,
        async commit() {
          const id = core.ids.resolve(seriesId)
          if (isLocalId(id)) {
            const {localSeriesTombstones} = core.get()
            core.setTombstones(addLocalSeriesTombstone(localSeriesTombstones, kind.kind, id, ids))
            outbox.removeSeriesOutboxItems(kind.kind, id, ids)
            return undefined
          }
          const isCurrent = core.createFreshnessCheck()
          const own = {kind: kind.kind, seriesId: id}
          unanswered.add(own)
          try {
            const outcome = await commitTaskSeriesDelete({
              async deleteRemote() {
                await deleteWhole(id)
                if (!isCurrent()) return
                // Lists that are still on their way name them as the service does.
                const now = moveToConfirmedSeries(listed, seriesId)
                for (const one of [id, ...ids, ...now.map(other => other.id)])
                  core.writeTracker.confirmDelete(kind.kind, one)
              },
              isNotFound: isNotFoundError,
              promptMissingLocalCopy: () =>
                (kind.kind === 'task'
                  ? promptMissingTaskSeriesDelete
                  : promptMissingEventSeriesDelete)(core.deps.showAlert),
              refresh: refreshItems,
              logFailure: () => {},
              createFailure(error) {
                checkAfter()
                return new UserFacingError(
                  kind.copy().seriesNotDeleted(getDeleteFailureDetails(error)),
                )
              },
            })
            // The service has none of it, so nothing can come back but what somebody restores there.
            if (outcome === 'deletedLocally' && isCurrent())
              outbox.removeSeriesOutboxItems(kind.kind, id, ids)
            return outcome
          } finally {
            if (isCurrent()) unanswered.settle(own)
          }
        },
        restore() {
          // The service may have told that some are gone, and only its answer got lost.
          const isThere = ({id}: Item) => !core.writeTracker.isDeletedSince(kind.kind, id, mark)
          const back = moveToConfirmedSeries(listed, seriesId).filter(isThere)
          const known = new Set(itemsOf().map(kind.getIdentity))
          const missing = back.filter(one => !known.has(kind.getIdentity(one)))
          core.update(current => withItems([...kind.itemsOf(current), ...missing]))
        },
      })
    },
  }
}
