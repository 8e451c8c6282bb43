import {CalendarEventProvider, type CalendarEvent, type Task, type Workspace} from '@/data/types'
import {
  addDays,
  addMinutes,
  DEFAULT_TIMED_MINUTES,
  getDateKey,
  getEventCalendarStartAt,
  minuteOfDay,
  safeDate,
  startOfDay,
  timeToMinutes,
} from './dates'

/**
 * What every screen draws on a calendar: an event or a timed task, laid out for one local day.
 */

export interface CalendarItemSource {
  /** Names the outside calendar. */
  label: string
  provider: string
  externalId?: unknown
  externalCalendarId?: unknown
  [field: string]: unknown
}

interface CalendarItemBase {
  id: string
  /** The record's own id; all days of one event share it. */
  sourceId: string
  title: string
  /** The day that it stands on, at midnight. */
  date: Date
  startAt: Date | null
  endAt: Date | null
  allDay: boolean
  hasTime: boolean
  completed: boolean
  workspaceId: string | null
  workspace: Workspace | null
  description: string | null
}

export interface CalendarEventItem extends CalendarItemBase {
  source: 'event'
  kind: 'event'
  location: string | null
  externalSource: CalendarItemSource | null
  raw: CalendarEvent
}

export interface CalendarTaskItem extends CalendarItemBase {
  source: 'task'
  /** "deadline" where only the deadline places it. */
  kind: 'task' | 'deadline'
  raw: Task
}

export type CalendarItem = CalendarEventItem | CalendarTaskItem

/** Of an item without a project. */
export const NEUTRAL_WORKSPACE = {
  color: '#6B7280',
  bgColor: '#F3F4F6',
  borderColor: '#E5E7EB',
} as const

export const DEADLINE_COLOR = '#D75C5C'

/** An end in the year 9999 must not make millions of items. */
const MAX_DAYS = 366

// Outside calendars

export const isImportedGoogleCalendarEvent = (
  event: Pick<CalendarEvent, 'source'> | null | undefined,
): boolean => event?.source?.toLowerCase() === CalendarEventProvider.Google

export function getEventExternalSource(event: CalendarEvent): CalendarItemSource | null {
  if (!isImportedGoogleCalendarEvent(event)) return null
  const own = event.externalSource ?? {}
  return {
    ...own,
    provider: CalendarEventProvider.Google,
    label: typeof own.label === 'string' && own.label !== '' ? own.label : 'Google Calendar',
    externalId: own.externalId ?? event.externalId,
    externalCalendarId: own.externalCalendarId ?? event.externalCalendarId,
  }
}

/** Marked so by the service: there is no event behind it to prepare or to write a note for. */
export const isPlaceholderEvent = (event: CalendarEvent & {isPlaceholder?: boolean}): boolean =>
  event.isPlaceholder === true

// From records to items

type FindWorkspace = (record: CalendarEvent | Task) => Workspace | null

/** Each event or task as its items, before they are sorted. */
function getEventItems(event: CalendarEvent, findWorkspace: FindWorkspace): CalendarEventItem[] {
  const day = safeDate(event.date) ?? safeDate(event.start)
  if (!day) return []
  const startAt = getEventCalendarStartAt(event, day)
  const shared = {
    sourceId: event.id,
    source: 'event',
    kind: 'event',
    title: event.title,
    completed: false,
    workspaceId: event.workspaceId ?? null,
    workspace: findWorkspace(event),
    description: event.description ?? null,
    location: event.location ?? null,
    externalSource: getEventExternalSource(event),
    raw: event,
  } as const
  if (startAt) {
    return [
      {
        ...shared,
        id: `event-${event.id}`,
        date: startOfDay(day),
        startAt,
        endAt: getEventEndAt(event, day, startAt),
        allDay: false,
        hasTime: true,
      },
    ]
  }
  return getCoveredDays(day, event.allDayEndDate).map(date => ({
    ...shared,
    id: `event-${event.id}-${getDateKey(date)}`,
    date,
    startAt: null,
    endAt: null,
    allDay: true,
    hasTime: false,
  }))
}

/** An end that isn't after the start, such as 01:00 for a late evening, counts as missing. */
function getEventEndAt(event: CalendarEvent, day: Date, startAt: Date): Date {
  const minutes = timeToMinutes(event.end)
  const endAt =
    minutes === null ? null : new Date(day.getFullYear(), day.getMonth(), day.getDate(), 0, minutes)
  return endAt && endAt > startAt ? endAt : addMinutes(startAt, DEFAULT_TIMED_MINUTES)
}

/** The end is the day after the last one. */
function getCoveredDays(day: Date, allDayEndDate: string | null | undefined): Date[] {
  const first = startOfDay(day)
  const end = safeDate(allDayEndDate)
  const days = [first]
  for (let next = addDays(first, 1); end && next < startOfDay(end); next = addDays(next, 1)) {
    if (days.length === MAX_DAYS) break
    days.push(next)
  }
  return days
}

/** What places a task on the calendar. A planned day decides alone, also when it has no time. */
export function getTaskCalendarAnchor(
  task: Task,
): {date: Date | null; hasTime: boolean; kind: 'task' | 'deadline'} | null {
  if (task.scheduledAt) {
    return {date: safeDate(task.scheduledAt), hasTime: task.scheduledHasTime === true, kind: 'task'}
  }
  if (!task.deadline) return null
  return {date: safeDate(task.deadline), hasTime: task.deadlineHasTime === true, kind: 'deadline'}
}

function getTaskItem(task: Task, findWorkspace: FindWorkspace): CalendarTaskItem | null {
  const anchor = getTaskCalendarAnchor(task)
  if (!anchor?.date || !anchor.hasTime) return null
  const minutes = task.durationMinutes ?? 0
  return {
    id: `task-${task.id}-${anchor.kind}`,
    sourceId: task.id,
    source: 'task',
    kind: anchor.kind,
    title: task.title,
    date: startOfDay(anchor.date),
    startAt: anchor.date,
    endAt: addMinutes(anchor.date, minutes > 0 ? minutes : DEFAULT_TIMED_MINUTES),
    allDay: false,
    hasTime: true,
    completed: task.status === 'completed' || Boolean(task.completedAt),
    workspaceId: task.workspaceId ?? null,
    workspace: findWorkspace(task),
    description: task.description ?? null,
    raw: task,
  }
}

export function buildCalendarItems({
  events,
  tasks,
  workspaces,
}: {
  events: readonly CalendarEvent[]
  tasks: readonly Task[]
  workspaces: readonly Workspace[]
}): CalendarItem[] {
  const workspacesById = new Map(workspaces.map(workspace => [workspace.id, workspace]))
  const findWorkspace: FindWorkspace = ({workspace, workspaceId}) =>
    workspace ?? (workspaceId ? (workspacesById.get(workspaceId) ?? null) : null)
  const items: CalendarItem[] = []
  for (const event of events) items.push(...getEventItems(event, findWorkspace))
  for (const task of tasks) {
    const item = getTaskItem(task, findWorkspace)
    if (item) items.push(item)
  }
  return items.sort(compareCalendarItems)
}

/** The one order of items: by day, whole days first, then by start and title. */
export const compareCalendarItems = (a: CalendarItem, b: CalendarItem): number =>
  a.date.getTime() - b.date.getTime() ||
  Number(b.allDay) - Number(a.allDay) ||
  startMinute(a) - startMinute(b) ||
  (a.title ?? '').localeCompare(b.title ?? '')

const startMinute = ({startAt}: CalendarItem) => (startAt ? minuteOfDay(startAt) : 24 * 60)
