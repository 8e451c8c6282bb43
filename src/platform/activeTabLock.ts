import type {CreateActiveTabLock} from './types'

/** A phone runs the app once. */
export const createActiveTabLock: CreateActiveTabLock = (_name, holder) => {
  holder.onAcquire()
  return {ask() {}, end: () => void holder.onRelease()}
}
