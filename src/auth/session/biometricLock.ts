import {systemCopy} from '@/i18n/systemCopy'
import type {BiometricKind, Biometrics} from '@/platform/types'
import type {BiometricSetupState, BiometricUnlockError} from '../types'
import {
  type SessionCore,
  type SessionState,
  isAuthenticated,
  isBootstrapping,
  isSessionLocked,
} from './core'
import type {LockState} from './lockState'
import {isSameSession, getSessionUserId} from './record'
import {fireAndForget} from './service'
import {SESSION_STORAGE_KEYS} from './storage'
import {bindLockToAccount, unlockSession, singleFlight} from './unlocking'

const ROUTES_WITHOUT_OFFER = /^\/auth(\/|$)|^\/auth-callback$/

const UNLOCK_ERRORS: Record<string, BiometricUnlockError> = {
  not_enrolled: 'notEnrolled',
  passcode_not_set: 'notEnrolled',
  authentication_failed: 'failed',
  lockout: 'temporarilyUnavailable',
  not_available: 'temporarilyUnavailable',
  timeout: 'temporarilyUnavailable',
  unable_to_process: 'temporarilyUnavailable',
}

/** All other codes mean that the user or the system closed the prompt. */
const mapBiometricUnlockError = (code = ''): BiometricUnlockError =>
  UNLOCK_ERRORS[code] ?? 'cancelled'

function getBiometricLabel(kinds: readonly BiometricKind[]): string {
  const hasFinger = kinds.includes('fingerprint')
  // With both methods enrolled, Android chooses which one to ask for.
  if (kinds.includes('face')) return hasFinger ? systemCopy.auth.biometrics : 'Face ID'
  return hasFinger ? systemCopy.auth.fingerprint : systemCopy.auth.biometrics
}

async function readAvailability(
  biometrics: Biometrics,
): Promise<
  Pick<LockState, 'biometricAvailability' | 'biometricUnavailableReason' | 'biometricLabel'>
> {
  try {
    const [hasHardware, isEnrolled, kinds] = await Promise.all([
      biometrics.hasHardware(),
      biometrics.isEnrolled(),
      biometrics.supportedKinds(),
    ])
    const isAvailable = hasHardware && isEnrolled
    return {
      biometricLabel: getBiometricLabel(kinds),
      biometricAvailability: isAvailable ? 'available' : 'unavailable',
      biometricUnavailableReason: isAvailable ? null : hasHardware ? 'notEnrolled' : 'noHardware',
    }
  } catch {
    return {
      biometricLabel: 'Face ID',
      biometricAvailability: 'unavailable',
      biometricUnavailableReason: 'unknown',
    }
  }
}

