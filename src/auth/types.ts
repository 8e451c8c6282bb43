/** A sign-in method that is linked to the account. */
interface AuthProviderLink {
  /** "google", "apple", "telegram", "email", or "telegram-bot" for a linked Telegram bot. */
  provider: string
  providerUserId: string
}

/** Progress of the first onboarding steps, stored by the service. */
export interface FirstEntryOnboardingState {
  version: number
  training: 'pending' | 'show' | 'self_guided'
  device: {
    notifications: 'pending' | 'enabled' | 'skipped' | 'denied' | 'unavailable'
    biometrics: 'pending' | 'enabled' | 'skipped' | 'unavailable'
    /** "pending" means not done; any other value means done. */
    pin?: string
  }
}

/** The signed-in user as last received from the service. */
export interface UserProfile {
  id: string
  email: string
  name: string
  firstName?: string
  lastName?: string
  avatarUrl?: string | null
  authProviders?: AuthProviderLink[]
  /** Whether the user has allowed AI. Missing or null until they have chosen. */
  aiProcessingEnabled?: boolean | null
  firstEntryOnboarding?: FirstEntryOnboardingState | null
  /** Progress of the tutorial, parsed by the tutorial itself. */
  onboarding?: unknown
}

/** The signed-in user and the credentials of this device. */
export interface AuthSession {
  /** Short-lived bearer token. */
  accessToken: string | null
  /** Long-lived credential of this device, used only to obtain a new access token. */
  deviceSessionToken: string | null
  user: UserProfile | null
  /** Increases by one whenever the session changes. */
  version: number
}

export interface ApiFetchOptions extends Omit<RequestInit, 'credentials'> {
  /** Set when the caller handles a 401 itself: no token refresh, no retry, no sign-out. */
  preserveSessionOnUnauthorized?: boolean
  /** Aborts the request if there is no reply by then. Default: three minutes. */
  timeoutMs?: number
}

/**
 * Sends an API request as the signed-in user. Resolves with the parsed JSON, the text if it isn't JSON, or
 * undefined for an empty body. The caller must validate the result.
 */
export type ApiFetch = (path: string, options?: ApiFetchOptions) => Promise<unknown>

export type OAuthProvider = 'google' | 'apple' | 'telegram'

type BiometricAvailability = 'checking' | 'available' | 'unavailable'
type BiometricUnavailableReason = null | 'noHardware' | 'notEnrolled' | 'unknown'
export type BiometricSetupState = 'offer' | 'success' | 'unavailable' | 'cancelled'
export type BiometricUnlockError =
  | 'none'
  | 'notEnrolled'
  | 'failed'
  | 'temporarilyUnavailable'
  | 'cancelled'
export type PinSetupMode = 'setup' | 'change' | 'disable' | 'reset'
export type PinUnlockError =
  | 'none'
  | 'invalid'
  | 'cooldown'
  | 'reauthRequired'
  | 'restoreFailed'
  | 'deviceNotTrusted'

/** State of the app's PIN and biometric locks. */
export interface DeviceLockState {
  biometricAvailability: BiometricAvailability
  biometricUnavailableReason: BiometricUnavailableReason
  biometricEnabled: boolean
  biometricPromptDismissed: boolean
  /** Name of the device's biometric method in texts, such as "Face ID". */
  biometricLabel: string
  biometricSetupPromptVisible: boolean
  biometricSetupState: BiometricSetupState
  biometricUnlockRequired: boolean
  biometricUnlockError: BiometricUnlockError
  isBiometricAuthenticating: boolean
  pinEnabled: boolean
  pinSetupMode: PinSetupMode
  pinPromptDismissed: boolean
  pinSetupPromptVisible: boolean
  pinUnlockRequired: boolean
  pinUnlockError: PinUnlockError
  isPinAuthenticating: boolean
}

/** The value of `useAuth`. It is a new object only when one of its fields changes. */
export interface AuthContextValue extends DeviceLockState {
  /** True while the session is restored, the user is loaded or the app is locked. */
  isBootstrapping: boolean
  isAuthenticated: boolean
  authSessionVersion: number
  accessToken: string | null
  /** Base URL of the API, without a trailing "/". */
  apiUrl: string
  authOrigin: string
  /** ID of this installation, sent to the service. "" until it is known. */
  fingerprint: string
  user: UserProfile | null
  /** The last sign-in or session error as text for the user, or null. */
  lastAuthError: string | null

  /** Stable across renders until the user changes. */
  apiFetch: ApiFetch
  saveAccessToken: (token: string, options?: {verify?: boolean}) => Promise<void>
  clearAccessToken: (options?: {clearDeviceSession?: boolean}) => Promise<void>
  invalidateSession: (version?: number) => Promise<void>
  setAuthOrigin: (origin?: string) => Promise<void>
  refreshUser: () => Promise<boolean>
  /** Merges changes that the service has confirmed into the user record, and persists them. */
  mergeUser: (changes: Partial<UserProfile>) => void
  loginWithEmail: (email: string, password: string) => Promise<void>
  registerWithEmail: (account: {
    email: string
    password: string
    name?: string
  }) => Promise<{email?: string} | undefined>
  resendEmailVerification: (email: string) => Promise<void>
  confirmEmail: (token: string) => Promise<void>

  dismissBiometricSetupPrompt: () => Promise<void>
  acknowledgeBiometricSetupSuccess: () => void
  enableBiometricUnlock: (options?: {showResultPrompt?: boolean}) => Promise<boolean>
  disableBiometricUnlock: () => Promise<void>
  unlockWithBiometrics: () => Promise<boolean>
  openBiometricSettings: () => Promise<void>
  dismissPinSetupPrompt: () => Promise<void>
  showPinSetupPrompt: () => void
  setPin: (pin: string, currentPin?: string) => Promise<void>
  disablePinUnlock: () => Promise<void>
  unlockWithPin: (pin: string) => Promise<boolean>
  reauthenticateForPin: () => void

  getRealtimeAccessToken: () => Promise<string | null>
  beginAccountDeletion: () => void
  cancelAccountDeletion: () => void
  completeAccountDeletion: () => Promise<void>
  /** Returns whether the service has rejected the session since the account deletion began. */
  isAccountGone: () => boolean
  logout: () => Promise<void>
  startOAuthLogin: (provider: OAuthProvider) => Promise<void>
  startLogin: () => void
}
