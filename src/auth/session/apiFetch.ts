import {applyNativeClientContextHeaders} from '../api/clientHeaders'
import {retryDoubtfulRefusals} from '../api/retryDoubtfulRefusal'
import {ApiError, parseApiResponse, getHttpStatus} from '../api/errors'
import {isApiRequestUrl} from '../api/origin'
import {
  type RequestFunction,
  abortError,
  combineAbortSignals,
  getFetchRequestUrl,
  mergedHeaders,
} from '../api/request'
import {isUnlockRequired} from '../lock/isUnlockRequired'
import {enforceTimeout} from '../api/timeout'
import {TELEGRAM_SIGN_IN_START_PATH} from '../oauth'
import type {ApiFetch, AuthSession} from '../types'
import type {SessionCore} from './core'
import type {SessionTermination} from './sessionTermination'
import {
  canRetryWithRotatedAccessToken,
  getBearerAuthorization,
  getJwtExpiresAtMs,
  isCurrentAuthSession,
  getSessionUserId,
} from './record'
import type {SessionRefresher} from './sessionRefresher'
import {fireAndForget} from './service'

/**
 * Creates the interceptor for all HTTP requests. Requests to our API get device headers; a 401 starts a
 * session refresh.
 */
export function createGuardedFetch(
  core: SessionCore,
  {refreshSession}: Pick<SessionRefresher, 'refreshSession'>,
): RequestFunction {
  const {platform} = core
  return async (input, init) => {
    const {preserveSessionOnUnauthorized = false, ...options} = init ?? {}
    if (!isApiRequestUrl(getFetchRequestUrl(input), platform.apiUrl))
      return platform.request(input, options)

    const before = core.session()
    const headers = mergedHeaders(input, options)
    const authorization = headers.get('Authorization')
    const hasBearer = authorization?.startsWith('Bearer ') ?? false
    // The request was created before a sign-out or token rotation and is sent after it.
    if (hasBearer && authorization !== getBearerAuthorization(before.accessToken))
      throw abortError('Auth bearer was replaced before the request was sent')

    applyNativeClientContextHeaders(headers, core.state().fingerprint)
    const response = await platform.request(input, {...options, headers})
    if (
      response.status === 401 &&
      hasBearer &&
      !preserveSessionOnUnauthorized &&
      before.deviceSessionToken &&
      isCurrentAuthSession(before, core.session())
    ) {
      core.isSessionConfirmed = false
      fireAndForget(refreshSession())
    }
    return response
  }
}

const toRequestUrl = (path: string, apiUrl: string) =>
  /^https?:\/\//i.test(path) ? path : `${apiUrl}/${path.replace(/^\/+/, '')}`

