import {ApiError, getApiErrorCode, UserFacingError} from '@/auth/api/errors'
import {startAbortTimeout} from '@/auth/api/timeout'
import type {ApiFetch} from '@/auth/types'
import {type Fields, objectOrEmpty} from '@/data/replyFields'
import {miscCopy} from '@/i18n/miscCopy'
import {files} from '@/platform/files'

/** Uploads recordings and videos of notes. */

const MIB = 1024 * 1024
export const NOTE_VIDEO_MAX_BYTES = 100 * MIB
const TRANSCRIPTION_TIMEOUT_MS = 600_000

const TYPES: Readonly<Record<string, string>> = {
  wav: 'audio/wav',
  m4a: 'audio/mp4',
  mp3: 'audio/mpeg',
  ogg: 'audio/ogg',
  aac: 'audio/aac',
  mp4: 'video/mp4',
  mov: 'video/quicktime',
  webm: 'video/webm',
  weba: 'audio/webm',
}

function nameOf(uri: string, prefix: string, filename?: string): string {
  const given = filename?.trim()
  if (given) return given
  const own = uri.split('?')[0]!.split('/').at(-1) || `${prefix}-${Date.now()}.m4a`
  return own.includes('.') ? own : `${own}.m4a`
}

/** Returns form data with the file. The caller may add more fields. */
export async function buildAudioMultipartFormData(
  uri: string,
  prefix = 'audio',
  filename?: string,
): Promise<FormData> {
  const name = nameOf(uri, prefix, filename)
  const extension = name.split('.').at(-1)!.toLowerCase()
  const type = TYPES[extension] ?? (prefix === 'note-video' ? 'video/mp4' : 'audio/mp4')
  const form = new FormData()
  await files.addToForm(form, 'file', {uri: uri.split('?')[0]!, name, type})
  return form
}

/** Returns the first field that is set, trimmed, or an empty string if it isn't a string. */
function firstText(reply: Fields, names: readonly string[]): string {
  const found = names.map(name => reply[name]).find(Boolean)
  return typeof found === 'string' ? found.trim() : ''
}

export interface UploadedAudio {
  id: string
  url: string
  duration: unknown
  /** The service's transcript, not trimmed. */
  transcript: string
}

async function uploadAudio(apiFetch: ApiFetch, body: FormData): Promise<UploadedAudio> {
  const reply = objectOrEmpty(await apiFetch('/notes/audio', {method: 'POST', body}))
  const transcript = reply.transcriptText || reply.transcript
  return {
    id: typeof reply.id === 'string' ? reply.id : '',
    url: firstText(reply, ['audioUrl', 'fileUrl', 'url']),
    duration: reply.duration,
    transcript: typeof transcript === 'string' ? transcript : '',
  }
}

/** Uploads a recording. */
export const uploadNoteAudio = async (apiFetch: ApiFetch, uri: string) =>
  uploadAudio(apiFetch, await buildAudioMultipartFormData(uri, 'note-audio'))

/** Uploads an audio file that the user has selected. */
export const uploadNoteMedia = async (apiFetch: ApiFetch, uri: string, filename?: string) =>
  uploadAudio(apiFetch, await buildAudioMultipartFormData(uri, 'note-media', filename))

export class NoteVideoTimeoutError extends UserFacingError {
  override name = 'NoteVideoTimeoutError'
  constructor() {
    super(miscCopy.blocks.videoTimeout)
  }
}

/** Returns the upload timeout, which grows with the size of the video or audio file. */
export function resolveNoteVideoUploadTimeoutMs(sizeBytes?: number | null): number {
  const isKnown = Number.isFinite(sizeBytes) && sizeBytes! > 0
  const size = isKnown ? sizeBytes! / MIB : 0
  return Math.min(900_000, 60_000 + Math.round(size * 6000))
}

/** Aborts `run` after a timeout and then throws a `NoteVideoTimeoutError`. */
export async function withNoteVideoTimeout<Result>(
  ms: number,
  run: (signal: AbortSignal) => Promise<Result>,
): Promise<Result> {
  const timeout = startAbortTimeout(ms)
  try {
    return await run(timeout.signal)
  } catch (error) {
    throw timeout.hasPassed() ? new NoteVideoTimeoutError() : error
  } finally {
    timeout.stop()
  }
}

interface VideoFile {
  apiFetch: ApiFetch
  uri: string
  filename?: string
  sizeBytes?: number
}

export async function uploadNoteVideo({apiFetch, uri, filename, sizeBytes}: VideoFile) {
  const body = await buildAudioMultipartFormData(uri, 'note-video', filename)
  const reply = objectOrEmpty(
    await withNoteVideoTimeout(resolveNoteVideoUploadTimeoutMs(sizeBytes), signal =>
      apiFetch('/video', {method: 'POST', body, signal}),
    ),
  )
  const videoUrl = firstText(reply, ['videoUrl', 'fileUrl', 'url'])
  if (videoUrl === '') throw new UserFacingError(miscCopy.blocks.noVideoUrl)
  return {id: firstText(reply, ['id']), videoUrl, duration: reply.duration}
}

interface StoredVideo {
  apiFetch: ApiFetch
  id: string
  url: string
}

export async function transcribeExistingNoteVideo({apiFetch, id, url}: StoredVideo) {
  const reply = objectOrEmpty(
    await withNoteVideoTimeout(TRANSCRIPTION_TIMEOUT_MS, signal =>
      apiFetch('/video/transcribe-existing', {
        method: 'POST',
        body: JSON.stringify({id, url}),
        signal,
        timeoutMs: TRANSCRIPTION_TIMEOUT_MS,
      }),
    ),
  )
  return {
    transcript: firstText(reply, ['transcript', 'transcriptText', 'text']),
    duration: reply.duration,
  }
}

const NO_AUDIO = 'VIDEO_HAS_NO_AUDIO'

export const isVideoWithoutAudioError = (error: unknown): boolean =>
  error instanceof ApiError &&
  (getApiErrorCode(error) === NO_AUDIO ||
    (error.status === 422 && error.message.includes(NO_AUDIO)))
