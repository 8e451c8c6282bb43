import type {SoundRecorder} from './types'

/** How much a page that is killed may lose. */
const PIECE_MS = 1000
const LEVEL_EVERY_MS = 70
const PIECES = 'pieces'

const answer = <T>(request: IDBRequest<T>): Promise<T> =>
  new Promise((resolve, reject) => {
    request.onsuccess = () => resolve(request.result)
    request.onerror = () => reject(request.error ?? new Error('The browser storage failed'))
  })

let opening: Promise<IDBDatabase> | null = null
function openPieces() {
  const request = indexedDB.open('tandeo-recordings', 1)
  request.onupgradeneeded = () => request.result.createObjectStore(PIECES)
  return answer(request)
}
async function pieces(mode: IDBTransactionMode) {
  opening ??= openPieces().catch((error: unknown) => {
    opening = null
    throw error
  })
  return (await opening).transaction(PIECES, mode).objectStore(PIECES)
}
const piecesOf = (uri: string) => IDBKeyRange.bound([uri, 0], [uri, Infinity])

interface Running {
  uri: string
  recorder: MediaRecorder
  /** Resolves when every piece is kept. */
  end: () => Promise<void>
}
let running: Running | null = null

const claimed = new Set<string>()

/** Other tabs leave the recording to this page until it is closed. */
function claim(uri: string): Promise<boolean> {
  if (claimed.has(uri) || !navigator.locks) return Promise.resolve(true)
  return new Promise(resolve => {
    const hold = (lock: Lock | null) => {
      resolve(lock !== null)
      if (!lock) return
      claimed.add(uri)
      return new Promise<never>(() => {})
    }
    navigator.locks.request(uri, {ifAvailable: true}, hold).catch(() => resolve(true))
  })
}

function followLevel(stream: MediaStream, onLevel: (decibels: number) => void) {
  const context = new AudioContext()
  const analyser = context.createAnalyser()
  context.createMediaStreamSource(stream).connect(analyser)
  const samples = new Float32Array(analyser.fftSize)
  const timer = setInterval(() => {
    analyser.getFloatTimeDomainData(samples)
    const power = samples.reduce((sum, sample) => sum + sample * sample, 0) / samples.length
    onLevel(10 * Math.log10(Math.max(power, 1e-16)))
  }, LEVEL_EVERY_MS)
  return () => {
    clearInterval(timer)
    context.close().catch(() => {})
  }
}

export const soundRecorder: SoundRecorder = {
  async start(onLevel) {
    const stream = await navigator.mediaDevices.getUserMedia({audio: true})
    const stopTracks = () => stream.getTracks().forEach(track => track.stop())
    try {
      const recorder = new MediaRecorder(stream)
      const uri = `recording-${crypto.randomUUID()}`
      let count = 0
      let kept: Promise<unknown> = Promise.resolve()
      recorder.ondataavailable = ({data}) => {
        const key = [uri, count++]
        kept = Promise.all([kept, pieces('readwrite').then(all => answer(all.put(data, key)))])
        // Whoever ends the recording hears of it.
        kept.catch(() => {})
      }
      const stopped = new Promise<void>(resolve => (recorder.onstop = () => resolve()))
      recorder.start(PIECE_MS)
      await claim(uri)
      const stopLevel = followLevel(stream, onLevel)
      running = {
        uri,
        recorder,
        async end() {
          if (recorder.state !== 'inactive') recorder.stop()
          await stopped
          stopLevel()
          stopTracks()
          await kept
        },
      }
      return uri
    } catch (error) {
      stopTracks()
      throw error
    }
  },
  isRecording: () => running?.recorder.state === 'recording',
  async stop() {
    const own = running
    running = null
    await own?.end()
  },
  canRecover: true,
  isStillRecorded: async uri => ((await claim(uri)) && running?.uri !== uri ? false : null),
  claim,
  stopLeftover: async () => true,
  async open(uri) {
    const parts = (await answer((await pieces('readonly')).getAll(piecesOf(uri)))) as Blob[]
    const type = parts[0]?.type.split(';')[0] ?? 'audio/webm'
    const extension = type === 'audio/mp4' ? 'm4a' : type === 'audio/ogg' ? 'ogg' : 'weba'
    return {
      uri: URL.createObjectURL(new Blob(parts, {type})),
      name: `call-${Date.now()}.${extension}`,
    }
  },
  async remove(uri) {
    await answer((await pieces('readwrite')).delete(piecesOf(uri)))
  },
}
