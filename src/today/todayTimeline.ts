import {DEFAULT_TIMED_MINUTES, getEndAfter} from '@/data/calendar/dates'
import {getTaskCalendarAnchor} from '@/data/calendar/items'
import type {CalendarEvent, Task} from '@/data/types'
import {addDays, addMinutes, isSameDay, safeDate, startOfDay, toDate} from '@/i18n/dates'
import {formatDuration} from '@/i18n/durations'
import {isTaskCompleted} from '@/tasks/listLogic'
import {todayCopy} from './copy'

/**
 * Sorts today's events and tasks into timed, all-day and overdue ones, and builds the timeline's
 * rows.
 */

/** Minimum free time between two items that is shown as a gap. */
const GAP_MINUTES = 60
export const CURRENT_PREVIEW = 4
export const OVERDUE_PREVIEW = 3

interface TaskAnchor {
  at: Date | null
  hasTime: boolean
}

/** An event or a task with its original record. */
export type TimelineRecord = {id: string} & (
  | {kind: 'event'; raw: CalendarEvent}
  | {kind: 'task'; raw: Task}
)

type TimedItem = TimelineRecord & {
  start: Date
  end: Date
  /** The event's or task's own end; null if it has none. */
  displayEnd: Date | null
  timeKind: 'range' | 'point'
  allDay: false
}
type AllDayItem = TimelineRecord & {allDay: true}
interface OverdueItem {
  kind: 'task'
  id: string
  due: Date
  raw: Task
}
export type TodayTimelineItem = TimedItem | AllDayItem | OverdueItem

export interface TodayBuckets {
  timed: TimedItem[]
  allDay: AllDayItem[]
  overdue: OverdueItem[]
}

export interface TimelineStatus {
  label: string
  tone: 'now' | 'next'
}
interface TimelineItemRow {
  type: 'item'
  item: TimedItem
  status?: TimelineStatus
}
export interface TimelineGapRow {
  type: 'gap'
  minutes: number
  label: string
  start: Date
  end: Date
}
export type TodayTimelineRow = TimelineItemRow | TimelineGapRow

// Dates and times

/** Combines a day with a clock time. A full timestamp is returned unchanged. */
export function composeDate(day: unknown, time: unknown): Date | null {
  if (!time || time === '--:--') return null
  if (typeof time !== 'string' || !/^\d{1,2}:\d{2}/.test(time)) return safeDate(time)
  const [hours, minutes] = time.split(':').map(Number)
  const date = safeDate(day)
  return (
    date && safeDate(new Date(date.getFullYear(), date.getMonth(), date.getDate(), hours, minutes))
  )
}

/**
 * Returns the scheduled date, or else the deadline. An invalid scheduled date doesn't fall back to
 * the deadline.
 */
export function getTaskAnchor(task: Task): TaskAnchor {
  const anchor = getTaskCalendarAnchor(task)
  return {at: anchor?.date ?? null, hasTime: anchor?.hasTime ?? false}
}

export const getEventDay = ({date, start}: CalendarEvent): Date | null => toDate(date || start)

/** Returns an event's start and end, or null if it has no time. */
function getEventTimes(event: CalendarEvent): {start: Date; end: Date | null} | null {
  const day = getEventDay(event)
  const start = event.allDay ? null : composeDate(day, event.start)
  if (!start) return null
  const end = composeDate(day, event.end)
  return {start, end: end && getEndAfter(start, end)}
}

/** Returns when an event ends, with the default duration if it has no end. */
function getEventEnd(event: CalendarEvent, day: Date): Date {
  const times = getEventTimes(event)
  if (times) return times.end ?? addMinutes(times.start, DEFAULT_TIMED_MINUTES)
  const afterLast = startOfDay(safeDate(event.allDayEndDate) ?? day)
  return afterLast > day ? afterLast : addDays(startOfDay(day), 1)
}

/** Returns whether an event starts on this day or is still running from an earlier one. */
export function isEventOn(event: CalendarEvent, now: Date): boolean {
  const day = getEventDay(event)
  return day !== null && (isSameDay(day, now) || (day < now && getEventEnd(event, day) > now))
}

// Sorting

type SortKey = number | string

const compareKeys = (a: readonly SortKey[], b: readonly SortKey[]): number => {
  const differs = a.findIndex((key, index) => key !== b[index])
  return differs < 0 ? 0 : a[differs]! < b[differs]! ? -1 : 1
}

export function sortedBy<Item>(items: readonly Item[], keysOf: (item: Item) => SortKey[]): Item[] {
  return items
    .map(item => ({item, keys: keysOf(item)}))
    .sort((a, b) => compareKeys(a.keys, b.keys))
    .map(({item}) => item)
}

const KIND_ORDER = ['event range', 'event point', 'task point', 'task range']

/** Tie-breakers that keep the order of equal items stable. */
const tieBreakers = ({id, raw}: {id: string; raw: CalendarEvent | Task}): SortKey[] => [
  toDate(raw.createdAt)?.getTime() ?? 0,
  id,
]

// Timed, all-day and overdue items

