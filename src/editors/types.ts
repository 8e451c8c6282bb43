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

export type {Reminder}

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
  /** Only of a saved task. */
  id?: string
  /** Only of a whole series: when the editor showed the opened occurrence before it was moved. */
  shownAt?: Date | null
  /** Only of a new subtask. */
  parentId?: string
  /** These three only of an occurrence of a series. */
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
  /** These two only when an agent is chosen. */
  assigneeAgentId?: string
  assigneeAgent?: AiAgent | null
  /** Missing while the stored ones are unknown: an empty list would delete them. */
  reminders?: Reminder[]
  /** Only of a new task; the service never sees it. */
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
  /** Of a saved event, as with a task. */
  changes?: readonly (keyof EventEditorPayload)[]
  /** Only of a whole series, as with a task. */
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
  /** Missing while the stored ones are unknown: an empty list would delete them. */
  reminders?: Reminder[]
}
