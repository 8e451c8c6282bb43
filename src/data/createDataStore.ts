import {createAgentOperations} from './ai/agents'
import {createAiEvents} from './ai/aiEvents'
import {createAiAnalyses} from './ai/analysis'
import {createAiChat} from './ai/chat'
import {createProjectManager} from './ai/pm'
import {createTaskRunOperations} from './ai/taskRunOperations'
import {createAccountCache} from './cache/accountCache'
import type {DataContextValue, DataOperations, DataSource, DataValues} from './context'
import {coerceRecord} from './store/coerceRecords'
import {createConflictResolution} from './ops/conflict'
import {createDeleteOperations} from './ops/deletes'
import {createEventOperations} from './ops/events'
import {createNoteOperations, type NoteOperations} from './ops/notes'
import {createTaskOperations} from './ops/tasks'
import {createUndoDeletes} from './ops/undo'
import {createWorkspaceOperations} from './ops/workspaces'
import {createConfirmChange} from './flush/confirm'
import {createOutboxFlush} from './flush/flush'
import {createOutbox} from './outbox/queue'
import {createOutboxSender} from './flush/send'
import {createRefresh} from './sync/refresh'
import {createSnapshotApplier} from './sync/snapshotApplier'
import {createRealtime} from './sync/socket'
import {createStoreCore, type StoreCore} from './store/core'
import type {StoreDependencies} from './store/dependencies'
import type {AgentOperations, ApplyRemoteRecord} from './store/moduleInterfaces'

/** The store of one account. */
export interface DataStore extends DataSource {
  core: StoreCore
  modules: StoreModules
  start: () => void
  stop: () => void
  /** Saves everything and stops. Later operations are delayed until the next start. */
  persistAndStop: () => Promise<void>
  /** Stops without saving. */
  stopWithoutPersisting: () => void
}

const VALUES = [
  'isLoading',
  'error',
  'tasks',
  'taskRunsById',
  'aiAgents',
  'aiAgentsByWorkspace',
  'notes',
  'events',
  'workspaces',
  'todayPlan',
  'aiState',
] as const satisfies readonly (keyof DataValues)[]

/**
 * Delays operations until the cache has been loaded, which would overwrite their changes, and resolves local
 * IDs in their parameters.
 */
const runAfterHydration = <Operations extends object>(
  core: StoreCore,
  operations: Operations,
  requestOwnership = () => {},
): Operations => {
  type Operation = (...parameters: unknown[]) => Promise<unknown>
  const wrap = ([name, operation]: [string, Operation]): [string, Operation] => [
    name,
    async (...parameters) => {
      if (core.session().isAuthenticated && !core.get().isHydrated) {
        requestOwnership()
        await core.until(() => core.get().isHydrated)
      }
      return operation(...parameters.map(core.ids.resolveIn))
    },
  ]
  return Object.fromEntries(Object.entries(operations).map(wrap)) as Operations
}

function createOperations(core: StoreCore, modules: StoreModules): DataOperations {
  const {refresh, agents, runs, realtime, chat, cache, flush, conflict, tasks, events} = modules
  const {upsertNote, ...notes} = modules.notes
  const {loadAiChatMessages, loadAiChatSessions} = chat
  return {
    ...refresh,
    ...agents,
    ...runs,
    ...chat,
    ...runAfterHydration(core, {loadAiChatMessages, loadAiChatSessions}),
    ...runAfterHydration(core, modules.analyses),
    ...runAfterHydration(core, modules.projectManager),
    ...runAfterHydration(
      core,
      {...tasks, ...notes, ...events, ...modules.workspaces},
      core.deps.requestTabOwnership,
    ),
    upsertNote: note => upsertNote(coerceRecord('note', note)),

    async pauseAccountDataSync() {
      await cache.saveWithRetries()
      core.updateWithoutPersisting({isHydrated: false})
      // Waits for requests in flight: their records would reappear after the deletion.
      await flush.whenFlushed()
    },
    resetAccountData: cache.resetAccountData,
    resumeAccountDataSync: cache.resumeAccountDataSync,

    getCurrentId: core.ids.resolve,
    openSyncConflict: (kind, id) => conflict.openSyncConflict(kind, core.ids.resolve(id)),
    joinWorkspace: id => realtime.joinWorkspace(core.ids.resolve(id)),
    subscribeRealtime: realtime.subscribeRealtime,
  }
}

