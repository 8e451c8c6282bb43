import {ApiError, getApiErrorCode, isRecord, UserFacingError} from '@/auth/api/errors'
import {startAbortTimeout} from '@/auth/api/timeout'
import type {ApiFetch} from '@/auth/types'
import {findFirstText} from '@/data/replyFields'
import type {Note} from '@/data/types'
import {systemCopy} from '@/i18n/systemCopy'
import {
  buildAudioMultipartFormData,
  resolveNoteVideoUploadTimeoutMs,
} from '@/note-editor/media/uploads'
import {callRecordingCopy} from './copy'

/** Longer for large recordings, which would otherwise never arrive over a slow connection. */
const MIN_TIMEOUT_MS = 120_000

export class CallNoteRequestTimeoutError extends UserFacingError {
  override name = 'CallNoteRequestTimeoutError'
  constructor() {
    super(systemCopy.callNoteTimeout)
  }
}

interface CallNoteRequest {
  apiFetch: ApiFetch
  uri: string
  /** Set if the URI doesn't contain the name. */
  filename?: string
  sizeBytes?: number
  title?: string
  language?: string
  workspaceId?: string
  saveAudio?: boolean
  /** Idempotency key: a retry with the same ID doesn't create a second note. */
  sessionId?: string
}

type CallNoteReply = Note & {
  callTranscription?: {sourceDurationSeconds?: number; processedDurationSeconds?: number}
}

export async function createCallNote({
  apiFetch,
  uri,
  filename,
  sizeBytes,
  title,
  language,
  workspaceId,
  saveAudio = false,
  sessionId,
}: CallNoteRequest): Promise<CallNoteReply> {
  const body = await buildAudioMultipartFormData(uri, 'call', filename)
  const fields = {title: title?.trim(), language, workspaceId: workspaceId?.trim()}
  for (const [name, value] of Object.entries(fields)) if (value) body.append(name, value)
  body.append('saveAudio', String(saveAudio))
  const timeout = startAbortTimeout(
    Math.max(MIN_TIMEOUT_MS, resolveNoteVideoUploadTimeoutMs(sizeBytes)),
  )
  try {
    const reply = await apiFetch('/notes/call-note', {
      method: 'POST',
      body,
      signal: timeout.signal,
      headers: sessionId ? {'Idempotency-Key': sessionId} : {},
    })
    // Without an ID the response isn't a note, so keep the recording.
    if (!isRecord(reply) || typeof reply.id !== 'string' || !reply.id)
      throw new TypeError('The response is not a note')
    return reply as unknown as CallNoteReply
  } catch (error) {
    throw timeout.hasPassed() ? new CallNoteRequestTimeoutError() : error
  } finally {
    timeout.stop()
  }
}

/**
 * Returns the service's error message, or "" if there was no response or only a proxy's error page.
 */
function getServiceMessage(error: unknown): string {
  if (!(error instanceof ApiError) || !isRecord(error.payload)) return ''
  const {detail, message, error: short} = error.payload
  return findFirstText(detail, message, short) ?? ''
}

const getCallNoteErrorDetail = (error: unknown): string =>
  getServiceMessage(error) || (error instanceof Error ? error.message : String(error))

/** Returns the failure as it is stored on the device for debugging. */
export function toCallNoteLastError(error: unknown, now: number) {
  const reply = error instanceof ApiError ? error : null
  return {
    createdAt: new Date(now).toISOString(),
    status: reply?.status ?? 0,
    detail: getCallNoteErrorDetail(error),
    payload: reply?.payload,
  }
}

export type CallRecordingErrorKind =
  | 'permission'
  | 'emptyTranscription'
  | 'unprocessable'
  | 'tooLarge'
  | 'retryable'

/** Returns the error message of a failed upload and its reason for analytics. */
export function describeCallNoteFailure(error: unknown): {
  kind: CallRecordingErrorKind
  text: string
  reason: string
} {
  const copy = callRecordingCopy
  const status = error instanceof ApiError ? error.status : 0
  const detail = getServiceMessage(error)
  if (getApiErrorCode(error) === 'EMPTY_TRANSCRIPTION')
    return {
      kind: 'emptyTranscription',
      text: copy.emptyTranscriptLong,
      reason: 'empty_transcription',
    }
  if (status === 422)
    return {
      kind: 'unprocessable',
      text: copy.emptyTranscriptWithDetail(detail),
      reason: 'unprocessable_audio',
    }
  if (status === 413) return {kind: 'tooLarge', text: copy.tooLarge, reason: 'file_too_large'}
  if (error instanceof CallNoteRequestTimeoutError)
    return {kind: 'retryable', text: copy.timeout, reason: 'request_error'}
  if (status === 503)
    return {
      kind: 'retryable',
      text: copy.serviceUnavailable(detail),
      reason: 'transcription_unavailable',
    }
  const code = status ? copy.errorCode(status) : copy.networkError
  return {kind: 'retryable', text: copy.processFailed(code, detail), reason: 'request_error'}
}
