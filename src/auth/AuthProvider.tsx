import {router, usePathname} from 'expo-router'
import {type ReactNode, createContext, use, useEffect, useSyncExternalStore} from 'react'
import {getChosenLanguage} from '@/i18n/chosenLanguage'
import {i18n} from '@/i18n/i18n'
import {type AppLocale, getApiLocale, getAppLocale, getDeviceTimeZone} from '@/i18n/locale'
import {appState} from '@/platform/appState'
import {biometrics} from '@/platform/biometrics'
import {systemClock} from '@/platform/clock'
import {deviceCrypto} from '@/platform/crypto'
import {keyValueStore} from '@/platform/keyValue'
import {links} from '@/platform/links'
import {secureStore} from '@/platform/secureStore'
import {browserTabs} from '@/platform/browserTabs'
import {normalizeApiUrl} from './api/errors'
import {getConfiguredApiUrl} from './api/origin'
import {providerBrowser} from './api/providerBrowser'
import {installRequestInterceptor} from './api/request'
import {AUTH_ORIGIN} from './api/settings'
import type {SessionPlatform} from './session/core'
import {type Session, createSession} from './session/session'
import type {AuthContextValue} from './types'

providerBrowser.completePendingSession()

type EndPushNotifications = SessionPlatform['endPushNotifications']

const nothingToEnd = async () => {}

let appSession: Session | undefined
let endPushNotifications: EndPushNotifications = nothingToEnd

/** Returns the app's only session. The first call creates it, before any request is sent. */
function getAppSession(): Session {
  if (appSession) return appSession
  appSession = createSession({
    apiUrl: getConfiguredApiUrl(),
    authOrigin: normalizeApiUrl(AUTH_ORIGIN),
    secureStore,
    keyValueStore,
    crypto: deviceCrypto,
    clock: systemClock,
    biometrics,
    authBrowser: providerBrowser,
    links,
    appState,
    browserTabs,
    request: (input, init) => fetch(input, init),
    navigation: router,
    getLanguage: getApiLocale,
    hasChosenLanguage: userId => getChosenLanguage(userId, getAppLocale()) !== null,
    getTimeZone: getDeviceTimeZone,
    endPushNotifications: (apiFetch, userId) => endPushNotifications(apiFetch, userId),
    warn: (message, details) => console.warn(message, details),
  })
  const session = appSession
  session.subscribe(() => i18n.setUser(session.get().user?.id ?? null))
  installRequestInterceptor(session.guardedFetch)
  return appSession
}

/** Runs before the first render. Resolves with the ID of the signed-in user, or null. */
export async function restoreSession(): Promise<string | null> {
  try {
    const session = getAppSession()
    await session.restore()
    return session.get().user?.id ?? null
  } catch {
    // An invalid API URL throws here. `AuthProvider` throws it again when it renders, and the startup error
    // screen shows it.
    return null
  }
}

/** For code outside React. */
export const isSomebodySignedIn = (): boolean => appSession?.get().isAuthenticated ?? false

/**
 * Saves a changed device language in the account's settings. Resolves with that language, or with null when
 * the service could not be reached.
 */
export const syncDeviceSettings = async (): Promise<AppLocale | null> =>
  (await appSession?.syncDeviceSettings()) ?? null

export const AuthContext = createContext<AuthContextValue | null>(null)

export function AuthProvider({
  children,
  endPushNotifications: end = nothingToEnd,
}: {
  children: ReactNode
  /** Unregisters the device before a sign-out, while requests are still authenticated. */
  endPushNotifications?: EndPushNotifications
}) {
  const session = getAppSession()
  const value = useSyncExternalStore(session.subscribe, session.get, session.get)
  const path = usePathname()
  useEffect(() => void (endPushNotifications = end), [end])
  useEffect(() => session.setPath(path), [session, path])
  useEffect(() => session.start(), [session])
  const userId = value.user?.id
  useEffect(() => (userId ? () => browserTabs.broadcast() : undefined), [userId])
  // When another tab signs in or out, reading the token compares it with the stored session and reloads
  // this tab if the user has changed.
  useEffect(
    () => browserTabs.onBroadcast(() => void session.get().getRealtimeAccessToken()),
    [session],
  )
  return <AuthContext value={value}>{children}</AuthContext>
}

export function useAuth(): AuthContextValue {
  const value = use(AuthContext)
  if (!value) throw new Error('useAuth must be used inside AuthProvider')
  return value
}
