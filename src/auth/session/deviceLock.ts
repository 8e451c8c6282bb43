import type {
  AuthContextValue,
  BiometricAvailability,
  BiometricSetupState,
  BiometricUnavailableReason,
  BiometricUnlockError,
  PinSetupMode,
  PinUnlockError,
} from '../types'
import type {SessionCore} from './core'
import {KEYS} from './storage'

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

export type DeviceLockOperations = Pick<
  AuthContextValue,
  | 'reauthenticateForPin'
  | 'dismissBiometricSetupPrompt'
  | 'acknowledgeBiometricSetupSuccess'
  | 'enableBiometricUnlock'
  | 'disableBiometricUnlock'
  | 'unlockWithBiometrics'
  | 'openBiometricSettings'
  | 'dismissPinSetupPrompt'
  | 'showPinSetupPrompt'
  | 'setPin'
  | 'disablePinUnlock'
  | 'unlockWithPin'
> & {
  /** Asks the device what it offers; once at the start, after the restore has begun. */
  checkBiometricAvailability: () => Promise<void>
}

export function createDeviceLock(core: SessionCore): DeviceLockOperations {
  const {platform, storage} = core
  const notBuilt = () => Promise.reject(new Error('The device lock is not built yet'))

  return {
    checkBiometricAvailability: async () => {},
    reauthenticateForPin() {
      core.set({
        pendingPinResetUserId: core.session().user?.id ?? '',
        isPinReauthPending: true,
        pinUnlockRequired: false,
        biometricUnlockRequired: false,
        pinSetupPromptVisible: false,
      })
      platform.navigation.push('/auth')
    },
    async dismissBiometricSetupPrompt() {
      await storage.keyValueStore.setItem(KEYS.biometricPromptDismissed, 'true')
      core.set({
        biometricPromptDismissed: true,
        biometricSetupPromptVisible: false,
        biometricSetupState: 'offer',
      })
    },
    acknowledgeBiometricSetupSuccess() {
      core.set({biometricSetupPromptVisible: false, biometricSetupState: 'offer'})
    },
    enableBiometricUnlock: notBuilt,
    disableBiometricUnlock: notBuilt,
    unlockWithBiometrics: notBuilt,
    openBiometricSettings: () => platform.links.openAppSettings(),
    async dismissPinSetupPrompt() {
      await storage.keyValueStore.setItem(KEYS.pinPromptDismissed, 'true')
      core.set({pinPromptDismissed: true, pinSetupPromptVisible: false, pinSetupMode: 'setup'})
    },
    showPinSetupPrompt() {
      const pinSetupMode = core.state().pinEnabled ? 'change' : 'setup'
      core.set({pinSetupMode, pinSetupPromptVisible: true})
    },
    setPin: notBuilt,
    async disablePinUnlock() {
      core.set({pinSetupMode: 'disable', pinSetupPromptVisible: true})
    },
    unlockWithPin: notBuilt,
  }
}
