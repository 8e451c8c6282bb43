import {systemCopy} from '@/i18n/systemCopy'
import {isPublicRoute} from '../postAuthRedirect'
import type {ApiFetch, AuthSession} from '../types'
import type {SessionCore} from './core'
import {DISABLED_LOCK_STATE} from './lockState'
import {advanceAuthSessionVersion, isCurrentAuthSession} from './record'
import type {CallService} from './service'
import {SESSION_STORAGE_KEYS} from './storage'

/** Timeout for each of the two requests of a sign-out. */
const SIGN_OUT_STEP_MS = 5_000

/** Ends sessions: sign-out, expiry and account deletion. */
export function createSessionTermination(
  core: SessionCore,
  {callService, apiFetch}: {callService: CallService; apiFetch: ApiFetch},
) {
  const {platform, storage} = core

  async function clearAccessToken({clearDeviceSession = true} = {}): Promise<void> {
    core.isSessionConfirmed = false
    const {deviceSessionToken} = core.session()
    const {biometricEnabled, pinEnabled} = core.state()
    core.commitAuthSession({
      accessToken: null,
      deviceSessionToken: clearDeviceSession ? null : deviceSessionToken,
      user: null,
    })
    const ended = {sessionCheckDone: true, isUserLoading: false, lastAuthError: null}
    if (clearDeviceSession) {
      core.set({...ended, ...DISABLED_LOCK_STATE})
      return storage.enqueueStorageWrite(storage.removeCredentials)
    }

    // If the device session is kept, the app must be unlocked before it is used again.
    const keepsLock = Boolean(deviceSessionToken) && (biometricEnabled || pinEnabled)
    core.set({
      ...ended,
      biometricSetupPromptVisible: false,
      biometricSetupState: 'offer',
      biometricUnlockError: 'none',
      pinSetupPromptVisible: false,
      pinUnlockError: 'none',
      biometricUnlockRequired: keepsLock && biometricEnabled,
      pinUnlockRequired: keepsLock && pinEnabled,
      ...(!keepsLock && {
        biometricEnabled: false,
        biometricUserId: null,
        pinEnabled: false,
        pinUserId: null,
      }),
    })
    return storage.enqueueStorageWrite(async () => {
      await storage.deleteAccessTokenSecret()
      if (!keepsLock) await storage.removeLockSettings()
    })
  }

  /** Ends a session that the service has rejected, unless it has already been replaced. */
  async function invalidateAuthSession(before: AuthSession): Promise<boolean> {
    // During a sign-out, the service may reject the session before it replies to the sign-out request. That
    // isn't an expired session.
    if (core.state().isSigningOut || !isCurrentAuthSession(before, core.session())) return false
    // The account deletion ends the session itself after clearing the device.
    if (core.state().isDeletingAccount) {
      core.set({isAccountGone: true})
      return false
    }
    const marker = storage
      .writeMarker(SESSION_STORAGE_KEYS.sessionInvalidated)
      .catch(() => undefined)
    const isDuringSignIn = core.oauthStart?.previousSessionVersion === before.version
    try {
      await clearAccessToken()
    } finally {
      await marker
    }
    if (isDuringSignIn) return true
    core.set({lastAuthError: systemCopy.auth.sessionExpired})
    if (!isPublicRoute(core.state().path ?? '')) core.replaceRoute('/auth')
    return true
  }

  /**
   * Signs out on the service, which stops push notifications and removes this device from the account's
   * list.
   */
  async function signOutFromService(): Promise<void> {
    // Written first, so that no later start restores this session, whatever fails below.
    await storage.writeMarker(SESSION_STORAGE_KEYS.loggedOut).catch(() => undefined)
    if (!core.session().accessToken) return
    core.set({isSigningOut: true})
    try {
      await sendSignOutRequests()
    } catch {
      // The session ends locally even if the service can't be reached.
    } finally {
      core.set({isSigningOut: false})
    }
  }

  async function sendSignOutRequests() {
    const pushTimeout = core.startAbortTimeout(SIGN_OUT_STEP_MS)
    const userId = core.session().user?.id ?? ''
    await Promise.race([
      platform.endPushNotifications(apiFetch, userId).catch(() => undefined),
      new Promise(resolve => pushTimeout.signal.addEventListener('abort', resolve, {once: true})),
    ])
    pushTimeout.stop()

    const timeout = core.startAbortTimeout(SIGN_OUT_STEP_MS)
    try {
      const accessToken = core.session().accessToken ?? undefined
      await callService('/auth/logout', {method: 'POST', accessToken, signal: timeout.signal})
    } finally {
      timeout.stop()
    }
  }

  async function logout(): Promise<void> {
    await signOutFromService()
    try {
      await clearAccessToken()
    } finally {
      core.replaceRoute('/auth')
    }
  }

  async function invalidateSession(version?: number): Promise<void> {
    const live = core.session()
    if (typeof version !== 'number' || version === live.version) await invalidateAuthSession(live)
  }

  /** Aborts all requests in flight, so that nothing is written to the account during its deletion. */
  function beginAccountDeletion(): void {
    core.set({
      session: advanceAuthSessionVersion(core.session()),
      isDeletingAccount: true,
      isAccountGone: false,
    })
    core.abort('session')
    core.abort('refresh')
  }

  const cancelAccountDeletion = () => core.set({isDeletingAccount: false})

  async function completeAccountDeletion(): Promise<void> {
    const marker = storage.writeMarker(SESSION_STORAGE_KEYS.loggedOut).catch(() => undefined)
    await clearAccessToken().catch(() => undefined)
    await marker
    core.set({isDeletingAccount: false})
    core.replaceRoute('/auth')
  }

  return {
    invalidateAuthSession,
    signOutFromService,
    operations: {
      clearAccessToken,
      invalidateSession,
      logout,
      beginAccountDeletion,
      cancelAccountDeletion,
      isAccountGone: () => core.state().isAccountGone,
      completeAccountDeletion,
    },
  }
}

export type SessionTermination = ReturnType<typeof createSessionTermination>
