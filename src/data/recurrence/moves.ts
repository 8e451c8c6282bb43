/**
 * The rule of a series after one of its occurrences was moved, and all others with it. Days are counted as
 * in expand.ts, on the calendar of the rule's own zone.
 */
import type {RecurringRule} from '@/data/types'
import {DAY_MS} from '@/i18n/units'
import {calendarDay, dayNumber, matchingDays, parseRule, weekdayOf} from './expand'
import {isLocalDateInput} from './time'
import {dayOf, momentIn, moveRuleDay, shiftRuleDays, wallTimeIn} from './zones'

/** When an occurrence is: its day where the device shows it, and the start that a rule would have there. */
export interface OccurrencePosition {
  shown: string
  /** "YYYY-MM-DDTHH:MM:SS" on the series' clock, or a day alone. */
  start: string
}

interface SeriesMove {
  from: OccurrencePosition
  to: OccurrencePosition
  /** The day of the first occurrence that goes; without one all go, also those that are over. */
  since?: string
  /** The day, where the device shows it, on which the series may begin at the earliest. */
  earliest?: string
}

/** A rule may pause for years: 29 February. */
const LONGEST_PAUSE = 9 * 366

const toNumber = (day: string) => Date.parse(dayOf(day)) / DAY_MS
const toText = (day: number) => new Date(day * DAY_MS).toISOString().slice(0, 'YYYY-MM-DD'.length)
const monthOf = (day: number) => calendarDay(day).year * 12 + calendarDay(day).month

type Parsed = ReturnType<typeof parseRule>

/** The rule's first day from `from` on; `from` itself where there is none. */
export function findFirstRuleDay(rrule: string, start: string, from: string = start): string {
  const [begin, earliest] = [toNumber(start), toNumber(from)]
  const days = matchingDays(parseRule(rrule), begin, earliest, earliest + LONGEST_PAUSE)
  for (const day of days) if (day >= earliest) return toText(day)
  return dayOf(from)
}

/** "The first Monday" and the like are left to the service. */
const isPlain = ({rrule}: RecurringRule, {frequency}: Parsed) =>
  !/BYSETPOS|BYWEEKNO|BYYEARDAY/i.test(rrule) &&
  (frequency === 'WEEKLY' || !/BYDAY/i.test(rrule)) &&
  ['DAILY', 'WEEKLY', 'MONTHLY', 'YEARLY'].includes(frequency)

/**
 * Tells for each day of the rule where its occurrence goes. A series without an end can't go on later or
 * begin sooner by whole rounds: nothing of it would get lost, and nothing come of it.
 */
function createMove(parsed: Parsed, {from, to}: SeriesMove, isRuleChanged: boolean) {
  const {frequency, interval, weekdays} = parsed
  const [old, now] = [toNumber(from.start), toNumber(to.start)]
  const isEndless = parsed.count === Infinity && !parsed.until
  const within = (distance: number, round: number) => (isEndless ? distance % round : distance)
  // Another hour can lie on another day of the series' zone, and takes all of its days along.
  const turn = now - toNumber(to.shown) - (old - toNumber(from.shown))

  if (frequency === 'DAILY' || (frequency === 'WEEKLY' && weekdays.length <= 1)) {
    const round = frequency === 'DAILY' ? interval : 7 * interval
    const distance = turn + within(now - old - turn, round)
    return (day: number) => day + distance
  }
  if (frequency === 'WEEKLY') {
    const distance = isRuleChanged ? (now - old - turn) % 7 : 0
    return (day: number) => day + turn + (weekdayOf(day) === weekdayOf(old) ? distance : 0)
  }
  const months = within(
    monthOf(now) - monthOf(old),
    frequency === 'YEARLY' ? 12 * interval : interval,
  )
  return (day: number) => {
    const {year, month, day: date} = calendarDay(day)
    const first = dayNumber(year, month + months, 1)
    const length = dayNumber(year, month + months + 1, 1) - first
    const moved = date === calendarDay(old).day ? calendarDay(now).day : date
    return first + Math.min(moved, length) - 1
  }
}

