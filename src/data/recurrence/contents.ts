import type {CalendarEvent, RecurrenceFields, SyncedRecord, Task} from '@/data/types'

/**
 * What people put into a task or an event. The lists of these fields, in bodies and editors, are checked
 * against the names here: so the compiler names each list that a new field is missing in.
 */

/** Kept by the service or by this device, or told by another field. */
type Kept = keyof SyncedRecord | keyof RecurrenceFields | 'userId' | 'workspace'

export type TaskContent = Exclude<
  keyof Task,
  | Kept
  | 'status'
  | 'parentId'
  | 'subtasks'
  | 'archivedAt'
  | 'assignee'
  | 'assigneeAgent'
  | 'assigneeAgentId'
  | 'agentRun'
  | 'agentRunId'
  | 'currentTaskRunId'
  | 'helpRun'
  | 'onboardingStepKey'
>

/** A series has the dates of its rule, and is never done. */
export type TaskSeriesContent = Exclude<
  TaskContent,
  'scheduledAt' | 'deadline' | 'deadlineHasTime' | 'completedAt'
>

/** The others are fields of its own record, and go there. */
export type TaskOccurrenceContent = Exclude<TaskContent, 'workspaceId' | 'assigneeId' | 'reminders'>

export type EventContent = Exclude<
  keyof CalendarEvent,
  Kept | 'source' | 'externalSource' | 'externalId' | 'externalCalendarId'
>

/** A series has the days of its rule. */
export type EventSeriesContent = Exclude<EventContent, 'date' | 'allDay' | 'allDayEndDate'>

/** The others are fields of its own record, and go there. */
export type EventOccurrenceContent = Exclude<
  EventContent,
  'type' | 'allDay' | 'allDayEndDate' | 'workspaceId' | 'attendees' | 'reminders'
>
