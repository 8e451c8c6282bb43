/**
 * The records of an account and the values that the store hands out.
 *
 * Records are open: whatever further fields the service sends stay on them. Instants are ISO 8601
 * texts in UTC, local dates are "YYYY-MM-DD".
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

/** Calendars that events are imported from; compare with an event's `source` in lower case. */
export const CalendarEventProvider = {Google: 'google'} as const
export type CalendarEventProvider =
  (typeof CalendarEventProvider)[keyof typeof CalendarEventProvider]

// What the records share

export type SyncStatus = 'local' | 'syncing' | 'synced' | 'conflict' | 'failed'

export interface SyncState {
  status: SyncStatus
  /** Worded for the user. */
  message: string
  updatedAt: string
}

/** The fields that every synced record carries. */
export interface SyncedRecord {
  id: string
  createdAt?: string | null
  updatedAt?: string | null
  /** The service's `updatedAt` of the version that this device's changes are based on. */
  serverUpdatedAt?: string | null
  /** Missing on a record that was stored just as the service sent it. */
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
  /** Only a saved reminder of an event has one. */
  id?: string
  kind: 'before' | 'after' | 'absolute'
  offsetMinutes?: number | null
  /** The instant at which it fires. */
  remindAt?: string | null
  /** The start that a "before" offset counts back from. */
  date?: string | null
}

// Repeats

export type SimpleRecurrenceFrequency = 'daily' | 'monthly' | 'yearly' | 'weekly'

/** The repeat of an ordinary task or event. "weekly" is only ever read. */
export interface SimpleRecurrence {
  frequency: SimpleRecurrenceFrequency
  timezone: string
  /** The last day, a local date. */
  until?: string
}

/** The rule of a series. */
export interface RecurringRule {
  /** RFC 5545 rule parts, for example "FREQ=WEEKLY;BYDAY=MO,WE". */
  rrule: string
  /** Local date-time "YYYY-MM-DDTHH:MM:SS", or a local date for an event without a time. */
  dtstart: string
  timezone: string
  /** Left-out occurrences, as instants. */
  exDates?: string[]
}

/** A series as the service sends it along with a record. */
interface SeriesReference extends RecurringRule {
  id?: string
}

/** What tells an occurrence of a series from an ordinary record. */
export interface RecurrenceFields {
  simpleRecurrence?: SimpleRecurrence | null
  recurring?: RecurringRule | null
  series?: SeriesReference | SeriesReference[] | null
  seriesId?: string | null
  occurrenceAt?: string | null
  /** Generated from the rule, without a record of its own on the service. */
  isVirtual?: boolean
}

export interface LocalSeriesTombstoneBucket {
  seriesIds: string[]
  entityIds: string[]
}

/** A delete that can't be undone any more and that the service hasn't answered yet. */
export interface UnconfirmedDelete {
  kind: 'task' | 'event'
  seriesId: string
  /** Without it the whole series goes. */
  occurrenceAt?: string
}

/** Series that were deleted on this device, so that no late answer brings them back. */
export interface LocalSeriesTombstones {
  version: 1
  task: LocalSeriesTombstoneBucket
  event: LocalSeriesTombstoneBucket
  unanswered?: UnconfirmedDelete[]
}

// Tasks

/** The latest agent run of a task, as the task itself carries it. */
export interface TaskAgentRunSummary {
  id: string
  status: string
  sequence: number
  publicMessage: string | null
  requiresInput: boolean
  cancelRequested: boolean
  inputRequestId: string | null
}

/** The latest help with a task, as the task itself carries it. */
interface TaskHelpRunSummary {
  id: string
  status?: string | null
  publicMessage?: string | null
  /** A higher one is a newer state. */
  revision?: number | null
}

export interface Task extends SyncedRecord, RecurrenceFields {
  title: string
  description?: string | null
  priority?: TaskPriority
  /** Never sent: the service works out its own. */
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
  /** The run that works on the task now. */
  currentTaskRunId?: string | null
  helpRun?: TaskHelpRunSummary | null
  /** Marks the tasks of the tutorial. */
  onboardingStepKey?: string | null
}

/** What `createTask` returns for a repeating task. */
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
  /** The agent that wrote it. */
  agent?: {id?: string | null; name?: string | null; avatar?: string | null} | null
  /** Out of every list, but not deleted. */
  archivedAt?: string | null
  /** Fields that came in no form that the app knows. What stands here in their place is never sent. */
  replaced?: readonly string[]
}

