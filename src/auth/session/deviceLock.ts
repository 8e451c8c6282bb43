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
  /** Asks the device what it offers; once at the start, after the restore has begun. */
  checkBiometricAvailability: () => Promise<unknown>
  watchForeground: () => () => void
}

/** Keeps a stored session closed until its owner has proved to be there. */
export const createDeviceLock = (core: SessionCore): DeviceLockOperations => ({
  ...createBiometricLock(core),
  ...createPinLock(core),
})
