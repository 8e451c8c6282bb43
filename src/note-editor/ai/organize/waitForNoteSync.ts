import {type DataSource, findRecord} from '@/data/context'
import type {Clock} from '@/platform/types'

const SYNC_TIMEOUT_MS = 10_000

/** Whether the service has the note as it stands in the store, after waiting a while for that. */
export function waitForNoteSync(store: DataSource, noteId: string, clock: Clock): Promise<boolean> {
  const getStatus = () => findRecord(store.get(), 'note', noteId)?.sync?.status ?? 'synced'
  return new Promise(resolve => {
    const settle = (hasReached: boolean) => {
      clock.clearTimeout(patience)
      stop()
      resolve(hasReached)
    }
    const patience = clock.setTimeout(() => settle(false), SYNC_TIMEOUT_MS)
    let isTried = false
    const check = () => {
      const status = getStatus()
      if (status === 'synced') settle(true)
      else if (status === 'conflict' || (status === 'failed' && isTried)) settle(false)
      // An earlier failure says nothing of the attempt that is due now.
      isTried ||= status !== 'failed'
    }
    const stop = store.subscribe(check)
    check()
  })
}
