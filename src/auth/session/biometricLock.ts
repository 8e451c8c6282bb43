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
import {isSameSession, userIdOf} from './record'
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

/** Every other code says that somebody, or the system, closed the prompt. */
const mapBiometricUnlockError = (code = ''): BiometricUnlockError =>
  UNLOCK_ERRORS[code] ?? 'cancelled'

function getBiometricLabel(kinds: readonly BiometricKind[]): string {
  const hasFinger = kinds.includes('fingerprint')
  // The system asks for the one that it likes better.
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

/** The lock that the device's own prompt opens. */
export function createBiometricLock(core: SessionCore) {
  const {platform} = core
  const {keyValueStore} = core.storage

  async function checkBiometricAvailability() {
    const found = await readAvailability(platform.biometrics)
    core.set(found)
    return found
  }

  async function authenticate(message: string, cancelLabel: string) {
    core.set({isBiometricAuthenticating: true})
    try {
      return await platform.biometrics.authenticate({message, cancelLabel})
    } finally {
      core.set({isBiometricAuthenticating: false})
    }
  }

  /** Counts for this run even where the device can't keep it: an offer must always let go. */
  function answerBiometricOffer() {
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
      const userId = userIdOf(core.session())
      const {success, error} = await authenticate(
        systemCopy.auth.enableWith(biometricLabel),
        systemCopy.auth.notNow,
      )
      if (!success) {
        const isNotSetUp = mapBiometricUnlockError(error) === 'notEnrolled'
        if (!isNotSetUp) await answerBiometricOffer()
        showResult(isNotSetUp ? 'unavailable' : 'cancelled')
        return false
      }

      // The session may have ended behind the system's prompt: the next one must not find a lock.
      if (userIdOf(core.session()) !== userId) return false
      // Only what has been stored is shown as switched on.
      if (userId) await keyValueStore.setItem(SESSION_STORAGE_KEYS.biometricUserId, userId)
      await keyValueStore.setItem(SESSION_STORAGE_KEYS.biometricEnabled, 'true')
      core.set({
        biometricEnabled: true,
        biometricUnlockRequired: false,
        biometricUnlockError: 'none',
        ...(userId && {biometricUserId: userId}),
      })
      await answerBiometricOffer()
      showResult('success')
      return true
    },
  )

  async function disableBiometricUnlock(): Promise<void> {
    // Switching the lock off is no way past it.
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
      // Without an error the lock screen would go on waiting for the system's prompt.
      core.set({biometricUnlockError: 'temporarilyUnavailable'})
      throw error
    }
  })

  /** Each lock opens the system's prompt by itself once; after that only a button does. */
  let hasPrompted = false
  function promptOnce() {
    const state = core.state()
    if (!state.biometricUnlockRequired) hasPrompted = false
    else if (
      !hasPrompted &&
      // Android never answers a prompt that comes while the app isn't in front.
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
    state => [isOfferDue(state), state.path, userIdOf(state.session)],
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
    /** Whoever comes back may have set up a finger in the system's settings. */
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
      await answerBiometricOffer()
    },

    acknowledgeBiometricSetupSuccess() {
      core.set({biometricSetupPromptVisible: false, biometricSetupState: 'offer'})
    },
  }
}
