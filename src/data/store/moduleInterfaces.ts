/**
 * Interfaces of the store's modules. They are in one file, so that modules that use each other don't import
 * each other. `createDataStore` creates the modules in order.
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
  TodayPlan,
  Workspace,
  WorkspaceMember,
} from '../types'
import type {StoreState} from './core'
import type {RealtimeHandler} from './realtimeClient'

export interface OutboxFlush {
  /** Sends the outbox in order. Returns at once when a flush is already running. */
  flushOutbox: () => Promise<void>
  /** Resolves when no flush is running. */
  whenFlushed: () => Promise<void>
  /**
   * Returns the service's ID of a series or workspace, after flushing its create if necessary. Throws when it
   * can't be created now, for example offline.
   */
  waitForRemoteId: (temporaryId: string) => Promise<string>
}

/** Fetched lists. A missing list leaves the store's list unchanged. */
export interface FetchedLists {
  tasks?: Task[] | null
  /** Occurrences that the service generated from the recurrence rules. */
  taskOccurrences?: Task[] | null
  notes?: Note[] | null
  events?: CalendarEvent[] | null
  eventOccurrences?: CalendarEvent[] | null
  workspaces?: Workspace[] | null
}

export interface ListMerger {
  /** Without `occurrences` the store's occurrences are kept. */
  tasks: (state: StoreState, fetched: Task[], occurrences?: readonly Task[] | null) => Task[]
  events: (
    state: StoreState,
    fetched: CalendarEvent[],
    occurrences?: readonly CalendarEvent[] | null,
  ) => CalendarEvent[]
  all: (
    state: StoreState,
    fetched: FetchedLists,
  ) => Partial<Pick<StoreState, 'tasks' | 'notes' | 'events' | 'workspaces'>>
}

/** One fetch of lists from the service. */
export interface ListFetch {
  startedAt: number
  /** The date ranges whose events are fetched. */
  windows: readonly CalendarWindow[]
  merger: ListMerger
  /**
   * Returns false when a newer fetch of this list has already been applied: responses can arrive out of
   * order. Call it right before applying the list.
   */
  claimIfNewest: (collection: keyof FetchedLists | 'plan') => boolean
  /** True when a snapshot arrived after the fetch began, so it may be newer. */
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
  /** Must be called before lists are requested. */
  beginListFetch: () => ListFetch
  /** Fetches the occurrences of series, which snapshots omit. */
  refreshRecurringOccurrences: () => Promise<void>
  /** Fetches the day plan, which snapshots may omit. */
  refreshTodayPlan: () => Promise<void>
  refreshWorkspaceMembers: () => Promise<void>
  /** Retries a failed first load. The error stays visible until it succeeds. */
  retryFailedLoad: () => Promise<void>
  refreshNoteSharing: () => Promise<void>
  /** Fetches the account once when the realtime connection sends no snapshot. */
  requestFallbackRefresh: () => void
  /** Cancels the fallback refresh. */
  markSnapshotReceived: () => void
  /** Allows another fallback refresh, because a new connection should send a snapshot. */
  expectSnapshot: () => void
}

/** One record change from the service's change stream. */
export interface SyncChange {
  entityType?: string
  entityId?: string
  eventType?: string
  tombstone?: boolean
  payload?: unknown
  cursor?: string
}

/** Applies the service's version of a record; null means that it was deleted. */
export type ApplyRemoteRecord = (kind: RecordKind, id: string, record: unknown) => void

/** All lists of the account. A missing list leaves the store's list unchanged. */
export interface AppSnapshot {
  tasks?: Task[]
  notes?: Note[]
  events?: CalendarEvent[]
  workspaces?: Workspace[]
  todayOverview?: unknown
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
  /** Holds a record back until the unconfirmed change that it may belong to is settled. */
  deferRecord: (kind: RecordKind, record: SyncedRecord) => void
  /** True while records from the service are held back. */
  hasDeferredRecords: () => boolean
  /** The number of snapshots applied. A list requested before the last one can be older than it. */
  getSnapshotCount: () => number
  /** Notes that everything from a new realtime connection is newer than now. */
  markConnection: () => void
}

export interface UpsertOptions {
  /** Ignores a run with the same sequence. The socket sends duplicates. */
  requireNewerSequence?: boolean
}

export interface TaskRunOperations {
  hydrateTaskRun: (runId: string, taskId?: string) => Promise<TaskRun | null>
  submitTaskRunInput: (runId: string, input: TaskRunInputPayload) => Promise<TaskRun | null>
  cancelTaskRun: (runId: string) => Promise<TaskRun | null>
  /** Merges one run into the store and into its task. */
  upsertTaskRun: (run: TaskRun | null | undefined, options?: UpsertOptions) => void
  /** Fetches the runs that are active now. */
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
   * Assigns a newly created task to an agent, without changing the store. `isRepeated` is set on a retry,
   * when the first attempt may have succeeded.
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
  /** Requests the current state of all AI analyses and chat answers. */
  requestAiSnapshot: () => void
}

/** Lets the user choose between the local and the remote version. */
export interface ConflictResolution {
  openSyncConflict: (kind: ConflictKind, entityId: string) => void
  closeSyncConflict: () => void
  retrySyncConflictLoad: () => void
  takeRemoteVersion: () => void
  keepLocalVersion: () => Promise<void>
  saveLocalCopy: () => Promise<void>
}
