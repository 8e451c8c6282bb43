import type {AppTermination} from './types'

const values = new Map<string, string>()

/** Not needed in a browser, which asks the user before it closes a page with unsaved changes. */
export const appTermination: AppTermination = {
  store: {
    getItem: key => values.get(key) ?? null,
    setItem: (key, value) => void values.set(key, value),
    removeItem: key => void values.delete(key),
  },
  isPossible: () => false,
  subscribe: () => () => {},
}