/** Creates the modules in order of their dependencies, which prevents cycles. */
function createModules(core: StoreCore) {
  // These functions call modules that are created later. They are only used after the store has started.
  const showRecord: ApplyRemoteRecord = (entityType, entityId, payload) =>
    snapshots.applySyncEvent({entityType, entityId, tombstone: payload === null, payload})
  const hasDeferredRecords = () => snapshots.hasDeferredRecords()
  const refreshAll = () => refresh.refreshAll()
  const refreshTask = (taskId: string) => refresh.refreshTask(taskId)
  const refreshRecurringOccurrences = () => refresh.refreshRecurringOccurrences()
  const beginListFetch = () => refresh.beginListFetch()
  const assignCreatedTask: AgentOperations['assignCreatedTask'] = (...parameters) =>
    agents.assignCreatedTask(...parameters)
  const createNoteFromCopy: NoteOperations['createNoteFromCopy'] = copy =>
    notes.createNoteFromCopy(copy)
  const updateNote: NoteOperations['updateNote'] = change => notes.updateNote(change)

  const cache = createAccountCache(core, {hasDeferredRecords})
  const outbox = createOutbox(core)
  const runs = createTaskRunOperations(core, {refreshTask})
  const sender = createOutboxSender(core, {runs, assignCreatedTask, beginListFetch})
  const confirmChange = createConfirmChange(core, {
    outbox,
    showRecord,
    refreshRecurringOccurrences,
  })
  const flush = createOutboxFlush(core, {
    outbox,
    sender,
    confirmChange,
    cache,
    showRecord,
    notes: {createNoteFromCopy, updateNote},
  })
  const agents = createAgentOperations(core, {flush, runs, showRecord})

  const undo = createUndoDeletes(core)
  const deletes = createDeleteOperations(core, {outbox, flush, undo})
  const notes = createNoteOperations(core, {outbox, deletes, showRecord})
  const conflict = createConflictResolution(core, {
    outbox,
    sender,
    flush,
    confirmChange,
    notes,
  })

  const snapshots = createSnapshotApplier(core, {sender, runs, conflict, refreshAll})
  const refresh = createRefresh(core, {flush, snapshots})
  const realtime = createRealtime(core, {snapshots, refresh, runs, flush})

  const tasks = createTaskOperations(core, {outbox, flush, undo, deletes, refresh})
  const events = createEventOperations(core, {outbox, flush, undo, deletes, refresh})
  const workspaces = createWorkspaceOperations(core, {outbox, deletes})
  const aiEvents = createAiEvents(core, {realtime})
  const chat = createAiChat(core, {realtime, events: aiEvents})
  const analyses = createAiAnalyses(core, {realtime, events: aiEvents})
  const projectManager = createProjectManager(core)

  return {
    cache,
    outbox,
    runs,
    flush,
    agents,
    undo,
    notes,
    conflict,
    snapshots,
    refresh,
    realtime,
    tasks,
    events,
    workspaces,
    chat,
    analyses,
    projectManager,
  }
}

type StoreModules = ReturnType<typeof createModules>

export function createDataStore(dependencies: StoreDependencies): DataStore {
  const core = createStoreCore(dependencies)
  const modules = createModules(core)
  const operations = createOperations(core, modules)
  let {startupCache = null} = dependencies
  core.onReset(() => void (startupCache = null))
  const read = (): DataContextValue => {
    const state = core.get()
    const values = Object.fromEntries(VALUES.map(name => [name, state[name]]))
    return {...(values as unknown as DataValues), ...operations}
  }
  let value = read()
  return {
    core,
    modules,
    start: core.start,
    stop: core.stop,
    async persistAndStop() {
      // Only this tab can undo the pending delete, so commit it before another tab takes over.
      const {pendingDelete} = core.get()
      if (pendingDelete) modules.undo.commitPendingDelete(pendingDelete)
      await modules.cache.saveWithRetries()
      core.stop()
      core.updateWithoutPersisting({isHydrated: false})
      // A write in progress could overwrite what the next store saves.
      await modules.cache.whenWritten()
    },
    stopWithoutPersisting() {
      // Another tab has saved newer data, so this store's must not be saved.
      core.updateWithoutPersisting({isHydrated: false})
      core.stop()
    },
    get() {
      const state = core.get()
      if (VALUES.some(name => !Object.is(value[name], state[name]))) value = read()
      return value
    },
    startupCache: () => (core.get().isHydrated ? null : startupCache),
    subscribe: core.subscribe,
  }
}
