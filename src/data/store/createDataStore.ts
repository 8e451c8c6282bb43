import {createAgentOperations} from '../ai/agents'
import {createAiAnalyses} from '../ai/analysis'
import {createAiChat} from '../ai/chat'
import {createProjectManager} from '../ai/pm'
import {createTaskRuns} from '../ai/runs'
import {createAccountCache} from '../cache/persist'
import type {DataContextValue, DataOperations, DataSource, DataValues} from '../context'
import {createConflictResolution} from '../ops/conflict'
import {createEventOperations} from '../ops/events'
import {createNoteOperations} from '../ops/notes'
import {createTaskOperations} from '../ops/tasks'
import {createUndoDeletes} from '../ops/undo'
import {createWorkspaceOperations} from '../ops/workspaces'
import {createWriteResults} from '../outbox/apply'
import {createOutboxFlush} from '../outbox/flush'
import {createOutbox} from '../outbox/queue'
import {createOutboxSender} from '../outbox/send'
import {createRefresh} from '../sync/refresh'
import {createSnapshots} from '../sync/snapshots'
import {createRealtime} from '../sync/socket'
import {createCore, type StoreCore, type StoreDependencies, type StoreModules} from './core'

/** The store of one account, from its start to the end of its session. */
export interface DataStore extends DataSource {
  core: StoreCore
  start: () => void
  stop: () => void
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
 * Lets an operation on records wait until the device's copy has been read, which would replace what
 * it did, and translates ids that the service has replaced since the screen was opened.
 */
const onRecords =
  <Parameters extends unknown[], Result>(
    core: StoreCore,
    operation: (...parameters: Parameters) => Promise<Result>,
  ) =>
  async (...parameters: Parameters): Promise<Result> => {
    if (core.session().isAuthenticated && !core.get().isHydrated) await core.hydration()
    return operation(...(parameters.map(core.ids.resolveIn) as Parameters))
  }

function listOperations(core: StoreCore): DataOperations {
  const {modules} = core
  const {refresh, tasks, notes, events, workspaces, agents, runs, realtime} = modules
  return {
    startAiAnalysis: modules.analyses.startAiAnalysis,
    loadPmProjectState: modules.projectManager.loadPmProjectState,
    loadPmPortfolioState: modules.projectManager.loadPmPortfolioState,
    startPmProjectAssessment: modules.projectManager.startPmProjectAssessment,
    startPmPortfolioSummary: modules.projectManager.startPmPortfolioSummary,
    sendAiChat: modules.chat.sendAiChat,
    deleteAiChat: modules.chat.deleteAiChat,
    loadAiChatMessages: modules.chat.loadAiChatMessages,
    loadAiChatSessions: modules.chat.loadAiChatSessions,

    refreshAll: refresh.refreshAll,
    refreshEvents: refresh.refreshEvents,
    resetAccountData: modules.cache.resetAccountData,
    resumeAccountDataSync: modules.cache.resumeAccountDataSync,
    refreshTasks: refresh.refreshTasks,
    refreshTask: refresh.refreshTask,

    hydrateTaskRun: runs.hydrateTaskRun,
    loadAiAgents: agents.loadAiAgents,
    loadAccountAiAgents: agents.loadAccountAiAgents,
    loadAiAgent: agents.loadAiAgent,
    createAiAgent: agents.createAiAgent,
    updateAiAgent: agents.updateAiAgent,
    duplicateAiAgent: agents.duplicateAiAgent,
    deleteAiAgent: agents.deleteAiAgent,
    assignTaskAgent: agents.assignTaskAgent,
    submitTaskRunInput: runs.submitTaskRunInput,
    cancelTaskRun: runs.cancelTaskRun,

    createTask: onRecords(core, tasks.createTask),
    updateTaskSeries: onRecords(core, tasks.updateTaskSeries),
    createSubtask: onRecords(core, tasks.createSubtask),
    updateTask: onRecords(core, tasks.updateTask),
    toggleTaskDone: onRecords(core, tasks.toggleTaskDone),
    deleteTask: onRecords(core, tasks.deleteTask),

    createNote: onRecords(core, notes.createNote),
    upsertNote: notes.upsertNote,
    updateNote: onRecords(core, notes.updateNote),
    deleteNote: onRecords(core, notes.deleteNote),

    createEvent: onRecords(core, events.createEvent),
    updateEventSeries: onRecords(core, events.updateEventSeries),
    updateEvent: onRecords(core, events.updateEvent),
    deleteEvent: onRecords(core, events.deleteEvent),

    openSyncConflict: (kind, id) => modules.conflict.openSyncConflict(kind, core.ids.resolve(id)),

    createWorkspace: onRecords(core, workspaces.createWorkspace),
    updateWorkspace: onRecords(core, workspaces.updateWorkspace),
    deleteWorkspace: onRecords(core, workspaces.deleteWorkspace),
    createWorkspaceFromText: onRecords(core, workspaces.createWorkspaceFromText),
    joinWorkspace: id => realtime.joinWorkspace(core.ids.resolve(id)),
    subscribeRealtime: realtime.subscribeRealtime,
  }
}

export function createDataStore(dependencies: StoreDependencies): DataStore {
  const core = createCore(dependencies)
  // The cache comes first: its load starts the store.
  const modules: StoreModules = {
    cache: createAccountCache(core),
    outbox: createOutbox(core),
    sender: createOutboxSender(core),
    results: createWriteResults(core),
    flush: createOutboxFlush(core),
    realtime: createRealtime(core),
    snapshots: createSnapshots(core),
    refresh: createRefresh(core),
    undo: createUndoDeletes(core),
    tasks: createTaskOperations(core),
    notes: createNoteOperations(core),
    events: createEventOperations(core),
    workspaces: createWorkspaceOperations(core),
    conflict: createConflictResolution(core),
    analyses: createAiAnalyses(core),
    projectManager: createProjectManager(core),
    chat: createAiChat(core),
    agents: createAgentOperations(core),
    runs: createTaskRuns(core),
  }
  Object.assign(core.modules, modules)

  const operations = listOperations(core)
  const read = (): DataContextValue => {
    const state = core.get()
    const values = Object.fromEntries(VALUES.map(name => [name, state[name]]))
    return {...(values as unknown as DataValues), ...operations}
  }
  let value = read()
  return {
    core,
    start: core.start,
    stop: core.stop,
    get() {
      const state = core.get()
      if (VALUES.some(name => !Object.is(value[name], state[name]))) value = read()
      return value
    },
    subscribe: core.subscribe,
  }
}
