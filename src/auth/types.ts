/** A sign-in method that is linked to the account. */
interface AuthProviderLink {
  /** "google", "apple", "telegram", "email", or "telegram-bot" for a linked Telegram bot. */
  provider: string
  providerUserId: string
}

/** The service's record of the first steps after signing up. */
export interface FirstEntryOnboardingState {
  version: number
  training: 'pending' | 'show' | 'self_guided'
  device: {
    notifications: 'pending' | 'enabled' | 'skipped' | 'denied' | 'unavailable'
    biometrics: 'pending' | 'enabled' | 'skipped' | 'unavailable'
    /** "pending" means open; any other value means done. */
    pin?: string
  }
}

/** The signed-in user, exactly as the service last sent it. */
export interface UserProfile {
  id: string
  email: string
  name: string
  firstName?: string
  lastName?: string
  avatarUrl?: string | null
  authProviders?: AuthProviderLink[]
  /** Given, declined, or absent while the user has not chosen. */
  aiProcessingEnabled?: boolean | null
  firstEntryOnboarding?: FirstEntryOnboardingState | null
  /** The tutorial's record; its owner reads it. */
  onboarding?: unknown
}

/** Who is signed in on this device, and with which credentials. */
export interface AuthSession {
  /** Short-lived bearer token. */
  accessToken: string | null
  /** Long-lived credential of this device, used only to obtain a new access token. */
  deviceSessionToken: string | null
  user: UserProfile | null
  /** Rises by one each time the record is replaced by one that differs. */
  version: number
}

export interface ApiFetchOptions extends Omit<RequestInit, 'credentials'> {
  /** A 401 goes back to the caller: no refresh, no repeat, no sign-out. */
  preserveSessionOnUnauthorized?: boolean
  /** Ends the request when no reply has come by then; by default after three minutes. */
  timeoutMs?: number
}

/**
 * Calls the service as the signed-in user. Resolves with nothing for an empty reply, with the JSON
 * value, or with the text when it is not JSON; the caller checks what it got.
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

/** This device's locks, as the app sees them. */
export interface DeviceLockState {
  biometricAvailability: BiometricAvailability
  biometricUnavailableReason: BiometricUnavailableReason
  biometricEnabled: boolean
  biometricPromptDismissed: boolean
  /** What the device's biometric method is called in texts. */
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

/** What `useAuth` gives; made anew only when one of its members changes. */
export interface AuthContextValue extends DeviceLockState {
  /** The stored session is being restored, the user is being loaded, or an unlock is pending. */
  isBootstrapping: boolean
  isAuthenticated: boolean
  authSessionVersion: number
  accessToken: string | null
  /** The service's origin, without a trailing "/". */
  apiUrl: string
  authOrigin: string
  /** Identifies this installation to the service; "" until it is known. */
  fingerprint: string
  user: UserProfile | null
  /** The last sign-in or session error, worded for the user. */
  lastAuthError: string | null

  /** Keeps its identity until the user changes. */
  apiFetch: ApiFetch
  saveAccessToken: (token: string, options?: {verify?: boolean}) => Promise<void>
  clearAccessToken: (options?: {clearDeviceSession?: boolean}) => Promise<void>
  invalidateSession: (version?: number) => Promise<void>
  setAuthOrigin: (origin?: string) => Promise<void>
  refreshUser: () => Promise<boolean>
  /** For what the service has just accepted: it holds at once, and from the next start on. */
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
  /** The service has refused the session since the deletion began. */
  isAccountGone: () => boolean
  logout: () => Promise<void>
  startOAuthLogin: (provider: OAuthProvider) => Promise<void>
  startLogin: () => void
}
