import {UserFacingError} from '@/auth/api/errors'
import type {NoteAudioBlockAttributes} from '../kit/messages'

const DAY_S = 86_400

/** Returns whole seconds. Values above one day are taken as milliseconds. */
export function normalizeUploadedAudioDuration(value: unknown, fallback: number): number {
  if (typeof value !== 'number' || !Number.isFinite(value) || value <= 0) return fallback
  const seconds = value > DAY_S ? value / 1000 : value
  return seconds > DAY_S ? fallback : Math.max(1, Math.round(seconds))
}

interface StoredMedia {
  id: string
  /** Prefix of the generated ID, if the service hasn't returned one. */
  prefix: 'note-audio' | 'note-media' | 'note-video'
  url: string
  duration: number
  transcript: string
}

export function createMediaBlock({
  id,
  prefix,
  url,
  duration,
  transcript,
}: StoredMedia): NoteAudioBlockAttributes {
  return {
    id: id || `${prefix}-${Date.now()}`,
    ...(prefix === 'note-video' && {kind: 'video'}),
    audioUrl: url,
    ...(prefix !== 'note-audio' && {source: 'upload'}),
    localUrl: '',
    duration,
    transcriptStatus: transcript.trim() === '' ? 'none' : 'ready',
    transcriptText: transcript,
    transcript,
    createdAt: new Date().toISOString(),
    status: 'ready',
  }
}

/** Returns the lines of a transcript without empty ones. */
export const transcriptLines = (transcript: string): string[] =>
  transcript
    .split(/[\r\n]+/)
    .map(line => line.replace(/\s+/g, ' ').trim())
    .filter(Boolean)

/** Rejects after a timeout. The work itself is not aborted. */
export async function withTimeout<Result>(
  work: Promise<Result>,
  ms: number,
  message: string,
): Promise<Result> {
  let timer: ReturnType<typeof setTimeout> | undefined
  const end = new Promise<never>((_, reject) => {
    timer = setTimeout(() => reject(new UserFacingError(message)), ms)
  })
  return Promise.race([work, end]).finally(() => clearTimeout(timer))
}
