/**
 * The account's store: one plain state object that can be read synchronously.
 *
 * A module is a factory that takes the core and the modules it uses, such as `createNoteOperations(core,
 * {outbox, deletes})`, and returns its operations. To add one:
 * - Export an interface of its operations, and create it in createDataStore.ts after the modules that it
 *   uses.
 * - Read the state with `core.get()` each time it is needed. After an `await`, an earlier value can be
 *   outdated.
 * - Change the state with `core.update(state => ({tasks: …, outbox: …}))`. Make related changes in one call,
 *   because the app can be killed after any call.
 * - React to state changes with `core.watch`, and clear the module's own variables in `core.onReset`.
 * - Call `const isCurrent = core.createFreshnessCheck()` before a request, and ignore the response if
 *   `isCurrent()` is false.
 * - Fetch lists through `refresh.beginListFetch()`. Its merger keeps records that changed after the fetch
 *   began.
 * - IDs from screens are already resolved in createDataStore.ts. After an `await`, resolve them again with
 *   `core.ids.resolve`. `flush.waitForRemoteId` returns the service's ID of a new series or workspace.
 * - Take the time, timers, random numbers and new IDs from the core, so that tests control them.
 */
import {ApiError, isServiceAnswer, UserFacingError} from '@/auth/api/errors'
import {withTimeout} from '@/auth/api/timeout'
import {isAiConsentRequiredError} from '@/auth/consent/isAiConsentRequiredError'
import {TEXT_CONSENT_REQUEST} from '@/auth/consent/textConsentRequest'
import type {ApiFetchOptions} from '@/auth/types'
import {createPmDataState} from './pmState'
import type {AiState} from '../model/aiTypes'
import type {DataValues} from '../context'
import {dataCopy} from '../copy'
import {hasSameItems} from '../model/lists'
import {type WorkspaceReference, workspaceIdOf} from '../model/recordWorkspace'
import {coerceReply} from './coerceRecords'
import {createLocalId, withLocalSync, withSynced, type LocalIdKind} from '../model/syncState'
import {
  EMPTY_LOCAL_SERIES_TOMBSTONES,
  filterLocallyDeletedEventSeries,
  filterLocallyDeletedTaskSeries,
} from '../recurrence/tombstones'
import type {
  LocalSeriesTombstones,
  OutboxItem,
  PendingUndoDelete,
  SyncConflict,
  SyncState,
  SyncStatus,
} from '../types'
import {createWriteTracker, type WriteTracker} from './writeTracker'
import type {StoreSession, StoreDependencies} from './dependencies'
import {createIdReplacements, type IdReplacements} from './idReplacements'
import {reduceEvents, reduceNotes, reduceTasks} from './reducers'
import {assertWorkspaceCanEdit} from './workspacePermissions'

export interface StoreState extends DataValues {
  /** Changes not yet confirmed by the service, in order. */
  outbox: OutboxItem[]
  localSeriesTombstones: LocalSeriesTombstones
  /** The sync cursor: position in the service's stream of changes. */
  cursor: string | null
  /** True once loading the cache has ended, even if it failed. */
  isHydrated: boolean
  pendingDelete: PendingUndoDelete | null
  conflict: SyncConflict | null
  isResolvingConflict: boolean
}

type StateChange = Partial<StoreState> | ((state: StoreState) => Partial<StoreState>)

export interface StoreCore {
  readonly userId: string | null
  readonly deps: StoreDependencies
  /** Maps local IDs to the IDs that the service assigned. */
  readonly ids: IdReplacements
  readonly writeTracker: WriteTracker

  get: () => StoreState
  /**
   * Changes the state and saves it to the cache. Lists are normalized: no duplicate IDs, tasks as a tree,
   * notes sorted by time.
   */
  update: (change: StateChange) => void
  /** Changes the state without saving it, for values that are recomputed after a restart. */
  updateWithoutPersisting: (change: StateChange) => void
  /** Increases with every change that must be saved to the cache. */
  revision: () => number
  /** Stores the tombstones and removes the deleted series from all lists. */
  setTombstones: (tombstones: LocalSeriesTombstones) => void
  /** Called after every change of the state or the session. */
  subscribe: (listener: () => void) => () => void

  session: () => StoreSession
  setSession: (nextSession: StoreSession) => void

  /**
   * Runs `effect` at the start and whenever a value returned by `read` has changed, in a microtask after the
   * change. The function it returns is called before the next run and when the store stops.
   */
  watch: (read: () => readonly unknown[], effect: () => void | (() => void)) => void
  /** Called when the account's data is cleared. `reset` must clear the module's own variables. */
  onReset: (reset: () => void) => void
  start: () => void
  /** Ignores all responses that arrive later. Starting the store again reloads the account. */
  stop: () => void

