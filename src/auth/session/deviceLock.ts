import type {AuthContextValue} from '../types'
import {createBiometricLock} from './biometricLock'
import type {SessionCore} from './core'
import {createPinLock} from './pinLock'

type DeviceLockOperations = Pick<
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
  /** Checks which biometrics the device supports. Called once at startup, after the restore has begun. */
  checkBiometricAvailability: () => Promise<unknown>
  watchForeground: () => () => void
}

/** Locks a stored session until its owner passes the PIN or biometric check. */
export const createDeviceLock = (core: SessionCore): DeviceLockOperations => ({
  ...createBiometricLock(core),
  ...createPinLock(core),
})
