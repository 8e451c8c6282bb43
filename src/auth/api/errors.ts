import {i18n} from '@/i18n/i18n'

/** An error response of the service (any status except 2xx). */
export class ApiError extends Error {
  readonly status: number
  /** The parsed JSON body, its text if it isn't JSON, or undefined if it was empty. */
  readonly payload: unknown

  constructor(status: number, message: string, payload?: unknown) {
    super(message)
    this.name = 'ApiError'
    this.status = status
    this.payload = payload
  }
}

/** Returns the HTTP status of an `ApiError`, and undefined for any other error. */
export const getHttpStatus = (error: unknown): number | undefined =>
  error instanceof ApiError ? error.status : undefined

/** An error whose message is shown to the user. The messages of other exceptions are only logged. */
export class UserFacingError extends Error {}

export const isRecord = (value: unknown): value is Record<string, unknown> =>
  typeof value === 'object' && value !== null && !Array.isArray(value)

/** Returns the parsed JSON, the text if it isn't JSON, or undefined for an empty body. */
function readBody(text: string): unknown {
  if (text === '') return undefined
  try {
    return JSON.parse(text) as unknown
  } catch {
    return text
  }
}

/**
 * Returns whether the response is an HTML page of a captive portal or proxy, not a reply of the service. A
 * 413 always counts as a reply, since the file is too large for the proxy, too.
 */
const isForeignPage = ({status, headers}: Pick<Response, 'status' | 'headers'>, text: string) =>
  status !== 413 &&
  /^\s*</.test(text) &&
  (/^\s*text\/html\b/i.test(headers.get('content-type') ?? '') ||
    /^\s*<(!doctype|html)\b/i.test(text))

/** A proxy can truncate a response without an error. Its text must not be taken for data. */
const isTruncatedJson = ({headers}: Pick<Response, 'headers'>, unparsed: string) =>
  /^\s*application\/json\b/i.test(headers.get('content-type') ?? '') && /^\s*[[{]/.test(unparsed)

/**
 * Returns the response's parsed body. Throws an `ApiError` for an error response, and a TypeError, like a
 * lost connection, for a truncated one or one that isn't from the service.
 */
export async function parseApiResponse(
  response: Pick<Response, 'ok' | 'status' | 'text' | 'headers'>,
): Promise<unknown> {
  const text = await response.text()
  const payload = readBody(text)
  if (isForeignPage(response, text)) throw new TypeError('The reply does not come from the service')
  if (response.ok) {
    if (payload === text && isTruncatedJson(response, text))
      throw new TypeError('The reply of the service was cut short')
    return payload
  }
  let message = text || `HTTP ${response.status}`
  if (isRecord(payload) && 'message' in payload) {
    const detail = payload.message
    message = typeof detail === 'string' ? detail : JSON.stringify(detail)
  }
  throw new ApiError(response.status, message, payload)
}

function textOfReply(error: unknown, field: string): string | null {
  if (!(error instanceof ApiError) || !isRecord(error.payload)) return null
  const text = error.payload[field]
  return (typeof text === 'string' && text.trim()) || null
}

export const hasJsonPayload = (error: unknown): error is ApiError =>
  error instanceof ApiError && error.payload !== undefined && typeof error.payload !== 'string'

/**
 * Returns whether the error is a reply of the service. A 5xx without JSON comes from a gateway that can't
 * reach it.
 */
export const isServiceAnswer = (error: unknown): error is ApiError =>
  error instanceof ApiError && (error.status < 500 || hasJsonPayload(error))

/** Returns the error message in the service's reply, or null if there is none. */
export const getServiceMessage = (error: unknown): string | null => textOfReply(error, 'message')

const LETTERS = {ru: /[а-яё]/i, en: /[a-z]/i, es: /[a-z]/i}

const STATUS_NAME =
  /^(bad (gateway|request)|gateway time-?out|internal server error|not found|request timeout|service (temporarily )?unavailable|too many requests)\.?$/i

/**
 * A single word is an error code or status name. A message in another alphabet isn't in the user's
 * language.
 */
const isReadable = (text: string) =>
  /\s/.test(text) && !STATUS_NAME.test(text) && LETTERS[i18n.resolvedLanguage].test(text)

/** Returns the provider's error message if it is readable text, and "" for a code such as "access_denied". */
export const readableReasonOrEmpty = (reason: string): string => (isReadable(reason) ? reason : '')

/**
 * Returns the text that users see for an error: the message of a `UserFacingError`, or a readable message
 * from the service. Codes, exceptions and internal errors give the fallback.
 */
export function getUserFacingMessage(error: unknown, fallback: string): string {
  if (error instanceof UserFacingError && error.message.trim()) return error.message.trim()
  // A 5xx without an error code is an internal error, whose message is technical.
  const isInternalError =
    error instanceof ApiError && error.status >= 500 && getApiErrorCode(error) === null
  const text = isInternalError ? null : getServiceMessage(error)
  return text !== null && isReadable(text) ? text : fallback
}

/** Returns the service's error code, such as "VIDEO_HAS_NO_AUDIO", or null. */
export const getApiErrorCode = (error: unknown): string | null => textOfReply(error, 'code')

/** Returns the base URL without surrounding spaces and trailing slashes. */
export const normalizeApiUrl = (value: string): string => value.trim().replace(/\/+$/, '')
