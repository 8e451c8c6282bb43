import {safeDate} from '@/i18n/dates'

/**
 * Parses dates and times. JavaScript engines differ in how they parse invalid days and unusual formats, so we
 * don't use their parser.
 */

/** A `Date` or milliseconds since 1970. */
export type DateOrTimestamp = Date | number

const LOCAL_DATE = /^(\d{4})-(\d\d)-(\d\d)$/
const ISO_TIMESTAMP =
  /^(\d{4})-(\d\d)-(\d\d)(?:[T ](\d\d):(\d\d)(?::(\d\d)(?:[.,](\d+))?)?(Z|[+-]\d\d(?::?\d\d)?)?)?$/i

/**
 * Matches the output of `toISOString` for days 1 to 28, which exist in every month. It needs no further
 * check.
 */
export const CANONICAL_INSTANT =
  /^\d{4}-(?:0[1-9]|1[0-2])-(?:0[1-9]|1\d|2[0-8])T(?:[01]\d|2[0-3]):[0-5]\d:[0-5]\d\.\d{3}Z$/

const daysInMonth = (year: number, month: number) =>
  month === 2
    ? year % 4 === 0 && (year % 100 !== 0 || year % 400 === 0)
      ? 29
      : 28
    : month === 4 || month === 6 || month === 9 || month === 11
      ? 30
      : 31

const isCalendarDay = (year: number, month: number, day: number) =>
  month >= 1 && month <= 12 && day >= 1 && day <= daysInMonth(year, month)

/** True for "YYYY-MM-DD" text that is an existing day. */
export function isLocalDateInput(value: unknown): value is string {
  const parts = typeof value === 'string' ? LOCAL_DATE.exec(value) : null
  return parts !== null && isCalendarDay(Number(parts[1]), Number(parts[2]), Number(parts[3]))
}

/**
 * Returns a `Date` in the device's time zone. Fields out of range roll over. A time skipped by a clock change
 * moves forward by the gap; for one that occurs twice, the earlier is returned.
 */
export function createLocalDate(
  year: number,
  monthIndex: number,
  day: number,
  hours = 0,
  minutes = 0,
  seconds = 0,
): Date {
  const date = new Date(year, monthIndex, day, hours, minutes, seconds)
  // The `Date` constructor reads the years 0 to 99 as 1900 to 1999.
  if (year < 100) date.setFullYear(year, monthIndex, day)
  return date
}

/** Parses ISO 8601 text to milliseconds since 1970; null for other text. */
export function parseTimestamp(text: string): number | null {
  const parts = ISO_TIMESTAMP.exec(text.trim())
  if (!parts) return null
  const [year, month, day, hours, minutes, seconds] = parts.slice(1, 7).map(Number) as number[]
  if (!isCalendarDay(year!, month!, day!)) return null
  const isDateAlone = parts[4] === undefined
  const time = {hours: hours || 0, minutes: minutes || 0, seconds: seconds || 0}
  if (time.hours > 23 || time.minutes > 59 || time.seconds > 59) return null
  const milliseconds = Number((parts[7] ?? '').slice(0, 3).padEnd(3, '0'))
  const zone = parts[8]?.toUpperCase()
  if (!isDateAlone && zone === undefined)
    return (
      createLocalDate(year!, month! - 1, day!, time.hours, time.minutes, time.seconds).getTime() +
      milliseconds
    )
  const utc = new Date(0)
  utc.setUTCFullYear(year!, month! - 1, day!)
  utc.setUTCHours(time.hours, time.minutes, time.seconds, milliseconds)
  return utc.getTime() - offsetOf(zone)
}

function offsetOf(zone: string | undefined): number {
  if (zone === undefined || zone === 'Z') return 0
  const digits = zone.slice(1).replace(':', '')
  const minutes = Number(digits.slice(0, 2)) * 60 + Number(digits.slice(2) || 0)
  return (zone.startsWith('-') ? -minutes : minutes) * 60_000
}

/**
 * Converts a `Date`, text or timestamp to a `Date`; null when it is empty or invalid. Text with only a date
 * is that day in the device's zone.
 */
export function parseDateOrNull(value: unknown): Date | null {
  if (!value) return null
  if (isLocalDateInput(value)) return safeDate(value)
  const moment =
    value instanceof Date
      ? value
      : typeof value === 'number'
        ? new Date(value)
        : typeof value === 'string'
          ? new Date(parseTimestamp(value) ?? Number.NaN)
          : null
  return moment && !Number.isNaN(moment.getTime()) ? moment : null
}

/**
 * Converts a value to a canonical ISO instant, so that instants can be compared as text; null when it is
 * invalid. A date without a time is midnight UTC, so that all devices get the same result.
 */
export const normalizeInstant = (value: unknown): string | null =>
  typeof value === 'string' && CANONICAL_INSTANT.test(value)
    ? value
    : (parseDateOrNull(isLocalDateInput(value) ? `${value}T00:00Z` : value)?.toISOString() ?? null)
