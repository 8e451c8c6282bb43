import {type RecurringRule, TaskPriority, type Workspace} from '@/data/types'
import {safeDate, startOfDay} from '@/i18n/dates'
import {getListedAssigneeId} from '@/people/taskAssignee'
import {
  addStoredReminders,
  chooseReminders,
  readReminders,
  REMINDER_KINDS,
  resolveReminderTimes,
} from '../formReminders'
import {
  chooseRule,
  chooseSimpleRule,
  noRepeat,
  parseDictatedRule,
  toFormRepeat,
} from '../formRepeat'
import {chooseSimpleRange, moveRuleToDate, type SimpleRangeChoice} from '../pickers/repeatRules'
import type {Reminder} from '../types'
import {
  type DateTarget,
  moveToDay,
  normalizeTaskForm,
  getStartFromRule,
  getTaskFormStart,
  getReminderBaseDate,
  type TaskForm,
} from './taskForm'
import {type UnsupportedSeriesField, revertUnsupportedSeriesField} from './unsupportedSeriesFields'

/** What a dictation says about the form; a field that it doesn't name stays as it is. */
interface DictatedTaskFields {
  title?: unknown
  priority?: unknown
  scheduledAt?: unknown
  scheduledHasTime?: unknown
  deadline?: unknown
  deadlineHasTime?: unknown
  durationMinutes?: unknown
  reminders?: unknown
  recurring?: unknown
}

export type TaskFormAction =
  | {
      type: 'change'
      fields: Partial<Pick<TaskForm, 'title' | 'priority' | 'durationMinutes' | 'isWholeSeries'>>
    }
  | {type: 'date'; target: DateTarget; date: Date; hasTime: boolean}
  | {type: 'workspace'; workspace: Workspace | null}
  | {type: 'person'; userId: string | null}
  | {type: 'agent'; agentId: string}
  | {type: 'reminders'; reminders: Reminder[]}
  /** The stored ones, read after the form was opened. */
  | {type: 'storedReminders'; reminders: Reminder[]}
  | {type: 'rule'; rule: RecurringRule | null}
  | {type: 'simpleRule'; rule: RecurringRule | null}
  | ({type: 'simpleRange'} & SimpleRangeChoice)
  | {type: 'dictate'; fields: DictatedTaskFields}
  /** A series can't hold what was chosen. */
  | {type: 'limit'; limit: UnsupportedSeriesField; filled: TaskForm | null}
  | {type: 'clear'}

/** The form after one step; the current time decides what "today" is. */
export const taskFormReducer = (
  form: TaskForm,
  {now, ...action}: TaskFormAction & {now: Date},
): TaskForm => {
  const changed = change(form, action as TaskFormAction, now)
  return normalizeTaskForm(withMovedReminders(form, changed, now), now)
}

/**
 * Reminders before a task move with it. On a day without a time there is nothing to count back from, so they
 * keep their own time there.
 */
function withMovedReminders(before: TaskForm, after: TaskForm, now: Date): TaskForm {
  const from = getTaskFormStart(before)
  const to = getTaskFormStart(after)
  if (after.reminders !== before.reminders || !to || from?.getTime() === to.getTime()) return after
  const {dateHasTime: hasTime} = getReminderBaseDate(after)
  const reminders = after.reminders.map(reminder => {
    const remindAt = safeDate(reminder.remindAt)
    // A spoken one can name its time without saying how long before.
    const isDistance = typeof reminder.offsetMinutes === 'number'
    if (reminder.kind !== 'before' || !isDistance || !remindAt) return reminder
    const daysOn = startOfDay(to).getTime() - startOfDay(from ?? remindAt).getTime()
    return {
      ...reminder,
      remindAt: hasTime ? null : new Date(remindAt.getTime() + daysOn).toISOString(),
    }
  })
  return {...after, reminders: resolveReminderTimes(reminders, getReminderBaseDate(after), now)}
}

function change(form: TaskForm, action: TaskFormAction, now: Date): TaskForm {
  switch (action.type) {
    case 'change':
      return {...form, ...action.fields}
    case 'date':
      return changeDate(form, action.target, action.date, action.hasTime)
    case 'workspace': {
      const {workspace} = action
      return {
        ...form,
        workspaceId: workspace?.id ?? null,
        assigneeId: workspace ? getListedAssigneeId(form.assigneeId, workspace) : null,
      }
    }
    case 'person':
      return {...form, assigneeId: action.userId, assigneeAgentId: null}
    case 'agent':
      return {...form, assigneeId: null, assigneeAgentId: action.agentId}
    case 'reminders':
      return chooseReminders(form, action.reminders)
    case 'storedReminders':
      return addStoredReminders(form, action.reminders)
    case 'rule':
      return chooseRule(form, action.rule)
    case 'simpleRule':
      return chooseSimpleRule(form, action.rule)
    case 'simpleRange': {
      const {firstDay, simpleRecurrence} = chooseSimpleRange(form.simpleRecurrence, action, now)
      if (!firstDay) return {...form, scheduledAt: null}
      return {
        ...form,
        scheduledAt: moveToDay(form.scheduledAt ?? firstDay, form.scheduledHasTime, firstDay),
        simpleRecurrence,
      }
    }
    case 'limit':
      return revertUnsupportedSeriesField(form, action.limit, action.filled)
    case 'dictate':
      return dictate(form, action.fields)
    case 'clear':
      return {
        ...form,
        title: '',
        priority: TaskPriority.None,
        scheduledAt: null,
        scheduledHasTime: false,
        deadline: null,
        deadlineHasTime: false,
        durationMinutes: null,
        reminders: [],
        chosenReminderKinds: REMINDER_KINDS,
        ...noRepeat,
      }
  }
}

function changeDate(form: TaskForm, target: DateTarget, date: Date, hasTime: boolean): TaskForm {
  const changed =
    target === 'scheduled'
      ? {...form, scheduledAt: date, scheduledHasTime: hasTime}
      : {...form, deadline: date, deadlineHasTime: hasTime}
  return {...changed, recurring: moveRuleToDate(form.recurring, getTaskFormStart(changed))}
}

const PRIORITIES: readonly unknown[] = Object.values(TaskPriority)

function dictate(form: TaskForm, fields: DictatedTaskFields): TaskForm {
  const next = {...form}
  if (typeof fields.title === 'string') next.title = fields.title
  if ('priority' in fields) {
    next.priority = PRIORITIES.includes(fields.priority)
      ? (fields.priority as TaskPriority)
      : TaskPriority.None
  }
  if ('scheduledAt' in fields) next.scheduledAt = safeDate(fields.scheduledAt)
  if ('scheduledHasTime' in fields) next.scheduledHasTime = Boolean(fields.scheduledHasTime)
  if ('deadline' in fields) next.deadline = safeDate(fields.deadline)
  if ('deadlineHasTime' in fields) next.deadlineHasTime = Boolean(fields.deadlineHasTime)
  if ('durationMinutes' in fields) {
    next.durationMinutes =
      typeof fields.durationMinutes === 'number' ? fields.durationMinutes : null
  }
  if ('reminders' in fields) {
    next.reminders = readReminders(fields.reminders)
    next.chosenReminderKinds = REMINDER_KINDS
  }
  if ('recurring' in fields) {
    const rule = parseDictatedRule(fields.recurring)
    if (rule && !getTaskFormStart(next)) Object.assign(next, getStartFromRule(rule))
    return {...next, ...toFormRepeat(form, rule)}
  }
  return {...next, recurring: moveRuleToDate(next.recurring, getTaskFormStart(next))}
}
