/** The rule that a whole series gets by what its editor did to one of its occurrences. */
import {isSameDay, toLocalDateInput, toLocalDateTimeSeconds} from '@/i18n/dates'
import {getDeviceTimeZone} from '@/i18n/locale'
import {findFirstRuleDay, moveSeries, type OccurrencePosition} from '../recurrence/moves'
import {normalizeInstant, parseDateOrNull} from '../recurrence/time'
import {dayOf, convertRuleFromDeviceZone, momentIn, wallTimeIn} from '../recurrence/zones'
import type {CalendarEvent, RecurringRule, Task} from '../types'
import type {SeriesAdapter} from './seriesAdapters'
import type {RemoteSeries} from './seriesClient'

export interface SeriesEdit<Item> {
  change: Partial<Item>
  /** As this device held it when the change was made. */
  opened: Item | undefined
  /** Where it was moved to. */
  start: Date | null
  startsOn: string
  isWholeDay: boolean
  isOtherDay: boolean
  /** The device's, which may be elsewhere by the time the service answers. */
  zone: string
}

const clockOf = (start: string) => start.slice('YYYY-MM-DD'.length)

/**
 * Right when the change is made: what it says is meant for the clock and the calendar of here and now.
 * `shownAt` is where the editor showed the occurrence before; one that is overdue stands on today there.
 */
export function readSeriesEdit<Item extends Task | CalendarEvent>(
  kind: SeriesAdapter<Item>,
  change: Partial<Item>,
  opened: Item | undefined,
  shownAt: Date | null | undefined,
  now: number,
): SeriesEdit<Item> {
  const start = kind.getStart(change, now)
  const before = shownAt ?? (opened && kind.getStart(opened, now))
  return {
    change,
    opened,
    start,
    startsOn: start ? toLocalDateInput(start) : '',
    isWholeDay:
      start !== null &&
      kind.isWholeDay({...opened, ...change}) &&
      clockOf(toLocalDateTimeSeconds(start)) === 'T00:00:00',
    isOtherDay: !start || !before || !isSameDay(before, start),
    zone: getDeviceTimeZone(),
  }
}

/** `rule` is the one that the service has now. */
export function applyEditToSeriesRule<Item extends Task | CalendarEvent>(
  kind: SeriesAdapter<Item>,
  rule: RecurringRule,
  {occurrences}: RemoteSeries<Item>,
  {change, opened, start, startsOn, isWholeDay, isOtherDay, zone}: SeriesEdit<Item>,
  now: Date,
): RecurringRule {
  const {wholeDayClock, keepsPast} = kind
  const {timezone, dtstart} = rule
  const chosen = change.recurring
  if (!start && !chosen) return rule

  const known = occurrences[0] ?? opened
  const isWhole = clockOf(dtstart) === wholeDayClock && (!known || kind.isWholeDay(known))
  const willBeWhole = start ? isWholeDay : isWhole

  const timeIn = (place: string, moment: Date) =>
    wallTimeIn(place, moment) ?? toLocalDateTimeSeconds(moment)
  const wallTime = (moment: Date) => timeIn(timezone, moment)
  /** Whole days are days of the series' own calendar, wherever the device is. */
  const placeOf = (moment: Date): OccurrencePosition => ({
    shown: dayOf(isWhole ? wallTime(moment) : timeIn(zone, moment)),
    start: wallTime(moment),
  })

  const today = dayOf(timeIn(zone, now))
  const isComing = (moment: Date) => placeOf(moment).shown >= today
  /** From today on, without what is done. */
  const coming = occurrences
    .filter(item => !('completedAt' in item && item.completedAt))
    .flatMap(({occurrenceAt}) => parseDateOrNull(normalizeInstant(occurrenceAt)) ?? [])
    .filter(isComing)
    .sort((one, other) => one.getTime() - other.getTime())
  const openedAt = parseDateOrNull(normalizeInstant(change.occurrenceAt ?? opened?.occurrenceAt))
  const next = coming[0] ?? openedAt ?? start ?? now

  if (chosen) {
    // "Ten times" means from here on.
    const isFromStart = keepsPast && !/COUNT=/i.test(chosen.rrule)
    const first = isFromStart
      ? momentIn(timezone, dayOf(dtstart) + (clockOf(dtstart) || 'T00:00:00'))
      : next
    const days = [placeOf(first).shown, ...(start ? [startsOn] : [])].sort()
    const clock = willBeWhole ? wholeDayClock : clockOf(timeIn(zone, start ?? next))
    const begin = findFirstRuleDay(chosen.rrule, days[0]!) + clock
    const local = {...chosen, dtstart: begin, exDates: rule.exDates}
    return willBeWhole ? local : convertRuleFromDeviceZone(local, zone)
  }

  // The series may have been moved elsewhere since, or this one apart from it: then the nearest stands for it.
  const isOnRule = (moment: Date) => {
    const day = dayOf(placeOf(moment).start)
    return findFirstRuleDay(rule.rrule, dtstart, day) === day
  }
  const wanted = openedAt ?? start!
  const farness = (moment: Date) => Math.abs(moment.getTime() - wanted.getTime())
  const nearest = coming.filter(isOnRule).sort((one, other) => farness(one) - farness(other))[0]
  const from = placeOf((openedAt && isOnRule(openedAt) ? openedAt : nearest) ?? next)
  const shown = isOtherDay ? startsOn : from.shown
  const moment = momentIn(zone, shown + clockOf(timeIn(zone, start!)))
  return moveSeries(rule, {
    from,
    to: {shown, start: willBeWhole ? shown + wholeDayClock : wallTime(moment)},
    ...(!keepsPast && {since: placeOf(next).start, earliest: today}),
  })
}
