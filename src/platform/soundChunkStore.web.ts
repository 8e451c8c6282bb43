/** Saves recordings chunk by chunk in IndexedDB, so that they survive when the browser kills the page. */
import {openObjectStore} from './objectStore.web'

const chunks = openObjectStore('tandeo-recordings', 'pieces')
const chunkKeyRange = (name: string) => IDBKeyRange.bound([name, 0], [name, Infinity])

export const soundChunkStore = {
  add: (name: string, index: number, chunk: Blob | Uint8Array) =>
    chunks.write(store => store.put(chunk, [name, index])),
  read: async <Chunk extends Blob | Uint8Array>(name: string) =>
    (await chunks.read(store => store.getAll(chunkKeyRange(name)))) as Chunk[],
  remove: (name: string) => chunks.write(store => store.delete(chunkKeyRange(name))),
  /** Returns the names that start with `prefix`. */
  async find(prefix: string): Promise<string[]> {
    const range = IDBKeyRange.bound([prefix], [`${prefix}\uFFFF`])
    const keys = (await chunks.read(store => store.getAllKeys(range))) as [string, number][]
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
