import type {DeviceLockState} from '../types'

export interface LockState extends DeviceLockState {
  /** ID of the user who enabled biometric unlock. */
  biometricUserId: string | null
  /** ID of the user who set the PIN. */
  pinUserId: string | null
  /** True after "Forgot PIN". The session stays hidden until the next sign-in or sign-out. */
  isPinReauthPending: boolean
  /**
   * ID of the user who may set a new PIN after the next sign-in; "" if unknown, null if no reset is
   * pending.
   */
  pendingPinResetUserId: string | null
}

/** Lock state after the session has ended. The device's biometrics and the answered offer aren't reset. */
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

/**
 * Returns the lock state after a sign-in, which also unlocks the app. After "Forgot PIN", the user can set
 * a new PIN.
 */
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
