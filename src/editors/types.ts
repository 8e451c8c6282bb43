import type {
  AiAgent,
  CalendarEvent,
  RecurringRule,
  Reminder,
  SimpleRecurrence,
  Task,
  TaskPriority,
  TaskStatus,
  UserSummary,
  Workspace,
} from '@/data/types'

/** Local days at midnight. A start without an end is a range that is still being chosen. */
export interface DateRangeSelection {
  startDate: Date | null
  endDate: Date | null
}

export type RangeEndpoint = 'start' | 'end'

/** Fields for a new task, for instance from a dictation; a record with an id is a saved task. */
export type TaskEditorDraft = Partial<Omit<Task, 'id'>> & {id?: '' | null}

/** The task editor's result. */
export interface TaskEditorPayload {
  /**
   * For a saved task, the fields that the user changed. Only these are saved: somebody else may have changed
   * the others since the form was filled.
   */
  changes?: readonly (keyof TaskEditorPayload)[]
  /** Set only for a saved task. */
  id?: string
  /** Only of a whole series: when the editor showed the opened occurrence before it was moved. */
  shownAt?: Date | null
  /** ID of the parent task. Set only for a new subtask. */
  parentId?: string
  /** `seriesId` and the two fields below are set only for an occurrence of a series. */
  seriesId?: string | null
  occurrenceAt?: string | null
  isVirtual?: boolean
  title: string
  priority: TaskPriority
  scheduledAt: Date | null
  scheduledHasTime: boolean
  deadline: Date | null
  deadlineHasTime: boolean
  durationMinutes: number | null
  simpleRecurrence: SimpleRecurrence | null
  recurring: RecurringRule | null
  workspaceId: string | null
  workspace: Workspace | null
  assigneeId: string | null
  assignee: UserSummary | null
  /** `assigneeAgentId` and `assigneeAgent` are set only when an agent is chosen. */
  assigneeAgentId?: string
  assigneeAgent?: AiAgent | null
  /** Undefined while the stored reminders are unknown, because sending an empty list would delete them. */
  reminders?: Reminder[]
  /** Set only for a new task. Not sent to the service. */
  status?: TaskStatus
}

/** Fields for a new event: a slot of the timeline, or what a dictation gave. */
export type EventEditorDraft = Partial<Omit<CalendarEvent, 'id' | 'date' | 'start' | 'end'>> & {
  id?: '' | null
  date?: Date | string | null
  start?: Date | string | null
  end?: Date | string | null
}

/**
 * The event editor's result. For a saved event it also contains the event's other fields, unchanged.
 */
export interface EventEditorPayload extends Partial<
  Omit<CalendarEvent, 'title' | 'type' | 'allDay' | 'workspace' | 'attendees'>
> {
  /** For a saved event, the fields that the user changed. Only these are saved. */
  changes?: readonly (keyof EventEditorPayload)[]
  /** Set only when a whole series is saved: when the editor showed the opened occurrence before it was moved. */
  shownAt?: Date
  title: string
  type: 'event' | 'call'
  /** "YYYY-MM-DD". */
  date: string
  /** "HH:mm", or "--:--" for an event that takes the whole day. */
  start: string
  end: string
  workspaceId: string | null
  workspace: Workspace | null
  attendees: string[]
  location: string | null
  url: string | null
  description: string | null
  allDay: boolean
  /** The day after the last day of an all-day event. */
  allDayEndDate: string | null
  simpleRecurrence: SimpleRecurrence | null
  recurring?: RecurringRule | null
  /** Undefined while the stored reminders are unknown, because sending an empty list would delete them. */
  reminders?: Reminder[]
}
