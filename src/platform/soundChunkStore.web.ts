/** Saves recordings chunk by chunk in IndexedDB, so that they survive when the browser kills the page. */
import {promisifyIdbRequest} from './promisifyIdbRequest'

const CHUNKS = 'pieces'

let opening: Promise<IDBDatabase> | null = null
function openDatabase() {
  const request = indexedDB.open('tandeo-recordings', 1)
  request.onupgradeneeded = () => request.result.createObjectStore(CHUNKS)
  return promisifyIdbRequest(request)
}
async function openChunkStore(mode: IDBTransactionMode) {
  opening ??= openDatabase().catch((error: unknown) => {
    opening = null
    throw error
  })
  return (await opening).transaction(CHUNKS, mode).objectStore(CHUNKS)
}
const chunkKeyRange = (name: string) => IDBKeyRange.bound([name, 0], [name, Infinity])

export const soundChunkStore = {
  /** Resolves when the chunk is on disk. Only then is it known whether there was enough space. */
  async add(name: string, index: number, chunk: Blob | Uint8Array) {
    const store = await openChunkStore('readwrite')
    const {transaction} = store
    const done = new Promise<void>((resolve, reject) => {
      transaction.oncomplete = () => resolve()
      transaction.onabort = () => reject(transaction.error ?? new Error('The chunk was not saved'))
    })
    store.put(chunk, [name, index])
    await done
  },
  read: async <Chunk extends Blob | Uint8Array>(name: string) =>
    (await promisifyIdbRequest(
      (await openChunkStore('readonly')).getAll(chunkKeyRange(name)),
    )) as Chunk[],
  async remove(name: string) {
    await promisifyIdbRequest((await openChunkStore('readwrite')).delete(chunkKeyRange(name)))
  },
  /** Returns the names that start with `prefix`. */
  async find(prefix: string): Promise<string[]> {
    const range = IDBKeyRange.bound([prefix], [`${prefix}\uFFFF`])
    const keys = (await promisifyIdbRequest(
      (await openChunkStore('readonly')).getAllKeys(range),
    )) as [string, number][]
    return [...new Set(keys.map(([name]) => name))]
  },
}

const heldSoundLocks = new Set<string>()

/**
 * Locks a recording for this page until it is closed, so that other tabs ignore it. Returns false when
 * another tab holds the lock.
 */
export function claimRecording(name: string): Promise<boolean> {
  if (heldSoundLocks.has(name)) return Promise.resolve(true)
  const markClaimed = () => {
    heldSoundLocks.add(name)
    return true
  }
  if (!navigator.locks) return Promise.resolve(markClaimed())
  return new Promise(resolve => {
    const hold = (lock: Lock | null) => {
      resolve(lock !== null && markClaimed())
      if (lock) return new Promise<never>(() => {})
    }
    navigator.locks.request(name, {ifAvailable: true}, hold).catch(() => resolve(markClaimed()))
  })
}
