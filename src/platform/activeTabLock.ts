import type {CreateActiveTabLock} from './types'

/** Always acquires the lock: on a phone there are no other tabs. */
export const createActiveTabLock: CreateActiveTabLock = (_name, holder) => {
  holder.onAcquire()
  return {ask() {}, end: () => void holder.onRelease()}
}
