/**
 * Requests contain event times as clock times in the device's current zone, but an event queued offline may
 * be sent from another zone. So queued events hold instants, which are converted when they are sent.
 */
import {addDays, safeDate} from '@/i18n/dates'
import {encodeDateOnly} from './taskDay'
import {normalizeEventDateForApi} from './events'
import type {DateOrTimestamp} from './time'
import {getWallTimeInZone} from './zones'

interface Times {
  allDay?: boolean
  date?: string
  start?: Date | string | null
  end?: Date | string | null
}

const CLOCK_TIME = /^\d{1,2}:\d\d$/
const INSTANT = /^\d{4}-\d\d-\d\dT.*Z$/

/**
 * Returns the event's fields with clock times as instants, ready for the outbox. `stored` supplies the day
 * when only the time changes.
 */
export function convertEventTimesToInstants<Fields extends Times>(
  fields: Fields,
  stored: Times | undefined,
  now: DateOrTimestamp,
): Fields {
  const {date, start, end} = fields
  const day = safeDate(date)
  const isWholeDay = fields.allDay || start === '--:--'
  if (isWholeDay || (day && !start)) return day ? {...fields, date: encodeDateOnly(day)} : fields
  const knownDate = [date, stored?.start, stored?.date].find(one => safeDate(one) !== null)
  const toInstant = (time: Times['start']) => {
    if (time instanceof Date) return time.toISOString()
    return knownDate && time && CLOCK_TIME.test(time)
      ? normalizeEventDateForApi(knownDate, time, now)
      : time
  }
  const startsAt = toInstant(start)
  let endsAt = toInstant(end)
  const begins = startsAt ?? stored?.start
  // If the end time is before the start time, the event ends on the next day.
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

/** Converts the instants back to clock times in `timezone`, the zone that the request states. */
export function convertInstantsToClockTimes<Fields extends {start?: unknown; end?: unknown}>(
  fields: Fields,
  timezone: string,
): Fields {
  const clockOf = (time: unknown) =>
    typeof time === 'string' && INSTANT.test(time)
      ? (getWallTimeInZone(timezone, new Date(time))?.slice('YYYY-MM-DDT'.length, -3) ?? time)
      : time
  const {start, end} = fields
  return {
    ...fields,
    ...(start !== undefined && {start: clockOf(start)}),
    ...(end !== undefined && {end: clockOf(end)}),
  }
}
