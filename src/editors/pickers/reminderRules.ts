import type {Reminder} from '@/data/types'
import {addMinutes, formatDate, formatTime, isSameLocalDay, toDate} from '@/i18n/dates'
import {taskEditorCopy} from '../copy'

export type ReminderKind = Reminder['kind']
export type RelativeReminderKind = Exclude<ReminderKind, 'absolute'>

const HOUR = 60
const DAY = 24 * HOUR
/** The hour from which "before" is counted for a date at midnight, because that usually has no time. */
const MORNING_HOUR = 9

/** Adds a reminder. It replaces the one of the same kind. */
export const withReminder = (reminders: readonly Reminder[], reminder: Reminder): Reminder[] =>
  reminders.some(({kind}) => kind === reminder.kind)
    ? reminders.map(old => (old.kind === reminder.kind ? {...old, ...reminder} : old))
    : [...reminders, reminder]

interface RelativeReminder {
  kind: RelativeReminderKind
  /** Time between the reminder and the record's start, in minutes; null if none is selected. */
  offset: number | null
  date?: Date | null
  dateHasTime: boolean
}

/** Returns when a relative reminder would fire, or null if that is unknown. */
export function getRelativeTargetDate(
  {kind, offset, date, dateHasTime}: RelativeReminder,
  now: Date,
): Date | null {
  if (offset === null) return null
  if (kind === 'after') return toDate(addMinutes(now, offset))
  if (!date || !dateHasTime) return null
  const base = new Date(date)
  if (base.getHours() === 0 && base.getMinutes() === 0) base.setHours(MORNING_HOUR, 0, 0, 0)
  return toDate(addMinutes(base, -offset))
}

/** Formats an offset in its largest whole unit: 90 minutes, but 25 hours for 1500 minutes. */
function formatOffset(kind: ReminderKind, offset: number): string {
  const copy = taskEditorCopy
  const [minutes, hours, days] =
    kind === 'before'
      ? [copy.beforeMinutes, copy.beforeHours, copy.beforeDays]
      : [copy.afterMinutes, copy.afterHours, copy.afterDays]
  if (offset < HOUR || offset % HOUR !== 0) return minutes(offset)
  return offset % DAY === 0 ? days(offset / DAY) : hours(offset / HOUR)
}

export function formatReminderValue({kind, remindAt, offsetMinutes}: Reminder): string {
  if (kind !== 'absolute') return formatOffset(kind, offsetMinutes ?? 0)
  return toDate(remindAt) ? `${formatDate(remindAt)}, ${formatTime(remindAt)}` : ''
}

/** Returns the text of the reminder chip, or an empty string without reminders. */
export function formatReminderDetail(reminders: readonly Reminder[] | null | undefined): string {
  const [first, ...others] = reminders ?? []
  if (!first) return ''
  const {remindAt} = first
  const text =
    (isSameLocalDay(remindAt) ? formatTime(remindAt) : formatDate(remindAt)) ||
    formatReminderValue(first)
  if (others.length === 0) return text
  return text ? `${text} +${others.length}` : `+${others.length + 1}`
}
