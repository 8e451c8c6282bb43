import type {KeepWhileUsed} from './types'

/** A phone runs the app once. */
export const keepWhileUsed: KeepWhileUsed = (_name, holder) => {
  holder.take()
  return {ask() {}, end: () => void holder.letGo()}
}
