import type {DeviceLockState} from '../types'

export interface LockState extends DeviceLockState {
  /** The account that the biometric lock belongs to. */
  biometricUserId: string | null
  /** The account that the PIN belongs to. */
  pinUserId: string | null
  /** "Forgot PIN" was chosen: the session stays hidden until the next fresh sign-in or full clear. */
  isPinReauthPending: boolean
  /** Whose PIN the next fresh sign-in lets be set anew; "" when nobody is known. */
  pendingPinResetUserId: string | null
}

/** The lock after the session has ended. What the device can do and the answered offer stay. */
export const DISABLED_LOCK_STATE = {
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

export const INITIAL_LOCK_STATE: LockState = {
  ...DISABLED_LOCK_STATE,
  biometricAvailability: 'checking',
  biometricUnavailableReason: null,
  biometricPromptDismissed: false,
  biometricLabel: 'Face ID',
  isBiometricAuthenticating: false,
  isPinAuthenticating: false,
}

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
