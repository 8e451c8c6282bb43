import {createAgentOperations} from '../ai/agents'
import {createAiEvents} from '../ai/aiRequests'
import {createAiAnalyses} from '../ai/analysis'
import {createAiChat} from '../ai/chat'
import {createProjectManager} from '../ai/pm'
import {createTaskRuns} from '../ai/runs'
import {createAccountCache} from '../cache/persist'
import type {DataContextValue, DataOperations, DataSource, DataValues} from '../context'
import {asRecord} from '../model/recordTypes'
import {createConflictResolution} from '../ops/conflict'
import {createDeletes} from '../ops/deletes'
import {createEventOperations} from '../ops/events'
import {createNoteOperations} from '../ops/notes'
import {createTaskOperations} from '../ops/tasks'
import {createUndoDeletes} from '../ops/undo'
import {createWorkspaceOperations} from '../ops/workspaces'
import {createWriteResults} from '../outbox/apply'
import {createConfirmChange} from '../outbox/confirm'
import {createOutboxFlush} from '../outbox/flush'
import {createOutbox} from '../outbox/queue'
import {createOutboxSender} from '../outbox/send'
import {createRefresh} from '../sync/refresh'
import {createSnapshots} from '../sync/snapshots'
import {createRealtime} from '../sync/socket'
import {createCore, type StoreCore} from './core'
import type {StoreDependencies} from './dependencies'
import type {AgentOperations, ShowRecord} from './parts'

/** The store of one account, from its start to the end of its session. */
export interface DataStore extends DataSource {
  core: StoreCore
  modules: StoreModules
  start: () => void
  stop: () => void
  /** Stops with everything on the device. What is done from now on waits for the next start. */
  rest: () => Promise<void>
  /** Stops without writing anything. */
  lose: () => void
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
  'todayOverview',
  'todayPlan',
  'aiState',
] as const satisfies readonly (keyof DataValues)[]

/**
 * Lets operations on records wait until the device's copy has been read, which would replace what
 * they did, and translates ids that the service has replaced since the screen was opened.
 */
const onRecords = <Operations extends object>(
  core: StoreCore,
  operations: Operations,
  ask = () => {},
): Operations => {
  type Operation = (...parameters: unknown[]) => Promise<unknown>
  const wrap = ([name, operation]: [string, Operation]): [string, Operation] => [
    name,
    async (...parameters) => {
      if (core.session().isAuthenticated && !core.get().isHydrated) {
        ask()
        await core.hydration()
      }
      return operation(...parameters.map(core.ids.resolveIn))
    },
  ]
  return Object.fromEntries(Object.entries(operations).map(wrap)) as Operations
}

function listOperations(core: StoreCore, modules: StoreModules): DataOperations {
  const {refresh, agents, runs, realtime, chat, cache, flush, conflict, tasks, events} = modules
  const {upsertNote, ...notes} = modules.notes
  const {loadAiChatMessages, loadAiChatSessions} = chat
  return {
    ...refresh,
    ...agents,
    ...runs,
    ...chat,
    ...onRecords(core, {loadAiChatMessages, loadAiChatSessions}),
    ...onRecords(core, modules.analyses),
    ...onRecords(core, modules.projectManager),
    ...onRecords(
      core,
      {...tasks, ...notes, ...events, ...modules.workspaces},
      core.deps.askForAccount,
    ),
    upsertNote: note => upsertNote(asRecord('note', note)),

    async holdAccountData() {
      await cache.saveForGood()
      core.updatePassing({isHydrated: false})
      // What is on its way may arrive after the deletion, and would come back from there.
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

/** Each is made after those that it needs, so that no two can need each other unseen. */
function createModules(core: StoreCore) {
  // These few run backwards: a module that is made later does them once the store has started.
  const showRecord: ShowRecord = (entityType, entityId, payload) =>
    snapshots.applySyncEvent({entityType, entityId, tombstone: payload === null, payload})
  const isHoldingBack = () => snapshots.isHoldingBack()
  const refreshAll = () => refresh.refreshAll()
  const refreshTask = (taskId: string) => refresh.refreshTask(taskId)
  const refreshRecurringOccurrences = () => refresh.refreshRecurringOccurrences()
  const beginReading = () => refresh.beginReading()
  const assignCreatedTask: AgentOperations['assignCreatedTask'] = (...parameters) =>
    agents.assignCreatedTask(...parameters)

  const cache = createAccountCache(core, {isHoldingBack})
  const outbox = createOutbox(core)
  const runs = createTaskRuns(core, {refreshTask})
  const sender = createOutboxSender(core, {runs, assignCreatedTask, beginReading})
  const results = createWriteResults(core, {outbox, refreshRecurringOccurrences})
  const confirmChange = createConfirmChange(core, {outbox, results, refreshRecurringOccurrences})
  const flush = createOutboxFlush(core, {
    outbox,
    sender,
    confirmChange,
    cache,
    refreshAll,
    showRecord,
  })
  const agents = createAgentOperations(core, {flush, runs, showRecord})

  const undo = createUndoDeletes(core)
  const deletes = createDeletes(core, {outbox, flush, undo})
  const notes = createNoteOperations(core, {outbox, deletes, showRecord})
  const conflict = createConflictResolution(core, {
    outbox,
    sender,
    flush,
    confirmChange,
    notes,
  })

  const snapshots = createSnapshots(core, {sender, runs, conflict, refreshAll})
  const refresh = createRefresh(core, {flush, sender, snapshots})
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
  const core = createCore(dependencies)
  const modules = createModules(core)
  const operations = listOperations(core, modules)
  let {opening = null} = dependencies
  core.onReset(() => void (opening = null))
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
    async rest() {
      // Whoever goes on in another tab has not undone it.
      const {pendingDelete} = core.get()
      if (pendingDelete) modules.undo.commitPendingDelete(pendingDelete)
      await modules.cache.saveForGood()
      core.stop()
      core.updatePassing({isHydrated: false})
      // The document may just be catching up, and would replace what the next store writes.
      await modules.cache.whenWritten()
    },
    lose() {
      // What this store still holds is older than what the device has now.
      core.updatePassing({isHydrated: false})
      core.stop()
    },
    get() {
      const state = core.get()
      if (VALUES.some(name => !Object.is(value[name], state[name]))) value = read()
      return value
    },
    opening: () => (core.get().isHydrated ? null : opening),
    subscribe: core.subscribe,
  }
}
