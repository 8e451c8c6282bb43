import {ApiError, getApiErrorCode, isRecord, UserFacingError} from '@/auth/api/errors'
import type {ApiFetch} from '@/auth/types'
import type {Note} from '@/data/types'
import {systemCopy} from '@/i18n/systemCopy'
import {buildAudioMultipartFormData} from '@/note-editor/media/uploads'
import {callRecordingCopy} from './copy'

const LIMIT_MS = 120_000

export class CallNoteRequestTimeoutError extends UserFacingError {
  override name = 'CallNoteRequestTimeoutError'
  constructor() {
    super(systemCopy.callNoteTimeout)
  }
}

interface CallNoteRequest {
  apiFetch: ApiFetch
  uri: string
  /** Where the address doesn't tell it. */
  filename?: string
  title?: string
  language?: string
  workspaceId?: string
  saveAudio?: boolean
  /** Sent again under the same one, a recording still makes one note. */
  sessionId?: string
}

type CallNoteReply = Note & {
  callTranscription?: {sourceDurationSeconds?: number; processedDurationSeconds?: number}
}

export async function createCallNote({
  apiFetch,
  uri,
  filename,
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
  const end = new AbortController()
  let isLate = false
  const timer = setTimeout(() => {
    isLate = true
    end.abort()
  }, LIMIT_MS)
  try {
    const reply = await apiFetch('/notes/call-note', {
      method: 'POST',
      body,
      signal: end.signal,
      headers: sessionId ? {'Idempotency-Key': sessionId} : {},
    })
    // Without an ID it is no note, and the recording is still needed.
    if (!isRecord(reply) || typeof reply.id !== 'string' || !reply.id)
      throw new TypeError('The response is not a note')
    return reply as unknown as CallNoteReply
  } catch (error) {
    throw isLate ? new CallNoteRequestTimeoutError() : error
  } finally {
    clearTimeout(timer)
  }
}

/** What the service says of the failure; nothing when no answer came, or a page from on the way. */
function getAnswer(error: unknown): string {
  if (!(error instanceof ApiError) || !isRecord(error.payload)) return ''
  const {detail, message, error: short} = error.payload
  const texts = [detail, message, short].map(text => (typeof text === 'string' ? text.trim() : ''))
  return texts.find(Boolean) ?? ''
}

const getCallNoteErrorDetail = (error: unknown): string =>
  getAnswer(error) || (error instanceof Error ? error.message : String(error))

/** What the device remembers of the last failure, for whoever looks into it. */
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

/** What a failed upload means for the user, and what it is counted as. */
export function describeCallNoteFailure(error: unknown): {
  kind: CallRecordingErrorKind
  text: string
  reason: string
} {
  const copy = callRecordingCopy
  const status = error instanceof ApiError ? error.status : 0
  const detail = getAnswer(error)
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
