import {promisifyIdbRequest} from './promisifyIdbRequest'
import type {KeyValueStore} from './types'

const STORE = 'values'

export function openKeyValueDatabase(name: string): KeyValueStore {
  let opening: Promise<IDBDatabase> | null = null

  function open(): Promise<IDBDatabase> {
    opening ??= new Promise<IDBDatabase>((resolve, reject) => {
      const request = indexedDB.open(name, 1)
      request.onupgradeneeded = () => request.result.createObjectStore(STORE)
      request.onsuccess = () => {
        const database = request.result
        // Another tab deletes or upgrades the database: let go of it, and open it again when asked.
        database.onversionchange = () => database.close()
        database.onclose = () => (opening = null)
        resolve(database)
      }
      request.onerror = () => reject(request.error ?? new Error('The browser storage is closed'))
    }).catch((error: unknown) => {
      opening = null
      throw error
    })
    return opening
  }

  /** Resolves when the write is on disk, not when it was accepted. */
  async function write(change: (values: IDBObjectStore) => void): Promise<void> {
    const transaction = (await open()).transaction(STORE, 'readwrite', {durability: 'strict'})
    const done = new Promise<void>((resolve, reject) => {
      const fail = () => reject(transaction.error ?? new Error('The browser storage failed'))
      transaction.oncomplete = () => resolve()
      transaction.onerror = fail
      transaction.onabort = fail
    })
    change(transaction.objectStore(STORE))
    // Without waiting for the page, which may be about to go.
    transaction.commit()
    return done
  }

  return {
    async getItem(key) {
      const values = (await open()).transaction(STORE, 'readonly').objectStore(STORE)
      const value: unknown = await promisifyIdbRequest(values.get(key))
      return typeof value === 'string' ? value : null
    },
    setItem: (key, value) => write(values => values.put(value, key)),
    removeItem: key => write(values => values.delete(key)),
  }
}
