import {systemCopy} from '@/i18n/systemCopy'
import {isPublicRoute} from '../postAuthRedirect'
import type {ApiFetch, AuthSession} from '../types'
import type {SessionCore} from './core'
import {DISABLED_LOCK_STATE} from './lockState'
import {advanceAuthSessionVersion, isCurrentAuthSession} from './record'
import type {CallService} from './service'
import {SESSION_STORAGE_KEYS} from './storage'

/** Signing out waits this long for each of its two requests at most. */
const SIGN_OUT_STEP_MS = 5_000

/** The ways in which a session ends. */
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

    // What is kept of the session must be unlocked before it is used again.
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

  /** Ends the session that the service no longer accepts, unless it has been replaced already. */
  async function invalidateAuthSession(before: AuthSession): Promise<boolean> {
    // The service refuses the session before it has answered the sign-out; that is no expiry.
    if (core.state().isSigningOut || !isCurrentAuthSession(before, core.session())) return false
    // Whoever has it deleted ends the session, once the device is empty.
    if (core.state().isDeletingAccount) {
      core.set({isAccountGone: true})
      return false
    }
    const marker = storage
      .writeMarker(SESSION_STORAGE_KEYS.sessionInvalidated)
      .catch(() => undefined)
    const isInsideSignIn = core.oauthStart?.previousSessionVersion === before.version
    try {
      await clearAccessToken()
    } finally {
      await marker
    }
    if (isInsideSignIn) return true
    core.set({lastAuthError: systemCopy.auth.sessionExpired})
    if (!isPublicRoute(core.state().path ?? '')) core.replaceRoute('/auth')
    return true
  }

  /** The device then gets no more notifications of that account, and isn't named among its own. */
  async function signOutFromService(): Promise<void> {
    // First of all: from here on no start trusts this session, whatever fails below.
    await storage.writeMarker(SESSION_STORAGE_KEYS.loggedOut).catch(() => undefined)
    if (!core.session().accessToken) return
    core.set({isSigningOut: true})
    try {
      await tellService()
    } catch {
      // A session ends without the service, too.
    } finally {
      core.set({isSigningOut: false})
    }
  }

  async function tellService() {
    const pushLimit = core.startAbortTimeout(SIGN_OUT_STEP_MS)
    const userId = core.session().user?.id ?? ''
    await Promise.race([
      platform.endPushNotifications(apiFetch, userId).catch(() => undefined),
      new Promise(resolve => pushLimit.signal.addEventListener('abort', resolve, {once: true})),
    ])
    pushLimit.stop()

    const limit = core.startAbortTimeout(SIGN_OUT_STEP_MS)
    try {
      const accessToken = core.session().accessToken ?? undefined
      await callService('/auth/logout', {method: 'POST', accessToken, signal: limit.signal})
    } finally {
      limit.stop()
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

  /** Stops everything under way, so that nothing is written to an account that is going away. */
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
