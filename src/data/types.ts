/**
 * The records of an account and other types of the store.
 *
 * Records keep all fields that the service sends, also unknown ones. Instants are ISO 8601 text in UTC, local
 * dates are "YYYY-MM-DD".
 */

export const TaskPriority = {
  Low: 'low',
  Medium: 'medium',
  High: 'high',
  Urgent: 'urgent',
  None: 'none',
} as const
export type TaskPriority = (typeof TaskPriority)[keyof typeof TaskPriority]

export const TaskStatus = {
  Inbox: 'inbox',
  Today: 'today',
  Upcoming: 'upcoming',
  Completed: 'completed',
} as const
export type TaskStatus = (typeof TaskStatus)[keyof typeof TaskStatus]

export const WorkspaceType = {Personal: 'Personal', Work: 'Work'} as const
export type WorkspaceType = (typeof WorkspaceType)[keyof typeof WorkspaceType]

export const PhaseType = {Day: 'day', Week: 'week', Month: 'month'} as const
export type PhaseType = (typeof PhaseType)[keyof typeof PhaseType]

export const EventType = {Event: 'event', Task: 'task', Call: 'call'} as const
export type EventType = (typeof EventType)[keyof typeof EventType]

/** External calendars. Compare with an event's `source` in lower case. */
export const CalendarEventProvider = {Google: 'google'} as const
export type CalendarEventProvider =
  (typeof CalendarEventProvider)[keyof typeof CalendarEventProvider]

// Common fields

export type SyncStatus = 'local' | 'syncing' | 'synced' | 'conflict' | 'failed'

export interface SyncState {
  status: SyncStatus
  /** Message for the user. */
  message: string
  updatedAt: string
}

/** Common fields of all synced records. */
export interface SyncedRecord {
  id: string
  createdAt?: string | null
  updatedAt?: string | null
  /** The service's `updatedAt` of the version that this device's changes are based on. */
  serverUpdatedAt?: string | null
  /** Undefined on a record stored exactly as the service sent it. */
  sync?: SyncState
}

export interface UserSummary {
  id: string
  name?: string | null
  firstName?: string | null
  lastName?: string | null
  email?: string | null
  avatarUrl?: string | null
}

export interface Reminder {
  /** Set only for saved reminders of events. */
  id?: string
  kind: 'before' | 'after' | 'absolute'
  offsetMinutes?: number | null
  /** The time of the notification. */
  remindAt?: string | null
  /** The start from which a "before" offset is subtracted. */
  date?: string | null
}

// Recurrence

export type SimpleRecurrenceFrequency = 'daily' | 'monthly' | 'yearly' | 'weekly'

/** Recurrence of a single task or event, as opposed to a series. "weekly" occurs only on old records. */
export interface SimpleRecurrence {
  frequency: SimpleRecurrenceFrequency
  timezone: string
  /** The last day, as a local date. */
  until?: string
}

/** The recurrence rule of a series. */
export interface RecurringRule {
  /** RFC 5545 rule parts, for example "FREQ=WEEKLY;BYDAY=MO,WE". */
  rrule: string
  /** Local date-time "YYYY-MM-DDTHH:MM:SS", or a local date for an event without a time. */
  dtstart: string
  timezone: string
  /** Excluded occurrences, as instants. */
  exDates?: string[]
}

/** A series in the response for one of its records. */
interface SeriesReference extends RecurringRule {
  id?: string
}

/** Recurrence fields of tasks and events. */
export interface RecurrenceFields {
  simpleRecurrence?: SimpleRecurrence | null
  recurring?: RecurringRule | null
  series?: SeriesReference | SeriesReference[] | null
  seriesId?: string | null
  occurrenceAt?: string | null
  /** True for an occurrence generated from the recurrence rule, without a stored record. */
  isVirtual?: boolean
}

export interface LocalSeriesTombstoneBucket {
  seriesIds: string[]
  entityIds: string[]
}

/** A delete that the user can no longer undo and the service hasn't confirmed. */
export interface UnconfirmedDelete {
  kind: 'task' | 'event'
  seriesId: string
  /** Undefined when the whole series is deleted. */
  occurrenceAt?: string
}

/** Tombstones of series deleted on this device, so that a stale response can't restore them. */
export interface LocalSeriesTombstones {
  version: 1
  task: LocalSeriesTombstoneBucket
  event: LocalSeriesTombstoneBucket
  unanswered?: UnconfirmedDelete[]
}

// Tasks