/** Manages biometric unlock. */
export function createBiometricLock(core: SessionCore) {
  const {platform} = core
  const {keyValueStore} = core.storage

  async function checkBiometricAvailability() {
    const availability = await readAvailability(platform.biometrics)
    core.set(availability)
    return availability
  }

  async function authenticate(message: string, cancelLabel: string) {
    core.set({isBiometricAuthenticating: true})
    try {
      return await platform.biometrics.authenticate({message, cancelLabel})
    } finally {
      core.set({isBiometricAuthenticating: false})
    }
  }

  /**
   * Stores that the user answered the offer. If storing fails, the offer stays hidden until the app
   * restarts.
   */
  function markOfferAnswered() {
    core.set({biometricPromptDismissed: true})
    return keyValueStore
      .setItem(SESSION_STORAGE_KEYS.biometricPromptDismissed, 'true')
      .catch(() => undefined)
  }

  const enableBiometricUnlock = singleFlight(
    async ({showResultPrompt = true}: {showResultPrompt?: boolean} = {}): Promise<boolean> => {
      const showResult = (biometricSetupState: BiometricSetupState) =>
        core.set({biometricSetupState, biometricSetupPromptVisible: showResultPrompt})

      const {biometricAvailability, biometricLabel} = await checkBiometricAvailability()
      if (biometricAvailability !== 'available') {
        showResult('unavailable')
        return false
      }
      const userId = getSessionUserId(core.session())
      const {success, error} = await authenticate(
        systemCopy.auth.enableWith(biometricLabel),
        systemCopy.auth.notNow,
      )
      if (!success) {
        const isNotSetUp = mapBiometricUnlockError(error) === 'notEnrolled'
        if (!isNotSetUp) await markOfferAnswered()
        showResult(isNotSetUp ? 'unavailable' : 'cancelled')
        return false
      }

      // The session may have ended while the prompt was open. The next user must not get this lock.
      if (getSessionUserId(core.session()) !== userId) return false
      // Stored before the state changes, so that a setting shown as on is also on after a restart.
      if (userId) await keyValueStore.setItem(SESSION_STORAGE_KEYS.biometricUserId, userId)
      await keyValueStore.setItem(SESSION_STORAGE_KEYS.biometricEnabled, 'true')
      core.set({
        biometricEnabled: true,
        biometricUnlockRequired: false,
        biometricUnlockError: 'none',
        ...(userId && {biometricUserId: userId}),
      })
      await markOfferAnswered()
      showResult('success')
      return true
    },
  )

  async function disableBiometricUnlock(): Promise<void> {
    // Turning off the lock must not be a way around it.
    if (isSessionLocked(core.state())) throw new Error('LOCAL_UNLOCK_REQUIRED')
    await keyValueStore.removeItem(SESSION_STORAGE_KEYS.biometricEnabled)
    await keyValueStore.removeItem(SESSION_STORAGE_KEYS.biometricUserId)
    core.set({
      biometricEnabled: false,
      biometricUnlockRequired: false,
      biometricUnlockError: 'none',
      biometricUserId: null,
    })
  }

  const unlockWithBiometrics = singleFlight(async (): Promise<boolean> => {
    const before = core.session()
    const {biometricAvailability, biometricUnavailableReason, biometricLabel} =
      await checkBiometricAvailability()
    if (biometricAvailability !== 'available') {
      const isNotEnrolled = biometricUnavailableReason === 'notEnrolled'
      core.set({biometricUnlockError: isNotEnrolled ? 'notEnrolled' : 'temporarilyUnavailable'})
      return false
    }
    try {
      const {success, error} = await authenticate(
        systemCopy.auth.unlockWith(biometricLabel),
        systemCopy.auth.cancel,
      )
      if (!isSameSession(before, core.session())) return false
      if (success) unlockSession(core)
      else core.set({biometricUnlockError: mapBiometricUnlockError(error)})
      return success
    } catch (error) {
      // Without an error, the lock screen would keep waiting for the system's prompt.
      core.set({biometricUnlockError: 'temporarilyUnavailable'})
      throw error
    }
  })

  /** The prompt opens automatically once per lock. After that, the user opens it with a button. */
  let hasPrompted = false
  function promptOnce() {
    const state = core.state()
    if (!state.biometricUnlockRequired) hasPrompted = false
    else if (
      !hasPrompted &&
      // Android never resolves a prompt that is opened while the app is in the background.
      platform.appState.get() === 'active' &&
      state.biometricUnlockError === 'none' &&
      !state.isBiometricAuthenticating
    ) {
      hasPrompted = true
      fireAndForget(unlockWithBiometrics())
    }
  }
  core.watch(
    state => [
      state.biometricUnlockRequired,
      state.biometricUnlockError,
      state.isBiometricAuthenticating,
    ],
    promptOnce,
  )

  async function checkInForeground() {
    if (core.state().biometricUnlockError === 'notEnrolled') {
      const {biometricAvailability} = await checkBiometricAvailability()
      if (biometricAvailability === 'available') {
        hasPrompted = false
        core.set({biometricUnlockError: 'none'})
      }
    }
    promptOnce()
  }

  const isOfferDue = (state: SessionState) =>
    !isBootstrapping(state) &&
    isAuthenticated(state) &&
    !state.biometricEnabled &&
    !state.biometricPromptDismissed &&
    state.biometricAvailability === 'available' &&
    state.path !== null &&
    !ROUTES_WITHOUT_OFFER.test(state.path)
  core.watch(
    state => [isOfferDue(state), state.path, getSessionUserId(state.session)],
    () => {
      if (isOfferDue(core.state()))
        core.set({biometricSetupState: 'offer', biometricSetupPromptVisible: true})
    },
  )

  bindLockToAccount(core, 'biometricEnabled', 'biometricUserId', () =>
    fireAndForget(disableBiometricUnlock()),
  )

  return {
    checkBiometricAvailability,
    /** On return to the app: the user may have enrolled a fingerprint in the system settings. */
    watchForeground: () =>
      platform.appState.subscribe(appState => {
        if (appState === 'active') fireAndForget(checkInForeground())
      }),
    enableBiometricUnlock,
    disableBiometricUnlock,
    unlockWithBiometrics,
    openBiometricSettings: () => platform.links.openAppSettings(),

    async dismissBiometricSetupPrompt() {
      core.set({biometricSetupPromptVisible: false, biometricSetupState: 'offer'})
      await markOfferAnswered()
    },

    acknowledgeBiometricSetupSuccess() {
      core.set({biometricSetupPromptVisible: false, biometricSetupState: 'offer'})
    },
  }
}
