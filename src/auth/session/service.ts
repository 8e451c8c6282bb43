import {getUserFacingMessage, isRecord} from '../api/errors'
import type {RequestFunction} from '../api/request'
import type {SessionCore} from './core'
import {type SessionValues, getBearerAuthorization, readUserProfile} from './record'

/** Timeout of requests for which the user waits. */
export const REQUEST_TIMEOUT_MS = 10_000

interface ServiceCall {
  method?: 'GET' | 'POST' | 'PATCH'
  body?: Record<string, unknown>
  /** Access token for this request. It may belong to a session that isn't live yet. */
  accessToken?: string
  headers?: Record<string, string>
  signal?: AbortSignal
}

/** Sends requests of the session itself, which handle a 401 on their own. */
export type CallService = (path: string, call: ServiceCall) => Promise<Response>

export const createCallService =
  (core: SessionCore, {guardedFetch}: {guardedFetch: RequestFunction}): CallService =>
  async (path, {method = 'GET', body, accessToken, headers, signal}) => {
    const authorization = getBearerAuthorization(accessToken ?? null)
    return guardedFetch(`${core.platform.apiUrl}${path}`, {
      method,
      credentials: 'omit',
      signal,
      preserveSessionOnUnauthorized: true,
      headers: {
        Accept: 'application/json',
        ...(body && {'Content-Type': 'application/json'}),
        ...(authorization && {Authorization: authorization}),
        ...headers,
      },
      body: body && JSON.stringify(body),
    })
  }

const readToken = (value: unknown) => (typeof value === 'string' && value.trim()) || null

/** Returns the tokens and user in the response to a sign-in or refresh. */
export function readSessionReply(reply: unknown): SessionValues {
  const fields = isRecord(reply) ? reply : {}
  return {
    accessToken: readToken(fields.accessToken),
    deviceSessionToken: readToken(fields.deviceSessionToken),
    user: readUserProfile(fields.user),
  }
}

/** Returns the error's text for users. An error without one is logged, and the fallback is returned. */
export function getUserFacingMessageOrLog(
  core: SessionCore,
  error: unknown,
  fallback: string,
): string {
  const message = getUserFacingMessage(error, '')
  if (!message) core.platform.warn('[auth] failure', {error: String(error).slice(0, 200)})
  return message || fallback
}

/** Ignores the result and errors of a promise. Use it only for work that reports its own errors. */
export const fireAndForget = (work: Promise<unknown>): void => void work.catch(() => undefined)
