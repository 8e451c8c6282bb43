import {isRecord} from '../api/errors'
import type {AuthSession, UserProfile} from '../types'

export type Tokens = Pick<AuthSession, 'accessToken' | 'deviceSessionToken'>
export type SessionValues = Omit<AuthSession, 'version'>

const isTextOrMissing = (value: unknown) => value == null || typeof value === 'string'
const TEXTS = ['email', 'name', 'firstName', 'lastName', 'avatarUrl']

const isProviderLink = (value: unknown) =>
  isRecord(value) && typeof value.provider === 'string' && isTextOrMissing(value.providerUserId)

/**
 * A network's own sign-in page answers with 200 too, so a profile needs at least an id. What else is of
 * no use counts as missing.
 */
export function readUserProfile(value: unknown): UserProfile | null {
  if (!isRecord(value) || typeof value.id !== 'string' || value.id === '') return null
  const {authProviders: links} = value
  const odd = TEXTS.filter(field => !isTextOrMissing(value[field]))
  const areLinksRight = links == null || (Array.isArray(links) && links.every(isProviderLink))
  if (odd.length === 0 && areLinksRight) return value as unknown as UserProfile
  return {
    ...(value as unknown as UserProfile),
    ...Object.fromEntries(odd.map(field => [field, ''])),
    authProviders: Array.isArray(links) ? links.filter(isProviderLink) : [],
  }
}

/** Both tokens of a stored renewal, or null when there is none. */
export function readTokens(text: string | null): Tokens | null {
  try {
    const tokens = JSON.parse(text ?? '') as Partial<Tokens> | null
    const {accessToken, deviceSessionToken} = tokens ?? {}
    return accessToken && deviceSessionToken ? {accessToken, deviceSessionToken} : null
  } catch {
    return null
  }
}

export const EMPTY_SESSION: AuthSession = {
  accessToken: null,
  deviceSessionToken: null,
  user: null,
  version: 0,
}

/** Users are compared by identity: one freshly taken from a reply always counts as a change. */
export function replaceAuthSession(live: AuthSession, next: SessionValues): AuthSession {
  const {accessToken, deviceSessionToken, user} = next
  const isSame =
    live.accessToken === accessToken &&
    live.deviceSessionToken === deviceSessionToken &&
    live.user === user
  return isSame ? live : {accessToken, deviceSessionToken, user, version: live.version + 1}
}

export const isCurrentAuthSession = (a: AuthSession, b: AuthSession): boolean =>
  a.version === b.version

export const userIdOf = (session: Pick<AuthSession, 'user'>): string | null =>
  session.user?.id ?? null

/**
 * A token renewed in the meantime leaves it the same session. A sign-out or another account doesn't,
 * and whatever was begun before them must not touch the lock that is there now.
 */
export const isSameSession = (before: AuthSession, live: AuthSession): boolean =>
  isCurrentAuthSession(before, live) ||
  (userIdOf(before) !== null && userIdOf(before) === userIdOf(live))

export const advanceAuthSessionVersion = (session: AuthSession): AuthSession => ({
  ...session,
  version: session.version + 1,
})

export const getBearerAuthorization = (token: string | null): string | null =>
  token ? `Bearer ${token}` : null

/** What the realtime socket presents when it connects. */
export const getRealtimeAuth = (accessToken: string | null, fingerprint: string) => ({
  accessToken,
  fingerprint,
})

/** When the token expires, or null when it doesn't say. */
export function getJwtExpiresAtMs(token: string | null): number | null {
  const payload = token?.split('.')[1]
  if (!payload) return null
  try {
    const base64 = payload.replace(/-/g, '+').replace(/_/g, '/')
    const claims = JSON.parse(atob(base64.padEnd(Math.ceil(base64.length / 4) * 4, '='))) as {
      exp?: unknown
    } | null
    const exp = claims?.exp
    return typeof exp === 'number' && Number.isFinite(exp) ? exp * 1000 : null
  } catch {
    return null
  }
}

export function shouldRefreshAccessToken(
  token: string | null,
  marginMs: number,
  now: number,
): boolean {
  if (!token) return false
  const expiresAt = getJwtExpiresAtMs(token)
  return expiresAt === null || expiresAt <= now + marginMs
}

/** Only these say that the service no longer knows this device; anything else may pass. */
export const isTerminalSessionRefreshStatus = (status: number): boolean =>
  status === 401 || status === 404

/** The same user got a new token while the request was under way. */
export const canRetryWithRotatedAccessToken = (sent: AuthSession, latest: AuthSession): boolean =>
  latest.version !== sent.version &&
  Boolean(latest.accessToken) &&
  Boolean(sent.user?.id) &&
  sent.user?.id === latest.user?.id

/** Whether the outcome of a refresh that began with `base` still belongs to the live session. */
export function canApplyTrustedDeviceRefresh(base: AuthSession, latest: AuthSession): boolean {
  const before = base.user?.id
  const after = latest.user?.id
  return (
    Boolean(base.deviceSessionToken) &&
    base.deviceSessionToken === latest.deviceSessionToken &&
    (!before || !after || before === after)
  )
}
