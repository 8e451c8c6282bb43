/** Expands recurrence rules. The rrule package calculates in wall time, so time zones are handled here. */
import * as rrulePackage from 'rrule'
import {
  DAY,
  wallTimeToDate,
  wallTimeToInstant,
  isLocalDate,
  toIsoString,
  instantToLocalDate,
  instantToWallTime,
} from './time'

// Node imports the CommonJS package under "default"; bundlers resolve its named exports.
const {RRule} =
  'RRule' in rrulePackage ? rrulePackage : (rrulePackage as {default: typeof rrulePackage}).default

export interface RecurringRule {
  /** Rule parts without DTSTART and TZID. */
  rrule: string
  /** Wall time "YYYY-MM-DDTHH:MM:SS" in the rule's zone, or a date for a series without a time. */
  dtstart: string
  timezone: string
  exDates: string[]
}

/** A simple recurrence. The record itself moves to its next date instead of having a series. */
export interface SimpleRecurrence {
  frequency: string
  timezone: string
  /** The last possible date. */
  until?: string
}

const FREQUENCIES = ['DAILY', 'WEEKLY', 'MONTHLY', 'YEARLY']
/** Time parts such as BYHOUR are ignored: there is at most one occurrence a day, at the time of `dtstart`. */
const SUPPORTED_PARTS = ['INTERVAL', 'COUNT', 'BYDAY', 'BYMONTHDAY', 'BYMONTH']
/** Limits how long the rrule package needs to count through a rule. */
const FIRST_YEAR = '1970'
const LAST_YEAR = '2200'
const MAX_CACHED_EXPANSIONS = 1000

/** Parses UNTIL. A date includes its whole day; a time is in the rule's zone, even with "Z". */
function parseUntil(value: string) {
  const match = /^(\d{4})(\d{2})(\d{2})(?:T(\d{2})(\d{2})(\d{2})Z?)?$/.exec(value)
  if (!match) return undefined
  const [, year, month, day, hours = '23', minutes = '59', seconds = '59'] = match
  const until = new Date(`${year}-${month}-${day}T${hours}:${minutes}:${seconds}Z`)
  return Number.isNaN(until.getTime()) ? undefined : until
}

function parseRule(rule: Pick<RecurringRule, 'rrule' | 'dtstart'>) {
  const parts = rule.rrule
    .replace(/^RRULE:/i, '')
    .split(';')
    .map(part => part.trim().toUpperCase())
  const getPart = (name: string) =>
    parts.find(part => part.startsWith(`${name}=`))?.slice(name.length + 1)
  const frequency = getPart('FREQ') || 'DAILY'
  if (!FREQUENCIES.includes(frequency)) return undefined
  const supported = parts.filter(
    part =>
      SUPPORTED_PARTS.includes(part.split('=')[0]!) && !/^INTERVAL=(?!0*[1-9]\d*$)/.test(part),
  )
  try {
    const options = RRule.parseString([`FREQ=${frequency}`, ...supported].join(';'))
    const until = parseUntil(getPart('UNTIL') ?? '')
    const dtstart = new Date(rule.dtstart.length > 10 ? `${rule.dtstart}Z` : rule.dtstart)
    return new RRule({...options, dtstart, ...(until && {until})}, true)
  } catch {
    return undefined
  }
}

/**
 * Returns whether the rule has any occurrence. For a rule without one, the rrule package searches until the
 * year 9999, which takes seconds. The calendar repeats every 400 years, so the search starts shortly before
 * that year.
 */
function hasAnyOccurrence({origOptions}: InstanceType<typeof RRule>) {
  const start = origOptions.dtstart!
  const cycles = Math.floor((9900 - start.getUTCFullYear()) / 400)
  const dtstart = new Date(start.getTime() + cycles * 146_097 * DAY)
  const endless = new RRule({...origOptions, dtstart, until: null, count: null}, true)
  return endless.after(dtstart, true) !== null
}

export function isValidRule(rule: Pick<RecurringRule, 'rrule' | 'dtstart'>) {
  const parsed =
    rule.dtstart >= FIRST_YEAR && rule.dtstart < LAST_YEAR ? parseRule(rule) : undefined
  return parsed !== undefined && hasAnyOccurrence(parsed)
}

