import type {RecurringRule, Reminder} from '@/data/types'
import {normalizeSeriesRrule} from './rules'
import {type DateOrTimestamp, localMoment, normalizeInstant} from './time'

/** What the request bodies of tasks and events have in common. */

type MaybeText = string | null | undefined

/** For a create: a blank text is left out. */
export const textForCreate = (text: MaybeText): string | undefined => text?.trim() || undefined

/** For a change: a blank text clears the field, an absent one leaves it alone. */
export const textForUpdate = (text: MaybeText): string | null | undefined =>
  text === undefined ? undefined : text?.trim() || null

/** The rule as it is sent, with the start that was worked out for the kind of record. */
export const recurrenceBody = (rule: RecurringRule, dtstart: string): Required<RecurringRule> => ({
  rrule: normalizeSeriesRrule(rule.rrule),
  dtstart,
  timezone: rule.timezone,
  exDates: rule.exDates ?? [],
})

/** The rule with one more occurrence left out; null when either is unusable. */
export function excludeOccurrence(
  rule: RecurringRule | null,
  occurrenceAt: unknown,
): RecurringRule | null {
  const instant = normalizeInstant(occurrenceAt)
  return rule && instant
    ? {...rule, exDates: [...new Set([...(rule.exDates ?? []), instant])]}
    : null
}

const WINDOW_DAYS_BACK = 180
/** 366 days less a millisecond. */
const WINDOW_LENGTH_MS = 31_622_399_999

export interface CalendarWindow {
  from: Date
  to: Date
}

/** The part of the calendar that the device asks for, about half a year each way. */
export function calendarWindow(now: DateOrTimestamp): CalendarWindow {
  const day = new Date(now)
  const from = localMoment(day.getFullYear(), day.getMonth(), day.getDate() - WINDOW_DAYS_BACK)
  return {from, to: new Date(from.getTime() + WINDOW_LENGTH_MS)}
}

/** For that window, or for the one around a moment. */
export function windowQuery(range: CalendarWindow | DateOrTimestamp): string {
  const {from, to} = typeof range === 'object' && 'from' in range ? range : calendarWindow(range)
  return `from=${encodeURIComponent(from.toISOString())}&to=${encodeURIComponent(to.toISOString())}`
}

/** The address of one occurrence; `occurrenceAt` in its normalized form, so that it has only one. */
export const occurrencePath = (
  collection: 'events' | 'tasks',
  seriesId: string,
  occurrenceAt: string,
): string => `${seriesPath(collection, seriesId)}/occurrences/${encodeURIComponent(occurrenceAt)}`

export const seriesPath = (collection: 'events' | 'tasks', seriesId: string): string =>
  `/${collection}/series/${encodeURIComponent(seriesId)}`

/** A series has only reminders that are relative to its occurrences. */
export const seriesReminders = (reminders: readonly Reminder[] | null | undefined) =>
  (reminders ?? [])
    .filter(
      ({kind, offsetMinutes}) =>
        (kind === 'before' || kind === 'after') && typeof offsetMinutes === 'number',
    )
    .map(({kind, offsetMinutes}) => ({kind, offsetMinutes}))
