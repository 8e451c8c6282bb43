import {type CalendarTaskItem, getTaskCalendarAnchor} from '@/data/calendar/items'
import type {Task} from '@/data/types'
import {getTimeInput} from '@/i18n/clockTimes'
import {daysBetween, formatDate, formatRelativeDay, safeDate, startOfDay} from '@/i18n/dates'
import {formatDuration} from '@/i18n/durations'
import {calendarScreenCopy} from '../copy'

/** Today and tomorrow by name, a day that is over by how long ago it was, others by their date. */
function getDayLabel(date: Date | null, now: Date): string {
  if (!date) return calendarScreenCopy.due
  const days = daysBetween(date, now)
  if (days > 0) return calendarScreenCopy.daysShort(days)
  return formatRelativeDay(date, {now, keys: ['today', 'tomorrow']}) ?? formatDate(date)
}

export const getDurationLabel = (minutes: number | null | undefined): string | null =>
  minutes && minutes > 0 ? formatDuration(minutes) : null

/** What a task's card says of its date. */
export function getTaskDateLabels({raw: task}: CalendarTaskItem, now: Date) {
  const date = safeDate(task.scheduledAt) ?? safeDate(task.deadline)
  const hasTime = getTaskCalendarAnchor(task)?.hasTime ?? false
  return {
    day: getDayLabel(date, now),
    time: date && hasTime ? getTimeInput(date) : null,
    // A task of this morning is still one of today.
    isOverdue: date !== null && date < startOfDay(now),
  }
}

export function getCompletedDayLabel({completedAt}: Task, now: Date): string {
  const date = safeDate(completedAt)
  return date ? getDayLabel(date, now) : calendarScreenCopy.done
}
