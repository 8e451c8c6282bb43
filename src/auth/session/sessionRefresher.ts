import type {AppLocale} from '@/i18n/locale'
import {systemCopy} from '@/i18n/systemCopy'
import {retryDoubtfulRefusal} from '../api/retryDoubtfulRefusal'
import {
  ApiError,
  getApiErrorCode,
  getHttpStatus,
  hasJsonPayload,
  parseApiResponse,
  UserFacingError,
} from '../api/errors'
import {combineAbortSignals} from '../api/request'
import type {ApiFetch, AuthSession} from '../types'
import {type SessionCore, type SessionState, isSessionLocked} from './core'
import type {SessionTermination} from './sessionTermination'
import {
  canApplyTrustedDeviceRefresh,
  isCurrentAuthSession,
  isTerminalSessionRefreshStatus,
  readUserProfile,
  shouldRefreshAccessToken,
  getSessionUserId,
} from './record'
import {type CallService, REQUEST_TIMEOUT_MS, getUserFacingMessageOrLog} from './service'
import type {SignIn} from './signIn'

/** The socket refreshes tokens that expire sooner, because the service would soon disconnect it. */
const REALTIME_MARGIN_MS = 90_000

const isTerminalRefusal = (error: unknown): error is ApiError =>
  error instanceof ApiError && isTerminalSessionRefreshStatus(error.status)

/** Locked sessions are not refreshed, except during a sign-out, whose requests need a valid token. */
const canRefreshSession = (state: SessionState) => !isSessionLocked(state) || state.isSigningOut

interface InFlightRefresh {
  /** The token being refreshed. After a new sign-in, this refresh no longer applies. */
  deviceSessionToken: string | null
  outcome: Promise<boolean>
}

