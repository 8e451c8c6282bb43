import {i18n} from './i18n'
import {getDateTimeLocale} from './locale'
import {DAY_MS, MINUTE_MS, padToTwoDigits} from './units'

/** A date, a timestamp in milliseconds or an ISO 8601 text. Empty values count as no date. */
export type DateValue = Date | number | string | false | null | undefined

export const RELATIVE_DAY_KEYS = ['today', 'tomorrow', 'yesterday'] as const
type RelativeDayKey = (typeof RELATIVE_DAY_KEYS)[number]

/** Groups of an activity list, in display order. */
export const ACTIVITY_DAY_KEYS = ['today', 'yesterday', 'earlier'] as const
export type ActivityDayKey = (typeof ACTIVITY_DAY_KEYS)[number]

const isValid = (date: Date) => !Number.isNaN(date.getTime())

/** Parses a date, or returns null if it is invalid. A text without a time means local midnight, not UTC. */
export function safeDate(value: unknown): Date | null {
  if (!value) return null
  if (value instanceof Date) return isValid(value) ? value : null
  if (typeof value === 'string') {
    const parts = /^(\d{4})-(\d{2})-(\d{2})$/.exec(value.trim())
    if (parts) return new Date(Number(parts[1]), Number(parts[2]) - 1, Number(parts[3]))
  }
  if (typeof value !== 'string' && typeof value !== 'number') return null
  const date = new Date(value)
  return isValid(date) ? date : null
}

export const toDate = (value: DateValue): Date | null => safeDate(value)

// Days are dates at local midnight; weeks start on Monday.

export const startOfDay = (date: Date): Date =>
  new Date(date.getFullYear(), date.getMonth(), date.getDate())

export function addDays(date: Date, days: number): Date {
  const result = new Date(date)
  // Adds calendar days, not 24 hours, so the time of day stays the same across a DST change.
  result.setDate(result.getDate() + days)
  return result
}

export const addMinutes = (date: Date, minutes: number): Date =>
  new Date(date.getTime() + minutes * MINUTE_MS)

export const startOfMonth = (date: Date): Date => addMonths(date, 0)

/** Returns the first day of the resulting month. */
export const addMonths = (date: Date, months: number): Date =>
  new Date(date.getFullYear(), date.getMonth() + months, 1)

export const startOfWeek = (date: Date): Date =>
  addDays(startOfDay(date), -((date.getDay() + 6) % 7))

export function endOfWeek(date: Date): Date {
  const sunday = addDays(startOfWeek(date), 6)
  sunday.setHours(23, 59, 59, 999)
  return sunday
}

export const isSameMonth = (a: Date, b: Date): boolean =>
  a.getFullYear() === b.getFullYear() && a.getMonth() === b.getMonth()

export const isSameDay = (a: Date, b: Date): boolean =>
  isSameMonth(a, b) && a.getDate() === b.getDate()

const consecutiveDays = (first: Date, count: number) =>
  Array.from({length: count}, (_, day) => addDays(first, day))

export const getWeekDays = (date: Date): Date[] => consecutiveDays(startOfWeek(date), 7)

/** Returns six full weeks, so that all months have the same height. */
export const getMonthGridDays = (date: Date): Date[] =>
  consecutiveDays(startOfWeek(startOfMonth(date)), 42)

/** Rounded, because a DST change makes a day 23 or 25 hours long. */
export const daysBetween = (from: Date, to: Date): number =>
  Math.round((startOfDay(to).getTime() - startOfDay(from).getTime()) / DAY_MS)

export function isSameLocalDay(value: DateValue, day: Date = new Date()): boolean {
  const date = toDate(value)
  return date !== null && startOfDay(date).getTime() === startOfDay(day).getTime()
}

export function isBeforeToday(value: DateValue): boolean {
  const date = toDate(value)
  return date !== null && startOfDay(date) < startOfDay(new Date())
}

/** The parts of a date to format. Dates are always in the device's time zone. */
export type DateParts = Omit<Intl.DateTimeFormatOptions, 'timeStyle' | 'timeZone' | 'timeZoneName'>

