/**
 * The frame that the account's store lives in: one plain object that can be read at any moment.
 *
 * A module is a factory over it and the modules that it needs, such as
 * `createNoteOperations(core, {outbox, deletes})`, and returns its operations. To plug one in:
 *  - give its operations an exported interface;
 *  - make it in createDataStore.ts, after those that it needs;
 *  - read with `core.get()` at the moment of use, never from a value kept across an `await`;
 *  - change with `core.update(state => ({tasks: …, todayOverview: …}))`: everything that belongs
 *    together in one call, since each call may be the last before the app is killed;
 *  - put "whenever this changes, do that" into `core.watch`, and forget working state in
 *    `core.onReset`;
 *  - note `const isCurrent = core.guard()` before a request and drop the answer once it says no;
 *  - note `core.confirmed.mark()` before reading a list, and pass what came through
 *    `core.confirmed.keep(…)`, so that it doesn't take back a write confirmed meanwhile;
 *  - ids handed in by screens are already translated (createDataStore.ts); one kept across an `await`
 *    goes through `core.ids.resolve` again, and a series' through `flush.confirmId`;
 *  - take time, chance, timers and ids from the core only.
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
import {emptyTodayOverview, rebuildTodayOverview} from './overview'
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
import {reduceEvents, reduceNotes, reduceTasks, reduceTodayOverview} from './reducers'
import {assertWorkspaceCanEdit} from './workspacePermissions'

export interface StoreState extends DataValues {
  /** Changes that the service has not confirmed, in order. */
  outbox: OutboxItem[]
  localSeriesTombstones: LocalSeriesTombstones
  /** Position in the service's stream of changes. */
  cursor: string | null
  /** The device's copy has been read, whatever came of it. */
  isHydrated: boolean
  pendingDelete: PendingUndoDelete | null
  conflict: SyncConflict | null
  isResolvingConflict: boolean
}

type StateChange = Partial<StoreState> | ((state: StoreState) => Partial<StoreState>)

export interface StoreCore {
  readonly userId: string | null
  readonly deps: StoreDependencies
  /** Temporary ids that the service has replaced. */
  readonly ids: IdReplacements
  readonly writeTracker: WriteTracker

  get: () => StoreState
  /** Lists pass the store's rules on their way in: one entry per id, tasks as a tree, notes by time. */
  update: (change: StateChange) => void
  /** Not worth writing to the device: a restart works it out anew. */
  updateWithoutPersisting: (change: StateChange) => void
  /** Rises with every change that belongs on the device. */
  revision: () => number
  /** Keeps the series deleted here, and takes their records out of every list. */
  setTombstones: (tombstones: LocalSeriesTombstones) => void
  /** Called after every change of the state or the session. */
  subscribe: (listener: () => void) => () => void

  session: () => StoreSession
  setSession: (facts: StoreSession) => void

  /**
   * Runs `effect` once at the start and again whenever one of the values that `read` returns has
   * changed, after the code that changed it has finished. What it returns is called before the next
   * run and at the end of the store.
   */
  watch: (read: () => readonly unknown[], effect: () => void | (() => void)) => void
  /** Called when the account's data is emptied; forget what belongs to it. */
  onReset: (forget: () => void) => void
  onStop: (release: () => void) => void
  start: () => void
  /** Answers that arrive later change nothing. A store that is started again loads anew. */
  stop: () => void

  /** The session is settled and the device's copy has been read. */
  isReady: () => boolean
  /** Resolves when the device's copy has been read. */
  whenHydrated: () => Promise<void>
  /** Empties everything that belongs to the account. */
  resetState: () => void
  /** From now on answers to earlier requests are void. */
  advanceGeneration: () => void
  /** Says later whether an answer still belongs to the state of now. */
  createFreshnessCheck: () => () => boolean
  /** For `watch`: rises when the account's data has been emptied or loaded anew. */
  generation: () => number

