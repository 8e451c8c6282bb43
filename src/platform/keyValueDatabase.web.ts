import {openObjectStore} from './objectStore.web'
import type {KeyValueStore} from './types'

export function openKeyValueDatabase(name: string): KeyValueStore {
  const values = openObjectStore(name, 'values', 'strict')
  return {
    async getItem(key) {
      const value: unknown = await values.read(store => store.get(key))
      return typeof value === 'string' ? value : null
    },
    setItem: (key, value) => values.write(store => store.put(value, key)),
    removeItem: key => values.write(store => store.delete(key)),
  }
}
