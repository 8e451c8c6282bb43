import {i18n} from './i18n'
import {getDateTimeLocale} from './locale'
import {DAY_MS, MINUTE_MS, twoDigits} from './units'

/** A date, milliseconds since 1970 or an ISO 8601 text. Every empty value counts as no date. */
export type DateValue = Date | number | string | false | null | undefined

export const RELATIVE_DAY_KEYS = ['today', 'tomorrow', 'yesterday'] as const
type RelativeDayKey = (typeof RELATIVE_DAY_KEYS)[number]

/** The day groups of an activity list, in the order they are shown. */
export const ACTIVITY_DAY_KEYS = ['today', 'yesterday', 'earlier'] as const
export type ActivityDayKey = (typeof ACTIVITY_DAY_KEYS)[number]

const isValid = (date: Date) => !Number.isNaN(date.getTime())

/** A text that is only a date means that day here, not midnight in Greenwich. */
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

// Days: a day is a date at local midnight, and a week begins on Monday

export const startOfDay = (date: Date): Date =>
  new Date(date.getFullYear(), date.getMonth(), date.getDate())

export function addDays(date: Date, days: number): Date {
  const result = new Date(date)
  // By the calendar, not by 24 hours: the clock change must not shift the time of day.
  result.setDate(result.getDate() + days)
  return result
}

export const addMinutes = (date: Date, minutes: number): Date =>
  new Date(date.getTime() + minutes * MINUTE_MS)

export const startOfMonth = (date: Date): Date => addMonths(date, 0)

/** The first day of that month, whichever day of the month was given. */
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

/** Six whole weeks, so that every month takes the same room. */
export const getMonthGridDays = (date: Date): Date[] =>
  consecutiveDays(startOfWeek(startOfMonth(date)), 42)

/** Rounded, because the clock change makes a day 23 or 25 hours long. */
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

/** What a text may show of a date. It is always the device's own clock, so there is no zone to name. */
export type DateParts = Omit<Intl.DateTimeFormatOptions, 'timeStyle' | 'timeZone' | 'timeZoneName'>

const formatters = new Map<string, Intl.DateTimeFormat>()

/**
 * Making a formatter costs far more than using it, so each is made once. A formatter also keeps the
 * zone in which it was made, while the device travels on: so all of them write UTC, and get the clock
 * on the wall as if it were that.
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

/** "YYYY-MM-DD" of the local day. */
export const toLocalDateInput = (date: Date = new Date()): string =>
  `${date.getFullYear()}-${twoDigits(date.getMonth() + 1)}-${twoDigits(date.getDate())}`

/** "YYYY-MM-DDTHH:mm:ss" in local time, the form in which a repetition starts. */
export const toLocalDateTimeSeconds = (date: Date = new Date()): string =>
  `${toLocalDateInput(date)}T${[date.getHours(), date.getMinutes(), date.getSeconds()].map(twoDigits).join(':')}`

export const getDateKey = (date: Date): string => toLocalDateInput(date)

/** The instant of a local day and time; the current one when the text holds no full date. */
export function dateFromLocalInput(text: string, hour = 9, minute = 0): string {
  const [year, month, day] = text.split('-').map(Number)
  const date = year && month && day ? toDate(new Date(year, month - 1, day, hour, minute)) : null
  return (date ?? new Date()).toISOString()
}

/** Only the first letter: a month in the middle stays small in Russian and Spanish. */
export const capitalize = (text: string): string => text.charAt(0).toUpperCase() + text.slice(1)

/** January to December, as a heading names them. */
export const monthLabels = (): string[] =>
  Array.from({length: 12}, (_, month) =>
    capitalize(formatLocal(new Date(2024, month, 1), {month: 'long'})),
  )

/** Monday to Sunday, short. */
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

/** "Today", "Tomorrow" or "Yesterday", as far as `keys` names them; null for any other day. */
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
