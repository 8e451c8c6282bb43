import {
  MAX_PIN_FAILURES,
  assertPinAttemptAllowed,
  timingSafeEqual,
  isValidPin,
  nextPinFailure,
  verifyLocalPin,
} from '../pin/pinRecord'
import type {AuthSession, PinUnlockError} from '../types'
import {type SessionCore, isSessionLocked} from './core'
import {isSameSession, getSessionUserId} from './record'
import {fireAndForget} from './service'
import {SESSION_STORAGE_KEYS} from './storage'
import {bindLockToAccount, unlockSession, singleFlight} from './unlocking'

const PIN_UNLOCK_ERRORS: Record<string, PinUnlockError> = {
  LOCAL_PIN_INVALID: 'invalid',
  LOCAL_PIN_COOLDOWN: 'cooldown',
  LOCAL_PIN_REAUTH_REQUIRED: 'reauthRequired',
  LOCAL_PIN_ACCOUNT_MISMATCH: 'deviceNotTrusted',
}

/** Manages the PIN lock. */
export function createPinLock(core: SessionCore) {
  const {platform, storage} = core
  const {keyValueStore} = storage

  /**
   * Checks a PIN stored by an older app version, with the same limit on attempts. The right PIN is migrated
   * to the current format.
   */
  async function checkLegacyPin(pin: string, userId: string, assertSameSession: () => void) {
    const legacyPin = await storage.getSecret(SESSION_STORAGE_KEYS.legacyPin)
    if (!legacyPin) throw new Error('LOCAL_PIN_REAUTH_REQUIRED')
    const attempts = await storage.pin.getLegacyPinAttempts(userId)
    const now = platform.clock.now()
    assertPinAttemptAllowed(attempts, userId, now)
    const counted = {userId, ...nextPinFailure(attempts.failures + 1, now)}
    await storage.pin.saveLegacyPinAttempts(counted)
    const codes = (text: string) => Array.from(text, character => character.charCodeAt(0))
    if (!timingSafeEqual(codes(pin), codes(legacyPin))) throw createWrongPinError(counted.failures)
    assertSameSession()
    await storage.pin.enrollLocalPin(pin, userId)
    await removeLegacyPin()
  }

  const createWrongPinError = (failures: number) =>
    new Error(failures >= MAX_PIN_FAILURES ? 'LOCAL_PIN_REAUTH_REQUIRED' : 'LOCAL_PIN_INVALID')

  async function removeLegacyPin() {
    await storage.deleteSecret(SESSION_STORAGE_KEYS.legacyPin)
    await keyValueStore.removeItem(SESSION_STORAGE_KEYS.legacyPinSalt)
  }

  /**
   * Resolves if the PIN is right. Each attempt runs in the storage queue, so two attempts never start from
   * the same count. It is counted before the PIN is compared, so killing the app in between gives no free
   * attempt.
   */
  function checkPin(pin: string, before: AuthSession): Promise<void> {
    const assertSameSession = () => {
      if (!isSameSession(before, core.session())) throw new Error('Auth session changed')
    }
    return storage.enqueueStorageWrite(async () => {
      assertSameSession()
      const userId = getSessionUserId(before) ?? core.state().pinUserId
      if (!userId) throw new Error('LOCAL_PIN_REAUTH_REQUIRED')
      const record = await storage.pin.getLocalPin()
      if (!record) return checkLegacyPin(pin, userId, assertSameSession)
      const now = platform.clock.now()
      assertPinAttemptAllowed(record, userId, now)
      await storage.pin.saveLocalPin({...record, ...nextPinFailure(record.failures + 1, now)})
      const {valid, record: next} = await verifyLocalPin(record, pin, userId, now)
      assertSameSession()
      await storage.pin.saveLocalPin(next)
      if (!valid) throw createWrongPinError(next.failures)
    })
  }

  async function whileAuthenticatingPin<Result>(work: () => Promise<Result>): Promise<Result> {
    core.set({isPinAuthenticating: true})
    try {
      return await work()
    } finally {
      core.set({isPinAuthenticating: false})
    }
  }

  const unlockWithPin = singleFlight((pin: string) =>
    whileAuthenticatingPin(async () => {
      const before = core.session()
      try {
        await checkPin(pin, before)
        if (!isSameSession(before, core.session())) return false
        unlockSession(core)
        return true
      } catch (error) {
        if (isSameSession(before, core.session()))
          core.set({pinUnlockError: PIN_UNLOCK_ERRORS[(error as Error).message] ?? 'restoreFailed'})
        return false
      }
    }),
  )

  /**
   * Saves or removes the PIN. Only the PIN record determines the lock at the next start, so failures of the
   * other writes are ignored.
   */
  async function storePin(pin: string | null, userId: string) {
    if (pin) await storage.pin.enrollLocalPin(pin, userId)
    else await storage.pin.removeLocalPin()
    await Promise.allSettled([
      keyValueStore.setItem(SESSION_STORAGE_KEYS.pinEnabled, String(pin !== null)),
      keyValueStore.setItem(SESSION_STORAGE_KEYS.pinPromptDismissed, 'true'),
      keyValueStore.removeItem(SESSION_STORAGE_KEYS.pinServerEnabled),
      keyValueStore.setItem(SESSION_STORAGE_KEYS.pinUserId, userId),
      removeLegacyPin(),
    ])
  }

  /** Updates the onboarding status locally. The onboarding flow sends it to the service. */
  function setOnboardingPinStatus(pin: 'enabled' | 'disabled') {
    const firstEntry = core.session().user?.firstEntryOnboarding
    if (firstEntry)
      core.mergeUser({firstEntryOnboarding: {...firstEntry, device: {...firstEntry.device, pin}}})
  }

  async function setPin(pin: string, currentPin?: string): Promise<void> {
    if (!isValidPin(pin)) throw new Error('Invalid PIN length')
    const state = core.state()
    // An existing PIN can be changed only with the current PIN or after signing in again.
    const mode = state.pinSetupMode === 'setup' && state.pinEnabled ? 'change' : state.pinSetupMode
    if (mode === 'change' && !isValidPin(currentPin ?? '')) throw new Error('LOCAL_PIN_INVALID')
    const before = core.session()
    const userId = getSessionUserId(before)
    if (!userId || isSessionLocked(state)) throw new Error('LOCAL_PIN_REAUTH_REQUIRED')

    await whileAuthenticatingPin(async () => {
      if (mode === 'change' || mode === 'disable') await checkPin(currentPin ?? pin, before)
      const isEnabled = mode !== 'disable'
      await storage.enqueueStorageWrite(async () => {
        if (!isSameSession(before, core.session())) throw new Error('Auth session changed')
        await storePin(isEnabled ? pin : null, userId)
      })
      if (!isSameSession(before, core.session())) return
      core.set({
        pinEnabled: isEnabled,
        pinUserId: userId,
        pinPromptDismissed: true,
        pinSetupPromptVisible: false,
        pinUnlockError: 'none',
        pinSetupMode: 'setup',
      })
      setOnboardingPinStatus(isEnabled ? 'enabled' : 'disabled')
    })
  }

  function removePin() {
    core.set({
      pinEnabled: false,
      pinUserId: null,
      pinSetupPromptVisible: false,
      pinUnlockRequired: false,
      pinUnlockError: 'none',
      pinSetupMode: 'setup',
    })
    const removal = storage.enqueueStorageWrite(async () => {
      await storage.pin.removeLocalPin()
      await Promise.all(
        [
          SESSION_STORAGE_KEYS.pinEnabled,
          SESSION_STORAGE_KEYS.pinUserId,
          SESSION_STORAGE_KEYS.pinServerEnabled,
        ].map(key => keyValueStore.removeItem(key)),
      )
      await removeLegacyPin()
    })
    fireAndForget(removal)
  }
  bindLockToAccount(core, 'pinEnabled', 'pinUserId', removePin)

  return {
    setPin,
    unlockWithPin,

    showPinSetupPrompt() {
      const pinSetupMode = core.state().pinEnabled ? 'change' : 'setup'
      core.set({pinSetupMode, pinSetupPromptVisible: true})
    },

    async disablePinUnlock() {
      core.set({pinSetupMode: 'disable', pinSetupPromptVisible: true})
    },

    async dismissPinSetupPrompt() {
      core.set({pinPromptDismissed: true, pinSetupPromptVisible: false, pinSetupMode: 'setup'})
      // The sheet closes even if this can't be stored.
      await keyValueStore
        .setItem(SESSION_STORAGE_KEYS.pinPromptDismissed, 'true')
        .catch(() => undefined)
    },

    reauthenticateForPin() {
      core.set({
        pendingPinResetUserId: getSessionUserId(core.session()) ?? '',
        isPinReauthPending: true,
        pinUnlockRequired: false,
        biometricUnlockRequired: false,
        biometricSetupPromptVisible: false,
        pinSetupPromptVisible: false,
      })
      // Replaces the route, so no screen of the account stays below the sign-in screen.
      core.replaceRoute('/auth')
    },
  }
}
