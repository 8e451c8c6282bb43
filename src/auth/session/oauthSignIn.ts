import {systemCopy} from '@/i18n/systemCopy'
import {parseUrl} from '../api/origin'
import {getUserFacingMessage, readableReasonOrEmpty, UserFacingError} from '../api/errors'
import {
  createOAuthAuthorizationUrl,
  getOAuthRedirectUri,
  getTelegramOidcAuthorizationUrl,
  getTelegramOidcLinkCallback,
  getTelegramOidcStartPath,
} from '../oauth'
import type {ApiFetch, OAuthProvider} from '../types'
import {type SessionCore, isAuthenticated, isBootstrapping} from './core'
import type {SessionRefresher} from './sessionRefresher'
import {fireAndForget, getUserFacingMessageOrLog} from './service'
import {SIGN_IN_TIMEOUT_MS, type SignIn} from './signIn'
import {SESSION_STORAGE_KEYS} from './storage'

/** Time after starting a provider sign-in in which its callback is accepted. */
const CALLBACK_LIFETIME_MS = 30 * 60_000

export interface AuthCallbackParams {
  code: string | null
  token: string | null
  deviceSessionToken: string | null
  error: string | null
  /** True if the URL is the callback to which providers redirect. */
  isCallback: boolean
}

const fromFragment = (url: URL, name: string) =>
  new RegExp(`${name}=([^&]+)`).exec(url.hash)?.[1] ?? null

export function authCallbackFromUrl(address: string): AuthCallbackParams {
  const url = parseUrl(address)
  const query = url?.searchParams
  if (!url || !query)
    return {code: null, token: null, deviceSessionToken: null, error: null, isCallback: false}
  return {
    code: query.get('code'),
    token: query.get('access_token') ?? fromFragment(url, 'access_token'),
    deviceSessionToken:
      query.get('device_session_token') ??
      query.get('deviceSessionToken') ??
      fromFragment(url, 'device_session_token') ??
      fromFragment(url, 'deviceSessionToken'),
    error: query.get('error'),
    isCallback: url.host === 'auth-callback' || url.pathname.endsWith('/auth-callback'),
  }
}

