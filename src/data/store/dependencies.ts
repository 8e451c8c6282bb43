import type {ApiFetch} from '@/auth/types'
import type {AnalyticsProperties} from '@/platform/analytics/analytics'
import type {AppStateSource, Clock, DeviceCrypto, KeyValueStore, ShowAlert} from '@/platform/types'
import type {StartupCache} from '../types'
import type {DataValues} from '../context'
import type {OpenSocket} from './realtimeClient'

/** The current session and AI consent, as the store needs them. */
export interface StoreSession {
  isAuthenticated: boolean
  isBootstrapping: boolean
  accessToken: string | null
  fingerprint: string
  apiUrl: string
  hasAiConsent: boolean
  apiFetch: ApiFetch
  getRealtimeAccessToken: () => Promise<string | null>
  /** Asks the user for consent to share the named data. */
  requestAiConsent: (request: {dataLabel: string}) => Promise<boolean>
  markAiConsentMissing: () => void
}

/** Picks only the fields that the store uses, so that other changes of the session don't notify it. */
export const pickStoreSession = (from: StoreSession): StoreSession => ({
  isAuthenticated: from.isAuthenticated,
  isBootstrapping: from.isBootstrapping,
  accessToken: from.accessToken,
  fingerprint: from.fingerprint,
  apiUrl: from.apiUrl,
  apiFetch: from.apiFetch,
  getRealtimeAccessToken: from.getRealtimeAccessToken,
  hasAiConsent: from.hasAiConsent,
  requestAiConsent: from.requestAiConsent,
  markAiConsentMissing: from.markAiConsentMissing,
})

export interface StoreDependencies {
  /** Never changes for a store; null when nobody is signed in. */
  userId: string | null
  session: StoreSession
  clock: Clock
  crypto: Pick<DeviceCrypto, 'randomUUID'>
  /** Like `Math.random`; not for secrets. */
  random: () => number
  storage: KeyValueStore
  openSocket: OpenSocket
  appState: AppStateSource
  showAlert: ShowAlert
  capture: (event: string, properties?: AnalyticsProperties) => void
  /** Builds the startup cache for a day. It is shown at the next start. */
  buildStartupCache?: (data: DataValues, day: Date) => StartupCache
  /** The startup cache from the last run, shown until the account is loaded. */
  startupCache?: StartupCache | null
  /** Makes this browser tab the one that may write the account, because the user edits here. */
  requestTabOwnership?: () => void
  /** Resolves when rendering is complete and no input is pending. */
  whenIdle?: () => Promise<void>
  /** Accounts up to this many characters are written in full on every edit, larger ones as a delta. */
  smallDocument?: number
}