/** Normalizes a start date to the format of `dtstart`, or returns undefined if it is invalid. */
export function normalizeSeriesStart(text: string, timeZone: string) {
  const given = text.trim()
  if (isLocalDate(given)) return given
  const isWallTime = /^\d{4}-\d{2}-\d{2}T\d{2}:\d{2}(:\d{2}(\.\d+)?)?$/.test(given)
  const time = Date.parse(isWallTime ? `${given}Z` : given)
  if (Number.isNaN(time)) return undefined
  return toIsoString(isWallTime ? time : instantToWallTime(timeZone, time)).slice(0, 19)
}

const lastOccurrenceCache = new Map<string, Date | undefined>()

/** Returns the last occurrence of a rule with COUNT, or undefined if there is none before LAST_YEAR. */
function getLastOccurrence(rule: InstanceType<typeof RRule>) {
  const {count, dtstart} = rule.origOptions
  const key = rule.toString()
  if (!lastOccurrenceCache.has(key)) {
    const occurrences = rule.between(dtstart!, new Date(LAST_YEAR), true)
    if (lastOccurrenceCache.size >= MAX_CACHED_EXPANSIONS) lastOccurrenceCache.clear()
    lastOccurrenceCache.set(key, occurrences.length === count ? occurrences.at(-1) : undefined)
  }
  return lastOccurrenceCache.get(key)
}

/**
 * Returns an equivalent rule that starts shortly before `from`. The rrule package counts from the start date,
 * which takes long for a rule that is decades old.
 */
function advanceRuleStart(rule: InstanceType<typeof RRule>, from: number) {
  const {freq, interval, count, until, dtstart} = rule.origOptions
  const days = freq === RRule.DAILY ? 1 : freq === RRule.WEEKLY ? 7 : 0
  const step = days * (interval ?? 1) * DAY
  const steps = step > 0 ? Math.floor((from - dtstart!.getTime()) / step) - 1 : 0
  if (steps < 1) return rule
  return new RRule(
    {
      ...rule.origOptions,
      dtstart: new Date(dtstart!.getTime() + steps * step),
      count: null,
      until: (count && getLastOccurrence(rule)) || until,
    },
    true,
  )
}

const expansions = new Map<string, readonly string[]>()

function expand(rule: RecurringRule, from: number, to: number) {
  if (to >= Date.parse(LAST_YEAR)) return []
  const key = [rule.rrule, rule.dtstart, rule.timezone, from, to].join('|')
  let instants = expansions.get(key)
  if (!instants) {
    // One day more on both sides, since the zone may be ahead of or behind UTC.
    const parsed = parseRule(rule)
    const wallTimes = parsed
      ? advanceRuleStart(parsed, from - DAY).between(new Date(from - DAY), new Date(to + DAY), true)
      : []
    instants = wallTimes
      .map(wallTime => wallTimeToInstant(rule.timezone, wallTime.getTime()))
      .filter(instant => instant >= from && instant <= to)
      .map(toIsoString)
    if (expansions.size >= MAX_CACHED_EXPANSIONS) expansions.clear()
    expansions.set(key, instants)
  }
  return instants
}

/**
 * Returns the occurrences from `from` to `to`, both included. Excluded dates are compared by day, so they
 * stay excluded when the series moves to another time.
 */
export function listOccurrencesBetween(rule: RecurringRule, from: number, to: number) {
  const instants = expand(rule, from, to)
  if (rule.exDates.length === 0) return instants
  const excludedDays = new Set(
    rule.exDates.map(text =>
      isLocalDate(text) ? text : instantToLocalDate(rule.timezone, Date.parse(text)),
    ),
  )
  return instants.filter(
    instant => !excludedDays.has(instantToLocalDate(rule.timezone, Date.parse(instant))),
  )
}

export const isOccurrence = (rule: RecurringRule, instant: string) => {
  const time = Date.parse(instant)
  return listOccurrencesBetween(rule, time, time).length > 0
}

/**
 * Returns the next date after `day` that isn't before `earliest`, or undefined if the recurrence has ended.
 */
export function findNextDate(recurrence: SimpleRecurrence, day: string, earliest: string) {
  const frequency = recurrence.frequency.toUpperCase()
  const rule = parseRule({rrule: `FREQ=${frequency}`, dtstart: day})
  const dayAfter = wallTimeToDate(Date.parse(day) + DAY)
  const next = rule?.after(new Date(dayAfter > earliest ? dayAfter : earliest), true)
  if (!next) return undefined
  const nextDay = wallTimeToDate(next.getTime())
  return recurrence.until && nextDay > recurrence.until ? undefined : nextDay
}
