import {combineAbortSignals} from '@/auth/api/request'
import {startAbortTimeout} from '@/auth/api/timeout'
import {files} from '@/platform/files'
import {soundAnalysis} from '@/platform/soundAnalysis'

export const AUDIO_FILE_WAVEFORM_BAR_COUNT = 120

const DOWNLOAD_TIMEOUT_MS = 30_000
const ANALYSIS_TIMEOUT_MS = 12_000

export interface AudioFileAnalysis {
  /** The height of each waveform bar, from 0 to 1. */
  waveform: number[]
  durationMs: number
  durationSeconds: number
}

const clamp = (value: number) => (Number.isFinite(value) ? Math.min(1, Math.max(0, value)) : 0)

/** Interpolates the recording's levels, so that there is one for each bar. */
export function normalizeAudioFileWaveform(amplitudes: readonly number[]): number[] {
  const levels = amplitudes.map(clamp)
  const last = levels.length - 1
  return Array.from({length: AUDIO_FILE_WAVEFORM_BAR_COUNT}, (_, bar) => {
    const position = (bar * Math.max(0, last)) / (AUDIO_FILE_WAVEFORM_BAR_COUNT - 1)
    const before = Math.floor(position)
    const low = levels[before] ?? 0
    const high = levels[Math.min(last, before + 1)] ?? low
    return clamp(low + (high - low) * (position - before))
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

/**
 * Returns the URL and headers for downloading a recording, or null for an invalid URL. Credentials are only sent to the
 * service.
 */
export function resolveRemoteAudioAnalysisRequest(
  audioUrl: string,
  apiUrl: string,
  headers: Record<string, string>,
): {url: string; headers?: Record<string, string>} | null {
  try {
    const base = new URL(`${apiUrl.replace(/\/$/, '')}/`)
    const url = new URL(audioUrl, base)
    // The URL comes from the note, which another user may have written.
    if (!/^https?:$/.test(url.protocol)) return null
    const isOurs = url.origin === base.origin && Object.keys(headers).length > 0
    return {url: url.href, ...(isOurs && {headers})}
  } catch {
    return null
  }
}

/** Returns null if the file can't be analyzed or takes too long. Never rejects. */
export async function analyzeAudioFile(fileUri: string): Promise<AudioFileAnalysis | null> {
  if (fileUri.trim() === '') return null
  let timer: ReturnType<typeof setTimeout> | undefined
  try {
    const {amplitudes, durationMs} = await Promise.race([
      soundAnalysis.analyze(fileUri, AUDIO_FILE_WAVEFORM_BAR_COUNT),
      new Promise<never>((_, reject) => {
        timer = setTimeout(
          () => reject(new Error('Audio file analysis timed out')),
          ANALYSIS_TIMEOUT_MS,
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

/** Returns a unique file name, so that parallel analyses don't share a file. */
function cacheName(url: string) {
  const extension = /\.([a-z0-9]{2,5})$/i.exec(url.split('?')[0]!)?.[1] ?? 'audio'
  const random = Math.random().toString(36).slice(2, 10)
  return `tandeo-waveform-${Date.now()}-${random}.${extension}`
}

/** Returns null if the download or analysis fails, times out or is aborted. Never rejects. */
export async function analyzeRemoteAudioFile(
  address: string,
  {headers, signal}: {headers?: Record<string, string>; signal?: AbortSignal} = {},
): Promise<AudioFileAnalysis | null> {
  const url = address.trim()
  if (url === '') return null
  const timeout = startAbortTimeout(DOWNLOAD_TIMEOUT_MS)
  const download = combineAbortSignals([signal, timeout.signal])
  let file: string | undefined
  try {
    file = await files.download(url, cacheName(url), {headers, signal: download.signal})
    return await analyzeAudioFile(file)
  } catch (error) {
    if (!download.signal.aborted)
      console.warn('Unable to download audio for waveform analysis', error)
    return null
  } finally {
    timeout.stop()
    download.dispose()
    // If this fails, the system clears the cache directory at some point.
    if (file) void files.remove(file).catch(() => {})
  }
}