const formatters = new Map<string, Intl.DateTimeFormat>()

/**
 * Formats a date in the device's time zone. Creating an `Intl.DateTimeFormat` is slow, so formatters are
 * cached. They would keep the time zone in which they were created, so they use UTC, and the date is
 * shifted by the current offset.
 */
function formatLocal(date: Date, parts: DateParts): string {
  const locale = getDateTimeLocale()
  const key = `${locale} ${JSON.stringify(parts)}`
  let formatter = formatters.get(key)
  if (!formatter) {
    formatter = new Intl.DateTimeFormat(locale, {...parts, timeZone: 'UTC'})
    formatters.set(key, formatter)
  }
  return formatter.format(date.getTime() - date.getTimezoneOffset() * MINUTE_MS)
}

export function formatDate(
  value: DateValue,
  parts: DateParts = {day: 'numeric', month: 'short'},
): string {
  const date = toDate(value)
  return date ? formatLocal(date, parts) : ''
}

export const formatTime = (value: DateValue): string =>
  formatDate(value, {hour: '2-digit', minute: '2-digit'})

/** Formats the local date as "YYYY-MM-DD". */
export const toLocalDateInput = (date: Date = new Date()): string =>
  `${date.getFullYear()}-${padToTwoDigits(date.getMonth() + 1)}-${padToTwoDigits(date.getDate())}`

/** Formats the local time as "YYYY-MM-DDTHH:mm:ss", as in the start of a recurrence rule. */
export const toLocalDateTimeSeconds = (date: Date = new Date()): string =>
  `${toLocalDateInput(date)}T${[date.getHours(), date.getMinutes(), date.getSeconds()].map(padToTwoDigits).join(':')}`

export const getDateKey = (date: Date): string => toLocalDateInput(date)

/** Returns the ISO 8601 text of a local date and time, or the current time if the date is invalid. */
export function dateFromLocalInput(text: string, hour = 9, minute = 0): string {
  const [year, month, day] = text.split('-').map(Number)
  const date = year && month && day ? toDate(new Date(year, month - 1, day, hour, minute)) : null
  return (date ?? new Date()).toISOString()
}

/** Changes only the first letter, since Russian and Spanish write months inside a text in lower case. */
export const capitalize = (text: string): string => text.charAt(0).toUpperCase() + text.slice(1)

/** Returns the names of the months, capitalized for headings. */
export const monthLabels = (): string[] =>
  Array.from({length: 12}, (_, month) =>
    capitalize(formatLocal(new Date(2024, month, 1), {month: 'long'})),
  )

/** Returns the short names of the weekdays from Monday to Sunday. */
export const weekdayLabels = (): string[] =>
  // 1 January 2024 was a Monday.
  Array.from({length: 7}, (_, day) =>
    capitalize(formatLocal(new Date(2024, 0, 1 + day), {weekday: 'short'}).replace('.', '')),
  )

const RELATIVE_DAYS: Partial<Record<number, RelativeDayKey>> = {
  0: 'today',
  1: 'tomorrow',
  [-1]: 'yesterday',
}

export const relativeDayLabel = (key: RelativeDayKey | ActivityDayKey): string =>
  i18n.t(`dates.${key}`)

/** Returns "Today", "Tomorrow" or "Yesterday" if `keys` contains it, and null for any other day. */
export function formatRelativeDay(
  value: DateValue,
  {now = new Date(), keys = RELATIVE_DAY_KEYS}: {now?: Date; keys?: readonly RelativeDayKey[]} = {},
): string | null {
  const date = toDate(value)
  const key = date && RELATIVE_DAYS[daysBetween(now, date)]
  return key && keys.includes(key) ? relativeDayLabel(key) : null
}

export function activityDayKey(value: DateValue, now: Date = new Date()): ActivityDayKey {
  const date = toDate(value)
  const days = date && daysBetween(now, date)
  if (days === 0) return 'today'
  return days === -1 ? 'yesterday' : 'earlier'
}