const timed = (source: TimelineRecord, start: Date, displayEnd: Date | null): TimedItem => ({
  ...source,
  start,
  end: displayEnd ?? addMinutes(start, DEFAULT_TIMED_MINUTES),
  displayEnd,
  timeKind: displayEnd ? 'range' : 'point',
  allDay: false,
})

function toEventItem(event: CalendarEvent, now: Date): TimedItem | AllDayItem | null {
  if (!isEventOn(event, now)) return null
  const source = {kind: 'event', id: event.id, raw: event} as const
  const times = getEventTimes(event)
  return times ? timed(source, times.start, times.end) : {...source, allDay: true}
}

function toTaskItem(task: Task, now: Date): TodayTimelineItem | null {
  const {at, hasTime} = getTaskAnchor(task)
  if (!at || isTaskCompleted(task)) return null
  const source = {kind: 'task', id: task.id, raw: task} as const
  if (at < startOfDay(now)) return {...source, due: at}
  if (!isSameDay(at, now)) return null
  if (!hasTime) return {...source, allDay: true}
  const minutes = task.durationMinutes ?? 0
  return timed(source, at, minutes > 0 ? addMinutes(at, minutes) : null)
}

/** Removes duplicates by ID, keeping the first. */
function uniqueTasks(tasks: readonly Task[]): Task[] {
  const known = new Set<string>()
  return tasks.filter(({id}) => !known.has(id) && known.add(id))
}

export function buildBuckets({
  events,
  overdueTasks,
  todayTasks,
  now,
}: {
  events: readonly CalendarEvent[]
  overdueTasks: readonly Task[]
  todayTasks: readonly Task[]
  now: Date
}): TodayBuckets {
  const buckets: TodayBuckets = {timed: [], allDay: [], overdue: []}
  const items = [
    ...events.map(event => toEventItem(event, now)),
    ...uniqueTasks([...overdueTasks, ...todayTasks]).map(task => toTaskItem(task, now)),
  ]
  for (const item of items) {
    if (!item) continue
    if ('due' in item) buckets.overdue.push(item)
    else if (item.allDay) buckets.allDay.push(item)
    else buckets.timed.push(item)
  }
  return {
    timed: sortedBy(buckets.timed, item => [
      item.start.getTime(),
      KIND_ORDER.indexOf(`${item.kind} ${item.timeKind}`),
      ...tieBreakers(item),
    ]),
    allDay: sortedBy(buckets.allDay, item => [item.kind, ...tieBreakers(item)]),
    overdue: sortedBy(buckets.overdue, item => [item.due.getTime(), ...tieBreakers(item)]),
  }
}

// Timeline rows

function gapBetween(before: TimedItem, after: TimedItem): TimelineGapRow[] {
  const minutes = Math.round((after.start.getTime() - before.end.getTime()) / 60_000)
  if (minutes < GAP_MINUTES) return []
  return [
    {type: 'gap', minutes, label: formatDuration(minutes), start: before.end, end: after.start},
  ]
}

/** Marks at most one row: the current item, or else the next. */
function findMarked(items: readonly TimedItem[], now: Date) {
  const active = items.findIndex(({start, end}) => start <= now && now < end)
  if (active >= 0) return {index: active, tone: 'now'} as const
  return {index: items.findIndex(({start}) => start > now), tone: 'next'} as const
}

export function buildTimelineRows(items: readonly TimedItem[], now: Date): TodayTimelineRow[] {
  const {index: marked, tone} = findMarked(items, now)
  return items.flatMap((item, index): TodayTimelineRow[] => [
    ...(index > 0 ? gapBetween(items[index - 1]!, item) : []),
    index === marked
      ? {type: 'item', item, status: {label: todayCopy.timeline[tone], tone}}
      : {type: 'item', item},
  ])
}

export const countItems = (rows: readonly TodayTimelineRow[]): number =>
  rows.filter(({type}) => type === 'item').length

/**
 * Splits off the rows before the marked one, which are collapsed. Without a marked row nothing is
 * collapsed.
 */
export function foldEarlierRows(rows: readonly TodayTimelineRow[]): {
  earlier: readonly TodayTimelineRow[]
  current: readonly TodayTimelineRow[]
} {
  const marked = rows.findIndex(row => row.type === 'item' && row.status)
  if (marked <= 0) return {earlier: [], current: rows}
  // A gap directly before the marked row is dropped.
  const lastItem = rows.findLastIndex((row, index) => index < marked && row.type === 'item')
  return {earlier: rows.slice(0, lastItem + 1), current: rows.slice(marked)}
}

/** Returns the first `limit` items and the gaps between them. */
export function getAgendaPreviewRows(
  rows: readonly TodayTimelineRow[],
  limit: number,
): TodayTimelineRow[] {
  const preview: TodayTimelineRow[] = []
  let taken = 0
  for (const row of rows) {
    if (row.type === 'item') {
      if (taken === limit) break
      taken += 1
      preview.push(row)
    } else if (taken > 0 && taken < limit) {
      preview.push(row)
    }
  }
  return preview
}
