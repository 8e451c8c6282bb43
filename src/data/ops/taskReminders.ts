import {parseDateOrNull} from '../recurrence/time'
import type {Reminder} from '../types'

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