// Events

export interface CalendarEvent extends SyncedRecord, RecurrenceFields {
  title: string
  description?: string | null
  location?: string | null
  url?: string | null
  type?: EventType
  /** The day, as an instant. */
  date?: string
  /** "HH:MM", "--:--" for an all-day event, or an instant: readers accept each of them. */
  start?: string
  end?: string
  allDay?: boolean
  /** The day after the last one, a local date. */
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

/** What `createEvent` returns for a repeating event. */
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

// Workspaces, which the user knows as projects

export interface WorkspacePhase {
  /** Unique within its project. Phases of old records may lack it. */
  id?: string
  title: string
  result?: string | null
  dateType?: PhaseType
  datePhase?: number
  /** Local dates. Null says that there is none, a missing one leaves it to the older field below. */
  plannedStart?: string | null
  plannedEnd?: string | null
  startDate?: string
  dueDate?: string
  /** Any other value counts as planned. */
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
  /** What the user may do here; the service may leave it out. */
  capabilities?: {canManageMembers?: boolean} | null
}

// The queue of changes

export type OutboxKind = 'task' | 'note' | 'event' | 'workspace' | 'taskSeries' | 'eventSeries'
export type OutboxOperation = 'create' | 'update' | 'delete'

/** One change that the service has not confirmed yet. */
export interface OutboxItem {
  /** Also the key under which the service recognises a repeated create. */
  id: string
  kind: OutboxKind
  operation: OutboxOperation
  /** The record that the change is for. */
  localId: string
  payload?: Record<string, unknown>
  createdAt: string
  updatedAt: string
  serverUpdatedAt?: string | null
  /** The agent that the task is given to once it exists. */
  agentIdAfterCreate?: string
  attempts: number
  error?: string | null
  /** The user has to choose between two versions of a note. */
  conflict?: boolean
  nextAttemptAt?: string | null
  /** The create was handed to the network once, so the service may have carried it out. */
  wasSent?: boolean
  /** Why the service won't take it. It is never sent again, and goes once the service's version is here. */
  refusal?: string
  /** What the record was called, should the service have nothing left of it. */
  recordName?: string
  /** The phases that the project had before this change of them. */
  phasesBefore?: readonly WorkspacePhase[]
  /** The reminders and attendees that the record had before this change of them. */
  listsBefore?: {reminders?: readonly Reminder[]; attendees?: readonly string[]}
}

// Today

export interface TodayOverview {
  events: {eventToday: CalendarEvent[]; eventUpcoming?: CalendarEvent[]}
  tasks: {overdue: Task[]; dueToday: Task[]; upcoming: Task[]}
}

/** The day plan, as the service sends it. */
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
  /** The key of a built-in avatar, or an image's address. */
  avatar: string | null
  avatarUrl: string | null
  workspaceId: string | null
}

export interface AiAgentInput {
  name: string
  instructions: string
  avatar: string
}

/** The service's "yes" to a request over the socket. */
export interface RealtimeAcknowledgement {
  ok: true
  jobId?: string
  sessionId?: string
  [field: string]: unknown
}

// Deletes that can still be undone, and conflicts

export type RecordKind = 'task' | 'note' | 'event' | 'workspace'

export interface PendingUndoDelete {
  kind: RecordKind
  entityId: string
  /** As it was, for a single record. */
  record?: SyncedRecord
  /** What goes besides: the other occurrences of a series, whatever ids they have by now. */
  isGone?: (record: Task | CalendarEvent) => boolean
  message: string
  /** Carries the delete out; ends with "restore" when the records are to come back after all. */
  commit: () => Promise<unknown>
  restore: () => void
  /** Tells one pending delete from the next. */
  token: string
  /** Cancels the commit that waits for the end of the window. */
  cancelTimer: () => void
}

export type ConflictKind = 'task' | 'note' | 'event'

export interface SyncConflict {
  kind: ConflictKind
  entityId: string
  /** The cloud's version, once it has been read. */
  remote: Task | Note | CalendarEvent | null
  loading: boolean
  error: string | null
}

/** What each screen shows at a start until the store is hydrated, by the screen's name. */
export type StartupCache = Record<string, unknown>
