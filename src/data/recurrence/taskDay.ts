/**
 * A task's day without a time is that day for everybody who sees it. It travels as an instant, though, and
 * an instant lies on another day elsewhere; so it is written and read here alone.
 */
import {isSameDay, safeDate, startOfDay} from '@/i18n/dates'
import {getTaskRecurringValue} from './rules'
import {dayOf, wallTimeIn} from './zones'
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

/** 10:00 in Greenwich is the same day from UTC−10 to UTC+13:45. */
const SHARED_HOUR = 10

/** The instant by which that day, as it is here, is kept. */
export function encodeDateOnly(date: Date): string {
  const [year, month, day] = [date.getFullYear(), date.getMonth(), date.getDate()]
  const shared = new Date(Date.UTC(year, month, day, SHARED_HOUR))
  return (isSameDay(shared, date) ? shared : new Date(year, month, day, 12)).toISOString()
}

/**
 * The moment of a task's date by which it is shown and sorted: a day without a time is its midnight here.
 * An occurrence is kept by the midnight of its series' zone.
 */
export function readTaskDate(task: DatedTask, name: 'scheduledAt' | 'deadline'): Date | null {
  const moment = safeDate(task[name])
  if (!moment || task[name === 'scheduledAt' ? 'scheduledHasTime' : 'deadlineHasTime'])
    return moment
  const midnight = startOfDay(moment)
  // Most devices are where their series are.
  if (!task.seriesId || midnight.getTime() === moment.getTime()) return midnight
  const zone = getTaskRecurringValue(task as Partial<Task>)?.timezone
  const there = zone && wallTimeIn(zone, moment)
  return there ? safeDate(dayOf(there)) : midnight
}

/** The one that places the task: its planned date, else its deadline. */
export const readTaskMoment = (task: DatedTask): Date | null =>
  readTaskDate(task, task.scheduledAt ? 'scheduledAt' : 'deadline')

/** The change with its days without a time as they are kept. */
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

/** What the service will make of the date; until then the task must not stand under its old day. */
export function getStatusForDate(scheduledAt: string | null | undefined, now: Date): TaskStatus {
  const date = safeDate(scheduledAt)
  if (!date) return TaskStatus.Inbox
  return startOfDay(date) > startOfDay(now) ? TaskStatus.Upcoming : TaskStatus.Today
}
