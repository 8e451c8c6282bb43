/*
 * Delays a delete for five seconds so that the user can take it back. The store holds a single
 * `pendingDelete`, so scheduling another delete commits the earlier one first. Commit and undo
 * both close the entry, which stops its timer, before the `commit` or `restore` of the caller
 * runs.
 */
import {getUserFacingMessage} from '@/auth/api/errors'
import {dataCopy} from '../copy'
import type {StoreCore} from '../store/core'
import type {PendingUndoDelete} from '../types'

/** The undo period of a delete. */
export const UNDO_DELETE_TIMEOUT_MS = 5000

export interface UndoDeletes {
  /** Starts the undo period. Commits the previous pending delete. */
  scheduleUndoDelete: (pending: Omit<PendingUndoDelete, 'token' | 'cancelTimer'>) => void
  commitPendingDelete: (pending: PendingUndoDelete) => void
  undoPendingDelete: () => void
}

export function createUndoDeletes(core: StoreCore): UndoDeletes {
  const close = ({token, cancelTimer}: PendingUndoDelete) => {
    cancelTimer()
    // Compares tokens so that closing an older delete can't clear the entry of a newer one.
    if (core.get().pendingDelete?.token === token) core.update({pendingDelete: null})
  }
  const commitOrRestore = async ({commit, restore}: PendingUndoDelete) => {
    // Taken before the commit is awaited: if the check has failed by the time it ends, nothing is
    // restored and no alert is shown.
    const isCurrent = core.createFreshnessCheck()
    try {
      if ((await commit()) === 'restore' && isCurrent()) restore()
    } catch (error) {
      if (!isCurrent()) return
      restore()
      core.deps.showAlert(
        dataCopy.errors.deleteFailed,
        getUserFacingMessage(error, dataCopy.errors.restoredTryAgain),
      )
    }
  }
  const undo: UndoDeletes = {
    scheduleUndoDelete(pending) {
      const earlier = core.get().pendingDelete
      if (earlier) undo.commitPendingDelete(earlier)
      const token = `${pending.kind}-${pending.entityId}-${core.now()}`
      const cancelTimer = core.scheduleTimeout(UNDO_DELETE_TIMEOUT_MS, () => {
        const current = core.get().pendingDelete
        if (current?.token === token) undo.commitPendingDelete(current)
      })
      core.update({pendingDelete: {...pending, token, cancelTimer}})
    },
    commitPendingDelete(pending) {
      close(pending)
      void commitOrRestore(pending)
    },
    undoPendingDelete() {
      const pending = core.get().pendingDelete
      if (!pending) return
      close(pending)
      pending.restore()
    },
  }
  // A reset only stops the timer; it runs neither `commit` nor `restore`.
  core.onReset(() => core.get().pendingDelete?.cancelTimer())
  return undo
}
