import type {
  BiometricAvailability,
  BiometricSetupState,
  BiometricUnavailableReason,
  BiometricUnlockError,
  PinSetupMode,
  PinUnlockError,
} from '../types'

export interface LockState {
  biometricAvailability: BiometricAvailability
  biometricUnavailableReason: BiometricUnavailableReason
  biometricEnabled: boolean
  biometricPromptDismissed: boolean
  biometricLabel: string
  biometricSetupPromptVisible: boolean
  biometricSetupState: BiometricSetupState
  biometricUnlockRequired: boolean
  biometricUnlockError: BiometricUnlockError
  isBiometricAuthenticating: boolean
  /** The account that the biometric lock belongs to. */
  biometricUserId: string | null
  pinEnabled: boolean
  pinSetupMode: PinSetupMode
  pinPromptDismissed: boolean
  pinSetupPromptVisible: boolean
  pinUnlockRequired: boolean
  pinUnlockError: PinUnlockError
  isPinAuthenticating: boolean
  /** The account that the PIN belongs to. */
  pinUserId: string | null
  /** "Forgot PIN" was chosen: the session stays hidden until the next fresh sign-in or full clear. */
  isPinReauthPending: boolean
  /** Whose PIN the next fresh sign-in lets be set anew; "" when nobody is known. */
  pendingPinResetUserId: string | null
}

export const INITIAL_LOCK_STATE: LockState = {
  biometricAvailability: 'checking',
  biometricUnavailableReason: null,
  biometricEnabled: false,
  biometricPromptDismissed: false,
  biometricLabel: 'Face ID',
  biometricSetupPromptVisible: false,
  biometricSetupState: 'offer',
  biometricUnlockRequired: false,
  biometricUnlockError: 'none',
  isBiometricAuthenticating: false,
  biometricUserId: null,
  pinEnabled: false,
  pinSetupMode: 'setup',
  pinPromptDismissed: false,
  pinSetupPromptVisible: false,
  pinUnlockRequired: false,
  pinUnlockError: 'none',
  isPinAuthenticating: false,
  pinUserId: null,
  isPinReauthPending: false,
  pendingPinResetUserId: null,
}

/** The lock after the session has ended. What the device can do and the answered offer stay. */
export const LOCK_OFF = {
  biometricEnabled: false,
  biometricUserId: null,
  biometricSetupPromptVisible: false,
  biometricSetupState: 'offer',
  biometricUnlockRequired: false,
  biometricUnlockError: 'none',
  pinEnabled: false,
  pinPromptDismissed: false,
  pinUserId: null,
  pinSetupPromptVisible: false,
  pinUnlockRequired: false,
  pinUnlockError: 'none',
  pinSetupMode: 'setup',
  pendingPinResetUserId: null,
  isPinReauthPending: false,
} satisfies Partial<LockState>

/** A fresh sign-in proves who is there; after "Forgot PIN" it also lets the PIN be set anew. */
export const lockAfterFreshSignIn = (state: LockState): Partial<LockState> => ({
  pinUnlockRequired: false,
  biometricUnlockRequired: false,
  isPinReauthPending: false,
  ...(state.pendingPinResetUserId !== null && {
    pinSetupMode: 'reset',
    pinSetupPromptVisible: true,
    pendingPinResetUserId: null,
  }),
})
