import type {CalendarEvent, RecurrenceFields, SyncedRecord, Task} from '@/data/types'

/**
 * The fields of tasks and events that users edit. Request builders and editors use `satisfies
 * Record<TaskContent, …>`, so a new field that one of them lacks is a compile error.
 */

/** Fields that the service or the store maintains, or that are derived from another field. */
type MaintainedFields = keyof SyncedRecord | keyof RecurrenceFields | 'userId' | 'workspace'

export type TaskContent = Exclude<
  keyof Task,
  | MaintainedFields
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

/** The dates of a series come from its recurrence rule, and only occurrences can be completed. */
export type TaskSeriesContent = Exclude<
  TaskContent,
  'scheduledAt' | 'deadline' | 'deadlineHasTime' | 'completedAt'
>

/** The excluded fields are saved with the task's own record, not with the occurrence. */
export type TaskOccurrenceContent = Exclude<TaskContent, 'workspaceId' | 'assigneeId' | 'reminders'>

export type EventContent = Exclude<
  keyof CalendarEvent,
  MaintainedFields | 'source' | 'externalSource' | 'externalId' | 'externalCalendarId'
>

/** The days of a series come from its recurrence rule. */
export type EventSeriesContent = Exclude<EventContent, 'date' | 'allDay' | 'allDayEndDate'>

/** The excluded fields are saved with the event's own record, not with the occurrence. */
export type EventOccurrenceContent = Exclude<
  EventContent,
  'type' | 'allDay' | 'allDayEndDate' | 'workspaceId' | 'attendees' | 'reminders'
>
