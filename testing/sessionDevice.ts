/** A device without a screen: its stores, its clock and its line to the local service. */
import {createInProcessNetwork} from '../service/inProcess'
import type {Service} from '../service/types'
import type {SessionPlatform} from '@/auth/session/core'
import {createSession} from '@/auth/session/session'
import type {AppStateValue, AuthBrowserResult, BiometricResult} from '@/platform/types'
import {createVirtualClock, settle} from './virtualClock'

export const API_URL = 'http://service.test'

/** A clock that passes only when told to, and that the user can set. */
export function createDeviceClock() {
  const time = createVirtualClock()
  let shift = 0
  return {
    now: () => time.now() + shift,
    setTimeout: (callback: () => void, ms: number) => time.setTimeout(callback, ms),
    clearTimeout: (timer: unknown) => time.clearTimeout(timer),
    advance: (ms: number) => time.advance(ms),
    /** Running timers don't follow the clock. */
    set: (now: number) => void (shift = now - time.now()),
  }
}

export function createMemoryStore() {
  const values = new Map<string, string>()
  return {
    values,
    /** Every text that was ever handed over, in the order of writing. */
    written: [] as string[],
    /** Fails the next calls that reach this key. */
    failing: new Set<string>(),
    refuse(key: string) {
      if (this.failing.has(key)) throw new Error(`No access to ${key}`)
    },
    async getItem(key: string) {
      this.refuse(key)
      return values.get(key) ?? null
    },
    async setItem(key: string, value: string) {
      this.refuse(key)
      this.written.push(value)
      values.set(key, value)
    },
    async removeItem(key: string) {
      this.refuse(key)
      values.delete(key)
    },
  }
}

export function createSessionDevice(service: Service, changes: Partial<SessionPlatform> = {}) {
  const clock = createDeviceClock()
  const network = createInProcessNetwork(service, clock)
  const secure = createMemoryStore()
  const plain = createMemoryStore()
  const appStateListeners = new Set<(state: AppStateValue) => void>()
  const urlListeners = new Set<(url: string) => void>()
  const warnings: unknown[][] = []

  const device = {
    clock,
    network,
    secure,
    plain,
    warnings,
    routes: [] as string[],
    language: 'en',
    timeZone: 'Europe/Madrid',
    launchUrl: null as string | null,
    /** What the provider's page leads to. */
    browse: async (_url: string): Promise<AuthBrowserResult> => ({type: 'cancel'}),
    /** What the system's biometric prompt answers. */
    biometricResult: {success: true} as BiometricResult,
    openUrl: (url: string) => urlListeners.forEach(listener => listener(url)),
    setAppState: (state: AppStateValue) => appStateListeners.forEach(listener => listener(state)),
  }

  const navigate = (path: string) => {
    device.routes.push(path)
    running?.session.setPath(path)
  }
  const platform: SessionPlatform = {
    apiUrl: API_URL,
    authOrigin: '',
    secureStore: secure,
    keyValueStore: plain,
    crypto: {
      randomUUID: () => crypto.randomUUID(),
      randomBytes: count => crypto.getRandomValues(new Uint8Array(count)),
      sha256: async text =>
        new Uint8Array(await crypto.subtle.digest('SHA-256', new TextEncoder().encode(text))),
    },
    clock,
    biometrics: {
      hasHardware: async () => true,
      isEnrolled: async () => true,
      supportedKinds: async () => ['fingerprint'],
      authenticate: async () => device.biometricResult,
    },
    authBrowser: {
      openAuthSession: url => device.browse(url),
      completePendingSession() {},
    },
    links: {
      getInitialUrl: async () => device.launchUrl,
      subscribe(listener) {
        urlListeners.add(listener)
        return () => void urlListeners.delete(listener)
      },
      openUrl: async () => {},
      openAppSettings: async () => {},
    },
    appState: {
      get: () => 'active',
      subscribe(listener) {
        appStateListeners.add(listener)
        return () => void appStateListeners.delete(listener)
      },
    },
    request: network.fetch,
    navigation: {push: navigate, replace: navigate},
    getLanguage: () => device.language,
    getTimeZone: () => device.timeZone,
    endPushNotifications: async () => {},
    warn: (...details) => void warnings.push(details),
    ...changes,
  }

  let running: {session: ReturnType<typeof createSession>; stop: () => void} | undefined

  /** Starts the app on this device, afresh if it runs already: what is in the stores is all it knows. */
  async function start(path = '/') {
    running?.stop()
    const session = createSession(platform)
    running = {session, stop: session.start()}
    session.setPath(path)
    await settle()
    return session
  }

  return Object.assign(device, {platform, start})
}

export type SessionDevice = ReturnType<typeof createSessionDevice>