/** `encodeURIComponent` doesn't encode dots, so an ID of "." or ".." would address another endpoint. */
const hasDotSegment = (url: string) => /\/(\.|%2e){1,2}(\/|$)/i.test(url.split(/[?#]/)[0]!)

interface ApiFetchDependencies
  extends
    Pick<SessionRefresher, 'refreshSession'>,
    Pick<SessionTermination, 'invalidateAuthSession'> {
  guardedFetch: RequestFunction
}

/**
 * Creates the function for API requests. Requests fail when the signed-in user is no longer `userId`; null
 * allows any user.
 */
export function createApiFetch(
  core: SessionCore,
  {guardedFetch, refreshSession, invalidateAuthSession}: ApiFetchDependencies,
  userId: string | null,
): ApiFetch {
  const {platform} = core

  /** Waits for the shared session refresh and returns the refreshed session. */
  async function waitForRefresh(startUserId: string | null): Promise<AuthSession> {
    if (!(await refreshSession())) throw new Error('SERVER_SESSION_UNAVAILABLE')
    const live = core.session()
    if (getSessionUserId(live) !== startUserId) throw new Error('Auth session changed')
    return live
  }

  /** Returns the session for retrying a request after a 401, or null if it can't be retried. */
  async function getRetrySession(
    sent: AuthSession,
    startUserId: string | null,
  ): Promise<AuthSession | null> {
    const latest = core.session()
    const isSameToken = latest.accessToken === sent.accessToken
    if (!isSameToken && canRetryWithRotatedAccessToken(sent, latest)) return latest
    if (!isSameToken || !latest.deviceSessionToken || getSessionUserId(latest) !== startUserId)
      return null
    core.isSessionConfirmed = false
    return waitForRefresh(startUserId)
  }

  const sendOnce: ApiFetch = async (path, options) => {
    const {preserveSessionOnUnauthorized = false, ...init} = options ?? {}
    const url = toRequestUrl(path, platform.apiUrl)
    const isOurApi = isApiRequestUrl(url, platform.apiUrl)
    // A sign-in starts without credentials, even if an old session exists.
    const isSignInStart = url.split('?')[0] === `${platform.apiUrl}${TELEGRAM_SIGN_IN_START_PATH}`
    const hasSession = isOurApi && !isSignInStart

    const startUserId = getSessionUserId(core.session())
    if (userId !== null && userId !== startUserId)
      throw abortError('Auth session was replaced before the request was sent')
    const state = core.state()
    const isSignOutRequest = userId === null && state.isSigningOut
    const isLocked = isUnlockRequired(state) || (state.isPinReauthPending && !isSignInStart)
    if (isLocked && !isSignOutRequest) throw new Error('LOCAL_UNLOCK_REQUIRED')

    let sent = core.session()
    // After a 401, the whole file would have to be sent again.
    const isUploadWithExpiredToken =
      init.body instanceof FormData &&
      (getJwtExpiresAtMs(sent.accessToken) ?? Infinity) <= platform.clock.now()
    const canRefresh = hasSession && sent.user && sent.deviceSessionToken
    if (canRefresh && !core.isSessionConfirmed) sent = await waitForRefresh(startUserId)
    else if (canRefresh && isUploadWithExpiredToken)
      // If this fails, the token may still be valid, because the device's clock can be wrong.
      sent = await waitForRefresh(startUserId).catch(() => sent)

    const {signal, dispose} = combineAbortSignals([init.signal, core.sessionSignal()])
    const send = async () => {
      const headers = new Headers(init.headers)
      if (!headers.has('Accept')) headers.set('Accept', 'application/json')
      if (typeof init.body === 'string' && init.body !== '' && !headers.has('Content-Type'))
        headers.set('Content-Type', 'application/json')
      headers.delete('Cookie')
      headers.delete('Authorization')
      const authorization = getBearerAuthorization(sent.accessToken)
      if (hasSession && authorization) headers.set('Authorization', authorization)
      const response = await guardedFetch(url, {
        ...init,
        headers,
        signal,
        credentials: 'omit',
        preserveSessionOnUnauthorized: true,
      })
      return parseApiResponse(response)
    }

    try {
      try {
        return await send()
      } catch (error) {
        const canRetry =
          getHttpStatus(error) === 401 && hasSession && !preserveSessionOnUnauthorized
        const next = canRetry ? await getRetrySession(sent, startUserId) : null
        if (!next) throw error
        sent = next
        return await send()
      }
    } catch (error) {
      const endsSession =
        getHttpStatus(error) === 401 &&
        hasSession &&
        !preserveSessionOnUnauthorized &&
        // Without an access token there was no session that could have expired.
        Boolean(sent.accessToken) &&
        !sent.deviceSessionToken &&
        isCurrentAuthSession(sent, core.session())
      if (endsSession) await invalidateAuthSession(sent)
      throw error
    } finally {
      dispose()
    }
  }
  const send = enforceTimeout(retryDoubtfulRefusals(sendOnce), platform.clock)
  return async (path, options) => {
    if (hasDotSegment(path)) throw new ApiError(404, 'No record has such an id')
    return send(path, options)
  }
}
