/**
 * Converts the dates of tasks without a time. Such a date must be the same day for all users, but the service
 * stores it as an instant, which can be another day in another time zone. So only these functions may convert
 * it.
 */
import {isSameDay, safeDate, startOfDay} from '@/i18n/dates'
import {getTaskRecurringValue} from './rules'
import {dayOf, getWallTimeInZone} from './zones'
import {type Task, TaskStatus} from '../types'

type DatedTask = Partial<
  Pick<
    Task,
    | 'scheduledAt'
    | 'scheduledHasTime'
    | 'deadline'
    | 'deadlineHasTime'
    | 'seriesId'
    | 'recurring'
    | 'series'
  >
>

/** 10:00 UTC is on the same day in all zones from UTC−10 to UTC+13:45. */
const DATE_ONLY_UTC_HOUR = 10

/** Encodes the local day of `date`, without its time, as an instant that is on the same day in most time zones. */
export function encodeDateOnly(date: Date): string {
  const [year, month, day] = [date.getFullYear(), date.getMonth(), date.getDate()]
  const utcMoment = new Date(Date.UTC(year, month, day, DATE_ONLY_UTC_HOUR))
  return (isSameDay(utcMoment, date) ? utcMoment : new Date(year, month, day, 12)).toISOString()
}

/**
 * Returns a task's date for display and sorting. A date without a time is returned as local midnight. For an
 * occurrence the service stores midnight in the series' time zone.
 */
export function readTaskDate(task: DatedTask, name: 'scheduledAt' | 'deadline'): Date | null {
  const moment = safeDate(task[name])
  if (!moment || task[name === 'scheduledAt' ? 'scheduledHasTime' : 'deadlineHasTime'])
    return moment
  const midnight = startOfDay(moment)
  // Fast path: most devices are in the time zone of their series.
  if (!task.seriesId || midnight.getTime() === moment.getTime()) return midnight
  const zone = getTaskRecurringValue(task as Partial<Task>)?.timezone
  const zonedTime = zone && getWallTimeInZone(zone, moment)
  return zonedTime ? safeDate(dayOf(zonedTime)) : midnight
}

/** Returns the planned date, or the deadline when there is none. */
export const readTaskMoment = (task: DatedTask): Date | null =>
  readTaskDate(task, task.scheduledAt ? 'scheduledAt' : 'deadline')

/** Returns the change with its dates without a time encoded for the service. */
export function encodeDateOnlyFields<Fields extends DatedTask>(
  change: Fields,
  stored?: DatedTask,
): Fields {
  const {scheduledHasTime, deadlineHasTime} = {...stored, ...change}
  const [scheduledAt, deadline] = [safeDate(change.scheduledAt), safeDate(change.deadline)]
  return {
    ...change,
    ...(scheduledAt && !scheduledHasTime && {scheduledAt: encodeDateOnly(scheduledAt)}),
    ...(deadline && !deadlineHasTime && {deadline: encodeDateOnly(deadline)}),
  }
}

/**
 * Returns the status that the service will derive from the date, so that the task moves to its new group
 * before the change is confirmed.
 */
export function getStatusForDate(scheduledAt: string | null | undefined, now: Date): TaskStatus {
  const date = safeDate(scheduledAt)
  if (!date) return TaskStatus.Inbox
  return startOfDay(date) > startOfDay(now) ? TaskStatus.Upcoming : TaskStatus.Today
}
