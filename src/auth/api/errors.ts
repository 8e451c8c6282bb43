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

const isRecord = (value: unknown): value is Record<string, unknown> =>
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

export async function parseApiResponse(
  response: Pick<Response, 'ok' | 'status' | 'text'>,
): Promise<unknown> {
  const text = await response.text()
  const payload = readBody(text)
  if (response.ok) return payload
  let message = text || `HTTP ${response.status}`
  if (isRecord(payload) && 'message' in payload) {
    const own = payload.message
    message = typeof own === 'string' ? own : JSON.stringify(own)
  }
  throw new ApiError(response.status, message, payload)
}

/** What the service itself says about a failure; null for a code of HTTP, a proxy's page and the like. */
export function getServiceMessage(error: unknown): string | null {
  if (!(error instanceof ApiError) || !isRecord(error.payload)) return null
  const {message} = error.payload
  return typeof message === 'string' && message.trim() !== '' ? message.trim() : null
}

/** The service's own code of a failure, such as "VIDEO_HAS_NO_AUDIO". */
export function getApiErrorCode(error: unknown): string | null {
  if (!(error instanceof ApiError) || !isRecord(error.payload)) return null
  const {code} = error.payload
  return typeof code === 'string' && code.trim() !== '' ? code.trim() : null
}

export const normalizeApiUrl = (value: string): string => {
  const trimmed = value.trim()
  let end = trimmed.length
  while (trimmed[end - 1] === '/') end--
  return trimmed.slice(0, end)
}
