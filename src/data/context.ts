import {createContext, useContext, useSyncExternalStore} from 'react'
import type {
  AiAnalysisContext,
  AiChatSendRequest,
  AiChatSessionPage,
  AiOperation,
  AiState,
  TaskRun,
  TaskRunInputPayload,
} from './model/aiTypes'
import {COLLECTIONS} from './store/records'
import type {
  AiAgent,
  AiAgentInput,
  CalendarEvent,
  ConflictKind,
  EventSeriesSummary,
  Note,
  RealtimeAcknowledgement,
  RecordKind,
  RecurringRule,
  StartupCache,
  Task,
  TaskSeriesSummary,
  TodayPlan,
  Workspace,
} from './types'

/** The account's data as screens read it. */
export interface DataValues {
  /** True until the account's data has been loaded once. */
  isLoading: boolean
  /** Error message of the last load, for the user. */
  error: string | null
  /** Top-level tasks with nested subtasks. */
  tasks: Task[]
  taskRunsById: Record<string, TaskRun>
  aiAgents: AiAgent[]
  /** Contains only the workspaces whose agents have been requested. */
  aiAgentsByWorkspace: Record<string, AiAgent[]>
  /** Newest first. */
  notes: Note[]
  events: CalendarEvent[]
  workspaces: Workspace[]
  todayPlan: TodayPlan | null
  aiState: AiState
}

/** Without `scope` the user is asked whether to delete one occurrence or the whole series. */
interface DeleteOptions {
  scope?: 'occurrence' | 'series'
}

/** The store's operations. Each function keeps its identity until the user changes. */
export interface DataOperations {
  startAiAnalysis: (
    operation: AiOperation,
    context: AiAnalysisContext,
  ) => Promise<RealtimeAcknowledgement>
  loadPmProjectState: (workspaceId: string) => Promise<void>
  loadPmPortfolioState: () => Promise<void>
  startPmProjectAssessment: (workspaceId: string) => Promise<void>
  startPmPortfolioSummary: () => Promise<void>
  sendAiChat: (request: AiChatSendRequest) => Promise<RealtimeAcknowledgement>
  deleteAiChat: (sessionId: string) => Promise<void>
  loadAiChatMessages: (sessionId: string) => Promise<void>
  loadAiChatSessions: (options?: {
    limit?: number
    cursor?: string
    query?: string
  }) => Promise<AiChatSessionPage>

  refreshAll: () => Promise<void>
  /** Refreshes other records that an edit may have changed on the service. Does nothing when offline. */
  refreshAfterEdit: () => void
  refreshEvents: () => Promise<void>
  /** Fetches one event on any date and adds it to the store. */
  refreshEvent: (eventId: string) => Promise<CalendarEvent>
  /**
   * Loads the events around a day that the user opens: by default only those within about half a year are
   * loaded. Resolves to false when they can't be loaded, for example offline.
   */
  loadEventsAround: (day: Date) => Promise<boolean>
  /**
   * Saves everything, then stops sending and saving until resumed. Used while the service deletes the account
   * or its data.
   */
  pauseAccountDataSync: () => Promise<void>
  /** Deletes the account's data from memory and storage. The store stays paused until resumed. */
  resetAccountData: () => Promise<void>
  resumeAccountDataSync: () => void
  refreshTasks: () => Promise<void>
  refreshTask: (taskId: string) => Promise<Task>

  hydrateTaskRun: (runId: string, taskId?: string) => Promise<TaskRun | null>
  loadAiAgents: (workspaceId: string) => Promise<AiAgent[]>
  loadAccountAiAgents: (options?: {force?: boolean}) => Promise<AiAgent[]>
  loadAiAgent: (agentId: string) => Promise<AiAgent | null>
  createAiAgent: (input: AiAgentInput) => Promise<AiAgent>
  updateAiAgent: (agentId: string, patch: AiAgentInput) => Promise<AiAgent>
  duplicateAiAgent: (agentId: string) => Promise<AiAgent>
  deleteAiAgent: (agentId: string) => Promise<void>
  assignTaskAgent: (taskId: string, agentId: string) => Promise<{task: Task; run: TaskRun | null}>
  /** Sends a new task to the service, because AI features there need it. */
  ensureTaskSynced: (taskId: string) => Promise<void>
  submitTaskRunInput: (runId: string, input: TaskRunInputPayload) => Promise<TaskRun | null>
  cancelTaskRun: (runId: string) => Promise<TaskRun | null>

  /** Creates a series if `recurring` is set. */
  createTask: (task: Partial<Task>) => Promise<Task | TaskSeriesSummary>
  updateTaskSeries: (
    seriesId: string,
    change: Partial<Task>,
    recurring: RecurringRule,
    /** The date that the editor showed before the user moved the occurrence. */
    shownAt?: Date | null,
  ) => Promise<unknown>
  createSubtask: (parentId: string, task: Partial<Task>) => Promise<Task>
  updateTask: (change: Partial<Task> & {id: string}) => Promise<Task>
  toggleTaskDone: (task: Task) => Promise<void>
  deleteTask: (taskId: string, options?: DeleteOptions) => Promise<void>

