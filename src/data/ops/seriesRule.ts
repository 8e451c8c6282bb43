/**
 * Computes the new recurrence rule of a series after one of its occurrences was edited for the whole series.
 */
import {isSameDay, toLocalDateInput, toLocalDateTimeSeconds} from '@/i18n/dates'
import {getDeviceTimeZone} from '@/i18n/locale'
import {findFirstRuleDay, moveSeries, type OccurrencePosition} from '../recurrence/moves'
import {normalizeInstant, parseDateOrNull} from '../recurrence/time'
import {
  dayOf,
  convertRuleFromDeviceZone,
  convertWallTimeToDate,
  getWallTimeInZone,
} from '../recurrence/zones'
import type {CalendarEvent, RecurringRule, Task} from '../types'
import type {SeriesAdapter} from './seriesAdapters'
import type {RemoteSeries} from './seriesClient'

export interface SeriesEdit<Item> {
  change: Partial<Item>
  /** The edited occurrence before the change. */
  opened: Item | undefined
  /** The new start; null if it wasn't changed. */
  start: Date | null
  startsOn: string
  isAllDay: boolean
  isOtherDay: boolean
  /** The device's time zone at the time of the edit. It can change before the response arrives. */
  zone: string
}

const clockOf = (start: string) => start.slice('YYYY-MM-DD'.length)

/**
 * Captures the edit at once, because its times refer to the current time zone. `shownAt` is the date that the
 * editor showed before: for an overdue occurrence, today.
 */
export function readSeriesEdit<Item extends Task | CalendarEvent>(
  adapter: SeriesAdapter<Item>,
  change: Partial<Item>,
  opened: Item | undefined,
  shownAt: Date | null | undefined,
  now: number,
): SeriesEdit<Item> {
  const start = adapter.getStart(change, now)
  const before = shownAt ?? (opened && adapter.getStart(opened, now))
  return {
    change,
    opened,
    start,
    startsOn: start ? toLocalDateInput(start) : '',
    isAllDay:
      start !== null &&
      adapter.isAllDay({...opened, ...change}) &&
      clockOf(toLocalDateTimeSeconds(start)) === 'T00:00:00',
    isOtherDay: !start || !before || !isSameDay(before, start),
    zone: getDeviceTimeZone(),
  }
}

/** Applies the edit to `rule`, the service's current recurrence rule. */
export function applyEditToSeriesRule<Item extends Task | CalendarEvent>(
  adapter: SeriesAdapter<Item>,
  rule: RecurringRule,
  {occurrences}: RemoteSeries<Item>,
  {change, opened, start, startsOn, isAllDay, isOtherDay, zone}: SeriesEdit<Item>,
  now: Date,
): RecurringRule {
  const {allDayTime, keepsPast} = adapter
  const {timezone, dtstart} = rule
  // Choosing the current rule again must not remove the overdue occurrences.
  const chosenRule = change.recurring?.rrule === rule.rrule ? null : change.recurring
  if (!start && !chosenRule) return rule

  const sample = occurrences[0] ?? opened
  const wasAllDay = clockOf(dtstart) === allDayTime && (!sample || adapter.isAllDay(sample))
  const willBeAllDay = start ? isAllDay : wasAllDay

  const timeIn = (place: string, moment: Date) =>
    getWallTimeInZone(place, moment) ?? toLocalDateTimeSeconds(moment)
  const wallTime = (moment: Date) => timeIn(timezone, moment)
  /** All-day occurrences use the days of the series' time zone. */
  const getPosition = (moment: Date): OccurrencePosition => ({
    shown: dayOf(wasAllDay ? wallTime(moment) : timeIn(zone, moment)),
    start: wallTime(moment),
  })

  const today = dayOf(timeIn(zone, now))
  const isUpcoming = (moment: Date) => getPosition(moment).shown >= today
  /** Occurrences from today on, without completed ones. */
  const upcoming = occurrences
    .filter(item => !('completedAt' in item && item.completedAt))
    .flatMap(({occurrenceAt}) => parseDateOrNull(normalizeInstant(occurrenceAt)) ?? [])
    .filter(isUpcoming)
    .sort((one, other) => one.getTime() - other.getTime())
  const openedAt = parseDateOrNull(normalizeInstant(change.occurrenceAt ?? opened?.occurrenceAt))
  const next = upcoming[0] ?? openedAt ?? start ?? now

  if (chosenRule) {
    // A rule with a COUNT starts at the next occurrence, so that past ones don't use up the count.
    const isFromStart = keepsPast && !/COUNT=/i.test(chosenRule.rrule)
    const first = isFromStart
      ? convertWallTimeToDate(timezone, dayOf(dtstart) + (clockOf(dtstart) || 'T00:00:00'))
      : next
    const days = [getPosition(first).shown, ...(start ? [startsOn] : [])].sort()
    const clock = willBeAllDay ? allDayTime : clockOf(timeIn(zone, start ?? next))
    const begin = findFirstRuleDay(chosenRule.rrule, days[0]!) + clock
    const local = {...chosenRule, dtstart: begin, exDates: rule.exDates}
    return willBeAllDay ? local : convertRuleFromDeviceZone(local, zone)
  }

  // If the opened occurrence is no longer part of the rule, because it or the series was moved, the nearest
  // one is used instead.
  const isOnRule = (moment: Date) => {
    const day = dayOf(getPosition(moment).start)
    return findFirstRuleDay(rule.rrule, dtstart, day) === day
  }
  const targetMoment = openedAt ?? start!
  const getDistance = (moment: Date) => Math.abs(moment.getTime() - targetMoment.getTime())
  const nearest = upcoming
    .filter(isOnRule)
    .sort((one, other) => getDistance(one) - getDistance(other))[0]
  const from = getPosition((openedAt && isOnRule(openedAt) ? openedAt : nearest) ?? next)
  const shown = isOtherDay ? startsOn : from.shown
  const moment = convertWallTimeToDate(zone, shown + clockOf(timeIn(zone, start!)))
  return moveSeries(rule, {
    from,
    to: {shown, start: willBeAllDay ? shown + allDayTime : wallTime(moment)},
    ...(!keepsPast && {since: getPosition(next).start, earliest: today}),
  })
}
