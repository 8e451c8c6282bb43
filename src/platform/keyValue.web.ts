import type {SynchronousStore} from './types'
import {openKeyValueDatabase} from './keyValueDatabase.web'

// IndexedDB: local storage ends near 5 MB.
export const keyValueStore = openKeyValueDatabase('tandeo')

// IndexedDB answers only later.
export const synchronousStore: SynchronousStore = {
  keys: () => Object.keys(localStorage),
  getItem: key => localStorage.getItem(key),
  setItem: (key, value) => localStorage.setItem(key, value),
  removeItem: key => localStorage.removeItem(key),
}
