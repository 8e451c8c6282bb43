import type {RecurringRule} from '@/data/types'
import {toLocalDateInput, toLocalDateTimeSeconds} from '@/i18n/dates'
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

const dayOf = (wallTime: string) => wallTime.slice(0, 'YYYY-MM-DD'.length)

/** The weekdays or the date of a rule that falls on `from`, moved so that it falls on `to`. */
function moveDays(rrule: string, from: string, to: string): string {
  if (from === to) return rrule
  if (/FREQ=WEEKLY/i.test(rrule)) {
    const days = (Date.parse(to) - Date.parse(from)) / DAY_MS
    const move = (code: string) => {
      const weekday = WEEKDAYS.indexOf(code.trim().toUpperCase())
      return weekday === -1 ? code : WEEKDAYS[(weekday + days + 7) % 7]!
    }
    return rrule.replace(
      /(BYDAY=)([^;\r\n]+)/i,
      (_part, name: string, codes: string) => name + codes.split(',').map(move).join(','),
    )
  }
  const [, fromMonth, fromDay] = from.split('-').map(Number)
  const [, toMonth, toDay] = to.split('-').map(Number)
  return rrule
    .replace(new RegExp(`BYMONTHDAY=${fromDay}(?=;|$)`, 'i'), `BYMONTHDAY=${toDay}`)
    .replace(new RegExp(`BYMONTH=${fromMonth}(?=;|$)`, 'i'), `BYMONTH=${toMonth}`)
}

/** A whole day is the same date everywhere; only a time may be one of another day elsewhere. */
const hasTime = ({dtstart}: RecurringRule) => dtstart.includes('T')

/** The rule as an editor shows it: that occurrence of it on the device's calendar. */
export function toDeviceDays<Rule extends RecurringRule>(
  rule: Rule,
  occurrence: Date | null,
): Rule {
  const there = occurrence && hasTime(rule) && wallTimeIn(rule.timezone, occurrence)
  if (!there) return rule
  const rrule = moveDays(rule.rrule, dayOf(there), toLocalDateInput(occurrence))
  return rrule === rule.rrule ? rule : {...rule, rrule}
}

/** The rule as an editor leaves it, in its own zone again, when it starts at that moment. */
export function fromDeviceDays<Rule extends RecurringRule>(rule: Rule, start: Date): Rule {
  const there = hasTime(rule) && wallTimeIn(rule.timezone, start)
  if (!there || there === toLocalDateTimeSeconds(start)) return rule
  return {
    ...rule,
    rrule: moveDays(rule.rrule, toLocalDateInput(start), dayOf(there)),
    dtstart: there,
  }
}

interface SeriesMove {
  /** One of its occurrences, as it was and as it shall be: all go as far. */
  before: Date
  after: Date
  /** The first that goes. */
  first: Date
}

export function moveRule(rule: RecurringRule, {before, after, first}: SeriesMove): RecurringRule {
  const [from, to, start] = [before, after, first].map(moment => wallTimeIn(rule.timezone, moment))
  if (!from || !to || !start) return rule
  const days = Date.parse(dayOf(to)) - Date.parse(dayOf(from))
  const firstDay = dayOf(new Date(Date.parse(dayOf(start)) + days).toISOString())
  return {
    ...rule,
    rrule: moveDays(rule.rrule, dayOf(from), dayOf(to)),
    dtstart: firstDay + to.slice(firstDay.length),
  }
}
