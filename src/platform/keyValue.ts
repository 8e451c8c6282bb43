import {SQLiteStorage} from 'expo-sqlite/kv-store'
import type {SynchronousStore, KeyValueStore} from './types'

// SQLite, because AsyncStorage can't read values of about 2 MB.
const storage = new SQLiteStorage('tandeo')

export const keyValueStore: KeyValueStore = {
  getItem: key => storage.getItemAsync(key),
  setItem: (key, value) => storage.setItemAsync(key, value),
  removeItem: async key => {
    await storage.removeItemAsync(key)
  },
}

export const synchronousStore: SynchronousStore = {
  keys: () => storage.getAllKeysSync(),
  getItem: key => storage.getItemSync(key),
  setItem: (key, value) => storage.setItemSync(key, value),
  removeItem: key => void storage.removeItemSync(key),
}
