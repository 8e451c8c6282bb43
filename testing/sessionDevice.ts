/** A device without a screen: its stores, its clock and its line to the local service. */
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
import {createVirtualClock, flushPromises} from './virtualClock'

export const API_URL = 'http://service.test'

/** A clock that passes only when told to, and that the user can set. */
export function createDeviceClock(time = createVirtualClock()) {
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

/** What an app was waiting for when it was killed; one that all wait for would keep every run in memory. */
const never = () => new Promise<never>(() => {})

/**
 * One run of the app. Every read, write and request is a step, and the run can be made to end at any
 * of them, before it is carried out or after.
 */
function createRun() {
  let isOver = false
  let stepsLeft = Infinity
  let carriesOutLast = false
  let end = () => {}
  const over = new Promise<void>(resolve => (end = resolve))

  const kill = () => {
    isOver = true
    end()
  }
  async function step<Result>(work: () => Promise<Result>): Promise<Result> {
    if (isOver) return never()
    stepsLeft -= 1
    if (stepsLeft <= 0) {
      kill()
      if (carriesOutLast) await work().catch(() => undefined)
      return never()
    }
    try {
      const result = await work()
      return isOver ? never() : result
    } catch (error) {
      return isOver ? never() : Promise.reject(error as Error)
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
    killAt(count: number, isCarriedOut: boolean) {
      stepsLeft = count
      carriesOutLast = isCarriedOut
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
    /** The tabs that asked to be started anew. */
    restarts: [] as unknown[],
    /** IDs of the users who chose a language in the settings. */
    languageChoosers: new Set<string>(),
    language: 'en' as AppLocale,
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
    // Replaced for each run.
    tabs: {runExclusive: (_name, work) => work(), restart() {}},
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
  const turns = new Map<string, Promise<unknown>>()

  /** Opens the app beside what runs already, as another tab of a browser. */
  async function openTab(path = '/', beforeStart = (_run: Run) => {}) {
    const run = createRun()
    beforeStart(run)
    const session = createSession({
      ...platform,
      secureStore: run.stepwise(secure),
      keyValueStore: run.stepwise(plain),
      request: (input, init) => run.step(() => platform.request(input, init)),
      tabs: {
        async runExclusive(name, work) {
          const before = turns.get(name) ?? Promise.resolve()
          // A tab that is closed lets go of its turn.
          const turn = before.then(() => Promise.race([work(), run.over]))
          turns.set(
            name,
            turn.catch(() => undefined),
          )
          const result = await turn
          return run.isOver() ? never() : (result as Awaited<ReturnType<typeof work>>)
        },
        restart: () => device.restarts.push(session),
      },
    })
    running = {session, run, stop: session.start()}
    session.setPath(path)
    await flushPromises()
    return session
  }

  /** Starts the app on this device, afresh if it runs already: what is in the stores is all it knows. */
  async function start(path = '/', beforeStart = (_run: Run) => {}) {
    running?.stop()
    running?.run.kill()
    return openTab(path, beforeStart)
  }

  return Object.assign(device, {platform, start, openTab, lastRun: () => running!.run})
}

export type SessionDevice = ReturnType<typeof createSessionDevice>
