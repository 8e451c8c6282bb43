import type {ApiFetch} from '@/auth/types'
import type {AnalyticsProperties} from '@/platform/analytics/analytics'
import type {AppStateSource, Clock, DeviceCrypto, KeyValueStore, ShowAlert} from '@/platform/types'
import type {StartupCache} from '../types'
import type {DataValues} from '../context'
import type {OpenSocket} from './realtimeClient'

/** What the store takes from the session and from AI consent, as they are now. */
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

/** Only what the store goes by, so that nothing else makes it look again. */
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
  /** Fixed for the life of a store; null in the store of nobody. */
  userId: string | null
  session: StoreSession
  clock: Clock
  crypto: Pick<DeviceCrypto, 'randomUUID'>
  /** From 0 up to 1. Only for ids that need not be secret. */
  random: () => number
  storage: KeyValueStore
  openSocket: OpenSocket
  appState: AppStateSource
  showAlert: ShowAlert
  capture: (event: string, properties?: AnalyticsProperties) => void
  /** What screens show first on that day, for the next start. */
  buildStartupCache?: (data: DataValues, day: Date) => StartupCache
  /** What a start shows until the account has been read. */
  startupCache?: StartupCache | null
  /** Another tab of the browser may have the account, and this one needs it to store an edit. */
  requestTabOwnership?: () => void
  /** Resolves when what was last drawn stands and nobody waits for anything. */
  whenIdle?: () => Promise<void>
  /** Up to how many characters the account is written whole at every edit. */
  smallDocument?: number
}
