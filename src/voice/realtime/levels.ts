import type {Clock, PeerConnection, SoundBuffer, SoundSender, SoundTrack} from '@/platform/types'

// Waveform of a recording: levels from 0 to 1, newest last.

export const TANDEO_WAVEFORM_SOURCE_BAR_COUNT = 16
export const TANDEO_WAVEFORM_MIN_HEIGHT = 0.08
export const TANDEO_WAVEFORM_IDLE_HEIGHT = 0.1
/** Interval between new bars. */
export const TANDEO_WAVEFORM_SCROLL_MS = 70

export const createInitialTandeoWaveformBars = (): readonly number[] =>
  Array.from({length: TANDEO_WAVEFORM_SOURCE_BAR_COUNT}, () => TANDEO_WAVEFORM_IDLE_HEIGHT)

/**
 * Shifts the waveform by one bar. The new bar moves quickly towards a higher level and slowly
 * towards a lower one.
 */
export function getNextTandeoWaveformBars(
  bars: readonly number[],
  target: number,
): readonly number[] {
  const last = bars.at(-1) ?? TANDEO_WAVEFORM_MIN_HEIGHT
  const share = target > last ? 0.65 : 0.18
  return [...bars.slice(1), last + (target - last) * share]
}

// Levels from different loudness measures

const clamp = (value: number, lowest = 0, highest = 1) => Math.max(lowest, Math.min(highest, value))

/** RMS amplitude of a full bar, about -26 dBFS. */
const PCM_FULL_SCALE = 0.05

/** Returns the level of raw audio, based on about a thousand samples. */
export function getTandeoPcmTarget(
  {data}: Pick<SoundBuffer, 'data'>,
  encoding: 'int16' | 'float32' = 'float32',
): number {
  const isInteger = encoding === 'int16'
  const samples = isInteger ? toInt16(data) : new Float32Array(data)
  if (samples.length === 0) return 0
  const step = Math.max(1, Math.floor(samples.length / 1024))
  let sum = 0
  let count = 0
  for (let index = 0; index < samples.length; index += step) {
    const sample = samples[index]! / (isInteger ? 32768 : 1)
    sum += sample * sample
    count += 1
  }
  return clamp(Math.sqrt(sum / count) / PCM_FULL_SCALE)
}

/** Ignores an incomplete sample at the end of the buffer. */
export const toInt16 = (data: ArrayBuffer) =>
  new Int16Array(data, 0, Math.floor(data.byteLength / Int16Array.BYTES_PER_ELEMENT))

/** Converts a recorder's level in decibels to a value from 0 to 1. */
export const getTandeoMeteringTarget = (decibels: number, floor = -45, ceiling = -6): number =>
  Number.isFinite(decibels) ? clamp((decibels - floor) / (ceiling - floor)) : 0

/** Converts a WebRTC audio level (an amplitude from 0 to 1) to the height of a waveform bar. */
export const getTandeoSmartCaptureTarget = (amplitude: number): number =>
  Number.isFinite(amplitude) && amplitude > 0
    ? clamp((2.6 * amplitude) ** 0.72, TANDEO_WAVEFORM_MIN_HEIGHT)
    : TANDEO_WAVEFORM_MIN_HEIGHT

/** Converts the level of a call recording in decibels to the height of a waveform bar. */
export const getNativeCallRecordingMeteringTarget = (decibels: number): number =>
  getTandeoSmartCaptureTarget(10 ** (decibels / 20))

// WebRTC statistics

interface Statistics {
  audioLevel?: unknown
  kind?: unknown
  mediaType?: unknown
  type?: unknown
}

/** Browsers return an `RTCStatsReport`, which is similar to a Map but isn't one. */
function listStatistics(report: unknown): (Statistics | null)[] {
  if (typeof report !== 'object' || report === null) return []
  const isMap = 'values' in report && typeof report.values === 'function'
  return isMap ? [...(report as ReadonlyMap<string, Statistics>).values()] : Object.values(report)
}

const isAudioEntry = ({kind, mediaType, type = ''}: Statistics) =>
  kind === 'audio' ||
  mediaType === 'audio' ||
  type === 'media-source' ||
  type === 'track' ||
  String(type).includes('audio')

export function getWebRtcAudioLevel(report: unknown): number | null {
  const entry = listStatistics(report).find(
    statistics =>
      typeof statistics === 'object' &&
      statistics !== null &&
      Number.isFinite(statistics.audioLevel) &&
      isAudioEntry(statistics),
  )
  return entry ? getTandeoSmartCaptureTarget(entry.audioLevel as number) : null
}

interface LevelSource {
  pc: Pick<PeerConnection, 'getStats'>
  track: SoundTrack
  sender?: SoundSender
}

/**
 * Returns the microphone's level. Tries the sender first, because statistics of the whole
 * connection may include other audio.
 */
export async function readWebRtcWaveformAudioLevel({
  pc,
  sender,
  track,
}: LevelSource): Promise<number | null> {
  const reports = [() => sender?.getStats(), () => pc.getStats(track), () => pc.getStats()]
  for (const read of reports) {
    try {
      const level = getWebRtcAudioLevel(await read())
      if (level !== null) return level
    } catch {
      // Try the next source.
    }
  }
  return null
}

/** Returns a gentle animation level, used while the real one is unknown. */
export const synthesizeLevel = (step: number) =>
  clamp(
    0.18 + 0.08 * Math.sin(0.72 * step) + 0.05 * Math.sin(1.37 * step),
    TANDEO_WAVEFORM_MIN_HEIGHT,
    0.36,
  )

/** Reports the microphone's level for each new bar. Returns a function that stops it. */
export function sampleLevels(
  source: LevelSource,
  clock: Clock,
  onLevel: (level: number) => void,
): () => void {
  let timer: unknown
  let isReading = false
  let isStopped = false
  let unknownCount = 0

  async function read() {
    isReading = true
    const level = (await readWebRtcWaveformAudioLevel(source)) ?? synthesizeLevel(++unknownCount)
    isReading = false
    if (!isStopped) onLevel(level)
  }
  function step() {
    timer = clock.setTimeout(step, TANDEO_WAVEFORM_SCROLL_MS)
    if (!isReading) void read()
  }
  step()
  return () => {
    isStopped = true
    clock.clearTimeout(timer)
  }
}
