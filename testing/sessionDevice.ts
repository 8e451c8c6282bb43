/** A device without UI: its storage, clock and network connection to the local service. */
import {createInProcessNetwork} from '../service/inProcess'
import type {Service} from '../service/types'
import type {AppLocale} from '@/i18n/locale'
import type {SessionPlatform} from '@/auth/session/core'
import {createSession} from '@/auth/session/session'
import type {
  AppStateValue,
  AuthBrowserResult,
  BiometricResult,
  KeyValueStore,
} from '@/platform/types'
import {createVirtualClock, flushPromises, neverSettle} from './virtualClock'

export const API_URL = 'http://service.test'

/** A virtual clock whose time the user can change. */
export function createDeviceClock(time = createVirtualClock()) {
  let shift = 0
  return {
    ...time,
    now: () => time.now() + shift,
    /** Changes the time without affecting running timers. */
    set: (now: number) => void (shift = now - time.now()),
  }
}

export function createMemoryStore() {
  const values = new Map<string, string>()
  return {
    values,
    /** All values ever written, in order. */
    written: [] as string[],
    /** Keys for which all calls fail. */
    failing: new Set<string>(),
    throwIfFailing(key: string) {
      if (this.failing.has(key)) throw new Error(`No access to ${key}`)
    },
    async getItem(key: string) {
      this.throwIfFailing(key)
      return values.get(key) ?? null
    },
    async setItem(key: string, value: string) {
      this.throwIfFailing(key)
      this.written.push(value)
      values.set(key, value)
    },
    async removeItem(key: string) {
      this.throwIfFailing(key)
      values.delete(key)
    },
  }
}

/**
 * Simulates one run of the app. Each read, write and request is a step, and the run can be killed before or
 * after any of them.
 */
function createRun() {
  let isOver = false
  let stepsLeft = Infinity
  let completesLastStep = false
  let end = () => {}
  const over = new Promise<void>(resolve => (end = resolve))

  const kill = () => {
    isOver = true
    end()
  }
  async function step<Result>(work: () => Promise<Result>): Promise<Result> {
    if (isOver) return neverSettle()
    stepsLeft -= 1
    if (stepsLeft <= 0) {
      kill()
      if (completesLastStep) await work().catch(() => undefined)
      return neverSettle()
    }
    try {
      const result = await work()
      return isOver ? neverSettle() : result
    } catch (error) {
      return isOver ? neverSettle() : Promise.reject(error as Error)
    }
  }
  const stepwise = (store: KeyValueStore): KeyValueStore => ({
    getItem: key => step(() => store.getItem(key)),
    setItem: (key, value) => step(() => store.setItem(key, value)),
    removeItem: key => step(() => store.removeItem(key)),
  })

  return {
    over,
    isOver: () => isOver,
    kill,
    /** Kills the run at this step. `completesStep` tells whether the step still takes effect. */
    killAt(count: number, completesStep: boolean) {
      stepsLeft = count
      completesLastStep = completesStep
    },
    step,
    stepwise,
  }
}

type Run = ReturnType<typeof createRun>

export function createSessionDevice(
  service: Service,
  changes: Partial<SessionPlatform> = {},
  clock = createDeviceClock(),
) {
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
    /** Sessions of the tabs that requested a reload. */
    restarts: [] as unknown[],
    /** IDs of the users who chose a language in the settings. */
    languageChoosers: new Set<string>(),
    language: 'en' as AppLocale,
    timeZone: 'Europe/Madrid',
    launchUrl: null as string | null,
    /** Opens the provider's sign-in page and returns its result. */
    browse: async (_url: string): Promise<AuthBrowserResult> => ({type: 'cancel'}),
    /** Result of the biometric prompt. */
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
    // `openTab` replaces these functions.
    browserTabs: {runExclusive: (_name, work) => work(), restart() {}},
    appState: {
      get: () => 'active',
      subscribe(listener) {
        appStateListeners.add(listener)
        return () => void appStateListeners.delete(listener)
      },
    },
    request: network.fetch,
    navigation: {push: navigate, replace: navigate, dismissTo: navigate},
    getLanguage: () => device.language,
    hasChosenLanguage: userId => device.languageChoosers.has(userId),
    getTimeZone: () => device.timeZone,
    endPushNotifications: async () => {},
    warn: (...details) => void warnings.push(details),
    ...changes,
  }

  let running: {session: ReturnType<typeof createSession>; run: Run; stop: () => void} | undefined
  const locks = new Map<string, Promise<unknown>>()

  /** Opens the app in another browser tab. */
  async function openTab(path = '/', beforeStart = (_run: Run) => {}) {
    const run = createRun()
    beforeStart(run)
    const session = createSession({
      ...platform,
      secureStore: run.stepwise(secure),
      keyValueStore: run.stepwise(plain),
      request: (input, init) => run.step(() => platform.request(input, init)),
      browserTabs: {
        async runExclusive(name, work) {
          const before = locks.get(name) ?? Promise.resolve()
          // A closed tab releases its lock.
          const lock = before.then(() => Promise.race([work(), run.over]))
          locks.set(
            name,
            lock.catch(() => undefined),
          )
          const result = await lock
          return run.isOver() ? neverSettle() : (result as Awaited<ReturnType<typeof work>>)
        },
        restart: () => device.restarts.push(session),
      },
    })
    running = {session, run, stop: session.start()}
    session.setPath(path)
    await flushPromises()
    return session
  }

  /** Restarts the app. Only its storage is kept. */
  async function start(path = '/', beforeStart = (_run: Run) => {}) {
    running?.stop()
    running?.run.kill()
    return openTab(path, beforeStart)
  }

  return Object.assign(device, {platform, start, openTab, lastRun: () => running!.run})
}

export type SessionDevice = ReturnType<typeof createSessionDevice>
