import type {RecurringRule} from '@/data/types'
import {DAY_MS, padToTwoDigits} from '@/i18n/units'
import {type DateOrTimestamp, createLocalDate, parseTimestamp} from './time'
import {WEEKDAYS} from './zones'

/**
 * Computes the occurrences of a recurrence rule on the device, so that a new series is visible before the
 * service has expanded it. Days are integers since 1 January 1970, which makes date arithmetic cheap. All
 * clock times are in the device's time zone.
 */

const DAYS_BACK = 180
const DAYS_AHEAD = 366
const MAX_OCCURRENCES = 370
/**
 * When the UTC offset is the same on two days that are at most this far apart, it is the same on all days
 * between: no time zone changes its clock and back within four weeks.
 */
const OFFSET_DAYS = 28

// Days

interface CalendarDay {
  year: number
  /** January is 0. */
  month: number
  day: number
}

/** Returns the day as an integer since 1970. Fields out of range roll over. */
export function toDayNumber(year: number, month: number, day: number): number {
  if (year >= 100) return Date.UTC(year, month, day) / DAY_MS
  return new Date(0).setUTCFullYear(year, month, day) / DAY_MS
}

export function toCalendarDay(number: number): CalendarDay {
  const date = new Date(number * DAY_MS)
  return {year: date.getUTCFullYear(), month: date.getUTCMonth(), day: date.getUTCDate()}
}

const localDayNumber = (date: Date) =>
  toDayNumber(date.getFullYear(), date.getMonth(), date.getDate())

/** Returns the weekday, Monday being 0. 1 January 1970 was a Thursday. */
export const getWeekdayIndex = (day: number) => (((day + 3) % 7) + 7) % 7

// Parsing the rule

/** Parses a local date or date-time in the device's zone, or an instant with an offset. */
function readLocalDateTime(text: string): Date | null {
  const trimmed = text.trim()
  const parts = /^(\d{4})-(\d\d)-(\d\d)(?:T(\d\d):(\d\d)(?::(\d\d))?(?:\.\d+)?)?$/.exec(trimmed)
  if (parts) {
    const [year, month, day, hours, minutes, seconds] = parts
      .slice(1)
      .map(part => Number(part ?? 0)) as [number, number, number, number, number, number]
    return createLocalDate(year, month - 1, day, hours, minutes, seconds)
  }
  const instant = parseTimestamp(trimmed)
  return instant === null ? null : new Date(instant)
}

function readUntil(value: string): Date | null {
  const text = value.trim()
  const parts = /^(\d{4})(\d\d)(\d\d)(?:T(\d\d)(\d\d)(\d\d)Z?)?$/.exec(text)
  if (!parts) return readLocalDateTime(text)
  const [year, month, day] = parts.slice(1, 4).map(Number) as [number, number, number]
  return parts[4] === undefined
    ? createLocalDate(year, month - 1, day, 23, 59, 59)
    : createLocalDate(year, month - 1, day, Number(parts[4]), Number(parts[5]), Number(parts[6]))
}

/** Returns the integer part of a positive decimal number, and 0 for any other text. */
const wholeNumber = (text: string | undefined) =>
  text !== undefined && /^\s*\+?(?:\d+\.?\d*|\.\d+)\s*$/.test(text) ? Math.floor(Number(text)) : 0

const ascending = (numbers: number[]) => [...new Set(numbers)].sort((a, b) => a - b)

const numberList = (text: string | undefined, highest = Infinity) =>
  ascending(
    (text ?? '')
      .split(',')
      .map(wholeNumber)
      .filter(number => number >= 1 && number <= highest),
  )

interface ParsedRule {
  frequency: string
  interval: number
  count: number
  until: Date | null
  /** Monday is 0. */
  weekdays: number[]
  monthDays: number[]
  /** January is 0. */
  months: number[]
}

export function parseRule(rrule: string): ParsedRule {
  const parts = new Map<string, string>()
  for (const part of rrule.replace(/^\s*RRULE:/i, '').split(';')) {
    const [key, ...value] = part.trim().toUpperCase().split('=')
    if (key) parts.set(key, value.join('='))
  }
  const weekdays = (parts.get('BYDAY') ?? '')
    .split(',')
    // "1MO", the first Monday of a month, is treated as every Monday.
    .map(code => WEEKDAYS.indexOf(code.trim().replace(/^-?\d+/, '')))
    .filter(weekday => weekday !== -1)
  return {
    frequency: parts.get('FREQ') || 'DAILY',
    interval: wholeNumber(parts.get('INTERVAL')) || 1,
    count: wholeNumber(parts.get('COUNT')) || Infinity,
    until: readUntil(parts.get('UNTIL') ?? ''),
    weekdays: ascending(weekdays),
    monthDays: numberList(parts.get('BYMONTHDAY')),
    months: numberList(parts.get('BYMONTH'), 12).map(month => month - 1),
  }
}

// Matching days

/**
 * Yields the days of the rule from `start` to `end` in ascending order. Skips whole periods before `from`, so
 * a rule with a COUNT must be read from its start.
 */
