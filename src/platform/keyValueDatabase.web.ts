import {openObjectStore} from './objectStore.web'
import type {KeyValueStore} from './types'

export function openKeyValueDatabase(name: string): KeyValueStore {
  const values = openObjectStore(name, 'values', 'strict')
  /** Commits immediately, because the page may be about to close. */
  const write = (change: (store: IDBObjectStore) => void) =>
    values.write(store => {
      change(store)
      store.transaction.commit()
    })
  return {
    async getItem(key) {
      const value: unknown = await values.read(store => store.get(key))
      return typeof value === 'string' ? value : null
    },
    setItem: (key, value) => write(store => store.put(value, key)),
    removeItem: key => write(store => store.delete(key)),
  }
}
