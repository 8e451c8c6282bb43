import {addMinutes, formatDate, formatTime, isSameLocalDay, toDate} from '@/i18n/dates'
import {taskEditorCopy} from '../copy'
import type {Reminder} from '../types'

export type ReminderKind = Reminder['kind']
export type RelativeReminderKind = Exclude<ReminderKind, 'absolute'>

const HOUR = 60
const DAY = 24 * HOUR
/** What "before" counts from for an item at midnight, which mostly is one without a time. */
const MORNING_HOUR = 9

/** There is one reminder of each kind: it takes the place of the one before. */
export const withReminder = (reminders: readonly Reminder[], reminder: Reminder): Reminder[] =>
  reminders.some(({kind}) => kind === reminder.kind)
    ? reminders.map(old => (old.kind === reminder.kind ? {...old, ...reminder} : old))
    : [...reminders, reminder]

interface RelativeReminder {
  kind: RelativeReminderKind
  /** In minutes; null while none is chosen. */
  offset: number | null
  date?: Date | null
  dateHasTime: boolean
}

/** When a reminder chosen by its distance would fire; null when that can't be told. */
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

/** A distance in its largest whole unit: 90 minutes stay minutes, 1500 are 25 hours. */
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

/** What the reminder chip says; empty without a reminder. */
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
