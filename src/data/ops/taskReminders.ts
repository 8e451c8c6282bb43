import {startOfDay} from '@/i18n/dates'
import {parseDateOrNull} from '../recurrence/time'
import type {Reminder, Task} from '../types'

/** As the service takes them. */
export const toReminderPayloads = (reminders: readonly Reminder[] | null | undefined): Reminder[] =>
  (reminders ?? [])
    .filter(({kind, remindAt}) => kind && remindAt)
    .map(({kind, remindAt, offsetMinutes, date}) => ({
      kind,
      remindAt,
      ...(offsetMinutes != null && {offsetMinutes}),
      ...(date && {date}),
    }))

/** A series' reminders are relative; those of one occurrence also need their time, which its own gives. */
export function remindersOfOccurrence(
  reminders: readonly Reminder[] | null | undefined,
  scheduledAt: string | null | undefined,
): Reminder[] {
  const start = parseDateOrNull(scheduledAt)
  return toReminderPayloads(
    reminders?.map(reminder => {
      const {kind, offsetMinutes} = reminder
      if (!start || kind === 'absolute' || offsetMinutes == null) return reminder
      const shift = (kind === 'after' ? offsetMinutes : -offsetMinutes) * 60_000
      const remindAt = new Date(start.getTime() + shift).toISOString()
      return {...reminder, remindAt, date: start.toISOString()}
    }),
  )
}

/** What a reminder "before" counts back from. */
const startOf = ({scheduledAt, deadline}: Partial<Task>) => parseDateOrNull(scheduledAt ?? deadline)

/**
 * Reminders before a task move with it; nothing when none has to. On a day without a time there is nothing
 * to count back from, so they keep their own time there.
 */
export function shiftRemindersWithTask(stored: Task, moved: Task): Reminder[] | undefined {
  const from = startOf(stored)?.getTime()
  const to = startOf(moved)?.getTime()
  const goesAlong = ({kind, offsetMinutes, remindAt}: Reminder) =>
    kind === 'before' && offsetMinutes != null && Boolean(remindAt)
  if (from === undefined || to === undefined || from === to) return undefined
  if (!stored.reminders?.some(goesAlong)) return undefined
  const hasTime = (moved.scheduledAt ? moved.scheduledHasTime : moved.deadlineHasTime) !== false
  const daysOn = startOfDay(new Date(to)).getTime() - startOfDay(new Date(from)).getTime()
  return toReminderPayloads(
    stored.reminders.map(reminder => {
      if (!goesAlong(reminder)) return reminder
      return {
        ...reminder,
        date: new Date(to).toISOString(),
        remindAt: new Date(
          hasTime
            ? to - reminder.offsetMinutes! * 60_000
            : parseDateOrNull(reminder.remindAt)!.getTime() + daysOn,
        ).toISOString(),
      }
    }),
  )
}
