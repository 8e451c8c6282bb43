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
        // Another tab wants to delete or upgrade the database, which waits until all connections are
        // closed. The next access opens a new one.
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

  /** Resolves when the transaction is on disk. */
  async function write(change: (values: IDBObjectStore) => void): Promise<void> {
    const transaction = (await open()).transaction(STORE, 'readwrite', {durability: 'strict'})
    const done = new Promise<void>((resolve, reject) => {
      const fail = () => reject(transaction.error ?? new Error('The browser storage failed'))
      transaction.oncomplete = () => resolve()
      transaction.onerror = fail
      transaction.onabort = fail
    })
    change(transaction.objectStore(STORE))
    // Commits immediately, because the page may be about to close.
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
