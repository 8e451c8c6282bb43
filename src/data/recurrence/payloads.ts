import type {RecurringRule, Reminder} from '@/data/types'
import {normalizeSeriesRrule} from './rules'
import {type DateOrTimestamp, createLocalDate, normalizeInstant} from './time'

/** Parts of request bodies that tasks and events share. */

type MaybeText = string | null | undefined

/** For a create: blank text is omitted. */
export const trimTextForCreate = (text: MaybeText): string | undefined => text?.trim() || undefined

/** For an update: blank text clears the field, and undefined leaves it unchanged. */
export const trimTextForUpdate = (text: MaybeText): string | null | undefined =>
  text === undefined ? undefined : text?.trim() || null

/**
 * Builds the recurrence part of a body. `dtstart` depends on the kind of record, so the caller computes it.
 */
export const buildRecurrenceBody = (
  rule: RecurringRule,
  dtstart: string,
): Required<RecurringRule> => ({
  rrule: normalizeSeriesRrule(rule.rrule),
  dtstart,
  timezone: rule.timezone,
  exDates: rule.exDates ?? [],
})

/** Adds one occurrence to the rule's exclusions. Null when the rule or the instant is invalid. */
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
/** 366 days minus a millisecond. */
const WINDOW_LENGTH_MS = 31_622_399_999

export interface CalendarWindow {
  from: Date
  to: Date
}

/** Returns the date range whose occurrences the device fetches: about half a year in both directions. */
export function getCalendarWindow(now: DateOrTimestamp): CalendarWindow {
  const day = new Date(now)
  const from = createLocalDate(day.getFullYear(), day.getMonth(), day.getDate() - WINDOW_DAYS_BACK)
  return {from, to: new Date(from.getTime() + WINDOW_LENGTH_MS)}
}

/** Builds the query for a window, or for the window around a given moment. */
export function buildCalendarWindowQuery(range: CalendarWindow | DateOrTimestamp): string {
  const {from, to} = typeof range === 'object' && 'from' in range ? range : getCalendarWindow(range)
  return `from=${encodeURIComponent(from.toISOString())}&to=${encodeURIComponent(to.toISOString())}`
}

/**
 * Returns the path of one occurrence. `occurrenceAt` must be normalized, so that each occurrence has only one
 * path.
 */
export const occurrencePath = (
  collection: 'events' | 'tasks',
  seriesId: string,
  occurrenceAt: string,
): string => `${seriesPath(collection, seriesId)}/occurrences/${encodeURIComponent(occurrenceAt)}`

export const seriesPath = (collection: 'events' | 'tasks', seriesId: string): string =>
  `/${collection}/series/${encodeURIComponent(seriesId)}`

/** Keeps the reminders that are relative to the start: a series can't have reminders at a fixed date. */
export const seriesReminders = (reminders: readonly Reminder[] | null | undefined) =>
  (reminders ?? [])
    .filter(
      ({kind, offsetMinutes}) =>
        (kind === 'before' || kind === 'after') && typeof offsetMinutes === 'number',
    )
    .map(({kind, offsetMinutes}) => ({kind, offsetMinutes}))
