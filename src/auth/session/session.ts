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
import {createDeviceLock} from './deviceLock'
import {createSessionTermination} from './sessionTermination'
import {createSessionRefresher} from './sessionRefresher'
import {createRouteGuard} from './routeGuard'
import {createSignIn} from './signIn'
import {createCallService, fireAndForget} from './service'
import {createSessionRestorer} from './sessionRestorer'
import {SESSION_STORAGE_KEYS} from './storage'

/** Who is signed in on this device. One plain object, readable at any moment. */
export function createSession(platform: SessionPlatform) {
  const core = createSessionCore(platform)

  // Two calls run backwards: a request that is refused renews the session or ends it, and both of
  // these make requests themselves.
  const refreshSession = (): Promise<boolean> => renewal.refreshSession()
  const invalidateAuthSession = (refused: AuthSession): Promise<boolean> =>
    ending.invalidateAuthSession(refused)

  const guardedFetch = createGuardedFetch(core, {refreshSession})
  const callService = createCallService(core, {guardedFetch})
  const createApiFetchFor = (userId: string | null) =>
    createApiFetch(core, {guardedFetch, refreshSession, invalidateAuthSession}, userId)
  const apiFetch = createApiFetchFor(null)
  const ending = createSessionTermination(core, {callService, apiFetch})
  const signIn = createSignIn(core, {callService, ending})
  const renewal = createSessionRefresher(core, {callService, apiFetch, signIn, ending})
  const startup = createSessionRestorer(core, {renewal})
  const {checkBiometricAvailability, watchForeground, ...lockOperations} = createDeviceLock(core)
  const callbacks = createOAuthSignIn(core, {signIn, renewal, apiFetch})
  createRouteGuard(core)

  async function setAuthOrigin(origin?: string) {
    const authOrigin = normalizeApiUrl(origin || platform.authOrigin)
    await platform.keyValueStore.setItem(SESSION_STORAGE_KEYS.authOrigin, authOrigin)
    core.set({authOrigin})
  }

  const operations = {
    ...signIn.operations,
    ...ending.operations,
    ...lockOperations,
    setAuthOrigin,
    refreshUser: renewal.refreshUser,
    mergeUser: core.mergeUser,
    getRealtimeAccessToken: renewal.getRealtimeAccessToken,
    startOAuthLogin: callbacks.startOAuthLogin,
    startLogin: () => platform.navigation.push('/auth'),
  } satisfies Partial<AuthContextValue>

  // Sheets and sockets start afresh when this function changes, so it does only with the user.
  let handedOut: {userId: string | null; apiFetch: ApiFetch} | null = null
  function apiFetchFor(userId: string | null): ApiFetch {
    if (handedOut?.userId !== userId) handedOut = {userId, apiFetch: createApiFetchFor(userId)}
    return handedOut!.apiFetch
  }

  function readValue(): AuthContextValue {
    const state = core.state()
    return {
      isBootstrapping: isBootstrapping(state),
      isAuthenticated: isAuthenticated(state),
      authSessionVersion: state.session.version,
      // Whoever opens a connection of their own gets no key to it while the session is closed.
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
      apiFetch: apiFetchFor(state.session.user?.id ?? null),
      ...operations,
    }
  }

  let value = readValue()
  let readFrom = core.state()
  function get(): AuthContextValue {
    if (readFrom === core.state()) return value
    readFrom = core.state()
    const next = readValue()
    const members = Object.keys(next) as (keyof AuthContextValue)[]
    if (members.some(member => !Object.is(next[member], value[member]))) value = next
    return value
  }

  let restoring: {ended: Promise<void>; giveUp: () => void} | null = null

  /** Brings back what the device holds: once, however early somebody asks for it. */
  function restore(): Promise<void> {
    if (!core.state().isHydrating) return Promise.resolve()
    if (!restoring) {
      let isWanted = true
      const giveUp = () => {
        isWanted = false
        restoring = null
      }
      restoring = {ended: startup.hydrate(() => isWanted), giveUp}
      fireAndForget(checkBiometricAvailability())
    }
    return restoring.ended
  }

  return {
    get,
    subscribe: core.subscribe,
    /** For the app-wide request function, from the first moment on. */
    guardedFetch,

    restore,
    syncDeviceSettings: renewal.syncDeviceSettings,

    /** Restores the stored session and follows the device; returns how to stop. */
    start(): () => void {
      core.startWatching()
      const stopWatching = [startup.watchForeground(), watchForeground()]
      fireAndForget(restore())
      stopWatching.push(callbacks.watchLinks())
      return () => {
        restoring?.giveUp()
        stopWatching.forEach(stop => stop())
      }
    },

    /** The route that is shown, without its query; null while there is none. */
    setPath: (path: string | null) => core.set({path}),
  }
}

export type Session = ReturnType<typeof createSession>
