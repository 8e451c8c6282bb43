/**
 * An event's hours are those of the place where they were chosen, and requests name them as clock times of the
 * place where they are sent from. So between the two they are instants.
 */
import {addDays, safeDate} from '@/i18n/dates'
import {encodeDateOnly} from './taskDay'
import {normalizeEventDateForApi} from './events'
import type {DateOrTimestamp} from './time'
import {wallTimeIn} from './zones'

interface Times {
  allDay?: boolean
  date?: string
  start?: Date | string | null
  end?: Date | string | null
}

const CLOCK_TIME = /^\d{1,2}:\d\d$/
const INSTANT = /^\d{4}-\d\d-\d\dT.*Z$/

/** The times of a new or changed event as they wait to be sent; `stored` has the day of a time alone. */
export function convertEventTimesToInstants<Fields extends Times>(
  fields: Fields,
  stored: Times | undefined,
  now: DateOrTimestamp,
): Fields {
  const {date, start, end} = fields
  const day = safeDate(date)
  const isWholeDay = fields.allDay || start === '--:--'
  if (isWholeDay || (day && !start)) return day ? {...fields, date: encodeDateOnly(day)} : fields
  const known = [date, stored?.start, stored?.date].find(one => safeDate(one) !== null)
  const toInstant = (time: Times['start']) => {
    if (time instanceof Date) return time.toISOString()
    return known && time && CLOCK_TIME.test(time)
      ? normalizeEventDateForApi(known, time, now)
      : time
  }
  const startsAt = toInstant(start)
  let endsAt = toInstant(end)
  const begins = startsAt ?? stored?.start
  // An end before the start is one after midnight.
  if (endsAt !== end && endsAt && begins && new Date(endsAt) < new Date(begins)) {
    endsAt = addDays(new Date(endsAt), 1).toISOString()
  }
  return {
    ...fields,
    ...(date && startsAt !== start && {date: startsAt}),
    ...(start !== undefined && {start: startsAt}),
    ...(end !== undefined && {end: endsAt}),
  }
}

/** The same as a request names them, in the zone that it names. */
export function convertInstantsToClockTimes<Fields extends {start?: unknown; end?: unknown}>(
  fields: Fields,
  timezone: string,
): Fields {
  const clockOf = (time: unknown) =>
    typeof time === 'string' && INSTANT.test(time)
      ? (wallTimeIn(timezone, new Date(time))?.slice('YYYY-MM-DDT'.length, -3) ?? time)
      : time
  const {start, end} = fields
  return {
    ...fields,
    ...(start !== undefined && {start: clockOf(start)}),
    ...(end !== undefined && {end: clockOf(end)}),
  }
}
