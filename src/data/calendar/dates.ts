import {getMinuteOfDay, timeToMinutes} from '@/i18n/clockTimes'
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

/** Computes the position of events in the calendar, in the device's time zone. */

export const MOBILE_TIMELINE_START_HOUR = 8
export const MOBILE_TIMELINE_END_HOUR = 19
/** Height of one hour in the timeline, in layout points. */
export const MOBILE_TIMELINE_HOUR_HEIGHT = 80
/** The duration of an event without an end. */
export const DEFAULT_TIMED_MINUTES = 30

export const shortWeekday = (date: Date): string =>
  formatDate(date, {weekday: 'short'}).replace('.', '')

interface EventTimes {
  allDay?: boolean
  date?: Date | string | null
  start?: Date | string | null
}

const isDateOnlyText = (value: unknown) =>
  typeof value === 'string' && /^\d{4}-\d{2}-\d{2}$/.test(value.trim())

/** Returns the event's start on `day`; null for an all-day event. */
export function getEventCalendarStartAt(event: EventTimes, day: Date): Date | null {
  if (event.allDay) return null
  const minutes = isDateOnlyText(event.start) ? null : timeToMinutes(event.start)
  if (minutes !== null) {
    return new Date(day.getFullYear(), day.getMonth(), day.getDate(), 0, minutes)
  }
  if (isDateOnlyText(event.date)) return null
  const date = safeDate(event.date)
  return date && date.getTime() !== startOfDay(date).getTime() ? day : null
}

/** Events have only clock times: an end before the start is on the next day. */
export const getEndAfter = (start: Date, end: Date): Date => (end < start ? addDays(end, 1) : end)

// The hour timeline

/** The part of an event or task that the timeline uses. */
interface TimelineSpan {
  startAt: Date | null
  endAt?: Date | null
}

const endOf = (start: Date, end: Date | null | undefined) =>
  end ?? addMinutes(start, DEFAULT_TIMED_MINUTES)

/** Returns start and end as minutes of the day. An item that continues on the next day ends at midnight. */
const spanOf = (start: Date, end: Date | null | undefined) => {
  const from = getMinuteOfDay(start)
  const endAt = endOf(start, end)
  const to = endAt > start && !isSameDay(endAt, start) ? 24 * 60 : getMinuteOfDay(endAt)
  return {from, to: Math.max(from + DEFAULT_TIMED_MINUTES, to)}
}

/** Returns the last hour of the day's timeline: one hour after the last item, at least 20. */
export function getTimelineEndHourForItems(items: readonly TimelineSpan[]): number {
  const ends = items.map(({startAt, endAt}) => (startAt ? spanOf(startAt, endAt).to : 0))
  const last = Math.max(MOBILE_TIMELINE_END_HOUR * 60, ...ends)
  return Math.ceil(Math.min(24 * 60, last + 60) / 60)
}

/** Returns the item's position on the timeline in points; null when it is outside the visible hours. */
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

/** Returns the header's label for the visible days. */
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
    // A replacement, because English puts the month before the day.
    return formatDate(sunday, fullDate).replace(/\d+/, last => `${monday.getDate()}-${last}`)
  }
  const lastDay = formatDate(sunday, {day: 'numeric', month: 'short', year: 'numeric'})
  return `${formatDate(monday, {day: 'numeric', month: 'short'})} - ${lastDay}`
}
