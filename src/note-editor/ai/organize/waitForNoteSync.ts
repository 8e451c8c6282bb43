import {type DataSource, findRecord} from '@/data/context'
import type {Clock} from '@/platform/types'

const SYNC_TIMEOUT_MS = 10_000

/**
 * Waits until the service has the store's version of the note. Resolves with false after a conflict, a failure or a
 * timeout.
 */
export function waitForNoteSync(store: DataSource, noteId: string, clock: Clock): Promise<boolean> {
  const getStatus = () => findRecord(store.get(), 'note', noteId)?.sync?.status ?? 'synced'
  return new Promise(resolve => {
    const settle = (isSynced: boolean) => {
      clock.clearTimeout(timeout)
      stop()
      resolve(isSynced)
    }
    const timeout = clock.setTimeout(() => settle(false), SYNC_TIMEOUT_MS)
    let hasStarted = false
    const check = () => {
      const status = getStatus()
      if (status === 'synced') settle(true)
      else if (status === 'conflict' || (status === 'failed' && hasStarted)) settle(false)
      // The status may still be "failed" from an earlier attempt, so a failure only counts after a new attempt has
      // started.
      hasStarted ||= status !== 'failed'
    }
    const stop = store.subscribe(check)
    check()
  })
}
