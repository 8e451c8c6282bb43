import {
  type ActivityDayKey,
  activityDayKey,
  type DateValue,
  formatDate,
  formatTime,
  relativeDayLabel,
} from '@/i18n/dates'

/** Returns a conversation's day group in the history and the label of its date. */
export function sessionDateMeta(
  updatedAt: DateValue,
  now = new Date(),
): {group: ActivityDayKey; label: string} {
  const group = activityDayKey(updatedAt, now)
  const time = formatTime(updatedAt)
  if (group === 'today') return {group, label: time}
  if (group === 'yesterday') return {group, label: `${relativeDayLabel(group)}, ${time}`}
  return {group, label: formatDate(updatedAt, {day: 'numeric', month: 'long'})}
}
