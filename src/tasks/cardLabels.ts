import {readTaskDate} from '@/data/recurrence/taskDay'
import {getRulePart, getTaskSimpleRecurrenceValue, isValidRecurring} from '@/data/recurrence/rules'
import {convertRuleToDeviceZone} from '@/data/recurrence/zones'
import type {Reminder, Task} from '@/data/types'
import {daysBetween, safeDate} from '@/i18n/dates'
import {DAY_MS, HOUR_MS, MINUTE_MS} from '@/i18n/units'
import {taskMetaCopy} from './copy'

/** A subtask that came without a title can't be shown, so it isn't counted either. */
export const getTaskSubtasks = (task: Pick<Task, 'subtasks'>): Task[] =>
  Array.isArray(task.subtasks)
    ? task.subtasks.filter(subtask => typeof subtask?.title === 'string')
    : []

export const getTaskSubtaskCount = (task: Pick<Task, 'subtasks'>): number =>
  getTaskSubtasks(task).length

// Repeats

type RepeatFields = Pick<
  Task,
  'simpleRecurrence' | 'recurring' | 'series' | 'seriesId' | 'occurrenceAt'
>

function weekdaysLabel(rule: string): string {
  const names: Readonly<Record<string, string>> = taskMetaCopy.weekdays
  // An ordinal day such as "2TU" has no short name.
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

// Times. Lateness is rounded down and what lies ahead up, so that neither promises too much.

type DateFields = Pick<Task, 'scheduledAt' | 'scheduledHasTime' | 'deadline' | 'deadlineHasTime'>

const readTime = (value: unknown): number => safeDate(value)?.getTime() ?? NaN

/** How late a task is, counted from its scheduled date, or from its deadline without one. */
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

/** When the one reminder still to come fires; of several only their number. */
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
