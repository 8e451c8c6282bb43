import {minuteOfDay, timeToMinutes} from '@/i18n/clockTimes'
import {
  addDays,
  addMinutes,
  endOfWeek,
  formatDate,
  formatTime,
  isSameDay,
  isSameMonth,
  safeDate,
  startOfDay,
  startOfWeek,
} from '@/i18n/dates'
import {systemCopy} from '@/i18n/systemCopy'

/** Where events stand in the calendar's days and hours, all in the device's zone. */

export const MOBILE_TIMELINE_START_HOUR = 8
export const MOBILE_TIMELINE_END_HOUR = 19
/** In points. */
export const MOBILE_TIMELINE_HOUR_HEIGHT = 80
/** How long an event takes when its end is missing. */
export const DEFAULT_TIMED_MINUTES = 30

export const shortWeekday = (date: Date): string =>
  formatDate(date, {weekday: 'short'}).replace('.', '')

interface EventTimes {
  allDay?: boolean
  date?: Date | string | null
  start?: Date | string | null
}

const isDayAlone = (value: unknown) =>
  typeof value === 'string' && /^\d{4}-\d{2}-\d{2}$/.test(value.trim())

/** When an event begins on `day`; null for an event that takes the whole day. */
export function getEventCalendarStartAt(event: EventTimes, day: Date): Date | null {
  if (event.allDay) return null
  const minutes = isDayAlone(event.start) ? null : timeToMinutes(event.start)
  if (minutes !== null) {
    return new Date(day.getFullYear(), day.getMonth(), day.getDate(), 0, minutes)
  }
  if (isDayAlone(event.date)) return null
  const date = safeDate(event.date)
  return date && date.getTime() !== startOfDay(date).getTime() ? day : null
}

/** Only the clock times are known: an end before the start is after midnight. */
export const getEndAfter = (start: Date, end: Date): Date => (end < start ? addDays(end, 1) : end)

// The hour timeline

/** What the timeline needs to know of an event or a task. */
interface TimelineSpan {
  startAt: Date | null
  endAt?: Date | null
}

const endOf = (start: Date, end: Date | null | undefined) =>
  end ?? addMinutes(start, DEFAULT_TIMED_MINUTES)

/** In minutes of the day, which holds an item until midnight at most. */
const spanOf = (start: Date, end: Date | null | undefined) => {
  const from = minuteOfDay(start)
  const endAt = endOf(start, end)
  const to = endAt > start && !isSameDay(endAt, start) ? 24 * 60 : minuteOfDay(endAt)
  return {from, to: Math.max(from + DEFAULT_TIMED_MINUTES, to)}
}

/** The hour at which the day's timeline ends: an hour of air below the last item, 20 at least. */
export function getTimelineEndHourForItems(items: readonly TimelineSpan[]): number {
  const ends = items.map(({startAt, endAt}) => (startAt ? spanOf(startAt, endAt).to : 0))
  const last = Math.max(MOBILE_TIMELINE_END_HOUR * 60, ...ends)
  return Math.ceil(Math.min(24 * 60, last + 60) / 60)
}

/** Where an item stands on the timeline, in points; null when it lies outside its hours. */
export function getTimelineItemPosition(
  item: TimelineSpan,
  hourHeight = MOBILE_TIMELINE_HOUR_HEIGHT,
  endHour = MOBILE_TIMELINE_END_HOUR,
): {top: number; height: number} | null {
  if (!item.startAt) return null
  const {from, to} = spanOf(item.startAt, item.endAt)
  const first = MOBILE_TIMELINE_START_HOUR * 60
  const top = Math.max(first, from)
  const bottom = Math.min(to, endHour * 60)
  if (bottom <= top) return null
  return {top: ((top - first) / 60) * hourHeight, height: ((bottom - top) / 60) * hourHeight}
}

// Labels

export function formatTimeRange(
  item: TimelineSpan & {allDay?: boolean},
  allDayLabel: string = systemCopy.calendarLogic.allDay,
): string {
  if (item.allDay || !item.startAt) return allDayLabel
  const start = formatTime(item.startAt)
  return item.endAt ? `${start}-${formatTime(item.endAt)}` : start
}

export type CalendarViewMode = 'day' | 'week' | 'month'

/** What the header calls the days in view. */
export function getRangeLabel({
  mode,
  selectedDate,
}: {
  mode: CalendarViewMode
  selectedDate: Date
}): string {
  const fullDate = {day: 'numeric', month: 'long', year: 'numeric'} as const
  if (mode === 'day') return formatDate(selectedDate, fullDate)
  if (mode === 'month') return formatDate(selectedDate, {month: 'long', year: 'numeric'})
  const monday = startOfWeek(selectedDate)
  const sunday = endOfWeek(selectedDate)
  if (isSameMonth(monday, sunday)) {
    // English names the month before the day.
    return formatDate(sunday, fullDate).replace(/\d+/, last => `${monday.getDate()}-${last}`)
  }
  const lastDay = formatDate(sunday, {day: 'numeric', month: 'short', year: 'numeric'})
  return `${formatDate(monday, {day: 'numeric', month: 'short'})} - ${lastDay}`
}