  createNote: (note: Partial<Note>) => Promise<Note>
  /** Creates a note of the user's own from edits that the service no longer accepts in the original. */
  createNoteFromCopy: (copy: Pick<Partial<Note>, 'title' | 'text' | 'content'>) => Promise<Note>
  /** Adds or replaces a note that the service already has. */
  upsertNote: (note: Note) => void
  /** `serverUpdatedAt` is the version on which the edit is based, if it isn't the store's current one. */
  updateNote: (change: Partial<Note> & {id: string}) => Promise<Note>
  deleteNote: (noteId: string) => Promise<void>

  /** Creates a series if `recurring` is set. */
  createEvent: (event: Partial<CalendarEvent>) => Promise<CalendarEvent | EventSeriesSummary>
  updateEventSeries: (
    seriesId: string,
    change: Partial<CalendarEvent>,
    recurring: RecurringRule,
    /** The date that the editor showed before the user moved the occurrence. */
    shownAt?: Date | null,
  ) => Promise<unknown>
  /** With `seriesId` and `occurrenceAt`, a generated occurrence gets a stored record. */
  updateEvent: (change: Partial<CalendarEvent> & {id: string}) => Promise<CalendarEvent>
  deleteEvent: (eventId: string, options?: DeleteOptions) => Promise<void>

  /** Lets the user choose between the local and the remote version. */
  openSyncConflict: (kind: ConflictKind, entityId: string) => void

  /** Returns the ID that the service assigned to a local ID; other IDs are returned unchanged. */
  getCurrentId: (id: string) => string
  createWorkspace: (workspace: Partial<Workspace>) => Promise<Workspace>
  updateWorkspace: (change: Partial<Workspace> & {id: string}) => Promise<Workspace>
  deleteWorkspace: (workspaceId: string) => Promise<void>
  createWorkspaceFromText: (text: string) => Promise<Workspace>
  joinWorkspace: (workspaceId?: string | null) => void
  /**
   * Subscribes to an event of the realtime connection, also after reconnects. Returns an unsubscribe
   * function.
   */
  subscribeRealtime: (event: string, handler: (...args: unknown[]) => void) => () => void
}

export interface DataContextValue extends DataValues, DataOperations {}

/** The external store behind `useData`. `get` returns the same object until one of its fields changes. */
export interface DataSource {
  get: () => DataContextValue
  /** Returns the data that screens show until the account is loaded. */
  startupCache?: () => StartupCache | null
  subscribe: (listener: () => void) => () => void
}

export const DataContext = createContext<DataSource | null>(null)

function useDataSource(): DataSource {
  const source = useContext(DataContext)
  if (!source) throw new Error('useData must be used inside DataProvider')
  return source
}

/** Returns the account's data and operations. Renders on every change. */
export function useData(): DataContextValue {
  const source = useDataSource()
  return useSyncExternalStore(source.subscribe, source.get, source.get)
}

/**
 * Renders only when the selected value changes. `select` must return a field, a record or a primitive, never
 * a new object. `useDataSelector(data => data.updateTask)` never renders again.
 */
export function useDataSelector<Selected>(select: (data: DataContextValue) => Selected): Selected {
  const source = useDataSource()
  const getSnapshot = () => select(source.get())
  return useSyncExternalStore(source.subscribe, getSnapshot, getSnapshot)
}

/** Returns the screen's startup cache; null once the account is loaded. */
export function useStartupCache(screen: string): unknown {
  const source = useDataSource()
  const getSnapshot = () => source.startupCache?.()?.[screen] ?? null
  return useSyncExternalStore(source.subscribe, getSnapshot, getSnapshot)
}

interface RecordOfKind {
  task: Task
  note: Note
  event: CalendarEvent
  workspace: Workspace
}

type Nested = {id: string; subtasks?: Nested[]}

function findWithin(item: Nested | undefined, id: string): Nested | undefined {
  if (!item || item.id === id) return item
  for (const subtask of item.subtasks ?? []) {
    const found = findWithin(subtask, id)
    if (found) return found
  }
  return undefined
}

/** Maps IDs to the index in the list; for a subtask, the index of its top-level task. */
function indexItems(items: readonly Nested[]) {
  const indexes = new Map<string, number>()
  const add = (item: Nested, index: number) => {
    if (!indexes.has(item.id)) indexes.set(item.id, index)
    for (const subtask of item.subtasks ?? []) add(subtask, index)
  }
  items.forEach(add)
  return indexes
}

/** The indexes of the last searched list of each kind. They remain mostly valid after an edit. */
const indexCache: Partial<
  Record<RecordKind, {items: readonly Nested[]; indexes: Map<string, number>}>
> = {}

/** Finds a record by kind and ID, tasks at any depth. Fast enough for every row of a long list. */
export function findRecord<Kind extends RecordKind>(
  data: Pick<DataValues, (typeof COLLECTIONS)[Kind]>,
  kind: Kind,
  id: string,
): RecordOfKind[Kind] | undefined {
  const items = data[COLLECTIONS[kind]] as readonly Nested[]
  const find = (indexes?: Map<string, number>) => findWithin(items[indexes?.get(id) ?? -1], id)
  let found = find(indexCache[kind]?.indexes)
  if (!found && indexCache[kind]?.items !== items) {
    indexCache[kind] = {items, indexes: indexItems(items)}
    found = find(indexCache[kind].indexes)
  }
  return found as RecordOfKind[Kind] | undefined
}

/** Returns one record. The component renders only when this record changes. */
export const useRecord = <Kind extends RecordKind>(kind: Kind, id: string) =>
  useDataSelector(data => findRecord(data, kind, id))
