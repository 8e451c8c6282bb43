/** Reminders "before" a task or an event fire at a distance from its start, so they move with it. */
import {addDays, addMinutes, daysBetween, safeDate} from '@/i18n/dates'
import {mapPreservingIdentity} from '../model/changes'
import type {CalendarEvent, Reminder, Task} from '../types'
import {normalizeEventDateForApi} from './events'

/** The start that reminders count back from. */
export interface ReminderBase {
  date: Date | null
  /** False for a whole day. */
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
  // The start may be a clock time, which only the date makes a moment.
  return {
    date: startsAt ?? (date ? new Date(normalizeEventDateForApi(date, start, 0)) : null),
    dateHasTime,
  }
}

// A dictated reminder can have a moment without an offset.
const countsFromStart = ({kind, offsetMinutes}: Reminder) =>
  kind === 'before' && typeof offsetMinutes === 'number'

/** The reminders with their moments counted back from that start; a whole day has none to count from. */
export const scheduleReminders = (
  reminders: readonly Reminder[],
  {date, dateHasTime}: ReminderBase,
): Reminder[] =>
  mapPreservingIdentity(reminders as Reminder[], reminder =>
    date && dateHasTime && countsFromStart(reminder)
      ? {
          ...reminder,
          remindAt: addMinutes(date, -reminder.offsetMinutes!).toISOString(),
          date: date.toISOString(),
        }
      : reminder,
  )

/**
 * The reminders of a record whose start moves: the same list when none moves with it. On a whole day they
 * move by days and keep their clock time.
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
    const remindAt = countsFromStart(reminder) && safeDate(reminder.remindAt)
    const days = remindAt && daysBetween(from.date ?? remindAt, date)
    return days ? {...reminder, remindAt: addDays(remindAt, days).toISOString()} : reminder
  })
}

export type RecordWithReminders = Partial<Task> | Partial<CalendarEvent>

export const getReminderBase = (kind: 'task' | 'event', record: RecordWithReminders) =>
  kind === 'task'
    ? getTaskReminderBase(record as Partial<Task>)
    : getEventReminderBase(record as Partial<CalendarEvent>)

/** The change with the reminders of `record` when it moves them, unless it has its own. */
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
