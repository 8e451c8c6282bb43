import {getMinuteOfDay, timeToMinutes} from '@/i18n/clockTimes'
import {addDays, addMinutes, getDateKey, safeDate, startOfDay} from '@/i18n/dates'
import {getDeviceTimeZone} from '@/i18n/locale'
import {workspaceIdOf} from '../model/recordWorkspace'
import {readTaskDate} from '../recurrence/taskDay'
import {CalendarEventProvider, type CalendarEvent, type Task, type Workspace} from '../types'
import {DEFAULT_TIMED_MINUTES, getEndAfter, getEventCalendarStartAt} from './dates'

/** Converts events and timed tasks to calendar items, one for each day. */

export interface CalendarItemSource {
  /** Name of the external calendar. */
  label: string
  provider: string
  externalId?: unknown
  externalCalendarId?: unknown
  [field: string]: unknown
}

interface CalendarItemBase {
  id: string
  /** The record's ID. All days of one event have the same. */
  sourceId: string
  title: string
  /** The item's day at midnight. */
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
  /** "deadline" when the task has no planned date. */
  kind: 'task' | 'deadline'
  raw: Task
}

export type CalendarItem = CalendarEventItem | CalendarTaskItem

/** The colours of items without a workspace. */
export const NEUTRAL_WORKSPACE = {
  color: '#6B7280',
  bgColor: '#F3F4F6',
  borderColor: '#E5E7EB',
} as const

export const DEADLINE_COLOR = '#D75C5C'

/** Limits the items of an event with an invalid end, such as the year 9999. */
const MAX_DAYS = 366

// External calendars

export const isImportedGoogleCalendarEvent = (
  event: Pick<CalendarEvent, 'source'> | null | undefined,
): boolean => event?.source?.toLowerCase() === CalendarEventProvider.Google

export function getEventExternalSource(event: CalendarEvent): CalendarItemSource | null {
  if (!isImportedGoogleCalendarEvent(event)) return null
  const source = event.externalSource ?? {}
  return {
    ...source,
    provider: CalendarEventProvider.Google,
    label:
      typeof source.label === 'string' && source.label !== '' ? source.label : 'Google Calendar',
    externalId: source.externalId ?? event.externalId,
    externalCalendarId: source.externalCalendarId ?? event.externalCalendarId,
  }
}

/** Returns whether the service marked the event as a placeholder. It can't have notes or call preparation. */
export const isPlaceholderEvent = (event: CalendarEvent & {isPlaceholder?: boolean}): boolean =>
  event.isPlaceholder === true

// Converting records to items

