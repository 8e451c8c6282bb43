import {type CalendarTaskItem, getTaskCalendarAnchor} from '@/data/calendar/items'
import type {Task} from '@/data/types'
import {getTimeInput} from '@/i18n/clockTimes'
import {daysBetween, formatDate, formatRelativeDay, safeDate, startOfDay} from '@/i18n/dates'
import {formatDuration} from '@/i18n/durations'
import {calendarScreenCopy} from '../copy'

/** Returns "today" or "tomorrow", the number of days since a past day, or the date. */
function getDayLabel(date: Date | null, now: Date): string {
  if (!date) return calendarScreenCopy.due
  const days = daysBetween(date, now)
  if (days > 0) return calendarScreenCopy.daysShort(days)
  return formatRelativeDay(date, {now, keys: ['today', 'tomorrow']}) ?? formatDate(date)
}

export const getDurationLabel = (minutes: number | null | undefined): string | null =>
  minutes && minutes > 0 ? formatDuration(minutes) : null

/** Returns the day and time shown on a task's card. */
export function getTaskDateLabels({raw: task}: CalendarTaskItem, now: Date) {
  const date = safeDate(task.scheduledAt) ?? safeDate(task.deadline)
  const hasTime = getTaskCalendarAnchor(task)?.hasTime ?? false
  return {
    day: getDayLabel(date, now),
    time: date && hasTime ? getTimeInput(date) : null,
    // A task from earlier today isn't overdue yet.
    isOverdue: date !== null && date < startOfDay(now),
  }
}

export function getCompletedDayLabel({completedAt}: Task, now: Date): string {
  const date = safeDate(completedAt)
  return date ? getDayLabel(date, now) : calendarScreenCopy.done
}
