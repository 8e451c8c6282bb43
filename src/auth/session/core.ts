import type {RequestFunction} from '../api/request'
import {startAbortTimeout} from '../api/timeout'
import {isUnlockRequired} from '../lock/isUnlockRequired'
import type {ApiFetch, AuthSession, UserProfile} from '../types'
import type {AppLocale} from '@/i18n/locale'
import type {
  AppStateSource,
  AuthBrowser,
  Biometrics,
  Clock,
  DeviceCrypto,
  KeyValueStore,
  Links,
  SecureStore,
  Tabs,
} from '@/platform/types'
import {INITIAL_LOCK_STATE, type LockState} from './lockState'
import {EMPTY_SESSION, type SessionValues, replaceAuthSession} from './record'
import {createSessionStorage} from './storage'

/** Device APIs and app functions that the session uses. Tests replace them with stubs. */
export interface SessionPlatform {
  /** Base URL of the API, without a trailing "/". */
  apiUrl: string
  authOrigin: string
  secureStore: SecureStore
  keyValueStore: KeyValueStore
  crypto: DeviceCrypto
  clock: Clock
  biometrics: Biometrics
  authBrowser: AuthBrowser
  links: Links
  appState: AppStateSource
  browserTabs: Pick<Tabs, 'runExclusive' | 'restart'>
  /** Sends the request unchanged. The session's `guardedFetch` calls it. */
  request: RequestFunction
  navigation: {
    push(path: string): void
    replace(path: string): void
    /** Goes back to the route if it is in the history, otherwise replaces the current one. */
    dismissTo(path: string): void
  }
  /** The device's language, not the one chosen in the app's settings. */
  getLanguage(): AppLocale
  /** Whether the user has chosen a language in the settings since the device's language last changed. */
  hasChosenLanguage(userId: string): boolean
  getTimeZone(): string
  /** Unregisters this device from push notifications, before a sign-out. */
  endPushNotifications(apiFetch: ApiFetch, userId: string): Promise<void>
  warn(message: string, details: Record<string, unknown>): void
}

export interface SessionState extends LockState {
  session: AuthSession
  authOrigin: string
  fingerprint: string
  lastAuthError: string | null
  /** True until the stored session has been restored at startup. */
  isHydrating: boolean
  isUserLoading: boolean
  /** True once the session has been checked after a start or unlock, or needs no check. */
  sessionCheckDone: boolean
  isDeletingAccount: boolean
  /** The account has been deleted. The service then rejects the session, which is not an expired session. */
  isAccountGone: boolean
  /** While the service is notified of the sign-out. Its requests are allowed even if the app is locked. */
  isSigningOut: boolean
  /** Number of sign-ins in flight. The session check waits for them. */
  signInsRunning: number
  /** Path of the current route without its query. Null until the first route is known. */
  path: string | null
}

export const hasToken = ({session}: Pick<SessionState, 'session'>): boolean =>
  Boolean(session.accessToken || session.deviceSessionToken)

/**
 * Whether the app is locked or waits for the sign-in after "Forgot PIN". No authenticated request may be
 * sent then.
 */
export const isSessionLocked = (state: SessionState): boolean =>
  isUnlockRequired(state) || state.isPinReauthPending

export const isBootstrapping = (state: SessionState): boolean =>
  state.isHydrating || state.isUserLoading || isUnlockRequired(state)

export const isAuthenticated = (state: SessionState): boolean =>
  hasToken(state) &&
  state.session.user !== null &&
  !state.isDeletingAccount &&
  !state.isPinReauthPending &&
  !isUnlockRequired(state)

interface Watcher {
  read: (state: SessionState) => readonly unknown[]
  effect: () => void
  /** The values of the last run. */
  previousValues?: readonly unknown[]
}

/**
 * Holds the session's state. Each module of the session is a factory that takes this core and the modules
 * it depends on; session.ts creates them in order. Only `commitAuthSession` replaces the session record.
 */
