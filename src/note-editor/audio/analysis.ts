import {files} from '@/platform/files'
import {soundAnalysis} from '@/platform/soundAnalysis'

export const AUDIO_FILE_WAVEFORM_BAR_COUNT = 120

const DOWNLOAD_LIMIT_MS = 30_000
const ANALYSIS_LIMIT_MS = 12_000

export interface AudioFileAnalysis {
  /** As many levels from 0 to 1 as there are bars. */
  waveform: number[]
  durationMs: number
  durationSeconds: number
}

const clamp = (value: number) => (Number.isFinite(value) ? Math.min(1, Math.max(0, value)) : 0)

/** As many levels as there are bars, the first and the last being those of the recording. */
export function normalizeAudioFileWaveform(amplitudes: readonly number[]): number[] {
  const levels = amplitudes.map(clamp)
  const last = levels.length - 1
  return Array.from({length: AUDIO_FILE_WAVEFORM_BAR_COUNT}, (_, bar) => {
    const place = (bar * Math.max(0, last)) / (AUDIO_FILE_WAVEFORM_BAR_COUNT - 1)
    const before = Math.floor(place)
    const low = levels[before] ?? 0
    const high = levels[Math.min(last, before + 1)] ?? low
    return clamp(low + (high - low) * (place - before))
  })
}

export function createAudioFileAnalysis(
  amplitudes: readonly number[],
  duration: number,
): AudioFileAnalysis {
  const durationMs = Number.isFinite(duration) && duration > 0 ? duration : 0
  return {
    waveform: normalizeAudioFileWaveform(amplitudes),
    durationMs,
    durationSeconds: durationMs / 1000,
  }
}

/** Where to read a recording from. The user's credentials go to the service alone. */
export function resolveRemoteAudioAnalysisRequest(
  audioUrl: string,
  apiUrl: string,
  headers: Record<string, string>,
): {url: string; headers?: Record<string, string>} | null {
  try {
    const base = new URL(`${apiUrl.replace(/\/$/, '')}/`)
    const url = new URL(audioUrl, base)
    // The address comes from the note, which others may have written.
    if (!/^https?:$/.test(url.protocol)) return null
    const isOurs = url.origin === base.origin && Object.keys(headers).length > 0
    return {url: url.href, ...(isOurs && {headers})}
  } catch {
    return null
  }
}

/** Nothing when the recording can't be read or takes too long. Never fails. */
export async function analyzeAudioFile(fileUri: string): Promise<AudioFileAnalysis | null> {
  if (fileUri.trim() === '') return null
  let timer: ReturnType<typeof setTimeout> | undefined
  try {
    const {amplitudes, durationMs} = await Promise.race([
      soundAnalysis.analyze(fileUri, AUDIO_FILE_WAVEFORM_BAR_COUNT),
      new Promise<never>((_, reject) => {
        timer = setTimeout(
          () => reject(new Error('Audio file analysis timed out')),
          ANALYSIS_LIMIT_MS,
        )
      }),
    ])
    return createAudioFileAnalysis(amplitudes, durationMs)
  } catch (error) {
    console.warn('Unable to analyze completed audio file', error)
    return null
  } finally {
    clearTimeout(timer)
  }
}

/** Two analyses never share a file. */
function cacheName(url: string) {
  const extension = /\.([a-z0-9]{2,5})$/i.exec(url.split('?')[0]!)?.[1] ?? 'audio'
  const random = Math.random().toString(36).slice(2, 10)
  return `tandeo-waveform-${Date.now()}-${random}.${extension}`
}

/** Nothing when it can't be read, takes too long or is called off. Never fails. */
export async function analyzeRemoteAudioFile(
  address: string,
  {headers, signal}: {headers?: Record<string, string>; signal?: AbortSignal} = {},
): Promise<AudioFileAnalysis | null> {
  const url = address.trim()
  if (url === '') return null
  const download = new AbortController()
  const callOff = () => download.abort(signal?.reason)
  if (signal?.aborted) callOff()
  else signal?.addEventListener('abort', callOff, {once: true})
  const timer = setTimeout(
    () => download.abort(new Error('Audio download timed out')),
    DOWNLOAD_LIMIT_MS,
  )
  let file: string | undefined
  try {
    file = await files.download(url, cacheName(url), {headers, signal: download.signal})
    return await analyzeAudioFile(file)
  } catch (error) {
    if (!download.signal.aborted)
      console.warn('Unable to download audio for waveform analysis', error)
    return null
  } finally {
    clearTimeout(timer)
    signal?.removeEventListener('abort', callOff)
    // A file that stays is the system's to clear away.
    if (file) void files.remove(file).catch(() => {})
  }
}
