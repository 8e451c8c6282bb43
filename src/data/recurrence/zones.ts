import type {RecurringRule} from '@/data/types'
import {safeDate, startOfDay, toLocalDateInput} from '@/i18n/dates'
import {DAY_MS, MINUTE_MS} from '@/i18n/units'

/**
 * Converts between time zones: a recurrence rule uses the days and times of its own zone, users see those of
 * their device.
 */

/** RRULE weekday codes, Monday first. */
export const WEEKDAYS = ['MO', 'TU', 'WE', 'TH', 'FR', 'SA', 'SU']

// Creating a formatter is slow, so each time zone gets one.
const zoneClocks = new Map<string, Intl.DateTimeFormat>()

/**
 * Returns the moment as "YYYY-MM-DDTHH:MM:SS" in the time zone; null when the device doesn't know the zone.
 */
export function getWallTimeInZone(timezone: string, moment: Date): string | null {
  try {
    let clock = zoneClocks.get(timezone)
    if (!clock) {
      clock = new Intl.DateTimeFormat('en-US', {
        timeZone: timezone,
        hourCycle: 'h23',
        year: 'numeric',
        month: '2-digit',
        day: '2-digit',
        hour: '2-digit',
        minute: '2-digit',
        second: '2-digit',
      })
      zoneClocks.set(timezone, clock)
    }
    const parts = new Map(clock.formatToParts(moment).map(part => [part.type, part.value]))
    const date = [parts.get('year')?.padStart(4, '0'), parts.get('month'), parts.get('day')]
    return `${date.join('-')}T${[parts.get('hour'), parts.get('minute'), parts.get('second')].join(':')}`
  } catch {
    return null
  }
}

/** Returns the zone's UTC offset in milliseconds; null when the device doesn't know the zone. */
export function getTimeZoneOffset(moment: Date, timezone: string): number | null {
  const shown = getWallTimeInZone(timezone, moment)
  if (shown === null) return null
  return (
    Date.parse(`${shown.slice(0, 16)}:00Z`) - Math.floor(moment.getTime() / MINUTE_MS) * MINUTE_MS
  )
}

/** Converts "YYYY-MM-DDTHH:MM:SS" in the time zone to a moment. For an unknown zone it uses the device's. */
export function convertWallTimeToDate(timezone: string, wallTime: string): Date {
  const shown = Date.parse(`${wallTime}Z`)
  const offsetAt = (time: number) =>
    getTimeZoneOffset(new Date(time), timezone) ?? new Date(time).getTimezoneOffset() * -MINUTE_MS
  return new Date(shown - offsetAt(shown - offsetAt(shown)))
}

export const dayOf = (wallTime: string) => wallTime.slice(0, 'YYYY-MM-DD'.length)

/** True for a date without a time or with midnight. */
export const isDateOnly = (date: string): boolean =>
  /^\d{4}-\d\d-\d\d(T00:00(:00(\.000)?)?)?$/.test(date)

/** Returns local midnight of the day that the moment has in the time zone. */
export function getDayInZone(timezone: string, moment: Date): Date {
  const zonedTime = getWallTimeInZone(timezone, moment)
  return (zonedTime !== null && safeDate(dayOf(zonedTime))) || startOfDay(moment)
}

/** Changes the list of values in one part of the rule. */
const changePart = (rrule: string, name: string, change: (values: string[]) => string[]) =>
  rrule.replace(
    new RegExp(`(\\b${name}=)([^;\\r\\n]*)`, 'i'),
    (_part, head: string, values: string) =>
      head + change(values.split(',').map(value => value.trim())).join(','),
  )

const isWeekly = (rrule: string) => /FREQ=WEEKLY/i.test(rrule)

/** Replaces `old` with `value`, unless the list already contains `value`. */
const replaceIn = (values: string[], old: string, value: string) =>
  values.includes(value) ? values : values.map(one => (one === old ? value : one))

/** Moves the date of a monthly or yearly rule from `from` to `to`. */
function moveDate(rrule: string, from: string, to: string): string {
  const [, fromMonth, fromDay] = from.split('-').map(Number)
  const [, toMonth, toDay] = to.split('-').map(Number)
  const has = (name: string, value: number | undefined) => {
    const values = new RegExp(`\\b${name}=([^;\\r\\n]*)`, 'i').exec(rrule)?.[1]
    return values === undefined || values.split(',').some(one => Number(one) === value)
  }
  // The rule has no occurrence on `from`.
  if (!has('BYMONTHDAY', fromDay) || !has('BYMONTH', fromMonth)) return rrule
  const moved = changePart(rrule, 'BYMONTHDAY', days =>
    replaceIn(days, String(fromDay), String(toDay)),
  )
  return changePart(moved, 'BYMONTH', months =>
    replaceIn(months, String(fromMonth), String(toMonth)),
  )
}

const getWeekdayIndex = (day: string) => (new Date(day).getUTCDay() + 6) % 7

/** Shifts all days of the rule to another time zone, in which the day `from` is the day `to`. */
export function shiftRuleDays(rrule: string, from: string, to: string): string {
  if (from === to) return rrule
  if (!isWeekly(rrule)) return moveDate(rrule, from, to)
  const days = (Date.parse(to) - Date.parse(from)) / DAY_MS
  return changePart(rrule, 'BYDAY', codes =>
    codes.map(code => {
      const weekday = WEEKDAYS.indexOf(code.toUpperCase())
      return weekday === -1 ? code : WEEKDAYS[(weekday + days + 7) % 7]!
    }),
  )
}

/** Moves only the weekday or date of `from` to `to`; the rule's other days stay. */
export function moveRuleDay(rrule: string, from: string, to: string): string {
  if (from === to) return rrule
  if (!isWeekly(rrule)) return moveDate(rrule, from, to)
  const [old, day] = [from, to].map(one => WEEKDAYS[getWeekdayIndex(one)]!)
  return changePart(rrule, 'BYDAY', codes =>
    replaceIn(
      codes.map(code => code.toUpperCase()),
      old!,
      day!,
    ).sort((one, other) => WEEKDAYS.indexOf(one) - WEEKDAYS.indexOf(other)),
  )
}

/** All-day rules need no conversion: their dates are the same in every zone. */
const hasTime = ({dtstart}: RecurringRule) => dtstart.includes('T')

/** Converts the rule's days to the device's zone for the editor. `occurrence` is the one being edited. */
export function convertRuleToDeviceZone<Rule extends RecurringRule>(
  rule: Rule,
  occurrence: Date | null,
): Rule {
  const zonedTime = occurrence && hasTime(rule) && getWallTimeInZone(rule.timezone, occurrence)
  if (!zonedTime) return rule
  const rrule = shiftRuleDays(rule.rrule, dayOf(zonedTime), toLocalDateInput(occurrence))
  return rrule === rule.rrule ? rule : {...rule, rrule}
}

/** Converts a rule edited in `zone` back to the rule's own time zone. */
export function convertRuleFromDeviceZone<Rule extends RecurringRule>(
  rule: Rule,
  zone: string,
): Rule {
  const {rrule, dtstart, timezone} = rule
  const zonedTime =
    hasTime(rule) && getWallTimeInZone(timezone, convertWallTimeToDate(zone, dtstart))
  if (!zonedTime || zonedTime === dtstart) return rule
  return {
    ...rule,
    rrule: shiftRuleDays(rrule, dayOf(dtstart), dayOf(zonedTime)),
    dtstart: zonedTime,
  }
}
