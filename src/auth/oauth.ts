import {getApiLocale} from '@/i18n/locale'
import {systemCopy} from '@/i18n/systemCopy'
import {isPrivateProviderHost, parseUrl} from './api/origin'
import {APPLE_CLIENT_ID, GOOGLE_CLIENT_ID, isNativeRelease} from './api/settings'
import {UserFacingError} from './api/errors'
import type {OAuthProvider} from './types'

/** The deep link to which sign-in providers redirect. */
export const NATIVE_AUTH_REDIRECT_URI = 'tandeomobile://auth-callback'
export const TELEGRAM_SIGN_IN_START_PATH = '/auth/login/telegram/oidc/start'
const TELEGRAM_LINK_START_PATH = '/auth/link/telegram/oidc/start'

interface OAuthProviderEntry {
  id: OAuthProvider
  /** A getter, since the language can change. */
  readonly label: string
}

const providerEntry = (id: OAuthProvider): OAuthProviderEntry => ({
  id,
  get label() {
    return systemCopy.nativeAuth[id]
  },
})

export const oauthProviders: readonly OAuthProviderEntry[] = [
  providerEntry('google'),
  providerEntry('telegram'),
  providerEntry('apple'),
]

export const getOAuthRedirectUri = (): string => NATIVE_AUTH_REDIRECT_URI

export const getOAuthProviderClientId = (provider: OAuthProvider): string =>
  provider === 'google' ? GOOGLE_CLIENT_ID : APPLE_CLIENT_ID

/** Providers with a button on the sign-in screen. */
export const getConfiguredOAuthProviders = (): OAuthProviderEntry[] =>
  oauthProviders.filter(({id}) => id === 'telegram' || getOAuthProviderClientId(id) !== '')

/** Providers that the sign-in screen lists as not set up. */
export const getUnavailableOAuthProviders = (): OAuthProviderEntry[] =>
  oauthProviders.filter(({id}) => id === 'google' && getOAuthProviderClientId(id) === '')

/** Returns the `state` parameter, which the provider passes on to the service. */
const oauthState = (fingerprint: string, redirectUri: string) =>
  encodeURIComponent(
    JSON.stringify({
      fingerprint,
      authTransport: 'bearer',
      responseMode: 'code',
      native: true,
      redirectUri,
      locale: getApiLocale(),
    }),
  )

export function createOAuthAuthorizationUrl({
  apiUrl,
  fingerprint,
  provider,
  redirectUri = NATIVE_AUTH_REDIRECT_URI,
}: {
  apiUrl: string
  fingerprint: string
  provider: OAuthProvider
  redirectUri?: string
}): string {
  const clientId = getOAuthProviderClientId(provider)
  const copy = systemCopy.nativeAuth
  if (apiUrl === '') throw new UserFacingError(copy.apiUrlMissing)
  const api = parseUrl(apiUrl)
  if (!api) throw new UserFacingError(copy.badApiUrl)
  // A local build uses the local service over HTTP.
  if (isNativeRelease && (api.protocol !== 'https:' || isPrivateProviderHost(api.hostname)))
    throw new UserFacingError(copy.needsHttps)
  if (fingerprint === '') throw new UserFacingError(copy.fingerprintNotReady)
  if (clientId === '') throw new UserFacingError(copy.clientIdMissing(provider))

  const state = oauthState(fingerprint, redirectUri)
  const serviceRoot = `${api.protocol}//${api.host}`
  if (provider === 'google') {
    const query = new URLSearchParams([
      ['client_id', clientId],
      ['redirect_uri', `${serviceRoot}/auth/login/google`],
      ['response_type', 'code'],
      ['scope', 'openid email profile'],
      ['state', state],
    ])
    return `https://accounts.google.com/o/oauth2/v2/auth?${query}`
  }
  const query = new URLSearchParams([
    ['response_type', 'code'],
    ['response_mode', 'form_post'],
    ['client_id', clientId],
    ['redirect_uri', `${serviceRoot}/auth/login/apple`],
    ['state', state],
    ['scope', 'name email'],
    ['prompt', 'consent'],
  ])
  return `https://appleid.apple.com/auth/authorize?${query}`
}

const withRedirectUri = (path: string, redirectUri: string) =>
  `${path}?${new URLSearchParams({redirectUri})}`

export const getTelegramOidcStartPath = (redirectUri: string): string =>
  withRedirectUri(TELEGRAM_SIGN_IN_START_PATH, redirectUri)

export const getTelegramOidcLinkStartPath = (redirectUri: string): string =>
  withRedirectUri(TELEGRAM_LINK_START_PATH, redirectUri)

/** Returns the authorization URL in a start path's reply, or null if there is no https URL. */
export function getTelegramOidcAuthorizationUrl(reply: unknown): string | null {
  let candidate = reply
  if (typeof reply === 'object' && reply !== null) {
    const {authorizationUrl, url, authUrl} = reply as Record<string, unknown>
    candidate = authorizationUrl || url || authUrl
  }
  const address = typeof candidate === 'string' ? parseUrl(candidate) : null
  return address?.protocol === 'https:' ? address.href : null
}

/** Returns the result of linking Telegram to the signed-in account, or null for any other URL. */
export function getTelegramOidcLinkCallback(
  url: string | null | undefined,
): {error: string | null} | null {
  const query = parseUrl(url ?? '')?.searchParams
  return query?.get('telegramLink') === 'callback' ? {error: query.get('error')} : null
}
