import {ApiError} from '@/auth/api/errors'
import {dataCopy} from '../copy'
import {getDeleteFailureDetails, isNotFoundError} from '../flush/send'
import {addUnconfirmedDelete, removeUnconfirmedDelete} from '../recurrence/tombstones'
import type {StoreCore} from '../store/core'
import type {CalendarEvent, Task, UnconfirmedDelete} from '../types'
import type {SeriesAdapter} from './seriesAdapters'

const RETRY_MS = 15_000

interface TrackerDependencies {
  send: (one: UnconfirmedDelete) => Promise<unknown>
  refreshItems: () => Promise<void>
}

/**
 * Persists series deletes until the service confirms them, and hides the deleted records meanwhile. Deletes
 * interrupted by the end of the app are sent at the next start.
 */
export function createUnconfirmedDeleteTracker<Item extends Task | CalendarEvent>(
  core: StoreCore,
  adapter: SeriesAdapter<Item>,
  {send, refreshItems}: TrackerDependencies,
) {
  /** Deletes with a request in flight. The function returns false once the response would be stale. */
  const inFlight = new Map<string, () => boolean>()
  const keyOf = ({seriesId, occurrenceAt = ''}: UnconfirmedDelete) =>
    `${core.ids.resolve(seriesId)} ${occurrenceAt}`

  function settle(one: UnconfirmedDelete) {
    inFlight.delete(keyOf(one))
    const seriesId = core.ids.resolve(one.seriesId)
    core.setTombstones(
      removeUnconfirmedDelete(core.get().localSeriesTombstones, {...one, seriesId}),
    )
  }

  /** Sends a delete that was interrupted, and shows an alert if it fails. */
  async function resumeInterruptedDelete(one: UnconfirmedDelete, isCurrent: () => boolean) {
    if (!isCurrent()) return
    try {
      await send(one)
    } catch (error) {
      if (!isCurrent()) return
      if (!(error instanceof ApiError)) {
        core.scheduleTimeout(RETRY_MS, () => void resumeInterruptedDelete(one, isCurrent))
        return
      }
      if (!isNotFoundError(error)) {
        const details = getDeleteFailureDetails(error)
        const {repeatNotDeleted} = dataCopy.toasts
        const getMessage = one.occurrenceAt ? repeatNotDeleted : adapter.copy().seriesNotDeleted
        core.deps.showAlert(dataCopy.errors.deleteFailed, getMessage(details))
      }
    }
    if (!isCurrent()) return
    settle(one)
    await refreshItems()
  }

  core.watch(
    () => [core.isReady() && core.session().isAuthenticated, core.generation()],
    () => {
      if (!core.isReady() || !core.session().isAuthenticated) return
      for (const one of core.get().localSeriesTombstones.unanswered ?? []) {
        if (one.kind !== adapter.kind || inFlight.get(keyOf(one))?.()) continue
        const isCurrent = core.createFreshnessCheck()
        inFlight.set(keyOf(one), isCurrent)
        void resumeInterruptedDelete(one, isCurrent)
      }
    },
  )

  return {
    /** Persists a delete. The caller must send it and then call `settle`. */
    add(one: UnconfirmedDelete) {
      inFlight.set(keyOf(one), core.createFreshnessCheck())
      core.setTombstones(addUnconfirmedDelete(core.get().localSeriesTombstones, one))
    },
    settle,
  }
}
