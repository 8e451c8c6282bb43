import {ApiError} from '@/auth/api/errors'
import {dataCopy} from '../copy'
import {getDeleteFailureDetails, isNotFoundError} from '../outbox/send'
import {addUnansweredDelete, dropUnansweredDelete} from '../recurrence/tombstones'
import type {StoreCore} from '../store/core'
import type {CalendarEvent, Task, UnansweredDelete} from '../types'
import type {RepeatingKind} from './repeatingKinds'

const RETRY_MS = 15_000

interface Steps {
  send: (one: UnansweredDelete) => Promise<unknown>
  refreshItems: () => Promise<void>
}

/**
 * Deletes that nobody can undo any more stand in the account's document until the service has answered, and
 * hide what they are about. What the end of the app has left is sent at the next start.
 */
export function createUnansweredDeletes<Item extends Task | CalendarEvent>(
  core: StoreCore,
  kind: RepeatingKind<Item>,
  {send, refreshItems}: Steps,
) {
  /** Somebody waits for the answer to these, for as long as it still counts. */
  const inHand = new Map<string, () => boolean>()
  const keyOf = ({seriesId, occurrenceAt = ''}: UnansweredDelete) =>
    `${core.ids.resolve(seriesId)} ${occurrenceAt}`

  function settle(one: UnansweredDelete) {
    inHand.delete(keyOf(one))
    const seriesId = core.ids.resolve(one.seriesId)
    core.setTombstones(dropUnansweredDelete(core.get().localSeriesTombstones, {...one, seriesId}))
  }

  /** Nobody is asked any more; who has to know is told. */
  async function sendLeft(one: UnansweredDelete, isCurrent: () => boolean) {
    if (!isCurrent()) return
    try {
      await send(one)
    } catch (error) {
      if (!isCurrent()) return
      if (!(error instanceof ApiError)) {
        core.later(RETRY_MS, () => void sendLeft(one, isCurrent))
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
        if (one.kind !== kind.kind || inHand.get(keyOf(one))?.()) continue
        const isCurrent = core.guard()
        inHand.set(keyOf(one), isCurrent)
        void sendLeft(one, isCurrent)
      }
    },
  )

  return {
    /** From here on the caller sends it, and settles it after the answer. */
    add(one: UnansweredDelete) {
      inHand.set(keyOf(one), core.guard())
      core.setTombstones(addUnansweredDelete(core.get().localSeriesTombstones, one))
    },
    settle,
  }
}
