import type {KeepWhileUsed} from './types'

/** A phone runs the app once. */
export const keepWhileUsed: KeepWhileUsed = (_name, {take, letGo}) => {
  take()
  return () => void letGo()
}
