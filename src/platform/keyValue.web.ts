import type {SynchronousStore} from './types'
import {openKeyValueDatabase} from './keyValueDatabase.web'

// IndexedDB, because localStorage is limited to about 5 MB.
export const keyValueStore = openKeyValueDatabase('tandeo')

// localStorage, because IndexedDB is asynchronous.
export const synchronousStore: SynchronousStore = {
  keys: () => Object.keys(localStorage),
  getItem: key => localStorage.getItem(key),
  setItem: (key, value) => localStorage.setItem(key, value),
  removeItem: key => localStorage.removeItem(key),
}
