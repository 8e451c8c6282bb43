import {getCopyLanguage} from '@/i18n/i18n'

/** A reply of the service outside 200 to 299. */
export class ApiError extends Error {
  readonly status: number
  /** The parsed body, its text when it is not JSON, or nothing when it was empty. */
  readonly payload: unknown

  constructor(status: number, message: string, payload?: unknown) {
    super(message)
    this.name = 'ApiError'
    this.status = status
    this.payload = payload
  }
}

/** Of the service's reply; any other failure has none. */
export const getHttpStatus = (error: unknown): number | undefined =>
  error instanceof ApiError ? error.status : undefined

/** A failure that says in words for the user what is wrong. Any other exception is for the log. */
export class UserFacingError extends Error {}

export const isRecord = (value: unknown): value is Record<string, unknown> =>
  typeof value === 'object' && value !== null && !Array.isArray(value)

/** Nothing for an empty body, the JSON value, or the body's text when it is not JSON. */
function readBody(text: string): unknown {
  if (text === '') return undefined
  try {
    return JSON.parse(text) as unknown
  } catch {
    return text
  }
}

/**
 * Whether something between the app and the service answered with a page of its own, such as a captive
 * portal or a proxy. Any other reply is the service's, be it JSON, text or empty. A 413 counts whoever
 * sends it: the file is too large either way.
 */
const isForeignPage = ({status, headers}: Pick<Response, 'status' | 'headers'>, text: string) =>
  status !== 413 &&
  /^\s*</.test(text) &&
  (/^\s*text\/html\b/i.test(headers.get('content-type') ?? '') ||
    /^\s*<(!doctype|html)\b/i.test(text))

/** A proxy can cut a reply short without an error, and half a list must not pass for an empty one. */
const isTruncatedJson = ({headers}: Pick<Response, 'headers'>, unparsed: string) =>
  /^\s*application\/json\b/i.test(headers.get('content-type') ?? '') && /^\s*[[{]/.test(unparsed)

/** Throws a TypeError, as a lost connection does, when the reply isn't a whole one of the service. */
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
    const own = payload.message
    message = typeof own === 'string' ? own : JSON.stringify(own)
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

/** Whether the service itself refused. A 5xx without JSON comes from a gateway that can't reach it. */
export const isServiceAnswer = (error: unknown): error is ApiError =>
  error instanceof ApiError && (error.status < 500 || hasJsonPayload(error))

/** What the service itself says about a failure; null for a code of HTTP, a proxy's page and the like. */
export const getServiceMessage = (error: unknown): string | null => textOfReply(error, 'message')

const LETTERS = {ru: /[а-яё]/i, en: /[a-z]/i, es: /[a-z]/i}

const STATUS_NAME =
  /^(bad (gateway|request)|gateway time-?out|internal server error|not found|request timeout|service (temporarily )?unavailable|too many requests)\.?$/i

/** A single word is a code or the name of a status, and not every server speaks the user's language. */
const isReadable = (text: string) =>
  /\s/.test(text) && !STATUS_NAME.test(text) && LETTERS[getCopyLanguage()].test(text)

/** Why a provider's page refused, where it says so in words; nothing for a code such as "access_denied". */
export const readableReasonOrEmpty = (reason: string): string => (isReadable(reason) ? reason : '')

/**
 * What the user reads about a failure: our own words, or what the service says about the request. Codes,
 * exceptions, a proxy's page and a service that is out of order say nothing to anybody.
 */
export function getUserFacingMessage(error: unknown, fallback: string): string {
  if (error instanceof UserFacingError && error.message.trim()) return error.message.trim()
  // A service that has broken down says so in English; one that refuses for a while gives a code, too.
  const isOutOfOrder =
    error instanceof ApiError && error.status >= 500 && getApiErrorCode(error) === null
  const text = isOutOfOrder ? null : getServiceMessage(error)
  return text !== null && isReadable(text) ? text : fallback
}

/** The service's own code of a failure, such as "VIDEO_HAS_NO_AUDIO". */
export const getApiErrorCode = (error: unknown): string | null => textOfReply(error, 'code')

export const normalizeApiUrl = (value: string): string => {
  const trimmed = value.trim()
  let end = trimmed.length
  while (trimmed[end - 1] === '/') end--
  return trimmed.slice(0, end)
}
