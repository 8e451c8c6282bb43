import {parseDateOrNull} from '../recurrence/time'
import type {Reminder} from '../types'

/** Converts reminders to the request format. */
export const toReminderPayloads = (reminders: readonly Reminder[] | null | undefined): Reminder[] =>
  (reminders ?? [])
    .filter(({kind, remindAt}) => kind && remindAt)
    .map(({kind, remindAt, offsetMinutes, date}) => ({
      kind,
      remindAt,
      ...(offsetMinutes != null && {offsetMinutes}),
      ...(date && {date}),
    }))

/** Computes the times of an occurrence's reminders from its start. Those of a series are relative. */
export function getOccurrenceReminders(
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
