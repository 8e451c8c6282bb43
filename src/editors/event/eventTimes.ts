import {scheduleReminders} from '@/data/recurrence/reminderTimes'
import type {Reminder} from '@/data/types'
import {getMinuteOfDay, minutesToTime} from '@/i18n/clockTimes'
import {isSameDay} from '@/i18n/dates'
import {MINUTE_MS} from '@/i18n/units'
import {isBeforeLocalCalendarDay, moveDateToLocalCalendarDay} from '../recurrenceUi'

export const EVENT_TIME_STEP_MINUTES = 15

export const toClockTime = (date: Date): string => minutesToTime(getMinuteOfDay(date))

export function roundUpToMinuteStep(instant: Date, minutes = EVENT_TIME_STEP_MINUTES): Date {
  const step = Math.max(1, minutes) * MINUTE_MS
  return new Date(Math.ceil(instant.getTime() / step) * step)
}

/** Returns the default start of a new event: the time in `day`, or the next quarter of an hour. */
export function getSuggestedEventStart(day: Date, now: Date = new Date()): Date {
  if (getMinuteOfDay(day) > 0) {
    const start = new Date(day)
    start.setSeconds(0, 0)
    return start
  }
  const soon = roundUpToMinuteStep(now)
  // After 23:45 the next quarter of an hour is tomorrow.
  if (isSameDay(day, now) && !isSameDay(soon, now)) return soon
  return moveDateToLocalCalendarDay(soon, day)
}

// Where a repeat starts

/** Only a recurrence that is created or edited must start today or later. */
export const shouldNormalizeEventRecurrenceStart = ({
  hasRecurrence,
  isEditMode,
  isSeriesOccurrence,
  seriesEditMode,
}: {
  hasRecurrence: boolean
  isEditMode: boolean
  isSeriesOccurrence: boolean
  seriesEditMode: boolean
}): boolean => hasRecurrence && (!isEditMode || (isSeriesOccurrence && seriesEditMode))

export const moveEventToLocalCalendarDay = moveDateToLocalCalendarDay

export const normalizeEventRecurrenceStartDate = (date: Date, now: Date = new Date()): Date =>
  isBeforeLocalCalendarDay(date, now) ? moveEventToLocalCalendarDay(date, now) : date

// Reminders

/** Returns the reminders to save: one of each kind, no two at the same time. */
export function prepareEventReminders(
  reminders: readonly Reminder[],
  start: Date,
  hasTime: boolean,
): Reminder[] {
  const taken: Reminder[] = []
  for (const reminder of scheduleReminders(reminders, {date: start, dateHasTime: hasTime})) {
    const {kind, remindAt} = reminder
    if (!kind || !remindAt) continue
    if (taken.every(other => other.kind !== kind && other.remindAt !== remindAt)) {
      taken.push(reminder)
    }
  }
  return taken
}