/** Refreshes the session's tokens, one refresh at a time, and the user record. */
export function createSessionRefresher(
  core: SessionCore,
  {
    callService,
    apiFetch,
    signIn,
    termination,
  }: {
    callService: CallService
    apiFetch: ApiFetch
    signIn: SignIn
    termination: SessionTermination
  },
) {
  const {platform, storage} = core
  let inFlightRefresh: InFlightRefresh | null = null

  function refreshSession(): Promise<boolean> {
    if (!canRefreshSession(core.state())) return Promise.resolve(false)
    const {deviceSessionToken} = core.session()
    if (!deviceSessionToken) return refreshUser()
    if (inFlightRefresh?.deviceSessionToken === deviceSessionToken) return inFlightRefresh.outcome
    const running: InFlightRefresh = {
      deviceSessionToken,
      outcome: platform.browserTabs.runExclusive('tandeo-session-refresh', async () => {
        const session = await syncSessionFromStorage()
        if (!session) return false
        running.deviceSessionToken = session.deviceSessionToken
        return runRefresh(session)
      }),
    }
    inFlightRefresh = running
    const clearInFlightRefresh = () => {
      if (inFlightRefresh === running) inFlightRefresh = null
    }
    running.outcome.then(clearInFlightRefresh, clearInFlightRefresh)
    return running.outcome
  }

  /**
   * Reads the stored session, since another browser tab may have refreshed the tokens, which invalidates
   * the ones in memory. If that tab has signed out or changed the user, this tab reloads.
   */
  async function syncSessionFromStorage(): Promise<AuthSession | null> {
    const before = core.session()
    const stored = await storage.enqueueStorageWrite(storage.getSession).catch(() => null)
    const live = core.session()
    if (!canRefreshSession(core.state()) || live.deviceSessionToken !== before.deviceSessionToken)
      return null
    const token = stored?.deviceSessionToken
    // If reading fails, there is no token either, but that isn't a sign-out. While a sign-out in another
    // tab is in progress, the token is still stored.
    const hasEnded = stored?.isSignedOut && !core.state().isSigningOut
    if (!hasEnded) {
      if (!token || token === live.deviceSessionToken) return live
      if (getSessionUserId(stored) === getSessionUserId(live))
        return core.commitAuthSession({...stored, user: live.user})
    }
    platform.browserTabs.restart()
    return null
  }

  async function runRefresh(before: AuthSession): Promise<boolean> {
    const timeout = core.startAbortTimeout(REQUEST_TIMEOUT_MS)
    const {signal, dispose} = combineAbortSignals([timeout.signal, core.refreshSignal()])
    let response: Response | undefined
    const renew = async () => {
      response = await callService('/auth/session/refresh', {
        method: 'POST',
        body: {deviceSessionToken: before.deviceSessionToken},
        signal,
      })
      return parseApiResponse(response)
    }
    const readUser = async () => {
      const accessToken = before.accessToken ?? undefined
      return parseApiResponse(await callService('/users/me', {accessToken, signal}))
    }
    // A 404 with JSON comes from the service and means that the session has ended, perhaps because the
    // account was deleted.
    const isDoubtful = (error: unknown) => getHttpStatus(error) === 404 && !hasJsonPayload(error)
    try {
      core.set({lastAuthError: null})
      const reply = await retryDoubtfulRefusal(renew, readUser, isDoubtful)
      if (!canApplyTrustedDeviceRefresh(before, core.session())) return false
      return await signIn.completeLogin(reply, null, before)
    } catch (error) {
      if (!isCurrentAuthSession(before, core.session())) return false
      if (isTerminalRefusal(error)) {
        await endRejectedSession(before, error, response)
        return false
      }
      // The service may be unreachable for long, so the stored session stays usable.
      if (before.user && before.accessToken) core.isSessionConfirmed = true
      core.set({
        sessionCheckDone: true,
        lastAuthError: timeout.hasPassed()
          ? systemCopy.auth.serverTimeout
          : getUserFacingMessageOrLog(core, error, systemCopy.auth.sessionRestoreFailed),
      })
      return false
    } finally {
      timeout.stop()
      dispose()
      const live = core.session()
      if (isCurrentAuthSession(before, live) || core.isSessionConfirmed)
        core.set({isUserLoading: !live.user && core.isSessionConfirmed})
    }
  }

  async function endRejectedSession(before: AuthSession, error: ApiError, response?: Response) {
    core.set({sessionCheckDone: true})
    platform.warn('[auth] session invalidated by terminal refresh response', {
      status: error.status,
      code: getApiErrorCode(error),
      correlationId:
        response?.headers.get('x-correlation-id') ?? response?.headers.get('x-request-id') ?? null,
    })
    await termination.invalidateAuthSession(before)
  }

  /** Returns whether a response to a request sent with session `before` still applies. */
  function isStillValid(before: AuthSession): boolean {
    const live = core.session()
    return before.deviceSessionToken
      ? canApplyTrustedDeviceRefresh(before, live)
      : isCurrentAuthSession(before, live)
  }

  async function refreshUser(): Promise<boolean> {
    const before = core.session()
    if (isSessionLocked(core.state())) return false
    if (!before.accessToken) {
      core.set({sessionCheckDone: true, isUserLoading: false})
      return false
    }
    // Only the first load shows a loading state. An update of the user keeps the current screen.
    core.set({isUserLoading: before.user === null, lastAuthError: null})
    const timeout = core.startAbortTimeout(REQUEST_TIMEOUT_MS)
    try {
      const user = readUserProfile(await apiFetch('/users/me', {signal: timeout.signal}))
      if (!user) throw new UserFacingError(systemCopy.auth.userLoadFailed)
      const {accessToken} = core.session()
      if (!isStillValid(before) || !accessToken) return false
      await signIn.syncUserSettings(accessToken, user.id, false)
      const live = core.session()
      if (!isStillValid(before) || !live.accessToken) return false
      // The user record changed while the request was in flight, so the response may be stale.
      if (before.user && live.user !== before.user) return await refreshUser()
      core.commitAuthSession({...live, user})
      core.isSessionConfirmed = true
      core.set({sessionCheckDone: true})
      return true
    } catch (error) {
      if (!isStillValid(before)) return false
      core.set({
        sessionCheckDone: true,
        lastAuthError: timeout.hasPassed()
          ? systemCopy.auth.serverTimeoutLogin
          : getUserFacingMessageOrLog(core, error, systemCopy.auth.userLoadFailed),
      })
      return false
    } finally {
      timeout.stop()
      const hasSameToken = core.session().accessToken === before.accessToken
      if (before.deviceSessionToken ? isStillValid(before) : hasSameToken)
        core.set({isUserLoading: false})
    }
  }

  async function getRealtimeAccessToken(): Promise<string | null> {
    if (isSessionLocked(core.state())) return null
    if (!core.session().deviceSessionToken) return core.session().accessToken
    const session = await syncSessionFromStorage()
    if (!session) return null
    const {accessToken} = session
    if (
      accessToken &&
      !shouldRefreshAccessToken(accessToken, REALTIME_MARGIN_MS, platform.clock.now())
    )
      return accessToken
    const wasConfirmed = core.isSessionConfirmed
    core.isSessionConfirmed = false
    const isRefreshed = await refreshSession()
    const live = core.session()
    if (!isRefreshed && live.user && live.accessToken) core.isSessionConfirmed = wasConfirmed
    return isSessionLocked(core.state()) ? null : live.accessToken
  }

  /** Refreshes the session if needed, then sends a changed device language. See `syncUserSettings`. */
  async function syncDeviceSettings(): Promise<AppLocale | null> {
    const accessToken = await getRealtimeAccessToken()
    if (!accessToken) return null
    return signIn.syncUserSettings(accessToken, core.session().user?.id, false)
  }

  return {refreshSession, refreshUser, getRealtimeAccessToken, syncDeviceSettings}
}

export type SessionRefresher = ReturnType<typeof createSessionRefresher>
