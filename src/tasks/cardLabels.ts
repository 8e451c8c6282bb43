import {readTaskDate} from '@/data/recurrence/taskDay'
import {getRulePart, getTaskSimpleRecurrenceValue, isValidRecurring} from '@/data/recurrence/rules'
import {convertRuleToDeviceZone} from '@/data/recurrence/zones'
import type {Reminder, Task} from '@/data/types'
import {daysBetween, safeDate} from '@/i18n/dates'
import {DAY_MS, HOUR_MS, MINUTE_MS} from '@/i18n/units'
import {taskMetaCopy, tasksScreenCopy} from './copy'

/** Returns the subtasks that have a title; others can't be shown. */
export const getTaskSubtasks = (task: Pick<Task, 'subtasks'>): Task[] =>
  Array.isArray(task.subtasks)
    ? task.subtasks.filter(subtask => typeof subtask?.title === 'string')
    : []

export const getTaskSubtaskCount = (task: Pick<Task, 'subtasks'>): number =>
  getTaskSubtasks(task).length

/** Returns a label for screen readers, because the cards show the priority only as a colour. */
export const getTaskPriorityLabel = ({priority}: Pick<Task, 'priority'>) =>
  priority && priority !== 'none'
    ? `${tasksScreenCopy.priority}: ${tasksScreenCopy.priorities[priority]}`
    : undefined

// Recurrence

type RepeatFields = Pick<
  Task,
  'simpleRecurrence' | 'recurring' | 'series' | 'seriesId' | 'occurrenceAt'
>

function weekdaysLabel(rule: string): string {
  const names: Readonly<Record<string, string>> = taskMetaCopy.weekdays
  // Ordinal days such as "2TU" have no short name, so they are skipped.
  const days = getRulePart(rule, 'BYDAY')
    .split(',')
    .flatMap(day => names[day.trim()] ?? [])
  return days.join(', ') || taskMetaCopy.weekly
}

export function getTaskRecurrenceLabel(task: Partial<RepeatFields>): string | undefined {
  const simple = getTaskSimpleRecurrenceValue(task)
  if (simple) return taskMetaCopy[simple.frequency]
  const recurring = [task.recurring, task.series].flat().find(isValidRecurring)
  if (!recurring) return task.seriesId ? taskMetaCopy.repeat : undefined
  switch (getRulePart(recurring.rrule, 'FREQ')) {
    case 'DAILY':
      return taskMetaCopy.daily
    case 'WEEKLY':
      return weekdaysLabel(convertRuleToDeviceZone(recurring, safeDate(task.occurrenceAt)).rrule)
    case 'MONTHLY':
      return taskMetaCopy.monthly
    case 'YEARLY':
      return taskMetaCopy.yearly
    default:
      return taskMetaCopy.repeat
  }
}

// Overdue times are rounded down, times until a reminder are rounded up.

type DateFields = Pick<Task, 'scheduledAt' | 'scheduledHasTime' | 'deadline' | 'deadlineHasTime'>

const readTime = (value: unknown): number => safeDate(value)?.getTime() ?? NaN

/** Returns how long a task has been overdue, by its scheduled date or else its deadline. */
export function getTaskOverdueCardLabel(
  task: Partial<DateFields>,
  now: number = Date.now(),
): string | undefined {
  const scheduled = readTaskDate(task, 'scheduledAt')
  const isScheduled = scheduled !== null
  const anchor = (scheduled ?? readTaskDate(task, 'deadline'))?.getTime()
  if (anchor === undefined || !Number.isFinite(now)) return undefined

  if (!(isScheduled ? task.scheduledHasTime : task.deadlineHasTime)) {
    const days = daysBetween(new Date(anchor), new Date(now))
    return days > 0 ? taskMetaCopy.overdueDays(days) : undefined
  }
  const late = now - anchor
  if (late <= 0) return undefined
  if (late < HOUR_MS) return taskMetaCopy.overdueMinutes(Math.max(1, Math.floor(late / MINUTE_MS)))
  if (late < DAY_MS) return taskMetaCopy.overdueHours(Math.floor(late / HOUR_MS))
  return taskMetaCopy.overdueDays(Math.floor(late / DAY_MS))
}

/** Returns when the next reminder fires, or the number of reminders if several are left. */
export function getTaskReminderCardLabel(
  reminders: readonly Reminder[] | null | undefined,
  now: number = Date.now(),
): string | undefined {
  const times = (reminders ?? []).map(({remindAt}) => readTime(remindAt)).filter(time => time > now)
  const [next] = times
  if (next === undefined) return undefined
  if (times.length > 1) return String(times.length)
  const minutes = Math.ceil((next - now) / MINUTE_MS)
  if (minutes < 60) return taskMetaCopy.inMinutes(minutes)
  const hours = Math.ceil(minutes / 60)
  return hours < 24 ? taskMetaCopy.inHours(hours) : taskMetaCopy.inDays(Math.ceil(hours / 24))
}
