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
import {EMPTY_SESSION, replaceAuthSession} from './record'
import {createSessionStorage} from './storage'

/** Everything the session asks of its surroundings. */
export interface SessionPlatform {
  /** The service's origin, without a trailing "/". */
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
  tabs: Tabs
  /** Makes the request as it is; the session's guard stands in front of it. */
  request: RequestFunction
  navigation: {
    push(path: string): void
    replace(path: string): void
    /** Back to where the route is open already; in place of the current one when it is not. */
    dismissTo(path: string): void
  }
  /** The device's language, whatever was chosen in the settings. */
  getLanguage(): AppLocale
  /** Whether this account has chosen its own language since the device's last changed. */
  hasChosenLanguage(userId: string): boolean
  getTimeZone(): string
  /** Ends what the service sends to this device on its own, before a sign-out. */
  endPushNotifications(apiFetch: ApiFetch, userId: string): Promise<void>
  warn(message: string, details: Record<string, unknown>): void
}

export interface SessionState extends LockState {
  session: AuthSession
  authOrigin: string
  fingerprint: string
  lastAuthError: string | null
  /** The start-up restore has not ended. */
  isHydrating: boolean
  isUserLoading: boolean
  /** The check after a start or an unlock has run or is not needed. */
  sessionCheckDone: boolean
  isDeletingAccount: boolean
  /** Meanwhile the service has refused the session, which only went with the account. */
  isAccountGone: boolean
  /** The service is being told that the session ends, which it has to hear from behind a lock, too. */
  isSigningOut: boolean
  /** Fresh sign-ins under way; the session check waits for them. */
  signInsRunning: number
  /** The route shown, without its query; null until there is one. */
  path: string | null
}

export const hasToken = ({session}: Pick<SessionState, 'session'>): boolean =>
  Boolean(session.accessToken || session.deviceSessionToken)

/** Locked, or waiting for the sign-in that "Forgot PIN" asked for: nothing of the account goes out. */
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
  /** What `read` gave when it last ran. */
  seen?: readonly unknown[]
}

/**
 * The session's one state and what every module needs: reading it, changing it, following it. A module
 * is a factory over this core that names the others it needs; session.ts makes them in order. Only
 * `commitAuthSession` replaces the session record.
 */
export function createSessionCore(platform: SessionPlatform) {
  const storage = createSessionStorage(platform)
  const listeners = new Set<() => void>()
  const watchers: Watcher[] = []
  let isFlushPlanned = false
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
      const {seen} = watcher
      const values = watcher.read(state)
      if (seen && values.every((value, i) => Object.is(value, seen[i]))) continue
      watcher.seen = values
      watcher.effect()
    }
  }

  /** Changes made in one go are told in one go: nobody sees a half of them. */
  function planFlush() {
    if (isFlushPlanned) return
    isFlushPlanned = true
    queueMicrotask(() => {
      isFlushPlanned = false
      listeners.forEach(listener => listener())
      runWatchers()
    })
  }

  function set(changes: Partial<SessionState>) {
    const keys = Object.keys(changes) as (keyof SessionState)[]
    if (keys.every(key => Object.is(state[key], changes[key]))) return
    state = {...state, ...changes}
    planFlush()
  }

  function subscribe(listener: () => void): () => void {
    listeners.add(listener)
    return () => void listeners.delete(listener)
  }

  const aborts = {session: new AbortController(), refresh: new AbortController()}
  function abort(which: keyof typeof aborts) {
    const controller = aborts[which]
    aborts[which] = new AbortController()
    controller.abort()
  }

  /** The one step through which a new session becomes live. */
  function commitAuthSession(values: {
    accessToken: string | null
    deviceSessionToken: string | null
    user: UserProfile | null
  }): AuthSession {
    const live = state.session
    const next = replaceAuthSession(live, values)
    const hasOtherUser = Boolean(live.user?.id) && live.user?.id !== next.user?.id
    set({session: next})
    if (live.accessToken && (!next.accessToken || hasOtherUser)) abort('session')
    storage
      .enqueueStorageWrite(() => storage.offlineAccount.write(next.user, next))
      .catch(() => undefined)
    return next
  }

  /** What the service has accepted for the user holds here at once, and at the next start too. */
  function mergeUser(changes: Partial<UserProfile>) {
    const {user, ...tokens} = state.session
    if (user) commitAuthSession({...tokens, user: {...user, ...changes}})
  }

  /** A navigation that fails changes nothing else: the route guard looks again at the next change. */
  function replaceRoute(path: string, way: 'replace' | 'dismissTo' = 'replace') {
    try {
      platform.navigation[way](path)
    } catch {}
  }

  /** What a sign-in waits for: before it the fingerprint is unknown, and the restore may still commit. */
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
    /** True once the service has confirmed the session since the last start, unlock or 401. */
    isSessionConfirmed: false,
    /** The version of the session from which the running provider sign-in began. */
    oauthStart: null as {previousSessionVersion: number} | null,
    state: () => state,
    session: () => state.session,
    set,
    subscribe,
    /** Runs `effect` at the start, and again whenever one of the values that `read` gives has changed. */
    watch(read: Watcher['read'], effect: () => void) {
      watchers.push({read, effect})
    },
    startWatching: planFlush,
    whenHydrated,
    commitAuthSession,
    mergeUser,
    sessionSignal: () => aborts.session.signal,
    refreshSignal: () => aborts.refresh.signal,
    abort,
    startAbortTimeout: (ms: number) => startAbortTimeout(ms, platform.clock),
    replaceRoute,
  }
}

export type SessionCore = ReturnType<typeof createSessionCore>
