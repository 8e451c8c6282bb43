import type {DeviceLockState} from '../types'

/** One of the locks waits to be opened; either proof opens both. */
export const isUnlockRequired = (
  lock: Pick<DeviceLockState, 'biometricUnlockRequired' | 'pinUnlockRequired'>,
): boolean => lock.biometricUnlockRequired || lock.pinUnlockRequired
