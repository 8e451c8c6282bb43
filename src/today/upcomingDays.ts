import type {CalendarEvent, Task} from '@/data/types'
import {getMinuteOfDay} from '@/i18n/clockTimes'
import {addDays, formatDate, getDateKey, isSameMonth, safeDate, startOfDay} from '@/i18n/dates'
import {composeDate, getTaskAnchor, sortedBy} from './todayTimeline'

/** Groups tasks and events by day for the Upcoming view. */

const UPCOMING_DAY_COUNT = 7

interface UpcomingDay {
  events: CalendarEvent[]
  tasks: Task[]
}

/** Keys are "YYYY-MM-DD", in chronological order. */
export type UpcomingItemsByDay = ReadonlyMap<string, UpcomingDay>

export const getUpcomingDays = (now: Date): Date[] =>
  Array.from({length: UPCOMING_DAY_COUNT}, (_, day) => addDays(startOfDay(now), day))

const startMinute = ({date, start}: CalendarEvent) => {
  const at = composeDate(date, start)
  return at ? getMinuteOfDay(at) : Infinity
}

export function buildUpcomingItemsByDay(
  days: readonly Date[],
  events: readonly CalendarEvent[],
  tasks: readonly Task[],
): UpcomingItemsByDay {
  const byDay = new Map<string, UpcomingDay>()
  for (const day of days) if (safeDate(day)) byDay.set(getDateKey(day), {events: [], tasks: []})
  const dayOf = (date: Date | null) => date && byDay.get(getDateKey(date))

  // An all-day event of several days is listed only on the first.
  for (const event of events) dayOf(safeDate(event.date))?.events.push(event)
  for (const task of tasks) dayOf(getTaskAnchor(task).at)?.tasks.push(task)
  for (const day of byDay.values()) {
    day.events = sortedBy(day.events, event => [Number(event.allDay ?? false), startMinute(event)])
    day.tasks = sortedBy(day.tasks, task => [getTaskAnchor(task).at!.getTime()])
  }
  return byDay
}

export const countDayItems = (day: UpcomingDay | undefined): number =>
  day ? day.events.length + day.tasks.length : 0

/** Returns "March 2026", or "December — January 2027" if the days span two months. */
export function getMonthLabel(days: readonly Date[]): string {
  const [first, last] = [days[0]!, days.at(-1)!]
  const monthOfYear = {month: 'long', year: 'numeric'} as const
  if (isSameMonth(first, last)) return formatDate(first, monthOfYear)
  return `${formatDate(first, {month: 'long'})} — ${formatDate(last, monthOfYear)}`
}
