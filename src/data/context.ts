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
  TodayOverview,
  TodayPlan,
  Workspace,
} from './types'

/** What the store holds for the screens. */
export interface DataValues {
  /** Nothing of this account has been shown yet. */
  isLoading: boolean
  /** Why the last load failed, worded for the user. */
  error: string | null
  /** Top-level tasks with their subtasks inside. */
  tasks: Task[]
  taskRunsById: Record<string, TaskRun>
  aiAgents: AiAgent[]
  /** Holds only the workspaces that were asked for. */
  aiAgentsByWorkspace: Record<string, AiAgent[]>
  /** Newest first. */
  notes: Note[]
  events: CalendarEvent[]
  workspaces: Workspace[]
  todayOverview: TodayOverview
  todayPlan: TodayPlan | null
  aiState: AiState
}

/** "occurrence" or "series" for a repeating record; without it the user is asked. */
interface DeleteOptions {
  scope?: 'occurrence' | 'series'
}

/** What the screens do with the store. Every function keeps its identity until the user changes. */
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
  /**
   * Reads what an edit has changed beside its record, which is safe already: nobody waits for this. Without
   * a connection nothing happens, and nothing is said.
   */
  refreshAfterEdit: () => void
  refreshEvents: () => Promise<void>
  /** Reads one event and keeps it, wherever in the calendar it stands. */
  refreshEvent: (eventId: string) => Promise<CalendarEvent>
  /**
   * Only the events of about half a year each way are on the device. Call this for a day that comes into
   * view, and those around it are there, too. Says whether they are: without a connection they aren't.
   */
  loadEventsAround: (day: Date) => Promise<boolean>
  /**
   * Has the store stand still until resumed, with everything on the device: it neither sends nor writes.
   * For while the service is asked to delete the account or its data.
   */
  pauseAccountDataSync: () => Promise<void>
  /** Empties the store and the device's copy; the store stays idle until resumed. */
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
  /** A task that was just made has to reach the service before an AI there can work on it. */
  ensureTaskSynced: (taskId: string) => Promise<void>
  submitTaskRunInput: (runId: string, input: TaskRunInputPayload) => Promise<TaskRun | null>
  cancelTaskRun: (runId: string) => Promise<TaskRun | null>

  /** With a `recurring` rule it makes a series. */
  createTask: (task: Partial<Task>) => Promise<Task | TaskSeriesSummary>
  updateTaskSeries: (
    seriesId: string,
    change: Partial<Task>,
    recurring: RecurringRule,
    /** Where the editor showed the opened occurrence before it was moved. */
    shownAt?: Date | null,
  ) => Promise<unknown>
  createSubtask: (parentId: string, task: Partial<Task>) => Promise<Task>
  updateTask: (change: Partial<Task> & {id: string}) => Promise<Task>
  toggleTaskDone: (task: Task) => Promise<void>
  deleteTask: (taskId: string, options?: DeleteOptions) => Promise<void>

  createNote: (note: Partial<Note>) => Promise<Note>
  /** Takes over a note that the service already has. */
  upsertNote: (note: Note) => void
  /** `serverUpdatedAt` names the version that the change began from, where that isn't the newest here. */
  updateNote: (change: Partial<Note> & {id: string}) => Promise<Note>
  deleteNote: (noteId: string) => Promise<void>

  /** With a `recurring` rule it makes a series. */
  createEvent: (event: Partial<CalendarEvent>) => Promise<CalendarEvent | EventSeriesSummary>
  updateEventSeries: (
    seriesId: string,
    change: Partial<CalendarEvent>,
    recurring: RecurringRule,
    /** Where the editor showed the opened occurrence before it was moved. */
    shownAt?: Date | null,
  ) => Promise<unknown>
  /** An occurrence's `seriesId` and `occurrenceAt` alone give it a record of its own. */
  updateEvent: (change: Partial<CalendarEvent> & {id: string}) => Promise<CalendarEvent>
  deleteEvent: (eventId: string, options?: DeleteOptions) => Promise<void>

  /** Lets the user choose between this device's version and the cloud's. */
  openSyncConflict: (kind: ConflictKind, entityId: string) => void

  /** The id that the service has given a record in place of `id`, else `id` itself. */
  getCurrentId: (id: string) => string
  createWorkspace: (workspace: Partial<Workspace>) => Promise<Workspace>
  updateWorkspace: (change: Partial<Workspace> & {id: string}) => Promise<Workspace>
  deleteWorkspace: (workspaceId: string) => Promise<void>
  createWorkspaceFromText: (text: string) => Promise<Workspace>
  joinWorkspace: (workspaceId?: string | null) => void
  /** Listens to the realtime connection, also across reconnects. Returns how to stop. */
  subscribeRealtime: (event: string, handler: (...args: unknown[]) => void) => () => void
}

export interface DataContextValue extends DataValues, DataOperations {}

/** Where `useData` reads: a value that is made anew only when one of its members changes. */
export interface DataSource {
  get: () => DataContextValue
  /** What the screens show until the account's records have been read. */
  startupCache?: () => StartupCache | null
  subscribe: (listener: () => void) => () => void
}

export const DataContext = createContext<DataSource | null>(null)

function useDataSource(): DataSource {
  const source = useContext(DataContext)
  if (!source) throw new Error('useData must be used inside DataProvider')
  return source
}

/** The account's data and everything that can be done with it. Redraws on every change of it. */
export function useData(): DataContextValue {
  const source = useDataSource()
  return useSyncExternalStore(source.subscribe, source.get, source.get)
}

/**
 * Redraws only when what `select` returns becomes another value, so return a member, a record or a
 * plain value, never something freshly built. `useDataSelector(data => data.updateTask)` never redraws.
 */
export function useDataSelector<Selected>(select: (data: DataContextValue) => Selected): Selected {
  const source = useDataSource()
  const read = () => select(source.get())
  return useSyncExternalStore(source.subscribe, read, read)
}

/** What that screen is to show first at a start; null as soon as the account's records are there. */
export function useStartupCache(screen: string): unknown {
  const source = useDataSource()
  const read = () => source.startupCache?.()?.[screen] ?? null
  return useSyncExternalStore(source.subscribe, read, read)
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

/** Where each record stands in the list, a subtask with its root. */
function listPlaces(items: readonly Nested[]) {
  const places = new Map<string, number>()
  const add = (item: Nested, place: number) => {
    if (!places.has(item.id)) places.set(item.id, place)
    for (const subtask of item.subtasks ?? []) add(subtask, place)
  }
  items.forEach(add)
  return places
}

/** The list of each kind that was looked through last: an edit leaves nearly all others in their places. */
const known: Partial<Record<RecordKind, {items: readonly Nested[]; places: Map<string, number>}>> =
  {}

/** The record of that kind and id, tasks at any depth. Cheap enough for every row of a long list. */
export function findRecord<Kind extends RecordKind>(
  data: Pick<DataValues, (typeof COLLECTIONS)[Kind]>,
  kind: Kind,
  id: string,
): RecordOfKind[Kind] | undefined {
  const items = data[COLLECTIONS[kind]] as readonly Nested[]
  const find = (places?: Map<string, number>) => findWithin(items[places?.get(id) ?? -1], id)
  let found = find(known[kind]?.places)
  if (!found && known[kind]?.items !== items) {
    known[kind] = {items, places: listPlaces(items)}
    found = find(known[kind].places)
  }
  return found as RecordOfKind[Kind] | undefined
}

/** One record, for the row of a long list: it redraws when this record changes and no other. */
export const useRecord = <Kind extends RecordKind>(kind: Kind, id: string) =>
  useDataSelector(data => findRecord(data, kind, id))
