import type {DeviceLockState} from '../types'

/** Returns whether the app is locked by PIN or biometrics. Passing either check unlocks both. */
export const isUnlockRequired = (
  lock: Pick<DeviceLockState, 'biometricUnlockRequired' | 'pinUnlockRequired'>,
): boolean => lock.biometricUnlockRequired || lock.pinUnlockRequired
