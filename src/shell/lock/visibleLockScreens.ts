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
  /** True while the tutorial, the first-entry questions or the AI consent prompt is active. */
  suppressesPrompts: boolean
  isSettingsOpen: boolean
}

/** Returns which lock screens are visible, from bottom to top. */
export function getVisibleLockScreens(
  lock: LockMembers,
  {suppressesPrompts, isSettingsOpen}: Surroundings,
) {
  return {
    biometricSetup: lock.biometricSetupPromptVisible && !suppressesPrompts,
    biometricLock: lock.biometricUnlockRequired,
    // Not suppressed when the user requested it in the settings or signed in again to reset the PIN.
    pinSetup:
      lock.pinSetupPromptVisible &&
      (isSettingsOpen || lock.pinSetupMode === 'reset' || !suppressesPrompts),
    // The PIN screen appears only after the biometric prompt has failed.
    pinLock:
      lock.pinUnlockRequired &&
      (!lock.biometricUnlockRequired || lock.biometricUnlockError !== 'none'),
  }
}
