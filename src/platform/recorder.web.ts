import {claimRecording, soundChunkStore} from './soundChunkStore.web'
import type {SoundRecorder} from './types'

/** How much a page that is killed may lose. */
const CHUNK_MS = 1000
const LEVEL_EVERY_MS = 70

/** The others of a meeting in this browser come from its loudspeaker, which is an echo to it. */
const MEETING = {echoCancellation: false, noiseSuppression: true, autoGainControl: true}

interface Running {
  uri: string
  recorder: MediaRecorder
  /** Resolves when every piece is kept that there is room for. */
  end: () => Promise<void>
}
let running: Running | null = null

/** The end of each recording that isn't on disk yet. Without room there it lasts as long as the page. */
const unsavedChunks = new Map<string, Blob[]>()

function startLevelMeter(stream: MediaStream, onLevel: (decibels: number) => void) {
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
    const stream = await navigator.mediaDevices.getUserMedia({audio: MEETING})
    const stopTracks = () => stream.getTracks().forEach(track => track.stop())
    try {
      const recorder = new MediaRecorder(stream)
      const uri = `recording-${crypto.randomUUID()}`
      const waiting: Blob[] = []
      unsavedChunks.set(uri, waiting)
      let count = 0
      async function keep() {
        for (let piece = waiting[0]; piece; piece = waiting[0]) {
          await soundChunkStore.add(uri, count, piece)
          count += 1
          waiting.shift()
        }
      }
      let kept = Promise.resolve()
      recorder.ondataavailable = ({data}) => {
        waiting.push(data)
        // What fails is tried again with the next piece.
        kept = kept.then(keep).catch(() => {})
      }
      const stopped = new Promise<void>(resolve => (recorder.onstop = () => resolve()))
      recorder.start(CHUNK_MS)
      await claimRecording(uri)
      const stopLevel = startLevelMeter(stream, onLevel)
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
  isStillRecorded: async uri =>
    (await claimRecording(uri)) && running?.uri !== uri ? false : null,
  claimRecording,
  stopOrphaned: async () => true,
  async open(uri) {
    const parts = [...(await soundChunkStore.read<Blob>(uri)), ...(unsavedChunks.get(uri) ?? [])]
    const type = parts[0]?.type.split(';')[0] ?? 'audio/webm'
    const extension = type === 'audio/mp4' ? 'm4a' : type === 'audio/ogg' ? 'ogg' : 'weba'
    return {
      uri: URL.createObjectURL(new Blob(parts, {type})),
      name: `call-${Date.now()}.${extension}`,
    }
  },
  async remove(uri) {
    unsavedChunks.delete(uri)
    await soundChunkStore.remove(uri)
  },
}
