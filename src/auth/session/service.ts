import {getUserFacingMessage, isRecord} from '../api/errors'
import type {RequestFunction} from '../api/request'
import type {AuthSession} from '../types'
import type {SessionCore} from './core'
import {getBearerAuthorization, readUserProfile} from './record'

/** How long the session waits for a reply that somebody is waiting for. */
export const REQUEST_TIMEOUT_MS = 10_000

interface ServiceCall {
  method?: 'GET' | 'POST' | 'PATCH'
  body?: Record<string, unknown>
  /** The bearer of this session only; it may not be the live one yet. */
  accessToken?: string
  headers?: Record<string, string>
  signal?: AbortSignal
}

/** The session's own requests. They decide for themselves what a 401 means. */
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
        'x-fingerprint': core.state().fingerprint,
        'x-locale': core.platform.getLanguage(),
        ...(body && {'Content-Type': 'application/json'}),
        ...(authorization && {Authorization: authorization}),
        ...headers,
      },
      body: body && JSON.stringify(body),
    })
  }

const readToken = (value: unknown) => (typeof value === 'string' && value.trim()) || null

/** The tokens and the user in the reply to a sign-in or a refresh. */
export function readSessionReply(reply: unknown): Omit<AuthSession, 'version'> {
  const fields = isRecord(reply) ? reply : {}
  return {
    accessToken: readToken(fields.accessToken),
    deviceSessionToken: readToken(fields.deviceSessionToken),
    user: readUserProfile(fields.user),
  }
}

/** What a failure says in words for the user, the service's or our own; '' where it has none. */
export const getUserFacingMessageOrEmpty = (error: unknown): string =>
  getUserFacingMessage(error, '')

/** The words for a failure. One that has none for the user goes to the log. */
export function getUserFacingMessageOrLog(
  core: SessionCore,
  error: unknown,
  fallback: string,
): string {
  const message = getUserFacingMessageOrEmpty(error)
  if (!message) core.platform.warn('[auth] failure', {error: String(error).slice(0, 200)})
  return message || fallback
}

/** For work that nobody waits for and whose failures its own steps have already told. */
export const fireAndForget = (work: Promise<unknown>): void => void work.catch(() => undefined)
