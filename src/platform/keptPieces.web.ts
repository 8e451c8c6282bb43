/** Sounds that are kept piece by piece while they are recorded, so that they outlast a page that is killed. */
import {databaseAnswer} from './databaseAnswer'

const PIECES = 'pieces'

let opening: Promise<IDBDatabase> | null = null
function openPieces() {
  const request = indexedDB.open('tandeo-recordings', 1)
  request.onupgradeneeded = () => request.result.createObjectStore(PIECES)
  return databaseAnswer(request)
}
async function pieces(mode: IDBTransactionMode) {
  opening ??= openPieces().catch((error: unknown) => {
    opening = null
    throw error
  })
  return (await opening).transaction(PIECES, mode).objectStore(PIECES)
}
const piecesOf = (name: string) => IDBKeyRange.bound([name, 0], [name, Infinity])

export const keptPieces = {
  /** Resolves when the piece is on disk: whether there is room for it shows only then. */
  async add(name: string, place: number, piece: Blob | Uint8Array) {
    const store = await pieces('readwrite')
    const {transaction} = store
    const done = new Promise<void>((resolve, reject) => {
      transaction.oncomplete = () => resolve()
      transaction.onabort = () => reject(transaction.error ?? new Error('The piece was not kept'))
    })
    store.put(piece, [name, place])
    await done
  },
  read: async <Piece extends Blob | Uint8Array>(name: string) =>
    (await databaseAnswer((await pieces('readonly')).getAll(piecesOf(name)))) as Piece[],
  async remove(name: string) {
    await databaseAnswer((await pieces('readwrite')).delete(piecesOf(name)))
  },
  /** The names that begin so. */
  async find(beginning: string): Promise<string[]> {
    const range = IDBKeyRange.bound([beginning], [`${beginning}\uFFFF`])
    const keys = (await databaseAnswer((await pieces('readonly')).getAllKeys(range))) as [
      string,
      number,
    ][]
    return [...new Set(keys.map(([name]) => name))]
  },
}

const claimed = new Set<string>()

/** Other tabs leave the sound to this page until it is closed. False when another has it. */
export function claim(name: string): Promise<boolean> {
  if (claimed.has(name)) return Promise.resolve(true)
  const take = () => {
    claimed.add(name)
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
