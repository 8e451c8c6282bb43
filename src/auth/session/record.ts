import {isRecord} from '../api/errors'
import type {AuthSession, UserProfile} from '../types'

export type Tokens = Pick<AuthSession, 'accessToken' | 'deviceSessionToken'>
export type SessionValues = Omit<AuthSession, 'version'>

const isTextOrMissing = (value: unknown) => value == null || typeof value === 'string'
const TEXT_FIELDS = ['email', 'name', 'firstName', 'lastName', 'avatarUrl']

const isProviderLink = (value: unknown) =>
  isRecord(value) && typeof value.provider === 'string' && isTextOrMissing(value.providerUserId)

/**
 * Validates a user profile. It needs an ID, since a captive portal also replies with status 200. Other
 * invalid fields are cleared.
 */
export function readUserProfile(value: unknown): UserProfile | null {
  if (!isRecord(value) || typeof value.id !== 'string' || value.id === '') return null
  const {authProviders: providerLinks} = value
  const invalidFields = TEXT_FIELDS.filter(field => !isTextOrMissing(value[field]))
  const areLinksValid =
    providerLinks == null || (Array.isArray(providerLinks) && providerLinks.every(isProviderLink))
  if (invalidFields.length === 0 && areLinksValid) return value as unknown as UserProfile
  return {
    ...(value as unknown as UserProfile),
    ...Object.fromEntries(invalidFields.map(field => [field, ''])),
    authProviders: Array.isArray(providerLinks) ? providerLinks.filter(isProviderLink) : [],
  }
}

/** Returns the stored tokens of a session refresh, or null if one is missing. */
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

/**
 * Returns the next session, with a new version if anything changed. Users are compared by reference, so a
 * newly fetched user always counts as a change.
 */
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

export const getSessionUserId = (session: Pick<AuthSession, 'user'>): string | null =>
  session.user?.id ?? null

/**
 * Returns whether both sessions belong to the same user, even if tokens were refreshed in between.
 * Otherwise, operations started before must not change the current lock.
 */
export const isSameSession = (before: AuthSession, live: AuthSession): boolean =>
  isCurrentAuthSession(before, live) ||
  (getSessionUserId(before) !== null && getSessionUserId(before) === getSessionUserId(live))

export const advanceAuthSessionVersion = (session: AuthSession): AuthSession => ({
  ...session,
  version: session.version + 1,
})

export const getBearerAuthorization = (token: string | null): string | null =>
  token ? `Bearer ${token}` : null

/** Returns the credentials for connecting the realtime socket. */
export const getRealtimeAuth = (accessToken: string | null, fingerprint: string) => ({
  accessToken,
  fingerprint,
})

/** Returns the token's expiry time, or null if it has none. */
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

/** Whether the status means that the service has ended the session. Any other error may be temporary. */
export const isTerminalSessionRefreshStatus = (status: number): boolean =>
  status === 401 || status === 404

/** Whether the user's access token was refreshed while the request was in flight. */
export const canRetryWithRotatedAccessToken = (sent: AuthSession, latest: AuthSession): boolean =>
  latest.version !== sent.version &&
  Boolean(latest.accessToken) &&
  Boolean(sent.user?.id) &&
  sent.user?.id === latest.user?.id

/** Whether the result of a refresh that started with `base` still applies to the current session. */
export function canApplyTrustedDeviceRefresh(base: AuthSession, latest: AuthSession): boolean {
  const before = base.user?.id
  const after = latest.user?.id
  return (
    Boolean(base.deviceSessionToken) &&
    base.deviceSessionToken === latest.deviceSessionToken &&
    (!before || !after || before === after)
  )
}
