import {claimRecording, soundChunkStore} from './soundChunkStore.web'
import type {SoundRecorder} from './types'

/** Length of a saved chunk, and so the most that is lost when the browser kills the page. */
const CHUNK_MS = 1000
const LEVEL_INTERVAL_MS = 70

/**
 * Echo cancellation is off: it would remove the other participants' voices, which come from this device's
 * loudspeaker.
 */
const AUDIO_CONSTRAINTS = {echoCancellation: false, noiseSuppression: true, autoGainControl: true}

interface Running {
  uri: string
  recorder: MediaRecorder
  /** Stops the recording and resolves when its chunks have been saved, or saving has failed. */
  end: () => Promise<void>
}
let running: Running | null = null

/**
 * Chunks of each recording that aren't on disk yet. If the disk is full, they are available until the page
 * closes.
 */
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
  }, LEVEL_INTERVAL_MS)
  return () => {
    clearInterval(timer)
    context.close().catch(() => {})
  }
}

export const soundRecorder: SoundRecorder = {
  async start(onLevel) {
    const stream = await navigator.mediaDevices.getUserMedia({audio: AUDIO_CONSTRAINTS})
    const stopTracks = () => stream.getTracks().forEach(track => track.stop())
    try {
      const recorder = new MediaRecorder(stream)
      const uri = `recording-${crypto.randomUUID()}`
      const pendingChunks: Blob[] = []
      unsavedChunks.set(uri, pendingChunks)
      let count = 0
      async function savePendingChunks() {
        for (let chunk = pendingChunks[0]; chunk; chunk = pendingChunks[0]) {
          await soundChunkStore.add(uri, count, chunk)
          count += 1
          pendingChunks.shift()
        }
      }
      let saving = Promise.resolve()
      recorder.ondataavailable = ({data}) => {
        pendingChunks.push(data)
        // A failed chunk is retried with the next one.
        saving = saving.then(savePendingChunks).catch(() => {})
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
          await saving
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
    const current = running
    running = null
    await current?.end()
  },
  isStillRecorded: async uri =>
    (await claimRecording(uri)) && running?.uri !== uri ? false : null,
  claimRecording,
  stopOrphaned: async () => true,
  async open(uri) {
    const parts = [...(await soundChunkStore.read<Blob>(uri)), ...(unsavedChunks.get(uri) ?? [])]
    const type = parts[0]?.type.split(';')[0] ?? 'audio/webm'
    const extension = type === 'audio/mp4' ? 'm4a' : type === 'audio/ogg' ? 'ogg' : 'weba'
    const file = new Blob(parts, {type})
    return {
      uri: URL.createObjectURL(file),
      size: file.size,
      name: `call-${Date.now()}.${extension}`,
    }
  },
  async remove(uri) {
    unsavedChunks.delete(uri)
    await soundChunkStore.remove(uri)
  },
}
