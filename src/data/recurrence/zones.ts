import type {RecurringRule} from '@/data/types'
import {safeDate, startOfDay, toLocalDateInput} from '@/i18n/dates'
import {DAY_MS, MINUTE_MS} from '@/i18n/units'

/**
 * A rule counts on the calendar and the clock of its own zone. People see and choose times on their
 * device, which may be elsewhere by now; here the one becomes the other.
 */

/** As a rule names them, Monday first. */
export const WEEKDAYS = ['MO', 'TU', 'WE', 'TH', 'FR', 'SA', 'SU']

// Making a formatter is the costly part, and an account has few zones.
const zoneClocks = new Map<string, Intl.DateTimeFormat>()

/** "YYYY-MM-DDTHH:MM:SS" as clocks in the zone show it; null when the zone database lacks the zone. */
export function wallTimeIn(timezone: string, moment: Date): string | null {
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

/** How far the zone's clocks are ahead of UTC, in milliseconds; null when the zone database lacks it. */
export function getTimeZoneOffset(moment: Date, timezone: string): number | null {
  const shown = wallTimeIn(timezone, moment)
  if (shown === null) return null
  return (
    Date.parse(`${shown.slice(0, 16)}:00Z`) - Math.floor(moment.getTime() / MINUTE_MS) * MINUTE_MS
  )
}

/** The moment at which clocks in the zone show that "YYYY-MM-DDTHH:MM:SS"; here, when nobody knows the zone. */
export function momentIn(timezone: string, wallTime: string): Date {
  const shown = Date.parse(`${wallTime}Z`)
  const offsetAt = (time: number) =>
    getTimeZoneOffset(new Date(time), timezone) ?? new Date(time).getTimezoneOffset() * -MINUTE_MS
  return new Date(shown - offsetAt(shown - offsetAt(shown)))
}

export const dayOf = (wallTime: string) => wallTime.slice(0, 'YYYY-MM-DD'.length)

/** A day by itself, or as its midnight. */
export const isDateOnly = (date: string): boolean =>
  /^\d{4}-\d\d-\d\d(T00:00(:00(\.000)?)?)?$/.test(date)

/** The day that a calendar in the zone shows for the moment, as the same day here. */
export function getDayInZone(timezone: string, moment: Date): Date {
  const there = wallTimeIn(timezone, moment)
  return (there !== null && safeDate(dayOf(there))) || startOfDay(moment)
}

/** The rule with another list in one of its parts. */
const changePart = (rrule: string, name: string, change: (values: string[]) => string[]) =>
  rrule.replace(
    new RegExp(`(\\b${name}=)([^;\\r\\n]*)`, 'i'),
    (_part, head: string, values: string) =>
      head + change(values.split(',').map(value => value.trim())).join(','),
  )

const isWeekly = (rrule: string) => /FREQ=WEEKLY/i.test(rrule)

/** A list with one value in place of another; one that has it already keeps both. */
const replaceIn = (values: string[], old: string, value: string) =>
  values.includes(value) ? values : values.map(one => (one === old ? value : one))

/** The date of a monthly or yearly rule that falls on `from`, moved to `to`. */
function moveDate(rrule: string, from: string, to: string): string {
  const [, fromMonth, fromDay] = from.split('-').map(Number)
  const [, toMonth, toDay] = to.split('-').map(Number)
  const has = (name: string, value: number | undefined) => {
    const values = new RegExp(`\\b${name}=([^;\\r\\n]*)`, 'i').exec(rrule)?.[1]
    return values === undefined || values.split(',').some(one => Number(one) === value)
  }
  // Of a rule for other days nothing falls there.
  if (!has('BYMONTHDAY', fromDay) || !has('BYMONTH', fromMonth)) return rrule
  const moved = changePart(rrule, 'BYMONTHDAY', days =>
    replaceIn(days, String(fromDay), String(toDay)),
  )
  return changePart(moved, 'BYMONTH', months =>
    replaceIn(months, String(fromMonth), String(toMonth)),
  )
}

const weekdayOf = (day: string) => (new Date(day).getUTCDay() + 6) % 7

/** All weekdays, or the date, of a rule that falls on `from`, as another zone has them: there it is `to`. */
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

/**
 * The rule when the occurrence on `from` goes to `to`, and all that share its weekday or date with it. The
 * other days of the rule stay.
 */
export function moveRuleDay(rrule: string, from: string, to: string): string {
  if (from === to) return rrule
  if (!isWeekly(rrule)) return moveDate(rrule, from, to)
  const [old, day] = [from, to].map(one => WEEKDAYS[weekdayOf(one)]!)
  return changePart(rrule, 'BYDAY', codes =>
    replaceIn(
      codes.map(code => code.toUpperCase()),
      old!,
      day!,
    ).sort((one, other) => WEEKDAYS.indexOf(one) - WEEKDAYS.indexOf(other)),
  )
}

/** A whole day is the same date everywhere; only a time may be one of another day elsewhere. */
const hasTime = ({dtstart}: RecurringRule) => dtstart.includes('T')

/** The rule as an editor shows it: that occurrence of it on the device's calendar. */
export function convertRuleToDeviceZone<Rule extends RecurringRule>(
  rule: Rule,
  occurrence: Date | null,
): Rule {
  const there = occurrence && hasTime(rule) && wallTimeIn(rule.timezone, occurrence)
  if (!there) return rule
  const rrule = shiftRuleDays(rule.rrule, dayOf(there), toLocalDateInput(occurrence))
  return rrule === rule.rrule ? rule : {...rule, rrule}
}

/** The rule as an editor on a device in `zone` leaves it, in its own zone again. */
export function convertRuleFromDeviceZone<Rule extends RecurringRule>(
  rule: Rule,
  zone: string,
): Rule {
  const {rrule, dtstart, timezone} = rule
  const there = hasTime(rule) && wallTimeIn(timezone, momentIn(zone, dtstart))
  if (!there || there === dtstart) return rule
  return {...rule, rrule: shiftRuleDays(rrule, dayOf(dtstart), dayOf(there)), dtstart: there}
}
