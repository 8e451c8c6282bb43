import {normalizeApiUrl} from '../api/errors'
import type {ApiFetch, AuthContextValue, AuthSession} from '../types'
import {createApiFetch, createGuardedFetch} from './apiFetch'
import {createOAuthSignIn} from './oauthSignIn'
import {
  type SessionPlatform,
  createSessionCore,
  isAuthenticated,
  isBootstrapping,
  isSessionLocked,
} from './core'
import {createBiometricLock} from './biometricLock'
import {createPinLock} from './pinLock'
import {createSessionTermination} from './sessionTermination'
import {createSessionRefresher} from './sessionRefresher'
import {createRouteGuard} from './routeGuard'
import {createSignIn} from './signIn'
import {createCallService, fireAndForget} from './service'
import {createSessionRestorer} from './sessionRestorer'
import {SESSION_STORAGE_KEYS} from './storage'

/**
 * Creates the session: who is signed in on this device. Its modules are created in the order of their
 * dependencies.
 */
export function createSession(platform: SessionPlatform) {
  const core = createSessionCore(platform)

  // These two modules are created later, because a failed request refreshes or ends the session, and both
  // send requests themselves.
  const refreshSession = (): Promise<boolean> => refresher.refreshSession()
  const invalidateAuthSession = (refused: AuthSession): Promise<boolean> =>
    termination.invalidateAuthSession(refused)

  const guardedFetch = createGuardedFetch(core, {refreshSession})
  const callService = createCallService(core, {guardedFetch})
  const createApiFetchFor = (userId: string | null) =>
    createApiFetch(core, {guardedFetch, refreshSession, invalidateAuthSession}, userId)
  const apiFetch = createApiFetchFor(null)
  const termination = createSessionTermination(core, {callService, apiFetch})
  const signIn = createSignIn(core, {callService, termination})
  const refresher = createSessionRefresher(core, {callService, apiFetch, signIn, termination})
  const restorer = createSessionRestorer(core, {refresher})
  const {checkBiometricAvailability, watchForeground, ...biometricLock} = createBiometricLock(core)
  const pinLock = createPinLock(core)
  const oauth = createOAuthSignIn(core, {signIn, refresher, apiFetch})
  createRouteGuard(core)

  async function setAuthOrigin(origin?: string) {
    const authOrigin = normalizeApiUrl(origin || platform.authOrigin)
    await platform.keyValueStore.setItem(SESSION_STORAGE_KEYS.authOrigin, authOrigin)
    core.set({authOrigin})
  }

  const operations = {
    ...signIn.operations,
    ...termination.operations,
    ...biometricLock,
    ...pinLock,
    setAuthOrigin,
    refreshUser: refresher.refreshUser,
    mergeUser: core.mergeUser,
    getRealtimeAccessToken: refresher.getRealtimeAccessToken,
    startOAuthLogin: oauth.startOAuthLogin,
    startLogin: () => platform.navigation.push('/auth'),
  } satisfies Partial<AuthContextValue>

  // Created anew only when the user changes, since sheets and sockets restart when this function changes.
  let userApiFetch: {userId: string | null; apiFetch: ApiFetch} | null = null
  function getUserApiFetch(userId: string | null): ApiFetch {
    if (userApiFetch?.userId !== userId)
      userApiFetch = {userId, apiFetch: createApiFetchFor(userId)}
    return userApiFetch!.apiFetch
  }

  function readValue(): AuthContextValue {
    const state = core.state()
    return {
      isBootstrapping: isBootstrapping(state),
      isAuthenticated: isAuthenticated(state),
      authSessionVersion: state.session.version,
      // Hidden while the session is locked, so nothing can open its own connection.
      accessToken: isSessionLocked(state) ? null : state.session.accessToken,
      apiUrl: platform.apiUrl,
      authOrigin: state.authOrigin,
      fingerprint: state.fingerprint,
      user: state.session.user,
      lastAuthError: state.lastAuthError,
      biometricAvailability: state.biometricAvailability,
      biometricUnavailableReason: state.biometricUnavailableReason,
      biometricEnabled: state.biometricEnabled,
      biometricPromptDismissed: state.biometricPromptDismissed,
      biometricLabel: state.biometricLabel,
      biometricSetupPromptVisible: state.biometricSetupPromptVisible,
      biometricSetupState: state.biometricSetupState,
      biometricUnlockRequired: state.biometricUnlockRequired,
      biometricUnlockError: state.biometricUnlockError,
      isBiometricAuthenticating: state.isBiometricAuthenticating,
      pinEnabled: state.pinEnabled,
      pinSetupMode: state.pinSetupMode,
      pinPromptDismissed: state.pinPromptDismissed,
      pinSetupPromptVisible: state.pinSetupPromptVisible,
      pinUnlockRequired: state.pinUnlockRequired,
      pinUnlockError: state.pinUnlockError,
      isPinAuthenticating: state.isPinAuthenticating,
      apiFetch: getUserApiFetch(state.session.user?.id ?? null),
      ...operations,
    }
  }

  let value = readValue()
  let valueState = core.state()
  function get(): AuthContextValue {
    if (valueState === core.state()) return value
    valueState = core.state()
    const next = readValue()
    const members = Object.keys(next) as (keyof AuthContextValue)[]
    if (members.some(member => !Object.is(next[member], value[member]))) value = next
    return value
  }

  let restoring: {ended: Promise<void>; cancel: () => void} | null = null

  /** Restores the stored session. Later calls return the same promise. */
  function restore(): Promise<void> {
    if (!core.state().isHydrating) return Promise.resolve()
    if (!restoring) {
      let isActive = true
      const cancel = () => {
        isActive = false
        restoring = null
      }
      restoring = {ended: restorer.hydrate(() => isActive), cancel}
      fireAndForget(checkBiometricAvailability())
    }
    return restoring.ended
  }

  return {
    get,
    subscribe: core.subscribe,
    /** Installed as the interceptor of all HTTP requests. */
    guardedFetch,

    restore,
    syncDeviceSettings: refresher.syncDeviceSettings,

    /** Restores the stored session and subscribes to device events. Returns a function that stops it. */
    start(): () => void {
      core.startWatching()
      const stopWatching = [restorer.watchForeground(), watchForeground()]
      fireAndForget(restore())
      stopWatching.push(oauth.watchLinks())
      return () => {
        restoring?.cancel()
        stopWatching.forEach(stop => stop())
      }
    },

    /** Sets the path of the current route, without its query. Null until it is known. */
    setPath: (path: string | null) => core.set({path}),
  }
}

export type Session = ReturnType<typeof createSession>