/** The last day on which the rule can have an occurrence; on it, one after the end's time doesn't count. */
function lastDay({rrule, dtstart}: RecurringRule): number | null {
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
  if (!isPlain(rule, parsed)) return {...rule, dtstart: dayOf(since ?? rule.dtstart) + clock}

  const shown = shiftRuleDays(rule.rrule, dayOf(from.start), from.shown)
  const moved = moveRuleDay(shown, from.shown, to.shown)
  const rrule = shiftRuleDays(moved, to.shown, dayOf(to.start))
  const goesTo = createMove(parsed, move, moved !== shown)

  const begin = toNumber(rule.dtstart)
  const first = since === undefined ? begin : toNumber(since)
  /** Of the rule's days those of one round may change places. */
  const round = Math.max(1, parsed.weekdays.length, parsed.monthDays.length)
  const end = lastDay(rule)
  let over = 0
  const going: number[] = []
  let last: number[] = []
  for (const day of matchingDays(parsed, begin, begin, end ?? first + round * LONGEST_PAUSE)) {
    if (day < first) {
      over += 1
      continue
    }
    if (going.length < round) going.push(goesTo(day))
    else if (end === null) break
    if (end !== null) last = [...last, goesTo(day)].slice(-round)
  }

  const start = toText(going.length > 0 ? Math.min(...going) : goesTo(first))
  const ahead = toNumber(to.start) - toNumber(to.shown)
  const soonest = earliest === undefined ? start : toText(toNumber(earliest) + ahead)
  const dayAfter = (day: string) => findFirstRuleDay(rrule, start, toText(toNumber(day) + 1))
  let dtstart = findFirstRuleDay(rrule, start)
  let until = last.length > 0 ? toText(Math.max(...last)) : null
  // What would lie in the past comes at the end instead.
  while (dtstart < soonest) {
    dtstart = dayAfter(dtstart)
    until &&= dayAfter(until)
  }
  // On a weekday that the rule has already, the chosen one can be the first beyond its end.
  const chosen = dayOf(to.start)
  if (until && dayAfter(until) === chosen) until = chosen
  function countDays() {
    const count = Math.max(1, parsed.count - over)
    const [start, end] = [toNumber(dtstart), toNumber(chosen)]
    const days = [...matchingDays(parseRule(rrule), start, start, end)]
    return days.length === count + 1 && days.at(-1) === end ? days.length : count
  }
  /** Whoever moves one onto another that was left out wants it there. */
  function isReplaced(text: string) {
    const day = excludedDay(rule, text)
    return day && dayOf(day) !== dayOf(from.start) && toText(goesTo(toNumber(day))) === chosen
  }
  return {
    ...rule,
    rrule: rrule
      // A limit counts what is still to come.
      .replace(/COUNT=\d+/i, () => `COUNT=${countDays()}`)
      .replace(/UNTIL=[\d-]+(?:T[\d:.]+Z?)?/i, end =>
        until ? `UNTIL=${until.replaceAll('-', '')}` : end,
      ),
    dtstart: dtstart + clock,
    exDates: (rule.exDates ?? [])
      .filter(text => isLeftOut(rule, text) && !isReplaced(text))
      .map(text => moveExcluded(rule.timezone, text, goesTo, clock)),
  }
}

const excludedDay = ({timezone}: RecurringRule, text: string) =>
  isLocalDateInput(text) ? text : wallTimeIn(timezone, new Date(text))

/**
 * A device that hasn't heard of a move yet deletes an occurrence on its old day. Where none stands on that
 * day any more, nothing was left out, and one that moves there later has to stay.
 */
function isLeftOut(rule: RecurringRule, text: string): boolean {
  const {rrule, dtstart} = rule
  const day = excludedDay(rule, text)
  // A series that gets an earlier start would bring back what was deleted before this one.
  return !day || day < dayOf(dtstart) || findFirstRuleDay(rrule, dtstart, day) === dayOf(day)
}

/** What was deleted stays deleted when it would stand now. */
function moveExcluded(
  timezone: string,
  text: string,
  goesTo: (day: number) => number,
  clock: string,
): string {
  if (isLocalDateInput(text)) return toText(goesTo(toNumber(text)))
  const there = wallTimeIn(timezone, new Date(text))
  if (!there) return text
  const day = toText(goesTo(toNumber(there)))
  return momentIn(timezone, day + (clock || 'T00:00:00')).toISOString()
}
