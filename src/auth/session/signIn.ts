import type {AppLocale} from '@/i18n/locale'
import {systemCopy} from '@/i18n/systemCopy'
import {createSerialQueue} from '@/platform/createSerialQueue'
import {ApiError, parseApiResponse, UserFacingError} from '../api/errors'
import type {AuthContextValue, AuthSession, UserProfile} from '../types'
import {type SessionCore, hasToken, isBootstrapping} from './core'
import type {SessionTermination} from './sessionTermination'
import {DISABLED_LOCK_STATE, lockAfterFreshSignIn} from './lockState'
import {canApplyTrustedDeviceRefresh, isCurrentAuthSession, readUserProfile} from './record'
import {type CallService, REQUEST_TIMEOUT_MS, readSessionReply} from './service'
import {SESSION_STORAGE_KEYS} from './storage'

/** Timeout of sign-in requests, during which the form is disabled. */
export const SIGN_IN_TIMEOUT_MS = 60_000

const BEARER_TRANSPORT = {'x-auth-transport': 'bearer'}

interface Tokens {
  accessToken: string
  deviceSessionToken: string | null
}

/** Decodes a value from a URL fragment. Returns invalid encoding unchanged. */
export function safeDecodeURIComponent(text: string): string {
  try {
    return decodeURIComponent(text)
  } catch {
    return text
  }
}