  now: () => number
  nowIso: () => string
  /** A timer that the end of the store cancels. Returns how to cancel it. */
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
   * Sends a request. Records in the reply have the right types; everything else is unchecked. Rejects with an
   * `ApiError` if the service rejects the request, otherwise with a `UserFacingError`. Ends after a minute
   * unless the options name another timeout.
   */
  request: (path: string, options?: ApiFetchOptions) => Promise<unknown>
  /** Whether the service answers anything at all now. */
  isReachable: () => Promise<boolean>
  requireAuthenticated: () => void
  /** Throws when the user may only look at this workspace. */
  assertWorkspaceCanEdit: (workspaceId: string | null | undefined) => void
  /** The service has never confirmed the record. */
  hasUnconfirmedCreate: (record: {id?: string} | null | undefined) => boolean
  /**
   * Throws when the user may only look at the record's project, or at the one that the change names. A
   * record that the service never confirmed can always be changed, moved and deleted.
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
  todayOverview: emptyTodayOverview,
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
  seen?: readonly unknown[]
  cleanUp?: void | (() => void)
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
  const stops: (() => void)[] = []
  const timers = new Set<unknown>()

  const runWatchers = () => {
    isWatchQueued = false
    for (const watcher of watchers) {
      if (!isRunning) return
      const values = watcher.read()
      if (watcher.seen && hasSameItems(watcher.seen, values)) continue
      watcher.seen = values
      watcher.cleanUp?.()
      watcher.cleanUp = watcher.effect()
    }
  }
  const notify = () => {
    for (const listener of listeners) listener()
    if (!isRunning || isWatchQueued) return
    isWatchQueued = true
    void Promise.resolve().then(runWatchers)
  }

  /** Whether that made a difference. */
  function applyChange(change: StateChange): boolean {
    const patch = typeof change === 'function' ? change(state) : change
    const next = {...state, ...patch}
    if (patch.tasks) next.tasks = reduceTasks(state.tasks, patch.tasks)
    if (patch.events) next.events = reduceEvents(state.events, patch.events)
    if (patch.notes) next.notes = reduceNotes(state.notes, patch.notes)
    // The day follows from the records; given alone it is what the service says of it.
    if (next.tasks !== state.tasks || next.events !== state.events) {
      next.todayOverview = rebuildTodayOverview(
        {...state, todayOverview: next.todayOverview},
        next,
        new Date(clock.now()),
      )
    }
    next.todayOverview = reduceTodayOverview(state.todayOverview, next.todayOverview)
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
      // Errors of the network and the session have messages for developers.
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
    setSession(facts) {
      const names = Object.keys(facts) as (keyof StoreSession)[]
      if (names.every(name => Object.is(facts[name], session[name]))) return
      session = facts
      notify()
    },

    watch: (read, effect) => void watchers.push({read, effect}),
    onReset: forget => void resets.push(forget),
    onStop: release => void stops.push(release),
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
        watcher.cleanUp?.()
        watcher.cleanUp = undefined
        watcher.seen = undefined
      }
      for (const release of stops) release()
      for (const timer of timers) clock.clearTimeout(timer)
      timers.clear()
    },

    isReady: () => !session.isBootstrapping && state.isHydrated,
    whenHydrated: () =>
      new Promise(resolve => {
        if (state.isHydrated) return resolve()
        const stopWaiting = core.subscribe(() => {
          if (!state.isHydrated) return
          stopWaiting()
          resolve()
        })
      }),
    resetState() {
      for (const forget of resets) forget()
      state = emptyState()
      revision += 1
      notify()
    },
    advanceGeneration: () => void (generation += 1),
    createFreshnessCheck() {
      const noted = generation
      return () => generation === noted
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
      const place = core.hasUnconfirmedCreate(record) ? null : workspaceIdOf(record)
      core.assertWorkspaceCanEdit(workspaceIdOf(change) ?? place)
    },
    async requireAiConsent() {
      if (!(await session.requestAiConsent(TEXT_CONSENT_REQUEST))) {
        throw new UserFacingError(dataCopy.aiConsentRequired)
      }
    },
  }
  return core
}
