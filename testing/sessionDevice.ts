/** A device without a screen: its stores, its clock and its line to the local service. */
import {createInProcessNetwork} from '../service/inProcess'
import type {Service} from '../service/types'
import type {SessionPlatform} from '@/auth/session/core'
import {createSession} from '@/auth/session/session'
import type {AppStateValue, AuthBrowserResult, BiometricResult, Clock} from '@/platform/types'

export const API_URL = 'http://service.test'

/** Lets everything run that waits for nothing but other promises. */
export async function settle() {
  for (let round = 0; round < 5; round++) await new Promise(resolve => setImmediate(resolve))
}

/** Time that passes only when told to. */
export function createManualClock(start = Date.parse('2026-03-09T09:00:00Z')) {
  let now = start
  /** How far the device's clock is off: timers don't follow it. */
  let shift = 0
  let count = 0
  const timers = new Map<number, {at: number; callback: () => void}>()
  const clock: Clock = {
    now: () => now + shift,
    setTimeout(callback, ms) {
      timers.set((count += 1), {at: now + ms, callback})
      return count
    },
    clearTimeout: timer => void timers.delete(timer as number),
  }
  return {
    ...clock,
    /** Sets the device's clock, as a user would, without time passing. */
    set: (time: number) => void (shift = time - now),
    async pass(ms: number) {
      const end = now + ms
      for (;;) {
        await settle()
        const next = [...timers].sort(([, a], [, b]) => a.at - b.at)[0]
        if (!next || next[1].at > end) break
        timers.delete(next[0])
        now = Math.max(now, next[1].at)
        next[1].callback()
      }
      now = end
      await settle()
    },
  }
}

export type ManualClock = ReturnType<typeof createManualClock>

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
  const clock = createManualClock()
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
