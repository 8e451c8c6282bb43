import type {AppTermination} from './types'

const values = new Map<string, string>()

/** A browser asks before it ends a page with something unsaved. */
export const appTermination: AppTermination = {
  store: {
    getItem: key => values.get(key) ?? null,
    setItem: (key, value) => void values.set(key, value),
    removeItem: key => void values.delete(key),
  },
  isPossible: () => false,
  subscribe: () => () => {},
}