/** The latest agent run, as part of the task. */
export interface TaskAgentRunSummary {
  id: string
  status: string
  sequence: number
  publicMessage: string | null
  requiresInput: boolean
  cancelRequested: boolean
  inputRequestId: string | null
}

/** The latest task help run, as part of the task. */
interface TaskHelpRunSummary {
  id: string
  status?: string | null
  publicMessage?: string | null
  /** The state with the highest revision is the newest. */
  revision?: number | null
}

export interface Task extends SyncedRecord, RecurrenceFields {
  title: string
  description?: string | null
  priority?: TaskPriority
  /** The service derives the status from the task's dates, so the app never sends it. */
  status?: TaskStatus
  scheduledAt?: string | null
  scheduledHasTime?: boolean
  deadline?: string | null
  deadlineHasTime?: boolean
  durationMinutes?: number | null
  workspaceId?: string | null
  workspace?: Workspace | null
  assigneeId?: string | null
  assignee?: UserSummary | null
  assigneeAgentId?: string | null
  assigneeAgent?: AiAgent | null
  reminders?: Reminder[]
  noteId?: string | null
  parentId?: string | null
  subtasks?: Task[]
  completedAt?: string | null
  archivedAt?: string | null
  userId?: string
  agentRun?: TaskAgentRunSummary | null
  agentRunId?: string | null
  /** ID of the active run. */
  currentTaskRunId?: string | null
  helpRun?: TaskHelpRunSummary | null
  /** Set for the tasks of the tutorial. */
  onboardingStepKey?: string | null
}

/** What `createTask` returns for a new series. */
export interface TaskSeriesSummary extends RecurringRule {
  id: string
  title: string
  description?: string
  workspaceId: string | null
  assigneeId: string | null
  assignee: UserSummary | null
  noteId?: string | null
  priority?: TaskPriority
  scheduledHasTime: boolean
  durationMinutes?: number | null
  reminders?: Reminder[]
}

// Notes

interface NoteMark {
  type: string
  attrs?: Record<string, unknown>
}

export interface NoteNode {
  type: string
  attrs?: Record<string, unknown>
  marks?: NoteMark[]
  content?: NoteNode[]
  text?: string
}

/** The root of a note's document. */
export interface NoteContent {
  type: 'doc'
  content: NoteNode[]
}

export interface NoteCollaborator {
  id?: string
  userId?: string | null
  role?: string | null
  name?: string | null
  email?: string | null
  avatarUrl?: string | null
  isActive?: boolean
  removedAt?: string | null
  user?: UserSummary | null
}

export interface Note extends SyncedRecord {
  title: string
  summary?: string | null
  text: string
  content: NoteContent
  workspaceId?: string | null
  workspace?: Workspace | null
  eventId?: string | null
  categoryId?: string | null
  pinned?: boolean
  kind?: string | null
  type?: string | null
  noteType?: string | null
  audio?: unknown
  audioUrl?: string | null
  audioDuration?: number | null
  recordingDuration?: number | null
  callRecordingUrl?: string | null
  transcript?: unknown
  userId?: string
  collaborators?: NoteCollaborator[] | null
  isCollaboration?: boolean
  /** The agent that wrote the note. */
  agent?: {id?: string | null; name?: string | null; avatar?: string | null} | null
  /** Set for an archived note, which is hidden from all lists. */
  archivedAt?: string | null
  /** Names of fields whose values were invalid and have been replaced. The replacements are never sent. */
  replaced?: readonly string[]
}

// Events

export interface CalendarEvent extends SyncedRecord, RecurrenceFields {
  title: string
  description?: string | null
  location?: string | null
  url?: string | null
  type?: EventType
  /** The event's day, as an ISO timestamp. */
  date?: string
  /** "HH:MM", "--:--" for an all-day event, or an instant. */
  start?: string
  end?: string
  allDay?: boolean
  /** The day after the last one, as a local date. */
  allDayEndDate?: string | null
  workspaceId?: string | null
  workspace?: Workspace | null
  attendees?: string[]
  reminders?: Reminder[]
  source?: string | null
  externalSource?: Record<string, unknown> | null
  externalId?: string | null
  externalCalendarId?: string | null
  userId?: string
}

/** What `createEvent` returns for a new series. */
export interface EventSeriesSummary extends RecurringRule {
  id: string
  title: string
  type: EventType
  workspaceId: string | null
  start: string
  end: string
  url?: string
  location?: string
  description?: string
  attendees?: string[]
  reminders?: Reminder[]
  exDates: string[]
}

// Workspaces ("projects" in the UI)

