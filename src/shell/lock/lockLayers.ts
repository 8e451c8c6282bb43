import type {DeviceLockState} from '@/auth/types'

type LockMembers = Pick<
  DeviceLockState,
  | 'biometricSetupPromptVisible'
  | 'biometricUnlockRequired'
  | 'biometricUnlockError'
  | 'pinSetupPromptVisible'
  | 'pinSetupMode'
  | 'pinUnlockRequired'
>

interface Surroundings {
  /** The tutorial, the first steps or a pending consent has the screen. */
  holdsPrompts: boolean
  isSettingsOpen: boolean
}

/** Which of the lock's screens may lie over the app; a later one covers an earlier one. */
export function lockLayers(lock: LockMembers, {holdsPrompts, isSettingsOpen}: Surroundings) {
  return {
    biometricSetup: lock.biometricSetupPromptVisible && !holdsPrompts,
    biometricLock: lock.biometricUnlockRequired,
    // Whoever asked for it in the settings, or has just signed in because of it, is waiting for it.
    pinSetup:
      lock.pinSetupPromptVisible &&
      (isSettingsOpen || lock.pinSetupMode === 'reset' || !holdsPrompts),
    // The system's biometric prompt comes first, the PIN only when that has led nowhere.
    pinLock:
      lock.pinUnlockRequired &&
      (!lock.biometricUnlockRequired || lock.biometricUnlockError !== 'none'),
  }
}