export function* matchingDays(
  rule: ParsedRule,
  start: number,
  from: number,
  end: number,
): Generator<number, void, undefined> {
  const {interval} = rule
  /** Returns the first multiple of the interval that isn't before `distance`. */
  const firstPeriod = (distance: number) => Math.max(0, Math.ceil(distance / interval)) * interval

  if (rule.frequency === 'DAILY') {
    for (let day = start + firstPeriod(from - start); day <= end; day += interval) yield day
    return
  }

  if (rule.frequency === 'WEEKLY') {
    const weekdays = rule.weekdays.length > 0 ? rule.weekdays : [getWeekdayIndex(start)]
    const startWeek = start - getWeekdayIndex(start)
    const weeksToSkip = Math.floor((from - startWeek) / 7)
    for (
      let monday = startWeek + 7 * firstPeriod(weeksToSkip);
      monday <= end;
      monday += 7 * interval
    )
      for (const weekday of weekdays) {
        const day = monday + weekday
        if (day > end) return
        if (day >= start) yield day
      }
    return
  }

  const first = toCalendarDay(start)
  const earliest = toCalendarDay(Math.max(start, from))
  const monthDays = rule.monthDays.length > 0 ? rule.monthDays : [first.day]
  function* daysOfMonth(year: number, month: number) {
    const monthStart = toDayNumber(year, month, 1)
    const length = toDayNumber(year, month + 1, 1) - monthStart
    for (const monthDay of monthDays) {
      const day = monthStart + monthDay - 1
      if (monthDay <= length && day >= start && day <= end) yield day
    }
  }

  if (rule.frequency === 'MONTHLY') {
    const startMonth = first.year * 12 + first.month
    const monthsToSkip = earliest.year * 12 + earliest.month - startMonth
    const last = toCalendarDay(end)
    const lastMonth = last.year * 12 + last.month
    for (let month = startMonth + firstPeriod(monthsToSkip); month <= lastMonth; month += interval)
      yield* daysOfMonth(Math.floor(month / 12), month % 12)
    return
  }

  if (rule.frequency === 'YEARLY') {
    const months = rule.months.length > 0 ? rule.months : [first.month]
    const lastYear = toCalendarDay(end).year
    const firstYear = first.year + firstPeriod(earliest.year - first.year)
    for (let year = firstYear; year <= lastYear; year += interval)
      for (const month of months) yield* daysOfMonth(year, month)
  }
}

// Conversion to instants

/**
 * Returns a function that converts a day to the timestamp of this clock time. It caches the UTC offset, so it
 * is fast when the days ascend.
 */
function createDayToInstant(hours: number, minutes: number, seconds: number) {
  const timeOfDay = ((hours * 60 + minutes) * 60 + seconds) * 1000
  const getOffset = (number: number) => {
    const {year, month, day} = toCalendarDay(number)
    const instant = createLocalDate(year, month, day, hours, minutes, seconds).getTime()
    return number * DAY_MS + timeOfDay - instant
  }
  let offset = 0
  let cachedFrom = 0
  let cachedTo = -1
  return (day: number): number => {
    if (day < cachedFrom || day > cachedTo) {
      offset = getOffset(day)
      cachedFrom = day
      cachedTo = getOffset(day + OFFSET_DAYS) === offset ? day + OFFSET_DAYS : day
    }
    return day * DAY_MS + timeOfDay - offset
  }
}

const TWO_DIGITS = Array.from({length: 60}, (_, number) => padToTwoDigits(number))

/**
 * Returns a fast `toISOString`: it caches the texts of the month and the time, which consecutive occurrences
 * share.
 */
function createInstantFormatter() {
  let monthStart = 0
  let nextMonthStart = 0
  let monthText = ''
  let cachedTime = -1
  let timeText = ''
  return (instant: number): string => {
    const day = Math.floor(instant / DAY_MS)
    if (day < monthStart || day >= nextMonthStart) {
      const {year, month} = toCalendarDay(day)
      monthStart = toDayNumber(year, month, 1)
      nextMonthStart = toDayNumber(year, month + 1, 1)
      monthText = `${String(year).padStart(4, '0')}-${TWO_DIGITS[month + 1]}-`
    }
    const time = instant - day * DAY_MS
    if (time !== cachedTime) {
      cachedTime = time
      timeText = new Date(time).toISOString().slice(10)
    }
    return monthText + TWO_DIGITS[day - monthStart + 1] + timeText
  }
}

/**
 * Returns the occurrences of a rule from 180 days ago to 366 days ahead, as ISO instants in ascending order.
 */
export function expandLocalRecurrence(rule: RecurringRule, now: DateOrTimestamp): string[] {
  const start = readLocalDateTime(rule.dtstart)
  if (!start) return []
  const parsed = parseRule(rule.rrule)
  const today = localDayNumber(new Date(now))
  const startDay = localDayNumber(start)
  const emitFrom = today - DAYS_BACK
  const excluded = new Set<number>()
  for (const text of rule.exDates ?? []) {
    const date = readLocalDateTime(text)
    if (date) excluded.add(localDayNumber(date))
  }

  const instantOn = createDayToInstant(start.getHours(), start.getMinutes(), start.getSeconds())
  const formatInstant = createInstantFormatter()
  const until = parsed.until?.getTime() ?? Infinity
  // Occurrences before the window count towards COUNT, too.
  const from = parsed.count === Infinity ? emitFrom : startDay
  const instants: string[] = []
  let counted = 0
  for (const day of matchingDays(parsed, startDay, from, today + DAYS_AHEAD)) {
    counted += 1
    if (counted > parsed.count) break
    if (day < emitFrom || excluded.has(day)) continue
    const instant = instantOn(day)
    if (instant > until) break
    instants.push(formatInstant(instant))
    if (instants.length === MAX_OCCURRENCES) break
  }
  return instants
}
