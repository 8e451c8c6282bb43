import type {AuthContextValue} from '../types'

/** One of the locks waits to be opened; either proof opens both. */
export const isUnlockRequired = (
  auth: Pick<AuthContextValue, 'biometricUnlockRequired' | 'pinUnlockRequired'>,
): boolean => auth.biometricUnlockRequired || auth.pinUnlockRequired
