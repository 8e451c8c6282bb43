/** A device without a screen: its stores, its clock and its line to the local service. */
import {ConnectionLost} from '../service/failure'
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
  let count = 0
  const timers = new Map<number, {at: number; callback: () => void}>()
  const clock: Clock = {
    now: () => now,
    setTimeout(callback, ms) {
      timers.set((count += 1), {at: now + ms, callback})
      return count
    },
    clearTimeout: timer => void timers.delete(timer as number),
  }
  return {
    ...clock,
    /** Sets the device's clock, as a user would, without time passing. */
    set: (time: number) => void (now = time),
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

/** Sends requests straight into the service; replies take as long as the service's control says. */
function createLine(service: Service, clock: Clock) {
  const line = {
    isConnected: true,
    request: async (input: string | URL | Request, init: RequestInit = {}): Promise<Response> => {
      const request = new Request(input, init)
      const {signal} = request
      const wait = (ms: number) =>
        new Promise<void>((resolve, reject) => {
          const timer = clock.setTimeout(resolve, ms)
          signal.addEventListener('abort', () => {
            clock.clearTimeout(timer)
            reject(signal.reason as Error)
          })
        })
      signal.throwIfAborted()
      if (!line.isConnected) throw new TypeError('Network request failed')
      const url = new URL(request.url)
      const text = await request.text()
      try {
        const reply = service.handle({
          method: request.method,
          path: url.pathname,
          query: url.searchParams,
          headers: Object.fromEntries(request.headers),
          body: text ? JSON.parse(text) : undefined,
        })
        if (reply.delayMs) await wait(reply.delayMs)
        signal.throwIfAborted()
        const body = reply.body === undefined ? null : JSON.stringify(reply.body)
        return new Response(body, {
          status: body === null && reply.status === 200 ? 204 : reply.status,
          headers: reply.headers,
        })
      } catch (error) {
        if (!(error instanceof ConnectionLost)) throw error
        await wait(error.delayMs)
        throw new TypeError('Network request failed')
      }
    },
  }
  return line
}

export function createSessionDevice(service: Service, changes: Partial<SessionPlatform> = {}) {
  const clock = createManualClock()
  const line = createLine(service, clock)
  const secure = createMemoryStore()
  const plain = createMemoryStore()
  const appStateListeners = new Set<(state: AppStateValue) => void>()
  const urlListeners = new Set<(url: string) => void>()
  const warnings: unknown[][] = []

  const device = {
    clock,
    line,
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
    request: line.request,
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
