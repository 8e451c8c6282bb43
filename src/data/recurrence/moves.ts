/**
 * Computes the recurrence rule after the user moves one occurrence of a series and all others with it. Days
 * are integers as in expand.ts, in the time zone of the rule.
 */
import type {RecurringRule} from '@/data/types'
import {DAY_MS} from '@/i18n/units'
import {toCalendarDay, toDayNumber, matchingDays, parseRule, getWeekdayIndex} from './expand'
import {isLocalDateInput} from './time'
import {dayOf, convertWallTimeToDate, moveRuleDay, shiftRuleDays, getWallTimeInZone} from './zones'

/** The position of an occurrence: its day on this device and its start in the series' time zone. */
export interface OccurrencePosition {
  shown: string
  /** "YYYY-MM-DDTHH:MM:SS" in the series' time zone, or only the day. */
  start: string
}

interface SeriesMove {
  from: OccurrencePosition
  to: OccurrencePosition
  /** The day of the first occurrence to move. Without it all are moved, past ones included. */
  since?: string
  /** The earliest day, in the device's zone, on which the moved series may begin. */
  earliest?: string
}

/** The longest gap between two occurrences in days: 29 February can be missing for eight years. */
const LONGEST_PAUSE = 9 * 366

const toNumber = (day: string) => Date.parse(dayOf(day)) / DAY_MS
const toText = (day: number) => new Date(day * DAY_MS).toISOString().slice(0, 'YYYY-MM-DD'.length)
const monthOf = (day: number) => toCalendarDay(day).year * 12 + toCalendarDay(day).month

type Parsed = ReturnType<typeof parseRule>

/** Returns the rule's first day on or after `from`, or `from` itself when there is none. */
export function findFirstRuleDay(rrule: string, start: string, from: string = start): string {
  const [begin, earliest] = [toNumber(start), toNumber(from)]
  const days = matchingDays(parseRule(rrule), begin, earliest, earliest + LONGEST_PAUSE)
  for (const day of days) if (day >= earliest) return toText(day)
  return dayOf(from)
}

/** True for rules that can be moved on the device. The service handles rules such as "the first Monday". */
const isMovable = ({rrule}: RecurringRule, {frequency}: Parsed) =>
  !/BYSETPOS|BYWEEKNO|BYYEARDAY/i.test(rrule) &&
  (frequency === 'WEEKLY' || !/BYDAY/i.test(rrule)) &&
  ['DAILY', 'WEEKLY', 'MONTHLY', 'YEARLY'].includes(frequency)

/**
 * Returns a function that maps each day of the rule to its new day. In a series without an end, moving by
 * whole intervals changes nothing, so only the remainder counts.
 */
function createDayMapper(parsed: Parsed, {from, to}: SeriesMove, isRuleChanged: boolean) {
  const {frequency, interval, weekdays} = parsed
  const [old, now] = [toNumber(from.start), toNumber(to.start)]
  const isEndless = parsed.count === Infinity && !parsed.until
  const within = (distance: number, round: number) => (isEndless ? distance % round : distance)
  // A new time can be on another day in the series' time zone. That shifts all days of the rule.
  const zoneShift = now - toNumber(to.shown) - (old - toNumber(from.shown))

  if (frequency === 'DAILY' || (frequency === 'WEEKLY' && weekdays.length <= 1)) {
    const round = frequency === 'DAILY' ? interval : 7 * interval
    const distance = zoneShift + within(now - old - zoneShift, round)
    return (day: number) => day + distance
  }
  if (frequency === 'WEEKLY') {
    const distance = isRuleChanged ? (now - old - zoneShift) % 7 : 0
    return (day: number) =>
      day + zoneShift + (getWeekdayIndex(day) === getWeekdayIndex(old) ? distance : 0)
  }
  const months = within(
    monthOf(now) - monthOf(old),
    frequency === 'YEARLY' ? 12 * interval : interval,
  )
  return (day: number) => {
    const {year, month, day: date} = toCalendarDay(day)
    const first = toDayNumber(year, month + months, 1)
    const length = toDayNumber(year, month + months + 1, 1) - first
    const moved = date === toCalendarDay(old).day ? toCalendarDay(now).day : date
    return first + Math.min(moved, length) - 1
  }
}

/**
 * Returns the last day on which the rule can have an occurrence. When UNTIL has a time before the
 * occurrence's time, that is the day before.
 */
function getLastDay({rrule, dtstart}: RecurringRule): number | null {
  const until = /UNTIL=(\d{4})-?(\d\d)-?(\d\d)(?:T(\d\d):?(\d\d))?/i.exec(rrule)
  if (!until) return null
  const [, year, month, day, hours, minutes] = until
  const isOver = hours !== undefined && `${hours}:${minutes}` < dtstart.slice(11, 16)
  return toNumber(`${year}-${month}-${day}`) - (isOver ? 1 : 0)
}

