import {systemCopy} from '@/i18n/systemCopy'
import {normalizeApiUrl} from '../api/errors'
import {isUnlockRequired} from '../lock/isUnlockRequired'
import {OFFLINE_ACCOUNT_KEY} from '../pin/pinRecord'
import {type SessionCore, hasToken} from './core'
import {readOfflineAccount} from './offlineAccount'
import type {SessionRefresher} from './sessionRefresher'
import {fireAndForget, getUserFacingMessageOrLog} from './service'
import {SESSION_STORAGE_KEYS} from './storage'

export function createSessionRestorer(
  core: SessionCore,
  {refresher}: {refresher: SessionRefresher},
) {
  const {platform, storage} = core
  const {keyValueStore} = storage

  /** Reads everything in parallel, because the first screen waits for it. */
  async function readStoredValues() {
    const [
      accessToken,
      deviceSessionToken,
      authOrigin,
      fingerprint,
      biometricEnabled,
      biometricPromptDismissed,
      biometricUserId,
      pinEnabled,
      pinPromptDismissed,
      pinUserId,
      legacyPin,
      pinServerEnabled,
      loggedOut,
      sessionInvalidated,
      sessionWritePending,
      localPin,
      offlineAccount,
    ] = await Promise.all([
      storage.getAccessTokenSecret(),
      storage.getDeviceSessionTokenSecret(),
      keyValueStore.getItem(SESSION_STORAGE_KEYS.authOrigin),
      storage.getSecret(SESSION_STORAGE_KEYS.fingerprint),
      keyValueStore.getItem(SESSION_STORAGE_KEYS.biometricEnabled),
      keyValueStore.getItem(SESSION_STORAGE_KEYS.biometricPromptDismissed),
      keyValueStore.getItem(SESSION_STORAGE_KEYS.biometricUserId),
      keyValueStore.getItem(SESSION_STORAGE_KEYS.pinEnabled),
      keyValueStore.getItem(SESSION_STORAGE_KEYS.pinPromptDismissed),
      keyValueStore.getItem(SESSION_STORAGE_KEYS.pinUserId),
      storage.getSecret(SESSION_STORAGE_KEYS.legacyPin),
      keyValueStore.getItem(SESSION_STORAGE_KEYS.pinServerEnabled),
      keyValueStore.getItem(SESSION_STORAGE_KEYS.loggedOut),
      keyValueStore.getItem(SESSION_STORAGE_KEYS.sessionInvalidated),
      keyValueStore.getItem(SESSION_STORAGE_KEYS.sessionWritePending),
      storage.pin.getLocalPin(),
      keyValueStore.getItem(OFFLINE_ACCOUNT_KEY),
    ])
    const isSignedOut = Boolean(loggedOut || sessionInvalidated)
    return {
      accessToken: accessToken || null,
      deviceSessionToken: deviceSessionToken || null,
      authOrigin,
      fingerprint,
      biometricEnabled: biometricEnabled === 'true',
      biometricPromptDismissed: biometricPromptDismissed === 'true',
      biometricUserId,
      pinEnabled: pinEnabled === 'true',
      pinPromptDismissed: pinPromptDismissed === 'true' && !isSignedOut,
      pinUserId,
      legacyPin,
      pinServerEnabled: pinServerEnabled === 'true',
      localPin,
      offlineAccount,
      isSignedOut,
      isWritePending: Boolean(sessionWritePending),
    }
  }

  type StoredValues = Awaited<ReturnType<typeof readStoredValues>>

  /**
   * Deletes all stored credentials. A marker shows that the session was ended or that a write was
   * interrupted. The sign-out markers are removed by the next sign-in.
   */
  async function removeStoredCredentials(storedValues: StoredValues): Promise<StoredValues> {
    await storage.removeCredentials()
    await keyValueStore.removeItem(SESSION_STORAGE_KEYS.sessionWritePending)
    return {
      ...storedValues,
      accessToken: null,
      deviceSessionToken: null,
      biometricEnabled: false,
      biometricUserId: null,
      pinEnabled: false,
      pinUserId: null,
      legacyPin: null,
      pinServerEnabled: false,
      localPin: null,
    }
  }

  async function readValidatedValues(): Promise<StoredValues> {
    const storedValues = await readStoredValues()
    if (storedValues.isSignedOut) return removeStoredCredentials(storedValues)
    if (!storedValues.isWritePending) return storedValues
    const refreshedTokens = await storage.getRefreshedTokens()
    if (!refreshedTokens) return removeStoredCredentials(storedValues)
    await storage.finishTokenRefresh(refreshedTokens)
    return readStoredValues()
  }

  async function readOrCreateFingerprint(stored: string | null) {
    if (stored) return stored
    const fingerprint = storage.createFingerprint()
    await storage.setSecret(SESSION_STORAGE_KEYS.fingerprint, fingerprint)
    return fingerprint
  }

  async function removeStaleLocks(
    {biometricEnabled, pinEnabled}: {biometricEnabled: boolean; pinEnabled: boolean},
    canCheckPin: boolean,
    hasStoredToken: boolean,
  ) {
    if (biometricEnabled && !hasStoredToken) {
      await keyValueStore.removeItem(SESSION_STORAGE_KEYS.biometricEnabled)
      await keyValueStore.removeItem(SESSION_STORAGE_KEYS.biometricUserId)
    }
    if (pinEnabled && !canCheckPin) {
      await keyValueStore.removeItem(SESSION_STORAGE_KEYS.pinEnabled)
      await keyValueStore.removeItem(SESSION_STORAGE_KEYS.pinPromptDismissed)
      await keyValueStore.removeItem(SESSION_STORAGE_KEYS.pinUserId)
      await keyValueStore.removeItem(SESSION_STORAGE_KEYS.legacyPinSalt)
      await storage.deleteSecret(SESSION_STORAGE_KEYS.legacyPin)
    }
  }

  /** Restores the session from the device. Stops without changes once `isActive` returns false. */
  async function hydrate(isActive: () => boolean): Promise<void> {
    let fingerprint: string | null = null
    try {
      const storedValues = await storage.enqueueStorageWrite(readValidatedValues)
      fingerprint = await readOrCreateFingerprint(storedValues.fingerprint)
      if (!isActive()) return

      const {accessToken, deviceSessionToken, localPin, legacyPin} = storedValues
      const hasStoredToken = Boolean(accessToken || deviceSessionToken)
      const isBiometricLocked = storedValues.biometricEnabled && hasStoredToken
      // Older app versions stored the PIN on the service, so this device can't verify it.
      const isServerPinPending =
        storedValues.pinServerEnabled && !localPin && !legacyPin && !storedValues.isSignedOut
      const isPinLocked =
        hasStoredToken &&
        (Boolean(localPin) || isServerPinPending || (storedValues.pinEnabled && Boolean(legacyPin)))
      const canCheckPin =
        Boolean(localPin) || isServerPinPending || (Boolean(legacyPin) && hasStoredToken)
      await removeStaleLocks(storedValues, canCheckPin, hasStoredToken)
      if (!isActive()) return

      const user = storedValues.isSignedOut
        ? null
        : readOfflineAccount(storedValues.offlineAccount, {accessToken, deviceSessionToken})
      core.commitAuthSession({accessToken, deviceSessionToken, user})
      core.set({
        authOrigin: storedValues.authOrigin
          ? normalizeApiUrl(storedValues.authOrigin)
          : core.platform.authOrigin,
        fingerprint,
        biometricEnabled: isBiometricLocked,
        biometricUnlockRequired: isBiometricLocked,
        biometricPromptDismissed: storedValues.biometricPromptDismissed,
        biometricUserId: storedValues.biometricUserId,
        biometricUnlockError: 'none',
        pinEnabled: isPinLocked,
        pinUnlockRequired: isPinLocked,
        pinPromptDismissed: storedValues.pinPromptDismissed,
        pinUserId:
          localPin?.userId ??
          (storedValues.pinEnabled && !canCheckPin ? null : storedValues.pinUserId),
        pinUnlockError: isServerPinPending ? 'reauthRequired' : 'none',
        sessionCheckDone: isBiometricLocked || isPinLocked || !hasStoredToken,
        isUserLoading: !user && !isBiometricLocked && !isPinLocked && hasStoredToken,
      })
    } catch (error) {
      if (!isActive()) return
      core.commitAuthSession({accessToken: null, deviceSessionToken: null, user: null})
      core.set({
        // Signing in needs a fingerprint. If storage fails, it is created for this run only.
        fingerprint: fingerprint || storage.createFingerprint(),
        lastAuthError: getUserFacingMessageOrLog(
          core,
          error,
          systemCopy.auth.savedSessionRestoreFailed,
        ),
        sessionCheckDone: true,
        isUserLoading: false,
      })
    }
    core.set({isHydrating: false})
  }

  /** Checks the restored session with the service, at startup and after an unlock. */
  function checkSession() {
    const state = core.state()
    if (state.isHydrating || isUnlockRequired(state)) return
    // A sign-in confirms the session itself. A refresh during it would replace its tokens.
    if (state.signInsRunning > 0 || state.isPinReauthPending) return
    if (!hasToken(state)) core.set({sessionCheckDone: true, isUserLoading: false})
    else if (!state.sessionCheckDone) {
      const isUserMissing = core.isSessionConfirmed && !state.session.user
      fireAndForget(isUserMissing ? refresher.refreshUser() : refresher.refreshSession())
    }
  }

  /**
   * Reloads this tab if another one has signed in, for example through the link in the verification email.
   */
  async function adoptSignInFromOtherTab() {
    const stored = await storage.enqueueStorageWrite(storage.getSession)
    const state = core.state()
    const isSignedIn = stored.user && stored.deviceSessionToken && !stored.isSignedOut
    const isBusy = state.isHydrating || state.signInsRunning > 0
    if (isSignedIn && !isBusy && !hasToken(state)) platform.browserTabs.restart()
  }

  function checkInForeground() {
    const state = core.state()
    if (state.path === '/auth' && !hasToken(state)) return fireAndForget(adoptSignInFromOtherTab())
    if (isUnlockRequired(state) || !state.session.user) return
    fireAndForget(refresher.syncDeviceSettings())
  }

  core.watch(
    state => [
      state.isHydrating,
      state.biometricUnlockRequired,
      state.pinUnlockRequired,
      state.isPinReauthPending,
      state.signInsRunning,
      state.sessionCheckDone,
      state.session.version,
    ],
    checkSession,
  )

  return {
    hydrate,
    watchForeground: () =>
      platform.appState.subscribe(appState => {
        if (appState === 'active') checkInForeground()
      }),
  }
}