  /** True once the session has been restored and the cache loaded. */
  isReady: () => boolean
  /** Resolves once the condition is true, which is checked after every change of the state or the session. */
  until: (condition: () => boolean) => Promise<void>
  /** Clears the account's data in memory. */
  resetState: () => void
  /** Makes all responses to earlier requests stale. */
  advanceGeneration: () => void
  /** Returns a function that is false once the account's data has been reset or reloaded. */
  createFreshnessCheck: () => () => boolean
  /** Increases when the account's data is reset or reloaded, for use in `watch`. */
  generation: () => number

  now: () => number
  nowIso: () => string
  /** Starts a timer that is cancelled when the store stops. Returns a function that cancels it. */
  scheduleTimeout: (ms: number, callback: () => void) => () => void
  createUuid: () => string
  createLocalId: (kind: LocalIdKind) => string
  withLocalSync: <Item extends {sync?: SyncState}>(
    record: Item,
    status: SyncStatus,
    message?: string | null,
  ) => Item & {sync: SyncState}
  withSynced: <Item extends {updatedAt?: string | null}>(record: Item) => Item & {sync: SyncState}

  /**
   * Sends a request. Records in the response are coerced to our types; everything else is unchecked. Rejects
   * with an `ApiError` if the service rejects the request, otherwise with a `UserFacingError`. Times out
   * after a minute by default.
   */
  request: (path: string, options?: ApiFetchOptions) => Promise<unknown>
  /** Sends a test request. Resolves with whether the service responds. */
  isReachable: () => Promise<boolean>
  requireAuthenticated: () => void
  /** Throws when the user is only a viewer of the workspace. */
  assertWorkspaceCanEdit: (workspaceId: string | null | undefined) => void
  /** True while the record's create is in the outbox. */
  hasUnconfirmedCreate: (record: {id?: string} | null | undefined) => boolean
  /**
   * Throws when the user is only a viewer of the record's workspace, or of the one that the change moves it
   * to. A record with an unconfirmed create can always be changed, moved and deleted.
   */
  assertCanEdit: (
    record: (WorkspaceReference & {id?: string}) | null | undefined,
    change?: WorkspaceReference,
  ) => void
  /** Asks for AI consent; throws when it is declined. */
  requireAiConsent: () => Promise<void>
}

const REACHABLE_TIMEOUT_MS = 10_000

export const emptyAiState = (): AiState => ({
  analysesByKey: {},
  runsById: {},
  chatsBySession: {},
  sessions: [],
  pm: createPmDataState(),
})

const emptyState = (): StoreState => ({
  isLoading: true,
  error: null,
  tasks: [],
  taskRunsById: {},
  aiAgents: [],
  aiAgentsByWorkspace: {},
  notes: [],
  events: [],
  workspaces: [],
  todayPlan: null,
  aiState: emptyAiState(),
  outbox: [],
  localSeriesTombstones: EMPTY_LOCAL_SERIES_TOMBSTONES,
  cursor: null,
  isHydrated: false,
  pendingDelete: null,
  conflict: null,
  isResolvingConflict: false,
})

interface Watcher {
  read: () => readonly unknown[]
  effect: () => void | (() => void)
  lastValues?: readonly unknown[]
  cleanup?: void | (() => void)
}