export function createSessionCore(platform: SessionPlatform) {
  const storage = createSessionStorage(platform)
  const listeners = new Set<() => void>()
  const watchers: Watcher[] = []
  let isFlushScheduled = false
  let state: SessionState = {
    ...INITIAL_LOCK_STATE,
    session: EMPTY_SESSION,
    authOrigin: platform.authOrigin,
    fingerprint: '',
    lastAuthError: null,
    isHydrating: true,
    isUserLoading: false,
    sessionCheckDone: false,
    isDeletingAccount: false,
    isAccountGone: false,
    isSigningOut: false,
    signInsRunning: 0,
    path: null,
  }

  function runWatchers() {
    for (const watcher of watchers) {
      const {previousValues} = watcher
      const values = watcher.read(state)
      if (previousValues && values.every((value, i) => Object.is(value, previousValues[i])))
        continue
      watcher.previousValues = values
      watcher.effect()
    }
  }

  /** Batches synchronous changes, so listeners never see a partial update. */
  function scheduleFlush() {
    if (isFlushScheduled) return
    isFlushScheduled = true
    queueMicrotask(() => {
      isFlushScheduled = false
      listeners.forEach(listener => listener())
      runWatchers()
    })
  }

  function set(changes: Partial<SessionState>) {
    const keys = Object.keys(changes) as (keyof SessionState)[]
    if (keys.every(key => Object.is(state[key], changes[key]))) return
    state = {...state, ...changes}
    scheduleFlush()
  }

  function subscribe(listener: () => void): () => void {
    listeners.add(listener)
    return () => void listeners.delete(listener)
  }

  const abortControllers = {session: new AbortController(), refresh: new AbortController()}
  function abort(which: keyof typeof abortControllers) {
    const controller = abortControllers[which]
    abortControllers[which] = new AbortController()
    controller.abort()
  }

  /**
   * Replaces the live session and persists the user for offline starts. All changes to the session go
   * through this function.
   */
  function commitAuthSession(values: SessionValues): AuthSession {
    const live = state.session
    const next = replaceAuthSession(live, values)
    const isUserChanged = Boolean(live.user?.id) && live.user?.id !== next.user?.id
    set({session: next})
    if (live.accessToken && (!next.accessToken || isUserChanged)) abort('session')
    storage
      .enqueueStorageWrite(() => storage.offlineAccount.write(next.user, next))
      .catch(() => undefined)
    return next
  }

  /** Merges confirmed changes into the user record and persists them for the next start. */
  function mergeUser(changes: Partial<UserProfile>) {
    const {user, ...tokens} = state.session
    if (user) commitAuthSession({...tokens, user: {...user, ...changes}})
  }

  /** Navigation errors are ignored, since the route guard runs again at the next change. */
  function replaceRoute(path: string, method: 'replace' | 'dismissTo' = 'replace') {
    try {
      platform.navigation[method](path)
    } catch {}
  }

  /**
   * Resolves after the stored session has been restored. Sign-ins wait for it, because only then the
   * fingerprint is known and the restore can't overwrite the new session.
   */
  const whenHydrated = () =>
    new Promise<void>(resolve => {
      const stop = subscribe(resolveOnceHydrated)
      function resolveOnceHydrated() {
        if (state.isHydrating) return
        stop()
        resolve()
      }
      resolveOnceHydrated()
    })

  return {
    platform,
    storage,
    /** Whether the service has confirmed the session since the last start, unlock or 401. */
    isSessionConfirmed: false,
    /** Session version when the provider sign-in in progress was started. */
    oauthStart: null as {previousSessionVersion: number} | null,
    state: () => state,
    session: () => state.session,
    set,
    subscribe,
    /** Runs `effect` at startup and whenever a value returned by `read` changes. */
    watch(read: Watcher['read'], effect: () => void) {
      watchers.push({read, effect})
    },
    startWatching: scheduleFlush,
    whenHydrated,
    commitAuthSession,
    mergeUser,
    sessionSignal: () => abortControllers.session.signal,
    refreshSignal: () => abortControllers.refresh.signal,
    abort,
    startAbortTimeout: (ms: number) => startAbortTimeout(ms, platform.clock),
    replaceRoute,
  }
}

export type SessionCore = ReturnType<typeof createSessionCore>