export interface WorkspacePhase {
  /** Unique within its workspace. Undefined for phases of old records. */
  id?: string
  title: string
  result?: string | null
  dateType?: PhaseType
  datePhase?: number
  /** Local dates. Null means no date; if undefined, `startDate` and `dueDate` apply. */
  plannedStart?: string | null
  plannedEnd?: string | null
  startDate?: string
  dueDate?: string
  /** Other values are treated as "planned". */
  status?: 'planned' | 'current' | 'done'
  enteredAt?: string | null
  completedAt?: string | null
  closedAt?: string | null
}

export interface ProductivityStrategy {
  name: string
  reason?: string
  rules?: string[]
}

export interface WorkspaceMember {
  userId: string
  role?: 'owner' | 'admin' | 'editor' | 'viewer' | null
  user?: UserSummary | null
}

export interface Workspace extends SyncedRecord {
  name: string
  goal?: string
  type?: WorkspaceType
  icon?: string
  visibility?: 'Private' | 'Shared'
  color?: string
  bgColor?: string
  borderColor?: string
  phases?: WorkspacePhase[]
  productivityStrategy?: ProductivityStrategy | null
  autoMode?: boolean
  userId?: string
  members?: WorkspaceMember[] | null
  /** The user's permissions. The service may omit them. */
  capabilities?: {canManageMembers?: boolean} | null
}

// Outbox

export type OutboxKind = 'task' | 'note' | 'event' | 'workspace' | 'taskSeries' | 'eventSeries'
export type OutboxOperation = 'create' | 'update' | 'delete'

/** A change that the service hasn't confirmed yet. */
export interface OutboxItem {
  /** ID of the queued change, also sent as the request's idempotency key. */
  id: string
  kind: OutboxKind
  operation: OutboxOperation
  /** ID of the changed record. */
  localId: string
  payload?: Record<string, unknown>
  createdAt: string
  updatedAt: string
  serverUpdatedAt?: string | null
  /** The agent to which the task is assigned after its create. */
  agentIdAfterCreate?: string
  attempts: number
  error?: string | null
  /** True when the user must choose between two versions of a note. */
  conflict?: boolean
  nextAttemptAt?: string | null
  /** True once the request has been started, so the service may have applied the change. */
  wasSent?: boolean
  /**
   * Set when the service has permanently refused the change. It isn't sent again, and is removed once the
   * remote version has been fetched.
   */
  refusal?: string
  /** The record's name for the error message, in case the record no longer exists. */
  recordName?: string
  /** The workspace's phases before this change. */
  phasesBefore?: readonly WorkspacePhase[]
  /** The record's reminders and attendees before this change. */
  listsBefore?: {reminders?: readonly Reminder[]; attendees?: readonly string[]}
}

// Today

/** The service's plan for the day. */
export interface TodayPlan {
  headline?: string
  strategy?: string
  primaryTasks?: unknown[]
  secondaryTasks?: unknown[]
  tasks?: {primaryTasks?: unknown[]; secondaryTasks?: unknown[]}
  [field: string]: unknown
}

// Agents

export interface AiAgent {
  id: string
  name: string
  instructions: string | null
  description: string | null
  /** The key of a built-in avatar, or an image URL. */
  avatar: string | null
  avatarUrl: string | null
  workspaceId: string | null
}

export interface AiAgentInput {
  name: string
  instructions: string
  avatar: string
}

/** The service's acknowledgement of a socket message. */
export interface RealtimeAcknowledgement {
  ok: true
  jobId?: string
  sessionId?: string
  [field: string]: unknown
}

// Pending deletes and sync conflicts

export type RecordKind = 'task' | 'note' | 'event' | 'workspace'

export interface PendingUndoDelete {
  kind: RecordKind
  entityId: string
  /** The deleted record; undefined for a series. */
  record?: SyncedRecord
  /** Returns whether another record is also deleted, such as the other occurrences of a series. */
  isGone?: (record: Task | CalendarEvent) => boolean
  message: string
  /** Commits the delete. Resolves to "restore" when the records must be restored. */
  commit: () => Promise<unknown>
  restore: () => void
  /** Identifies this pending delete. */
  token: string
  /** Cancels the timer that commits the delete. */
  cancelTimer: () => void
}

export type ConflictKind = 'task' | 'note' | 'event'

export interface SyncConflict {
  kind: ConflictKind
  entityId: string
  /** The remote version; null until it has been fetched. */
  remote: Task | Note | CalendarEvent | null
  loading: boolean
  error: string | null
}

/** Data that screens show until the store is hydrated, by screen name. */
export type StartupCache = Record<string, unknown>