export function createStoreCore(deps: StoreDependencies): StoreCore {
  const {clock, userId} = deps
  let state = emptyState()
  let session = deps.session
  let generation = 0
  let revision = 0
  let isRunning = false
  let isWatchQueued = false
  const listeners = new Set<() => void>()
  const watchers: Watcher[] = []
  const resets: (() => void)[] = []
  const timers = new Set<unknown>()

  const runWatchers = () => {
    isWatchQueued = false
    for (const watcher of watchers) {
      if (!isRunning) return
      const values = watcher.read()
      if (watcher.lastValues && hasSameItems(watcher.lastValues, values)) continue
      watcher.lastValues = values
      watcher.cleanup?.()
      watcher.cleanup = watcher.effect()
    }
  }
  const notify = () => {
    for (const listener of listeners) listener()
    if (!isRunning || isWatchQueued) return
    isWatchQueued = true
    void Promise.resolve().then(runWatchers)
  }

  /** Returns whether the state has changed. */
  function applyChange(change: StateChange): boolean {
    const patch = typeof change === 'function' ? change(state) : change
    const next = {...state, ...patch}
    if (patch.tasks) next.tasks = reduceTasks(state.tasks, patch.tasks)
    if (patch.events) next.events = reduceEvents(state.events, patch.events)
    if (patch.notes) next.notes = reduceNotes(state.notes, patch.notes)
    if (hasSameItems(Object.values(next), Object.values(state))) return false
    state = next
    return true
  }

  async function request(path: string, options?: ApiFetchOptions): Promise<unknown> {
    try {
      return coerceReply(path, await withTimeout(session.apiFetch)(path, options))
    } catch (error) {
      if (isAiConsentRequiredError(error)) session.markAiConsentMissing()
      if (error instanceof ApiError) throw error
      // The messages of network and session errors are for developers, so show a general one.
      throw new UserFacingError(dataCopy.socket.noConnection, {cause: error})
    }
  }

  const core: StoreCore = {
    userId,
    deps,
    ids: createIdReplacements(),
    writeTracker: createWriteTracker(),

    get: () => state,
    revision: () => revision,
    update(change) {
      if (!applyChange(change)) return
      revision += 1
      notify()
    },
    updateWithoutPersisting(change) {
      if (applyChange(change)) notify()
    },
    setTombstones(localSeriesTombstones) {
      core.update(({tasks, events}) => ({
        localSeriesTombstones,
        tasks: filterLocallyDeletedTaskSeries(tasks, localSeriesTombstones),
        events: filterLocallyDeletedEventSeries(events, localSeriesTombstones),
      }))
    },
    subscribe(listener) {
      listeners.add(listener)
      return () => void listeners.delete(listener)
    },

    session: () => session,
    setSession(nextSession) {
      const names = Object.keys(nextSession) as (keyof StoreSession)[]
      if (names.every(name => Object.is(nextSession[name], session[name]))) return
      session = nextSession
      notify()
    },

    watch: (read, effect) => void watchers.push({read, effect}),
    onReset: reset => void resets.push(reset),
    start() {
      if (isRunning) return
      isRunning = true
      runWatchers()
    },
    stop() {
      if (!isRunning) return
      isRunning = false
      generation += 1
      for (const watcher of watchers) {
        watcher.cleanup?.()
        watcher.cleanup = undefined
        watcher.lastValues = undefined
      }
      for (const timer of timers) clock.clearTimeout(timer)
      timers.clear()
    },

    isReady: () => !session.isBootstrapping && state.isHydrated,
    until: condition =>
      new Promise(resolve => {
        if (condition()) return resolve()
        const stopWaiting = core.subscribe(() => {
          if (!condition()) return
          stopWaiting()
          resolve()
        })
      }),
    resetState() {
      for (const reset of resets) reset()
      state = emptyState()
      revision += 1
      notify()
    },
    advanceGeneration: () => void (generation += 1),
    createFreshnessCheck() {
      const initialGeneration = generation
      return () => generation === initialGeneration
    },
    generation: () => generation,

    now: () => clock.now(),
    nowIso: () => new Date(clock.now()).toISOString(),
    scheduleTimeout(ms, callback) {
      if (!isRunning) return () => {}
      const timer = clock.setTimeout(() => {
        timers.delete(timer)
        callback()
      }, ms)
      timers.add(timer)
      return () => {
        timers.delete(timer)
        clock.clearTimeout(timer)
      }
    },
    createUuid: () => deps.crypto.randomUUID(),
    createLocalId: kind => createLocalId(kind, clock.now(), deps.random),
    withLocalSync: (record, status, message) =>
      withLocalSync(record, status, core.nowIso(), message),
    withSynced: record => withSynced(record, core.nowIso()),

    request,
    isReachable: () =>
      request('/users/me', {timeoutMs: REACHABLE_TIMEOUT_MS}).then(() => true, isServiceAnswer),
    requireAuthenticated() {
      if (!session.isAuthenticated) throw new UserFacingError(dataCopy.auth.signInToEdit)
    },
    assertWorkspaceCanEdit: workspaceId =>
      assertWorkspaceCanEdit(state.workspaces, workspaceId, userId),
    hasUnconfirmedCreate: record =>
      state.outbox.some(({operation, localId}) => operation === 'create' && localId === record?.id),
    assertCanEdit(record, change) {
      const currentWorkspaceId = core.hasUnconfirmedCreate(record) ? null : workspaceIdOf(record)
      core.assertWorkspaceCanEdit(workspaceIdOf(change) ?? currentWorkspaceId)
    },
    async requireAiConsent() {
      if (!(await session.requestAiConsent(TEXT_CONSENT_REQUEST))) {
        throw new UserFacingError(dataCopy.aiConsentRequired)
      }
    },
  }
  return core
}
