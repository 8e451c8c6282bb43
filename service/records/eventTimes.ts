/**
 * Start and end times of events. Clients send clock times in their own time zone; the service stores and
 * returns instants. All-day events have dates only.
 */
import type {Fields} from './table'
import {
  addDays,
  parseClockTime,
  DAY,
  getLocalDate,
  HOUR,
  wallTimeToInstant,
  toIsoString,
  instantToWallTime,
} from './time'

const DEFAULT_START = 9 * HOUR
const DEFAULT_LENGTH = HOUR

const isTime = (value: unknown): value is string =>
  typeof value === 'string' &&
  parseClockTime(value) === undefined &&
  !Number.isNaN(Date.parse(value))

/** Returns milliseconds since midnight, from a clock time or an instant. */
const timeOfDay = (value: unknown, timeZone: string) =>
  isTime(value) ? instantToWallTime(timeZone, Date.parse(value)) % DAY : parseClockTime(value)

const daysBetween = (from: string, to: string) => (Date.parse(to) - Date.parse(from)) / DAY

/** Returns an event's time fields after these changes. `stored` is empty for a new event. */
export function getEventTimes(
  changes: Fields,
  stored: Fields,
  timeZone: string,
  now: number,
): Fields {
  const date = (changes.date ?? stored.date ?? toIsoString(now)) as string
  const day = getLocalDate(timeZone, date)
  const isAllDay =
    changes.start === '--:--' || (changes.allDay ?? (changes.start === undefined && stored.allDay))
  if (isAllDay) {
    const storedDay = stored.date ? getLocalDate(timeZone, stored.date as string) : day
    const storedEnd = (stored.allDayEndDate as string | null) ?? addDays(storedDay, 1)
    const end =
      (changes.allDayEndDate as string | undefined) ??
      addDays(storedEnd, daysBetween(storedDay, day))
    return {
      date: day,
      start: '--:--',
      end: '--:--',
      allDay: true,
      allDayEndDate: end > day ? end : addDays(day, 1),
    }
  }

  const storedStart = timeOfDay(stored.start, timeZone)
  const start = timeOfDay(changes.start, timeZone) ?? storedStart ?? DEFAULT_START
  const storedLength =
    isTime(stored.start) && isTime(stored.end)
      ? Date.parse(stored.end) - Date.parse(stored.start)
      : DEFAULT_LENGTH
  const end = timeOfDay(changes.end, timeZone)
  // An end before the start is on the next day.
  const length = end === undefined ? storedLength : end < start ? end - start + DAY : end - start
  const midnight = Date.parse(day)
  const startsAt = toIsoString(wallTimeToInstant(timeZone, midnight + start))
  return {
    date: startsAt,
    start: startsAt,
    end: toIsoString(wallTimeToInstant(timeZone, midnight + start + length)),
    allDay: false,
    allDayEndDate: null,
  }
}
