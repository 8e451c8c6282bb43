import {systemCopy} from '@/i18n/systemCopy'
import {normalizeApiUrl} from '../api/errors'
import {isUnlockRequired} from '../lock/isUnlockRequired'
import {OFFLINE_ACCOUNT_KEY} from '../pin/pinRecord'
import {type SessionCore, hasToken} from './core'
import {readOfflineAccount} from './offlineAccount'
import type {SessionRefresher} from './sessionRefresher'
import {fireAndForget, getUserFacingMessageOrLog} from './service'
import {SESSION_STORAGE_KEYS} from './storage'

export function createSessionRestorer(core: SessionCore, {renewal}: {renewal: SessionRefresher}) {
  const {platform, storage} = core
  const {keyValueStore} = storage

  /** All at once: the first screen waits for it. */
  async function readDevice() {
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

  type Device = Awaited<ReturnType<typeof readDevice>>

  /**
   * A sign-out or a sign-in that was cut off has left its marker: whatever credentials are still here
   * are thrown away. The sign-out markers stay until somebody signs in again.
   */
  async function wipeUntrusted(device: Device): Promise<Device> {
    await storage.removeCredentials()
    await keyValueStore.removeItem(SESSION_STORAGE_KEYS.sessionWritePending)
    return {
      ...device,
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

  async function readTrusted(): Promise<Device> {
    const device = await readDevice()
    if (device.isSignedOut) return wipeUntrusted(device)
    if (!device.isWritePending) return device
    const renewed = await storage.getRenewedTokens()
    if (!renewed) return wipeUntrusted(device)
    await storage.finishRenewal(renewed)
    return readDevice()
  }

  async function readOrMakeFingerprint(stored: string | null) {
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

  /** Brings back what the device holds. `isWanted` turns false when nobody waits for it any more. */
  async function hydrate(isWanted: () => boolean): Promise<void> {
    let fingerprint: string | null = null
    try {
      const device = await storage.enqueueStorageWrite(readTrusted)
      fingerprint = await readOrMakeFingerprint(device.fingerprint)
      if (!isWanted()) return

      const {accessToken, deviceSessionToken, localPin, legacyPin} = device
      const hasStoredToken = Boolean(accessToken || deviceSessionToken)
      const isBiometricLocked = device.biometricEnabled && hasStoredToken
      // An older build let the service remember a PIN that this device can't check.
      const isServerPinPending =
        device.pinServerEnabled && !localPin && !legacyPin && !device.isSignedOut
      const isPinLocked =
        hasStoredToken &&
        (Boolean(localPin) || isServerPinPending || (device.pinEnabled && Boolean(legacyPin)))
      const canCheckPin =
        Boolean(localPin) || isServerPinPending || (Boolean(legacyPin) && hasStoredToken)
      await removeStaleLocks(device, canCheckPin, hasStoredToken)
      if (!isWanted()) return

      const user = device.isSignedOut
        ? null
        : readOfflineAccount(device.offlineAccount, {accessToken, deviceSessionToken})
      core.commitAuthSession({accessToken, deviceSessionToken, user})
      core.set({
        authOrigin: device.authOrigin
          ? normalizeApiUrl(device.authOrigin)
          : core.platform.authOrigin,
        fingerprint,
        biometricEnabled: isBiometricLocked,
        biometricUnlockRequired: isBiometricLocked,
        biometricPromptDismissed: device.biometricPromptDismissed,
        biometricUserId: device.biometricUserId,
        biometricUnlockError: 'none',
        pinEnabled: isPinLocked,
        pinUnlockRequired: isPinLocked,
        pinPromptDismissed: device.pinPromptDismissed,
        pinUserId:
          localPin?.userId ?? (device.pinEnabled && !canCheckPin ? null : device.pinUserId),
        pinUnlockError: isServerPinPending ? 'reauthRequired' : 'none',
        sessionCheckDone: isBiometricLocked || isPinLocked || !hasStoredToken,
        isUserLoading: !user && !isBiometricLocked && !isPinLocked && hasStoredToken,
      })
    } catch (error) {
      if (!isWanted()) return
      core.commitAuthSession({accessToken: null, deviceSessionToken: null, user: null})
      core.set({
        // Signing in needs one, so a device whose storage fails gets one for this run.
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

  /** Confirms with the service what the device brought back, at the start and after an unlock. */
  function checkSession() {
    const state = core.state()
    if (state.isHydrating || isUnlockRequired(state)) return
    // A fresh sign-in is a confirmation itself; a refresh in its middle would replace its tokens.
    if (state.signInsRunning > 0 || state.isPinReauthPending) return
    if (!hasToken(state)) core.set({sessionCheckDone: true, isUserLoading: false})
    else if (!state.sessionCheckDone) {
      const isUserMissing = core.isSessionConfirmed && !state.session.user
      fireAndForget(isUserMissing ? renewal.refreshUser() : renewal.refreshSession())
    }
  }

  /** The link in a mail signs in where it opens, which is in a tab of its own. */
  async function adoptSignInFromOtherTab() {
    const stored = await storage.enqueueStorageWrite(storage.getSession)
    const state = core.state()
    const isSignedIn = stored.user && stored.deviceSessionToken && !stored.isSignedOut
    const isBusy = state.isHydrating || state.signInsRunning > 0
    if (isSignedIn && !isBusy && !hasToken(state)) platform.tabs.restart()
  }

  function checkInForeground() {
    const state = core.state()
    if (state.path === '/auth' && !hasToken(state)) return fireAndForget(adoptSignInFromOtherTab())
    if (isUnlockRequired(state) || !state.session.user) return
    fireAndForget(renewal.syncDeviceSettings())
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