export function moveSeries(rule: RecurringRule, move: SeriesMove): RecurringRule {
  const {from, to, since, earliest} = move
  const clock = to.start.slice('YYYY-MM-DD'.length)
  const parsed = parseRule(rule.rrule)
  if (!isMovable(rule, parsed)) return {...rule, dtstart: dayOf(since ?? rule.dtstart) + clock}

  const shown = shiftRuleDays(rule.rrule, dayOf(from.start), from.shown)
  const moved = moveRuleDay(shown, from.shown, to.shown)
  const rrule = shiftRuleDays(moved, to.shown, dayOf(to.start))
  const moveDay = createDayMapper(parsed, move, moved !== shown)

  const begin = toNumber(rule.dtstart)
  const first = since === undefined ? begin : toNumber(since)
  /** Days within one interval can change their order, so as many as one interval has are compared. */
  const round = Math.max(1, parsed.weekdays.length, parsed.monthDays.length)
  const end = getLastDay(rule)
  let pastCount = 0
  const movedDays: number[] = []
  let lastMovedDays: number[] = []
  for (const day of matchingDays(parsed, begin, begin, end ?? first + round * LONGEST_PAUSE)) {
    if (day < first) {
      pastCount += 1
      continue
    }
    if (movedDays.length < round) movedDays.push(moveDay(day))
    else if (end === null) break
    if (end !== null) lastMovedDays = [...lastMovedDays, moveDay(day)].slice(-round)
  }

  const start = toText(movedDays.length > 0 ? Math.min(...movedDays) : moveDay(first))
  const zoneDays = toNumber(to.start) - toNumber(to.shown)
  const earliestStart = earliest === undefined ? start : toText(toNumber(earliest) + zoneDays)
  const dayAfter = (day: string) => findFirstRuleDay(rrule, start, toText(toNumber(day) + 1))
  let dtstart = findFirstRuleDay(rrule, start)
  let until = lastMovedDays.length > 0 ? toText(Math.max(...lastMovedDays)) : null
  // Occurrences that would be in the past are appended at the end instead.
  while (dtstart < earliestStart) {
    dtstart = dayAfter(dtstart)
    until &&= dayAfter(until)
  }
  // When the rule already has the new weekday, the chosen day can be the first one after the end. Then the
  // series is extended by it.
  const chosen = dayOf(to.start)
  if (until && dayAfter(until) === chosen) until = chosen
  function countDays() {
    const count = Math.max(1, parsed.count - pastCount)
    const [start, end] = [toNumber(dtstart), toNumber(chosen)]
    const days = [...matchingDays(parseRule(rrule), start, start, end)]
    return days.length === count + 1 && days.at(-1) === end ? days.length : count
  }
  /** True for an excluded day to which the user has moved the occurrence: it is no longer excluded. */
  function isMoveTarget(text: string) {
    const day = excludedDay(rule, text)
    return day && dayOf(day) !== dayOf(from.start) && toText(moveDay(toNumber(day))) === chosen
  }
  return {
    ...rule,
    rrule: rrule
      // COUNT includes only the occurrences that remain.
      .replace(/COUNT=\d+/i, () => `COUNT=${countDays()}`)
      .replace(/UNTIL=[\d-]+(?:T[\d:.]+Z?)?/i, end =>
        until ? `UNTIL=${until.replaceAll('-', '')}` : end,
      ),
    dtstart: dtstart + clock,
    exDates: (rule.exDates ?? [])
      .filter(text => isEffectiveExclusion(rule, text) && !isMoveTarget(text))
      .map(text => moveExclusion(rule.timezone, text, moveDay, clock)),
  }
}

const excludedDay = ({timezone}: RecurringRule, text: string) =>
  isLocalDateInput(text) ? text : getWallTimeInZone(timezone, new Date(text))

/**
 * Returns whether an exclusion matches an occurrence of the rule. A device that doesn't know of a move yet
 * can exclude an old day. That exclusion must be dropped, or it would hide an occurrence that is moved there
 * later.
 */
function isEffectiveExclusion(rule: RecurringRule, text: string): boolean {
  const {rrule, dtstart} = rule
  const day = excludedDay(rule, text)
  // Keeps exclusions before the first occurrence: they matter again when the series gets an earlier start.
  return !day || day < dayOf(dtstart) || findFirstRuleDay(rrule, dtstart, day) === dayOf(day)
}

/** Moves an exclusion with its series, so that deleted occurrences stay deleted. */
function moveExclusion(
  timezone: string,
  text: string,
  moveDay: (day: number) => number,
  clock: string,
): string {
  if (isLocalDateInput(text)) return toText(moveDay(toNumber(text)))
  const zonedTime = getWallTimeInZone(timezone, new Date(text))
  if (!zonedTime) return text
  const day = toText(moveDay(toNumber(zonedTime)))
  return convertWallTimeToDate(timezone, day + (clock || 'T00:00:00')).toISOString()
}
