/** Sounds that are kept piece by piece while they are recorded, so that they outlast a page that is killed. */
import {promisifyIdbRequest} from './promisifyIdbRequest'

const PIECES = 'pieces'

let opening: Promise<IDBDatabase> | null = null
function openPieces() {
  const request = indexedDB.open('tandeo-recordings', 1)
  request.onupgradeneeded = () => request.result.createObjectStore(PIECES)
  return promisifyIdbRequest(request)
}
async function openChunkStore(mode: IDBTransactionMode) {
  opening ??= openPieces().catch((error: unknown) => {
    opening = null
    throw error
  })
  return (await opening).transaction(PIECES, mode).objectStore(PIECES)
}
const chunkKeyRange = (name: string) => IDBKeyRange.bound([name, 0], [name, Infinity])

export const soundChunkStore = {
  /** Resolves when the piece is on disk: whether there is room for it shows only then. */
  async add(name: string, place: number, piece: Blob | Uint8Array) {
    const store = await openChunkStore('readwrite')
    const {transaction} = store
    const done = new Promise<void>((resolve, reject) => {
      transaction.oncomplete = () => resolve()
      transaction.onabort = () => reject(transaction.error ?? new Error('The piece was not kept'))
    })
    store.put(piece, [name, place])
    await done
  },
  read: async <Piece extends Blob | Uint8Array>(name: string) =>
    (await promisifyIdbRequest(
      (await openChunkStore('readonly')).getAll(chunkKeyRange(name)),
    )) as Piece[],
  async remove(name: string) {
    await promisifyIdbRequest((await openChunkStore('readwrite')).delete(chunkKeyRange(name)))
  },
  /** The names that begin so. */
  async find(beginning: string): Promise<string[]> {
    const range = IDBKeyRange.bound([beginning], [`${beginning}\uFFFF`])
    const keys = (await promisifyIdbRequest(
      (await openChunkStore('readonly')).getAllKeys(range),
    )) as [string, number][]
    return [...new Set(keys.map(([name]) => name))]
  },
}

const heldSoundLocks = new Set<string>()

/** Other tabs leave the sound to this page until it is closed. False when another has it. */
export function claimRecording(name: string): Promise<boolean> {
  if (heldSoundLocks.has(name)) return Promise.resolve(true)
  const take = () => {
    heldSoundLocks.add(name)
    return true
  }
  if (!navigator.locks) return Promise.resolve(take())
  return new Promise(resolve => {
    const hold = (lock: Lock | null) => {
      resolve(lock !== null && take())
      if (lock) return new Promise<never>(() => {})
    }
    navigator.locks.request(name, {ifAvailable: true}, hold).catch(() => resolve(take()))
  })
}
