/** Which instants a series falls on. The package counts in wall time; zones are dealt with here. */
import * as rrulePackage from 'rrule'
import {DAY, dayOf, instantOf, isLocalDay, isoOf, localDay, wallTimeOf} from './time'

// To Node the package is CommonJS, with everything under "default"; a bundler sees its names.
const {RRule} =
  'RRule' in rrulePackage ? rrulePackage : (rrulePackage as {default: typeof rrulePackage}).default

export interface RecurringRule {
  /** Rule parts without DTSTART and TZID. */
  rrule: string
  /** Wall time "YYYY-MM-DDTHH:MM:SS" in the rule's zone, or a day for a series without a clock time. */
  dtstart: string
  timezone: string
  exDates: string[]
}

/** How a task or an event repeats by itself, without a series. */
export interface SimpleRecurrence {
  frequency: string
  timezone: string
  /** The last day. */
  until?: string
}

const FREQUENCIES = ['DAILY', 'WEEKLY', 'MONTHLY', 'YEARLY']
/** A day holds one occurrence at most, at the time that the series starts with; other parts are left aside. */
const KEPT_PARTS = ['INTERVAL', 'COUNT', 'BYDAY', 'BYMONTHDAY', 'BYMONTH']
/** Years that nobody plans in would take the package long to count through. */
const FIRST_YEAR = '1970'
const LAST_YEAR = '2200'
const EXPANSIONS_KEPT = 1000

/** "20240531" lasts until the end of that day; a time is one of the series' own wall clock, "Z" or not. */
function untilOf(value: string) {
  const match = /^(\d{4})(\d{2})(\d{2})(?:T(\d{2})(\d{2})(\d{2})Z?)?$/.exec(value)
  if (!match) return undefined
  const [, year, month, day, hours = '23', minutes = '59', seconds = '59'] = match
  const until = new Date(`${year}-${month}-${day}T${hours}:${minutes}:${seconds}Z`)
  return Number.isNaN(until.getTime()) ? undefined : until
}

function parse(rule: Pick<RecurringRule, 'rrule' | 'dtstart'>) {
  const parts = rule.rrule
    .replace(/^RRULE:/i, '')
    .split(';')
    .map(part => part.trim().toUpperCase())
  const valueOf = (name: string) =>
    parts.find(part => part.startsWith(`${name}=`))?.slice(name.length + 1)
  const frequency = valueOf('FREQ') || 'DAILY'
  if (!FREQUENCIES.includes(frequency)) return undefined
  const kept = parts.filter(
    part => KEPT_PARTS.includes(part.split('=')[0]!) && !/^INTERVAL=(?!0*[1-9]\d*$)/.test(part),
  )
  try {
    const options = RRule.parseString([`FREQ=${frequency}`, ...kept].join(';'))
    const until = untilOf(valueOf('UNTIL') ?? '')
    const dtstart = new Date(rule.dtstart.length > 10 ? `${rule.dtstart}Z` : rule.dtstart)
    return new RRule({...options, dtstart, ...(until && {until})}, true)
  } catch {
    return undefined
  }
}

/**
 * The package looks for the next occurrence until the year 9999, which takes it seconds when a rule never
 * comes true. The calendar repeats every 400 years, so the question is asked shortly before that year.
 */
function hasAnyOccurrence({origOptions}: InstanceType<typeof RRule>) {
  const start = origOptions.dtstart!
  const eras = Math.floor((9900 - start.getUTCFullYear()) / 400)
  const dtstart = new Date(start.getTime() + eras * 146_097 * DAY)
  const endless = new RRule({...origOptions, dtstart, until: null, count: null}, true)
  return endless.after(dtstart, true) !== null
}

export function isValidRule(rule: Pick<RecurringRule, 'rrule' | 'dtstart'>) {
  const parsed = rule.dtstart >= FIRST_YEAR && rule.dtstart < LAST_YEAR ? parse(rule) : undefined
  return parsed !== undefined && hasAnyOccurrence(parsed)
}

/** A start given as an instant, or without seconds, in the form that a rule keeps; nothing for other texts. */
export function seriesStart(text: string, timeZone: string) {
  const given = text.trim()
  if (isLocalDay(given)) return given
  const isWallTime = /^\d{4}-\d{2}-\d{2}T\d{2}:\d{2}(:\d{2}(\.\d+)?)?$/.test(given)
  const time = Date.parse(isWallTime ? `${given}Z` : given)
  if (Number.isNaN(time)) return undefined
  return isoOf(isWallTime ? time : wallTimeOf(timeZone, time)).slice(0, 19)
}

const lastOccurrenceCache = new Map<string, Date | undefined>()

/** The last turn of a rule that counts them; nothing when it's endless, as far as anybody plans. */
function getLastOccurrence(rule: InstanceType<typeof RRule>) {
  const {count, dtstart} = rule.origOptions
  const key = rule.toString()
  if (!lastOccurrenceCache.has(key)) {
    const turns = rule.between(dtstart!, new Date(LAST_YEAR), true)
    if (lastOccurrenceCache.size >= EXPANSIONS_KEPT) lastOccurrenceCache.clear()
    lastOccurrenceCache.set(key, turns.length === count ? turns.at(-1) : undefined)
  }
  return lastOccurrenceCache.get(key)
}

/**
 * The package counts from the first day on, which takes it long for a rule of decades ago. The same rule
 * can begin shortly before the time in question, a whole number of its steps later.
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
    // A day more on both sides, because the zone may be ahead of UTC or behind it.
    const parsed = parse(rule)
    const wallTimes = parsed
      ? advanceRuleStart(parsed, from - DAY).between(new Date(from - DAY), new Date(to + DAY), true)
      : []
    instants = wallTimes
      .map(wallTime => instantOf(rule.timezone, wallTime.getTime()))
      .filter(instant => instant >= from && instant <= to)
      .map(isoOf)
    if (expansions.size >= EXPANSIONS_KEPT) expansions.clear()
    expansions.set(key, instants)
  }
  return instants
}

/**
 * The instants from `from` to `to`, both included, without those left out. What is left out is a day of
 * the series: it stays left out when the whole series moves to another hour.
 */
export function occurrencesBetween(rule: RecurringRule, from: number, to: number) {
  const instants = expand(rule, from, to)
  if (rule.exDates.length === 0) return instants
  const leftOut = new Set(
    rule.exDates.map(text => (isLocalDay(text) ? text : localDay(rule.timezone, Date.parse(text)))),
  )
  return instants.filter(instant => !leftOut.has(localDay(rule.timezone, Date.parse(instant))))
}

export const isOccurrence = (rule: RecurringRule, instant: string) => {
  const time = Date.parse(instant)
  return occurrencesBetween(rule, time, time).length > 0
}

/** The next day of a simple repeat after `day` that isn't before `earliest`; nothing once it has ended. */
export function nextSimpleDay(recurrence: SimpleRecurrence, day: string, earliest: string) {
  const frequency = recurrence.frequency.toUpperCase()
  const rule = parse({rrule: `FREQ=${frequency}`, dtstart: day})
  const dayAfter = dayOf(Date.parse(day) + DAY)
  const next = rule?.after(new Date(dayAfter > earliest ? dayAfter : earliest), true)
  if (!next) return undefined
  const nextDay = dayOf(next.getTime())
  return recurrence.until && nextDay > recurrence.until ? undefined : nextDay
}