/** All ways of signing in use this module. It stores the tokens first and then makes the session live. */
export function createSignIn(
  core: SessionCore,
  {callService, termination}: {callService: CallService; termination: SessionTermination},
) {
  const {platform, storage} = core
  const runInSequence = createSerialQueue()

  /**
   * Returns true if a user is signed in, or will be after the app is unlocked or the session is confirmed.
   */
  function isSignedIn(): boolean {
    const state = core.state()
    if (state.isPinReauthPending) return false
    return hasToken(state) && (state.session.user !== null || isBootstrapping(state))
  }

  /**
   * Sends the device's language and time zone to the account's settings, at each sign-in and later only
   * when they have changed on the device. This keeps choices made on other devices. Returns the language
   * sent, or null if the request failed.
   */
  const syncUserSettings = (
    accessToken: string,
    userId: string | undefined,
    isFresh: boolean,
  ): Promise<AppLocale | null> =>
    runInSequence(async () => {
      const timeout = core.startAbortTimeout(REQUEST_TIMEOUT_MS)
      const {keyValueStore} = storage
      try {
        const device = {lang: platform.getLanguage(), timezone: platform.getTimeZone()}
        if (isFresh) await keyValueStore.removeItem(SESSION_STORAGE_KEYS.sentDeviceSettings)
        // If the reply has no user, the session check loads the user and calls this function again.
        if (!userId) return null
        const stored = await keyValueStore.getItem(SESSION_STORAGE_KEYS.sentDeviceSettings)
        if (stored === JSON.stringify(device)) return device.lang
        const sent = (stored ? JSON.parse(stored) : {}) as Partial<typeof device>
        const isLanguageNew = sent.lang !== device.lang && !platform.hasChosenLanguage(userId)
        const body = {
          ...(isLanguageNew && {lang: device.lang}),
          ...(sent.timezone !== device.timezone && {timezone: device.timezone}),
        }
        const {signal} = timeout
        if (Object.keys(body).length > 0)
          await parseApiResponse(
            await callService('/user-settings', {method: 'PATCH', body, accessToken, signal}),
          )
        await keyValueStore.setItem(SESSION_STORAGE_KEYS.sentDeviceSettings, JSON.stringify(device))
        return device.lang
      } catch {
        // The settings are sent again when the app returns to the foreground or loads the user.
        return null
      } finally {
        timeout.stop()
      }
    })

  /** Starts a session without a user yet. This aborts the requests of the previous user. */
  async function beginFreshSession(tokens: Tokens): Promise<AuthSession> {
    core.isSessionConfirmed = false
    const pending = core.commitAuthSession({...tokens, user: null})
    core.set({sessionCheckDone: false, isUserLoading: true, lastAuthError: null})
    try {
      await storage.enqueueStorageWrite(async () => {
        await storage.persistFingerprint(core.state().fingerprint)
        await storage.persistBearerSessionPair(tokens.accessToken, tokens.deviceSessionToken, true)
      })
    } catch (error) {
      if (isCurrentAuthSession(pending, core.session()))
        await termination.operations.clearAccessToken().catch(() => undefined)
      throw new Error('The session could not be stored', {cause: error})
    }
    return pending
  }

  function finishFreshSession(tokens: Tokens, user: UserProfile | null): AuthSession {
    const committed = core.commitAuthSession({...tokens, user})
    core.isSessionConfirmed = true
    core.set({
      ...lockAfterFreshSignIn(core.state()),
      // If the reply has no user, the session check loads it.
      sessionCheckDone: user !== null,
      isUserLoading: user === null,
      lastAuthError: null,
    })
    // Removed so that the callback URL can't be used for a second sign-in.
    storage.keyValueStore
      .removeItem(SESSION_STORAGE_KEYS.providerSignInStarted)
      .catch(() => undefined)
    return committed
  }

  /** Pauses the session check, because a refresh would replace the tokens that the sign-in is storing. */
  async function withoutSessionCheck<Result>(signIn: () => Promise<Result>): Promise<Result> {
    core.set({signInsRunning: core.state().signInsRunning + 1})
    try {
      return await signIn()
    } finally {
      core.set({signInsRunning: core.state().signInsRunning - 1})
    }
  }

  async function applyRefresh(
    base: AuthSession,
    tokens: Tokens,
    user: UserProfile | null,
  ): Promise<AuthSession | null> {
    await storage.enqueueStorageWrite(() =>
      storage.persistBearerSessionPair(tokens.accessToken, tokens.deviceSessionToken, false),
    )
    const live = core.session()
    if (!canApplyTrustedDeviceRefresh(base, live)) return null
    // The user may have been loaded while the refresh was in flight.
    const committed = core.commitAuthSession({...tokens, user: user ?? live.user})
    core.isSessionConfirmed = true
    core.set({
      sessionCheckDone: committed.user !== null,
      isUserLoading: committed.user === null,
      lastAuthError: null,
    })
    return committed
  }

  function applySignIn(tokens: Tokens, user: UserProfile | null): Promise<AuthSession | null> {
    return withoutSessionCheck(async () => {
      // After "Forgot PIN", the locked session is still live. Sign it out before its tokens are replaced.
      if (core.state().isPinReauthPending) await termination.signOutFromService()
      const pending = await beginFreshSession(tokens)
      const isReplaced = !isCurrentAuthSession(pending, core.session())
      return isReplaced ? null : finishFreshSession(tokens, user)
    })
  }

  async function completeLogin(
    reply: unknown,
    headerToken: string | null,
    base?: AuthSession,
  ): Promise<boolean> {
    if (base && !canApplyTrustedDeviceRefresh(base, core.session())) return false
    const {accessToken: bodyToken, deviceSessionToken, user} = readSessionReply(reply)
    const accessToken = bodyToken ?? headerToken?.trim()
    if (!accessToken) throw new UserFacingError(systemCopy.auth.noAccessToken)
    if (base && !deviceSessionToken) throw new Error('AUTH_REFRESH_INVALID_RESPONSE')

    const tokens = {accessToken, deviceSessionToken}
    const committed = await (base ? applyRefresh(base, tokens, user) : applySignIn(tokens, user))
    if (!committed) return false
    await syncUserSettings(accessToken, committed.user?.id, !base)
    const live = core.session()
    return (
      isCurrentAuthSession(committed, live) ||
      (Boolean(committed.user) &&
        committed.user?.id === live.user?.id &&
        committed.deviceSessionToken === live.deviceSessionToken)
    )
  }

  /** Signs in with the tokens in a provider's callback URL. */
  async function loginWithCallbackToken(
    token: string,
    deviceToken: string | null,
  ): Promise<boolean> {
    const accessToken = safeDecodeURIComponent(token).trim()
    if (!accessToken) throw new UserFacingError(systemCopy.auth.noAccessToken)
    const deviceSessionToken = safeDecodeURIComponent(deviceToken ?? '').trim() || null
    const tokens = {accessToken, deviceSessionToken}
    if (isSignedIn()) return false
    return withoutSessionCheck(async () => {
      const pending = await beginFreshSession(tokens)
      const isPending = () => isCurrentAuthSession(pending, core.session())
      const timeout = core.startAbortTimeout(SIGN_IN_TIMEOUT_MS)
      try {
        const response = await callService('/users/me', {accessToken, signal: timeout.signal})
        const user = readUserProfile(await parseApiResponse(response))
        if (!user) throw new UserFacingError(systemCopy.auth.userLoadFailed)
        if (!isPending()) return false
        await syncUserSettings(accessToken, user.id, true)
        if (!isPending()) return false
        finishFreshSession(tokens, user)
        return true
      } catch (error) {
        if (error instanceof ApiError && error.status === 401) {
          await termination.invalidateAuthSession(pending)
          return false
        }
        if (isPending()) core.set({sessionCheckDone: true, isUserLoading: false})
        throw error
      } finally {
        timeout.stop()
      }
    })
  }

  /** Sends a sign-in request. Returns the reply and a function that signs in with it. */
  async function post(path: string, body: Record<string, unknown>, headers = {}) {
    await core.whenHydrated()
    const timeout = core.startAbortTimeout(SIGN_IN_TIMEOUT_MS)
    try {
      const {signal} = timeout
      const response = await callService(path, {method: 'POST', body, headers, signal})
      const reply = await parseApiResponse(response)
      return {reply, signIn: () => completeLogin(reply, response.headers.get('x-access-token'))}
    } catch (error) {
      // A timeout is handled like a lost connection.
      throw timeout.hasPassed() ? new TypeError('No answer') : error
    } finally {
      timeout.stop()
    }
  }

  async function confirmAddress(token: string): Promise<void> {
    const body = {token, authTransport: 'bearer'}
    const {signIn} = await post('/auth/confirm/email', body, BEARER_TRANSPORT)
    // The email is verified in any case, but a link never replaces a signed-in session.
    if (!isSignedIn()) await signIn()
  }
  const confirmations = new Map<string, Promise<void>>()

  const operations: Pick<
    AuthContextValue,
    | 'loginWithEmail'
    | 'registerWithEmail'
    | 'resendEmailVerification'
    | 'confirmEmail'
    | 'saveAccessToken'
  > = {
    async loginWithEmail(email, password) {
      const body = {email, password, authTransport: 'bearer'}
      const {signIn} = await post('/auth/login/email', body, BEARER_TRANSPORT)
      await signIn()
    },

    async registerWithEmail({email, password, name}) {
      const body = {
        email,
        password,
        ...(name?.trim() && {name: name.trim()}),
        authTransport: 'bearer',
      }
      const {reply} = await post('/auth/register/email', body, BEARER_TRANSPORT)
      const registered = (reply as {email?: unknown} | null | undefined)?.email
      return typeof registered === 'string' ? {email: registered} : undefined
    },

    async resendEmailVerification(email) {
      await post('/auth/resend-email-verification', {email})
    },

    /**
     * Returns the request in flight for the same token. The token is valid only once, but the screen
     * remounts for the new user and sends it again.
     */
    confirmEmail(token) {
      const running =
        confirmations.get(token) ?? confirmAddress(token).finally(() => confirmations.delete(token))
      confirmations.set(token, running)
      return running
    },

    async saveAccessToken(token, {verify = true} = {}) {
      const accessToken = token.trim()
      if (accessToken) {
        const {deviceSessionToken, user} = core.session()
        core.commitAuthSession({accessToken, deviceSessionToken, user})
        if (verify) core.set({sessionCheckDone: false, isUserLoading: user === null})
        return storage.enqueueStorageWrite(async () => {
          await storage.removeSignOutMarkers()
          await storage.setAccessTokenSecret(accessToken)
        })
      }
      core.commitAuthSession({accessToken: null, deviceSessionToken: null, user: null})
      core.set({sessionCheckDone: true, isUserLoading: false, ...DISABLED_LOCK_STATE})
      return storage.enqueueStorageWrite(storage.removeCredentials)
    },
  }

  return {
    operations,
    completeLogin,
    syncUserSettings,
    loginWithCallbackToken,
    isSignedIn,
    async exchangeAuthCode(code: string): Promise<void> {
      const {signIn} = await post('/auth/exchange', {code})
      // The user may have signed in with email while the request was in flight.
      if (!isSignedIn()) await signIn()
    },
  }
}

export type SignIn = ReturnType<typeof createSignIn>