function layOutEvent(event: CalendarEvent, workspace: Workspace | null): CalendarEventItem[] {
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
    workspace,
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

function getEventEndAt(event: CalendarEvent, day: Date, startAt: Date): Date {
  const minutes = timeToMinutes(event.end)
  if (minutes === null || minutes === getMinuteOfDay(startAt)) {
    return addMinutes(startAt, DEFAULT_TIMED_MINUTES)
  }
  return getEndAfter(
    startAt,
    new Date(day.getFullYear(), day.getMonth(), day.getDate(), 0, minutes),
  )
}

/** Returns all days of an all-day event. `allDayEndDate` is exclusive. */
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

/**
 * Returns the date that positions a task in the calendar: the planned date, even without a time, or else the
 * deadline.
 */
export function getTaskCalendarAnchor(
  task: Task,
): {date: Date | null; hasTime: boolean; kind: 'task' | 'deadline'} | null {
  if (task.scheduledAt) {
    const date = readTaskDate(task, 'scheduledAt')
    return {date, hasTime: task.scheduledHasTime === true, kind: 'task'}
  }
  if (!task.deadline) return null
  const date = readTaskDate(task, 'deadline')
  return {date, hasTime: task.deadlineHasTime === true, kind: 'deadline'}
}

function layOutTask(task: Task, workspace: Workspace | null): CalendarTaskItem[] {
  const anchor = getTaskCalendarAnchor(task)
  if (!anchor?.date || !anchor.hasTime) return []
  const minutes = task.durationMinutes ?? 0
  const item: CalendarTaskItem = {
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
    workspace,
    description: task.description ?? null,
    raw: task,
  }
  return [item]
}

type Layouts = WeakMap<CalendarEvent | Task, {workspace: Workspace | null; items: CalendarItem[]}>
let layoutZone = ''
let layouts: Layouts = new WeakMap()

/**
 * Returns the cached items per record. Parsing dates is slow, and records are immutable, so the cache is
 * valid until the device's time zone changes.
 */
function getLayouts(zone: string): Layouts {
  if (zone !== layoutZone) {
    layoutZone = zone
    layouts = new WeakMap()
  }
  return layouts
}

export function buildCalendarItems({
  events,
  tasks,
  workspaces,
  zone = getDeviceTimeZone(),
}: {
  events: readonly CalendarEvent[]
  tasks: readonly Task[]
  workspaces: readonly Workspace[]
  /** The device's time zone. */
  zone?: string
}): CalendarItem[] {
  const workspacesById = new Map(workspaces.map(workspace => [workspace.id, workspace]))
  const cached = getLayouts(zone)
  const getItems = <Item extends CalendarEvent | Task>(
    record: Item,
    layOut: (record: Item, workspace: Workspace | null) => CalendarItem[],
  ) => {
    // The record's copy of the workspace can be outdated, so it is only the fallback.
    const workspace = workspacesById.get(workspaceIdOf(record) ?? '') ?? record.workspace ?? null
    let layout = cached.get(record)
    if (layout?.workspace !== workspace) {
      layout = {workspace, items: layOut(record, workspace)}
      cached.set(record, layout)
    }
    return layout.items
  }
  return [
    ...events.flatMap(event => getItems(event, layOutEvent)),
    ...tasks.flatMap(task => getItems(task, layOutTask)),
  ].sort(compareCalendarItems)
}

/** Sorts by day, all-day items first, then by start and title. */
export const compareCalendarItems = (a: CalendarItem, b: CalendarItem): number =>
  rankOf(a) - rankOf(b) || (a.title ?? '').localeCompare(b.title ?? '')

/** Adds the minute of the day to the day's timestamp in milliseconds, so days never overlap. */
const rankOf = ({date, allDay, startAt}: CalendarItem) =>
  date.getTime() + (allDay ? 0 : 1 + (startAt ? getMinuteOfDay(startAt) : 24 * 60))

// The items of a day

const days = new WeakMap<readonly CalendarItem[], ReadonlyMap<string, CalendarItem[]>>()

/** Groups the items by "YYYY-MM-DD". The result is cached per list. */
export function getItemsByDay(
  items: readonly CalendarItem[],
): ReadonlyMap<string, readonly CalendarItem[]> {
  const cached = days.get(items)
  if (cached) return cached
  const byDay = new Map<string, CalendarItem[]>()
  // Consecutive items are mostly on the same day, so its key is computed only once.
  let [time, day]: [number, CalendarItem[]] = [Number.NaN, []]
  for (const item of items) {
    if (item.date.getTime() !== time) {
      const key = getDateKey(item.date)
      time = item.date.getTime()
      day = byDay.get(key) ?? []
      byDay.set(key, day)
    }
    day.push(item)
  }
  days.set(items, byDay)
  return byDay
}

export const getItemsForDay = (items: readonly CalendarItem[], date: Date): CalendarItem[] =>
  (getItemsByDay(items).get(getDateKey(date)) ?? []).toSorted(compareCalendarItems)

/** Returns the day's items that have a time. */
export const getTimelineItemsForDay = (items: readonly CalendarItem[], date: Date) =>
  getItemsForDay(items, date).filter(({hasTime, startAt}) => hasTime && startAt)

export const getItemColor = ({kind, workspace}: CalendarItem): string =>
  kind === 'deadline' ? DEADLINE_COLOR : workspace?.color || NEUTRAL_WORKSPACE.color
