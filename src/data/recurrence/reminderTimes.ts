/** Computes the times of "before" reminders, which are relative to the start of a task or event. */
import {addDays, addMinutes, daysBetween, safeDate} from '@/i18n/dates'
import {mapPreservingIdentity} from '../model/changes'
import type {CalendarEvent, Reminder, Task} from '../types'
import {normalizeEventDateForApi} from './events'

/** The start from which "before" reminders are computed. */
export interface ReminderBase {
  date: Date | null
  /** False for an all-day record. */
  dateHasTime: boolean
}

export function getTaskReminderBase(task: Partial<Task>): ReminderBase {
  const {scheduledAt, scheduledHasTime, deadline, deadlineHasTime} = task
  return {
    date: safeDate(scheduledAt ?? deadline),
    dateHasTime: (scheduledAt ? scheduledHasTime : deadlineHasTime) !== false,
  }
}

export function getEventReminderBase(event: Partial<CalendarEvent>): ReminderBase {
  const {date, start, allDay} = event
  const dateHasTime = !allDay && start !== '--:--'
  const startsAt = dateHasTime ? safeDate(start) : null
  // `start` may be only a clock time, which needs the date.
  return {
    date: startsAt ?? (date ? new Date(normalizeEventDateForApi(date, start, 0)) : null),
    dateHasTime,
  }
}

// Reminders from voice input can have a fixed time and no offset.
const isRelativeToStart = ({kind, offsetMinutes}: Reminder) =>
  kind === 'before' && typeof offsetMinutes === 'number'

/**
 * Recomputes the reminder times from the start. An all-day record has no start time, so its reminders stay
 * unchanged.
 */
export const scheduleReminders = (
  reminders: readonly Reminder[],
  {date, dateHasTime}: ReminderBase,
): Reminder[] =>
  mapPreservingIdentity(reminders as Reminder[], reminder =>
    date && dateHasTime && isRelativeToStart(reminder)
      ? {
          ...reminder,
          remindAt: addMinutes(date, -reminder.offsetMinutes!).toISOString(),
          date: date.toISOString(),
        }
      : reminder,
  )

/**
 * Moves the reminders with their record's start. Returns the same list when nothing changes. On an all-day
 * record they move by whole days and keep their clock time.
 */
export function moveReminders(
  reminders: readonly Reminder[],
  from: ReminderBase,
  to: ReminderBase,
): Reminder[] {
  const {date, dateHasTime} = to
  const isSame = from.date?.getTime() === date?.getTime() && from.dateHasTime === dateHasTime
  if (isSame || !date) return reminders as Reminder[]
  if (dateHasTime) return scheduleReminders(reminders, to)
  return mapPreservingIdentity(reminders as Reminder[], reminder => {
    const remindAt = isRelativeToStart(reminder) && safeDate(reminder.remindAt)
    const days = remindAt && daysBetween(from.date ?? remindAt, date)
    return days ? {...reminder, remindAt: addDays(remindAt, days).toISOString()} : reminder
  })
}

export type RecordWithReminders = Partial<Task> | Partial<CalendarEvent>

export const getReminderBase = (kind: 'task' | 'event', record: RecordWithReminders) =>
  kind === 'task'
    ? getTaskReminderBase(record as Partial<Task>)
    : getEventReminderBase(record as Partial<CalendarEvent>)

/** Adds the moved reminders to a change of the start, unless the change contains reminders itself. */
export function withMovedReminders<Change extends {reminders?: Reminder[] | null}>(
  kind: 'task' | 'event',
  change: Change,
  record: RecordWithReminders | undefined,
): Change {
  if (!record?.reminders || change.reminders) return change
  const from = getReminderBase(kind, record)
  const reminders = moveReminders(
    record.reminders,
    from,
    getReminderBase(kind, {...record, ...change}),
  )
  return reminders === record.reminders ? change : {...change, reminders}
}
