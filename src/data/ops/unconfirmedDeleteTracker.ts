import {ApiError} from '@/auth/api/errors'
import {dataCopy} from '../copy'
import {getDeleteFailureDetails, isNotFoundError} from '../flush/send'
import {addUnconfirmedDelete, removeUnconfirmedDelete} from '../recurrence/tombstones'
import type {StoreCore} from '../store/core'
import type {CalendarEvent, Task, UnconfirmedDelete} from '../types'
import type {SeriesAdapter} from './seriesAdapters'

const RETRY_MS = 15_000

interface Steps {
  send: (one: UnconfirmedDelete) => Promise<unknown>
  refreshItems: () => Promise<void>
}

/**
 * Deletes that nobody can undo any more stand in the account's document until the service has answered, and
 * hide what they are about. What the end of the app has left is sent at the next start.
 */
export function createUnconfirmedDeleteTracker<Item extends Task | CalendarEvent>(
  core: StoreCore,
  kind: SeriesAdapter<Item>,
  {send, refreshItems}: Steps,
) {
  /** Somebody waits for the answer to these, for as long as it still counts. */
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

  /** Nobody is asked any more; who has to know is told. */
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
        const tell = one.occurrenceAt ? repeatNotDeleted : kind.copy().seriesNotDeleted
        core.deps.showAlert(dataCopy.errors.deleteFailed, tell(details))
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
        if (one.kind !== kind.kind || inFlight.get(keyOf(one))?.()) continue
        const isCurrent = core.createFreshnessCheck()
        inFlight.set(keyOf(one), isCurrent)
        void resumeInterruptedDelete(one, isCurrent)
      }
    },
  )

  return {
    /** From here on the caller sends it, and settles it after the answer. */
    add(one: UnconfirmedDelete) {
      inFlight.set(keyOf(one), core.createFreshnessCheck())
      core.setTombstones(addUnconfirmedDelete(core.get().localSeriesTombstones, one))
    },
    settle,
  }
}
