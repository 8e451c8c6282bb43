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

/** The form waits for the reply: a silent service must not keep its buttons shut for good. */
export const SIGN_IN_TIMEOUT_MS = 60_000

const BEARER_TRANSPORT = {'x-auth-transport': 'bearer'}

interface Tokens {
  accessToken: string
  deviceSessionToken: string | null
}

/** Fragment values stay encoded in the address; broken encoding is taken as it stands. */
export function safeDecodeURIComponent(text: string): string {
  try {
    return decodeURIComponent(text)
  } catch {
    return text
  }
}

/** Every way of signing in ends here: stored first, then live. */
export function createSignIn(
  core: SessionCore,
  {callService, ending}: {callService: CallService; ending: SessionTermination},
) {
  const {platform, storage} = core
  const inTurn = createSerialQueue()

  /** Somebody is signed in, or will be as soon as the session is unlocked or confirmed. */
  function isSignedIn(): boolean {
    const state = core.state()
    if (state.isPinReauthPending) return false
    return hasToken(state) && (state.session.user !== null || isBootstrapping(state))
  }

  /**
   * Sends the device's language and time zone to the account's settings at each sign-in, later only when
   * the device's own have changed, so that choices made on other devices stay. Returns the language that
   * the account now has from this device, or null when the request failed.
   */
  const syncUserSettings = (
    accessToken: string,
    userId: string | undefined,
    isFresh: boolean,
  ): Promise<AppLocale | null> =>
    inTurn(async () => {
      const limit = core.startAbortTimeout(REQUEST_TIMEOUT_MS)
      const {keyValueStore} = storage
      try {
        const device = {lang: platform.getLanguage(), timezone: platform.getTimeZone()}
        if (isFresh) await keyValueStore.removeItem(SESSION_STORAGE_KEYS.sentDeviceSettings)
        // Without a user in the reply, the session check loads the user and syncs again.
        if (!userId) return null
        const stored = await keyValueStore.getItem(SESSION_STORAGE_KEYS.sentDeviceSettings)
        const sent = (stored ? JSON.parse(stored) : {}) as Partial<typeof device>
        const isLanguageNew = sent.lang !== device.lang && !platform.hasChosenLanguage(userId)
        const body = {
          ...(isLanguageNew && {lang: device.lang}),
          ...(sent.timezone !== device.timezone && {timezone: device.timezone}),
        }
        if (Object.keys(body).length === 0) return device.lang
        const {signal} = limit
        await parseApiResponse(
          await callService('/user-settings', {method: 'PATCH', body, accessToken, signal}),
        )
        await keyValueStore.setItem(SESSION_STORAGE_KEYS.sentDeviceSettings, JSON.stringify(device))
        return device.lang
      } catch {
        // Retried when the app returns to the foreground or loads the user.
        return null
      } finally {
        limit.stop()
      }
    })

  /** Makes the tokens live without a user yet, which ends the requests of a previous one. */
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
        await ending.operations.clearAccessToken().catch(() => undefined)
      throw new Error('The session could not be stored', {cause: error})
    }
    return pending
  }

  function finishFreshSession(tokens: Tokens, user: UserProfile | null): AuthSession {
    const committed = core.commitAuthSession({...tokens, user})
    core.isSessionConfirmed = true
    core.set({
      ...lockAfterFreshSignIn(core.state()),
      // Without a user in the reply the session check loads it.
      sessionCheckDone: user !== null,
      isUserLoading: user === null,
      lastAuthError: null,
    })
    // The sign-in that was started here has been used up: its address can't sign in again.
    storage.keyValueStore
      .removeItem(SESSION_STORAGE_KEYS.providerSignInStarted)
      .catch(() => undefined)
    return committed
  }

  /** The session check would start a refresh in the middle and replace the tokens being stored. */
  async function holdSessionCheck<Result>(signIn: () => Promise<Result>): Promise<Result> {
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
    // The user may have been loaded since the refresh began.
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
    return holdSessionCheck(async () => {
      // The one behind the forgotten PIN, whose tokens go now.
      if (core.state().isPinReauthPending) await ending.signOutFromService()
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

  /** Signs in with the tokens that a provider's callback brought. */
  async function loginWithCallbackToken(
    token: string,
    deviceToken: string | null,
  ): Promise<boolean> {
    const accessToken = safeDecodeURIComponent(token).trim()
    if (!accessToken) throw new UserFacingError(systemCopy.auth.noAccessToken)
    const deviceSessionToken = safeDecodeURIComponent(deviceToken ?? '').trim() || null
    const tokens = {accessToken, deviceSessionToken}
    if (isSignedIn()) return false
    return holdSessionCheck(async () => {
      const pending = await beginFreshSession(tokens)
      const isPending = () => isCurrentAuthSession(pending, core.session())
      const limit = core.startAbortTimeout(SIGN_IN_TIMEOUT_MS)
      try {
        const response = await callService('/users/me', {accessToken, signal: limit.signal})
        const user = readUserProfile(await parseApiResponse(response))
        if (!user) throw new UserFacingError(systemCopy.auth.userLoadFailed)
        if (!isPending()) return false
        await syncUserSettings(accessToken, user.id, true)
        if (!isPending()) return false
        finishFreshSession(tokens, user)
        return true
      } catch (error) {
        if (error instanceof ApiError && error.status === 401) {
          await ending.invalidateAuthSession(pending)
          return false
        }
        if (isPending()) core.set({sessionCheckDone: true, isUserLoading: false})
        throw error
      } finally {
        limit.stop()
      }
    })
  }

  /** Sends a sign-in request and returns how to sign in with its reply. */
  async function post(path: string, body: Record<string, unknown>, headers = {}) {
    await core.whenHydrated()
    const limit = core.startAbortTimeout(SIGN_IN_TIMEOUT_MS)
    try {
      const {signal} = limit
      const response = await callService(path, {method: 'POST', body, headers, signal})
      const reply = await parseApiResponse(response)
      return {reply, signIn: () => completeLogin(reply, response.headers.get('x-access-token'))}
    } catch (error) {
      // Told like any other failure of the connection.
      throw limit.hasPassed() ? new TypeError('No answer') : error
    } finally {
      limit.stop()
    }
  }

  async function confirmAddress(token: string): Promise<void> {
    const body = {token, authTransport: 'bearer'}
    const {signIn} = await post('/auth/confirm/email', body, BEARER_TRANSPORT)
    // The address is confirmed in any case, but no link takes the place of a signed-in session.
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

    /** A token works once, and its screen asks again when it is mounted anew for the new user. */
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
      // Somebody may have signed in by hand while the service was answering.
      if (!isSignedIn()) await signIn()
    },
  }
}

export type SignIn = ReturnType<typeof createSignIn>
