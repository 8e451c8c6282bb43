/** Opens an IndexedDB database that consists of one object store. */
export function openObjectStore(database: string, name: string, durability?: 'strict') {
  let opening: Promise<IDBDatabase> | null = null

  function open(): Promise<IDBDatabase> {
    opening ??= new Promise<IDBDatabase>((resolve, reject) => {
      const request = indexedDB.open(database, 1)
      request.onupgradeneeded = () => request.result.createObjectStore(name)
      request.onsuccess = () => {
        const connection = request.result
        // Another tab wants to delete or upgrade the database, which waits until all connections are
        // closed. The next access opens a new one.
        connection.onversionchange = () => {
          connection.close()
          opening = null
        }
        connection.onclose = () => (opening = null)
        resolve(connection)
      }
      request.onerror = () => reject(request.error ?? new Error('The browser storage is closed'))
    }).catch((error: unknown) => {
      opening = null
      throw error
    })
    return opening
  }

  return {
    async read<Result>(ask: (store: IDBObjectStore) => IDBRequest<Result>): Promise<Result> {
      const request = ask((await open()).transaction(name, 'readonly').objectStore(name))
      return new Promise((resolve, reject) => {
        request.onsuccess = () => resolve(request.result)
        request.onerror = () => reject(request.error ?? new Error('The browser storage failed'))
      })
    },
    /** Resolves when the change is stored. Only then is it known whether there was enough space. */
    async write(change: (store: IDBObjectStore) => void): Promise<void> {
      const transaction = (await open()).transaction(name, 'readwrite', {durability})
      const done = new Promise<void>((resolve, reject) => {
        const fail = () => reject(transaction.error ?? new Error('The browser storage failed'))
        transaction.oncomplete = () => resolve()
        transaction.onerror = fail
        transaction.onabort = fail
      })
      change(transaction.objectStore(name))
      // Commits immediately, because the page may be about to close.
      transaction.commit()
      return done
    },
  }
}
