/** Runs the data store of the app with a virtual clock against the local service. */
import {createInProcessNetwork} from '../service/inProcess'
import {createTestService, type TestDevice, type TestServiceOptions} from '../service/testing'
import type {Service} from '../service/types'
import {retryDoubtfulRefusals} from '@/auth/api/retryDoubtfulRefusal'
import {parseApiResponse} from '@/auth/api/errors'
import {enforceTimeout} from '@/auth/api/timeout'
import type {ApiFetch} from '@/auth/types'
import type {DataStore} from '@/data/createDataStore'
import {createDataStore} from '@/data/createDataStore'
import type {StoreSession, StoreDependencies} from '@/data/store/dependencies'
import type {AppStateValue, KeyValueStore} from '@/platform/types'
import {uuidFromBytes} from '@/platform/uuid'
import {createOtherService} from './otherService'
import {createVirtualClock, flushPromises, neverSettle} from './virtualClock'

const ORIGIN = 'http://service.test'

/** In-memory storage that survives restarts of the app. */
function createMemoryStorage() {
  const values = new Map<string, string>()
  const storage: KeyValueStore & {values: Map<string, string>} = {
    values,
    getItem: async key => values.get(key) ?? null,
    setItem: async (key, value) => void values.set(key, value),
    removeItem: async key => void values.delete(key),
  }
  return storage
}

/** Returns a random number generator that is deterministic for each seed. */
export function createSeededRandom(seed = 1) {
  let state = seed >>> 0
  return () => {
    state = (state + 0x6d2b79f5) >>> 0
    let mixed = Math.imul(state ^ (state >>> 15), state | 1)
    mixed ^= mixed + Math.imul(mixed ^ (mixed >>> 7), mixed | 61)
    return ((mixed ^ (mixed >>> 14)) >>> 0) / 2 ** 32
  }
}

interface StoreWorldOptions extends TestServiceOptions {
  /** The service responds in other formats that the API allows, see otherService.ts. */
  hasOtherReplies?: boolean
}

/** Creates a local service with one account, to which devices can be added. */
export function createStoreWorld(
  {hasOtherReplies = false, ...options}: StoreWorldOptions = {},
  start?: string,
) {
  const clock = createVirtualClock(start)
  const service = createTestService({now: () => clock.now(), ...options})
  const defaultService = hasOtherReplies ? createOtherService(service.service) : service.service

  /**
   * Adds a device with its own storage and network. `start` opens the app, `kill` ends it at once.
   * `deviceService` can add network faults to the service.
   */
  function addDevice(
    account: TestDevice = service,
    seed = 1,
    deviceService: Service = defaultService,
  ) {
    const network = createInProcessNetwork(deviceService, clock)
    const storage = createMemoryStorage()
    const random = createSeededRandom(seed)
    const alerts: string[] = []
    const appStateListeners = new Set<(state: AppStateValue) => void>()
    /** Identifies the current run of the app; null after it was killed. */
    let activeRun: object | null = {}
    const send: ApiFetch = async (path, options = {}) => {
      const headers = {
        Authorization: `Bearer ${account.accessToken}`,
        'X-Fingerprint': account.fingerprint,
        'X-Timezone': 'Europe/Berlin',
        ...(options.headers as Record<string, string> | undefined),
      }
      const currentRun = activeRun
      if (currentRun === null) return neverSettle()
      try {
        const reply = await network.fetch(`${ORIGIN}${path}`, {...options, headers})
        return await (currentRun === activeRun ? parseApiResponse(reply) : neverSettle())
      } catch (error) {
        if (currentRun === activeRun) throw error
        return neverSettle()
      }
    }
    const facts: StoreSession = {
      isAuthenticated: true,
      isBootstrapping: false,
      accessToken: account.accessToken,
      fingerprint: account.fingerprint,
      apiUrl: ORIGIN,
      hasAiConsent: false,
      apiFetch: enforceTimeout(retryDoubtfulRefusals(send), clock),
      getRealtimeAccessToken: async () => account.accessToken,
      requestAiConsent: async () => false,
      markAiConsentMissing: () => {},
    }
    const dependencies: StoreDependencies = {
      userId: account.userId,
      session: facts,
      clock,
      crypto: {
        randomUUID: () =>
          uuidFromBytes(Uint8Array.from({length: 16}, () => Math.floor(random() * 256))),
      },
      random,
      storage,
      openSocket: network.openSocket,
      appState: {
        get: () => 'active',
        subscribe(listener) {
          appStateListeners.add(listener)
          return () => void appStateListeners.delete(listener)
        },
      },
      showAlert: (title, message) => void alerts.push([title, message].join(': ')),
      capture: () => {},
    }
    let store: DataStore | null = null
    let open = () => createDataStore(dependencies)
    let otherTab: DataStore | null = null
    return {
      storage,
      alerts,
      facts,
      setOnline: network.setOnline,
      get store() {
        return store!
      },
      /** The data and operations available to screens. */
      get data() {
        return store!.get()
      },
      get outbox() {
        return store!.core.get().outbox
      },
      /** `mount` runs before the store starts, like the effects of screens. */
      async start(change: Partial<StoreDependencies> = {}, mount?: (store: DataStore) => void) {
        const currentRun = {}
        activeRun = currentRun
        const unlessKilled = (write: () => Promise<void>) =>
          currentRun === activeRun ? write() : neverSettle()
        otherTab = null
        open = () =>
          createDataStore({
            ...dependencies,
            storage: {
              ...storage,
              setItem: (key, value) => unlessKilled(() => storage.setItem(key, value)),
              removeItem: key => unlessKilled(() => storage.removeItem(key)),
            },
            ...change,
          })
        store = open()
        mount?.(store)
        store.start()
        await flushPromises()
        return store
      },
      kill() {
        activeRun = null
        store?.stop()
        otherTab?.stop()
      },
      /**
       * Switches between two browser tabs with the same app. With `isAsleep`, the old tab is suspended
       * without saving.
       */
      async changeTab({isAsleep = false} = {}) {
        const previousTab = store!
        if (isAsleep) {
          previousTab.stopWithoutPersisting()
          // Browsers complete a write in progress before another tab can read.
          await previousTab.modules.cache.whenWritten()
        } else await previousTab.persistAndStop()
        store = otherTab ?? open()
        otherTab = previousTab
        store.start()
        await flushPromises()
      },
      setAppState(state: AppStateValue) {
        for (const listener of appStateListeners) listener(state)
      },
    }
  }
  return {...service, clock, addDevice}
}
