import {TaskPriority, type Workspace} from '@/data/types'
import {safeDate} from '@/i18n/dates'
import {getListedAssigneeId} from '@/people/taskAssignee'
import {moveFormReminders, readReminders, REMINDER_KINDS} from '../formReminders'
import {parseDictatedRule, toFormRepeat} from '../formRepeat'
import {chooseSimpleRange, moveRuleToDate, type SimpleRangeChoice} from '../pickers/repeatRules'
import {moveDateToLocalCalendarDay} from '../recurrenceUi'
import {type SharedFormAction, sharedFormReducer} from '../sharedFormReducer'
import {revertDeadline} from './seriesDeadline'
import {
  type DateTarget,
  fillTaskForm,
  moveToDay,
  normalizeTaskForm,
  getStartFromRule,
  getTaskFormStart,
  getReminderBaseDate,
  type TaskForm,
} from './taskForm'

/** Dictated fields; missing ones stay unchanged. */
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
  | SharedFormAction<
      Partial<Pick<TaskForm, 'title' | 'priority' | 'durationMinutes' | 'isWholeSeries'>>
    >
  | {type: 'date'; target: DateTarget; date: Date; hasTime: boolean}
  | {type: 'workspace'; workspace: Workspace | null}
  | {type: 'person'; userId: string | null}
  | {type: 'agent'; agentId: string}
  | ({type: 'simpleRange'} & SimpleRangeChoice)
  | {type: 'dictate'; fields: DictatedTaskFields}
  /** Reverts the deadline, which a series can't store. */
  | {type: 'revertDeadline'; filled: TaskForm | null}
  | {type: 'clear'}

/** Applies an action; `now` determines today's date. */
export const taskFormReducer = (
  form: TaskForm,
  {now, ...action}: TaskFormAction & {now: Date},
): TaskForm => {
  const changed = normalizeTaskForm(change(form, action as TaskFormAction, now), now)
  return moveFormReminders(form, changed, getReminderBaseDate)
}

function change(form: TaskForm, action: TaskFormAction, now: Date): TaskForm {
  switch (action.type) {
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
    case 'simpleRange': {
      const {firstDay, simpleRecurrence} = chooseSimpleRange(form.simpleRecurrence, action, now)
      if (!firstDay) return {...form, scheduledAt: null}
      return {
        ...form,
        scheduledAt: moveToDay(form.scheduledAt ?? firstDay, form.scheduledHasTime, firstDay),
        simpleRecurrence,
      }
    }
    case 'revertDeadline':
      return revertDeadline(form, action.filled)
    case 'dictate':
      return dictate(form, action.fields)
    case 'clear': {
      const {workspaceId, assigneeId, assigneeAgentId, agentAtWorkId} = form
      const kept = {workspaceId, assigneeId, assigneeAgentId, agentAtWorkId}
      return {...fillTaskForm({task: null}, now), ...kept, isWholeSeries: true}
    }
    default:
      return sharedFormReducer<TaskForm>(form, action)
  }
}

function changeDate(form: TaskForm, target: DateTarget, date: Date, hasTime: boolean): TaskForm {
  const changed =
    target === 'scheduled'
      ? {...form, scheduledAt: date, scheduledHasTime: hasTime}
      : {...form, deadline: date, deadlineHasTime: hasTime}
  const start = getTaskFormStart(changed)
  const ownStart = start === getTaskFormStart(form) ? form.ownStart : null
  return {...changed, ownStart, recurring: moveRuleToDate(form.recurring, start)}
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
  if (getTaskFormStart(next) !== getTaskFormStart(form)) next.ownStart = null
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
    // "Every day at nine" also sets the time of a task that has only a date.
    const start = rule && !next.scheduledHasTime ? getStartFromRule(rule) : null
    if (next.scheduledAt && start?.scheduledHasTime) {
      const day = next.ownStart ?? next.scheduledAt
      next.scheduledAt = moveDateToLocalCalendarDay(start.scheduledAt!, day)
      next.ownStart = null
      next.scheduledHasTime = true
    }
    return {...next, ...toFormRepeat(form, rule)}
  }
  return {...next, recurring: moveRuleToDate(next.recurring, getTaskFormStart(next))}
}