/** Handles sign-in with a provider: opens its page in the browser and processes the callback URL. */
export function createOAuthSignIn(
  core: SessionCore,
  {signIn, refresher, apiFetch}: {signIn: SignIn; refresher: SessionRefresher; apiFetch: ApiFetch},
) {
  const {platform, storage} = core
  /**
   * Codes and tokens being processed. The same callback can arrive both from the browser and as a deep
   * link.
   */
  const handledAuthCodes = new Set<string>()
  const handledTelegramLinkUrls = new Set<string>()
  const pendingCallbackUrls: string[] = []
  const setAuthError = (lastAuthError: string) => core.set({lastAuthError})

  async function wasStartedOnThisDevice(): Promise<boolean> {
    const startedAt = Number(
      await storage.keyValueStore.getItem(SESSION_STORAGE_KEYS.providerSignInStarted),
    )
    const age = platform.clock.now() - startedAt
    return startedAt > 0 && age >= 0 && age <= CALLBACK_LIFETIME_MS
  }

  /**
   * Signs in with a callback URL. Since anybody can create such a URL, it is accepted only if a sign-in was
   * started on this device and nobody is signed in. An error text is shown only if it comes from the page
   * of `provider` that the app has opened, not from a link.
   */
  async function handleAuthCallback(address: string, provider?: OAuthProvider): Promise<void> {
    const {code, token, deviceSessionToken, error, isCallback} = authCallbackFromUrl(address)
    const credential = code ?? token ?? ''
    if (!isCallback || signIn.isSignedIn() || handledAuthCodes.has(credential)) return
    if (credential !== '') handledAuthCodes.add(credential)
    try {
      if (!(await wasStartedOnThisDevice()))
        throw new UserFacingError(systemCopy.auth.loginFinishFailed)
      if (error !== null) {
        const {loginFinishFailed, telegramCallbackFailed, providerCallbackFailed} = systemCopy.auth
        if (!provider) throw new UserFacingError(loginFinishFailed)
        const refusal = provider === 'telegram' ? telegramCallbackFailed : providerCallbackFailed
        throw new UserFacingError(refusal(readableReasonOrEmpty(error)))
      }
      if (code !== null) await signIn.exchangeAuthCode(code)
      else if (token !== null) await signIn.loginWithCallbackToken(token, deviceSessionToken)
      else throw new UserFacingError(systemCopy.auth.telegramCallbackMissing)
    } catch (failure) {
      if (!signIn.isSignedIn())
        setAuthError(getUserFacingMessageOrLog(core, failure, systemCopy.auth.loginFinishFailed))
    } finally {
      handledAuthCodes.delete(credential)
    }
  }

  /** Updates the user after Telegram was linked in the settings. */
  async function handleTelegramLink(address: string, error: string | null): Promise<void> {
    if (!isAuthenticated(core.state()) || handledTelegramLinkUrls.has(address)) return
    if (error !== null) return setAuthError(systemCopy.auth.telegramCallbackFailed(''))
    handledTelegramLinkUrls.add(address)
    await refresher.refreshUser()
    // Unlinking and linking again produces the same URL.
    handledTelegramLinkUrls.delete(address)
  }

  /** Handles each URL once, after the session has been restored and unlocked. */
  function handlePendingUrls() {
    if (isBootstrapping(core.state())) return
    for (const address of pendingCallbackUrls.splice(0)) {
      const link = getTelegramOidcLinkCallback(address)
      fireAndForget(link ? handleTelegramLink(address, link.error) : handleAuthCallback(address))
    }
  }
  core.watch(state => [isBootstrapping(state)], handlePendingUrls)

  function openUrl(address: string) {
    pendingCallbackUrls.push(address)
    handlePendingUrls()
  }

  async function startTelegram(onAuthorization: () => void): Promise<string> {
    const timeout = core.startAbortTimeout(SIGN_IN_TIMEOUT_MS)
    const path = getTelegramOidcStartPath(getOAuthRedirectUri())
    const reply = await apiFetch(path, {signal: timeout.signal}).finally(timeout.stop)
    const address = getTelegramOidcAuthorizationUrl(reply)
    if (!address) throw new UserFacingError(systemCopy.auth.telegramNoLink)
    onAuthorization()
    return address
  }

  async function startOAuthLogin(provider: OAuthProvider): Promise<void> {
    const start = {previousSessionVersion: core.session().version}
    core.oauthStart = start
    core.set({lastAuthError: null})
    let hasTelegramAddress = false
    try {
      await core.whenHydrated()
      const address =
        provider === 'telegram'
          ? await startTelegram(() => (hasTelegramAddress = true))
          : createOAuthAuthorizationUrl({
              apiUrl: platform.apiUrl,
              fingerprint: core.state().fingerprint,
              provider,
            })
      // Persisted, since the system may kill the app while the browser is in the foreground.
      await storage.writeMarker(SESSION_STORAGE_KEYS.providerSignInStarted)
      const result = await platform.authBrowser.openAuthSession(address, getOAuthRedirectUri())
      if (result.type === 'success') await handleAuthCallback(result.url, provider)
    } catch (error) {
      if ((error as {code?: unknown} | null)?.code === 'ERR_REQUEST_CANCELED') return
      const message = getUserFacingMessage(error, '')
      const copy = systemCopy.auth
      if (provider !== 'telegram') setAuthError(message || copy.loginStartFailed)
      else if (hasTelegramAddress) setAuthError(copy.telegramAuthorizationFailed(message))
      else setAuthError(copy.telegramStartFailed(message))
    } finally {
      if (core.oauthStart === start) core.oauthStart = null
    }
  }

  return {
    startOAuthLogin,

    watchLinks(): () => void {
      platform.links.getInitialUrl().then(
        address => {
          if (address) openUrl(address)
        },
        () => undefined,
      )
      return platform.links.subscribe(openUrl)
    },
  }
}
