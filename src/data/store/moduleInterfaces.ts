/**
 * What the store's parts offer one another. It stands here and not with each part, so that two that need
 * each other's work don't import each other; `createDataStore` makes them in order.
 */
import type {TaskRun, TaskRunInputPayload} from '../model/aiTypes'
import type {DataOperations} from '../context'
import type {CalendarWindow} from '../recurrence/payloads'
import type {
  CalendarEvent,
  ConflictKind,
  Note,
  RealtimeAcknowledgement,
  RecordKind,
  SyncedRecord,
  Task,
  TodayOverview,
  TodayPlan,
  Workspace,
  WorkspaceMember,
} from '../types'
import type {StoreState} from './core'
import type {RealtimeHandler} from './realtimeClient'

export interface OutboxFlush {
  /** Sends what is queued, in order. Returns at once while a run is going. */
  flushOutbox: () => Promise<void>
  /** Resolves when no run is going. */
  whenFlushed: () => Promise<void>
  /**
   * The id under which the service knows a series or a project, after the flush that creates it where
   * needed. Throws when there is no connection to create it.
   */
  waitForRemoteId: (temporaryId: string) => Promise<string>
}

/** What has been read; a list that is missing stays as it is. */
export interface FetchedLists {
  tasks?: Task[] | null
  /** Those that the service works out from the rules of the series. */
  taskOccurrences?: Task[] | null
  notes?: Note[] | null
  events?: CalendarEvent[] | null
  eventOccurrences?: CalendarEvent[] | null
  workspaces?: Workspace[] | null
}

export interface ListMerger {
  /** Without `occurrences` those that are held stay. */
  tasks: (state: StoreState, read: Task[], occurrences?: readonly Task[] | null) => Task[]
  events: (
    state: StoreState,
    read: CalendarEvent[],
    occurrences?: readonly CalendarEvent[] | null,
  ) => CalendarEvent[]
  all: (
    state: StoreState,
    read: FetchedLists,
  ) => Partial<Pick<StoreState, 'tasks' | 'notes' | 'events' | 'workspaces'>>
  /** The service's overview, or nothing when changes of this device are missing in it. */
  todayOverview: (state: StoreState, overview: unknown) => TodayOverview | null
}

/** One reading of lists from the service. */
export interface ListFetch {
  startedAt: number
  /** The parts of the calendar whose events are read. */
  windows: readonly CalendarWindow[]
  listed: ListMerger
  /**
   * Answers may overtake one another. An older one must not replace what a newer one has brought, so ask
   * this right before the list is taken over.
   */
  claimIfNewest: (collection: keyof FetchedLists | 'plan') => boolean
  /** The connection has brought whole lists since it began, which may be newer. */
  hasNewerSnapshot: () => boolean
}

export interface Refresh extends Pick<
  DataOperations,
  | 'refreshAll'
  | 'refreshAfterEdit'
  | 'refreshEvents'
  | 'refreshEvent'
  | 'loadEventsAround'
  | 'refreshTasks'
  | 'refreshTask'
> {
  /** Call this before asking the service for lists. */
  beginReading: () => ListFetch
  /** What a snapshot of the account leaves out. */
  refreshRecurringOccurrences: () => Promise<void>
  refreshWorkspaceMembers: () => Promise<void>
  /** The reason stays on the screen until something better is known. */
  retryFailedLoad: () => Promise<void>
  refreshNoteSharing: () => Promise<void>
  /** Loads the account once when the realtime connection gives no snapshot. */
  requestFallbackRefresh: () => void
  /** The snapshot has come, so no fallback is needed. */
  markSnapshotReceived: () => void
  /** A new connection owes a snapshot again. */
  expectSnapshot: () => void
}

/** One change of one record, as the service announces it. */
export interface SyncChange {
  entityType?: string
  entityId?: string
  eventType?: string
  tombstone?: boolean
  payload?: unknown
  cursor?: string
}

/** Takes over what the service says of a record; null: it has gone. */
export type ApplyRemoteRecord = (kind: RecordKind, id: string, record: unknown) => void

/** The account as a whole; what is missing stays as it is. */
export interface AppSnapshot {
  tasks?: Task[]
  notes?: Note[]
  events?: CalendarEvent[]
  workspaces?: Workspace[]
  todayOverview?: TodayOverview
  todayPlan?: TodayPlan | null
  cursor?: string
  changes?: SyncChange[]
}

export interface WorkspaceSnapshot {
  workspace?: Workspace
  members?: WorkspaceMember[]
  tasks?: Task[]
  events?: CalendarEvent[]
  notes?: Note[]
  cursor?: string
  changes?: SyncChange[]
}

export interface SnapshotApplier {
  applyAppSnapshot: (snapshot: AppSnapshot) => void
  applyWorkspaceSnapshot: (snapshot: WorkspaceSnapshot) => void
  applySyncEvent: (change: SyncChange) => void
  applySyncChanges: (batch: {changes?: SyncChange[]; cursor?: string}) => void
  /** Keeps the position in the stream of changes when it is one. */
  storeCursor: (cursor: unknown) => void
  /** Keeps a record of a list until what hides it is settled. */
  deferRecord: (kind: RecordKind, record: SyncedRecord) => void
  /** Whether something that the service has sent stands in no list yet. */
  hasDeferredRecords: () => boolean
  /** How often whole lists have come: what was asked for before the last of them may be older. */
  getSnapshotCount: () => number
  /** Whatever the realtime connection brings from now on was read later than this moment. */
  markConnection: () => void
}

export interface UpsertOptions {
  /** A copy with the same sequence is no news; for the socket, which repeats itself. */
  requireNewerSequence?: boolean
}

export interface TaskRunOperations {
  hydrateTaskRun: (runId: string, taskId?: string) => Promise<TaskRun | null>
  submitTaskRunInput: (runId: string, input: TaskRunInputPayload) => Promise<TaskRun | null>
  cancelTaskRun: (runId: string) => Promise<TaskRun | null>
  /** Merges one run into the store and into its task. */
  upsertTaskRun: (run: TaskRun | null | undefined, options?: UpsertOptions) => void
  /** Reads the runs that work on a task now. */
  refreshActiveTaskRuns: () => Promise<void>
}

export interface AgentOperations extends Pick<
  DataOperations,
  | 'loadAiAgents'
  | 'loadAccountAiAgents'
  | 'loadAiAgent'
  | 'createAiAgent'
  | 'updateAiAgent'
  | 'duplicateAiAgent'
  | 'deleteAiAgent'
  | 'assignTaskAgent'
  | 'ensureTaskSynced'
> {
  /**
   * Assigns a task that the service has just created to an agent; changes nothing in the store. With
   * `isRepeated` an earlier try may have done so.
   */
  assignCreatedTask: (
    task: Task,
    agentId: string,
    options: {isRepeated: boolean},
  ) => Promise<{task: Task; run: TaskRun | null}>
}

export interface Realtime {
  subscribeRealtime: (event: string, handler: RealtimeHandler) => () => void
  joinWorkspace: (workspaceId?: string | null) => void
  emitAiAck: (event: string, payload: object) => Promise<RealtimeAcknowledgement>
  /** The service tells anew which analyses and answers are under way. */
  requestAiSnapshot: () => void
}

/** Lets the user choose between the version on this device and the one in the cloud. */
export interface ConflictResolution {
  openSyncConflict: (kind: ConflictKind, entityId: string) => void
  closeSyncConflict: () => void
  retrySyncConflictLoad: () => void
  takeRemoteVersion: () => void
  keepLocalVersion: () => Promise<void>
  saveLocalCopy: () => Promise<void>
}
