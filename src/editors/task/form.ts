import {isSameValue} from '@/data/model/lists'
import {workspaceIdOf} from '@/data/model/projectOf'
import {readTaskDate} from '@/data/model/taskDay'
import {
  getSimpleTaskRecurrenceFromRecurring,
  getTaskIdentity,
  getTaskRecurringValue,
  getTaskSimpleRecurrenceValue,
  isValidRecurring,
} from '@/data/recurrence/rules'
import {toDeviceDays} from '@/data/recurrence/zones'
import {
  type RecurringRule,
  type SimpleRecurrence,
  type Task,
  TaskPriority,
  type Workspace,
} from '@/data/types'
import {safeDate, startOfDay, toLocalDateTimeSeconds} from '@/i18n/dates'
import {getListedAssigneeId} from '@/people/taskAssignee'
import {
  addStoredReminders,
  asDistances,
  chooseReminders,
  type FormReminders,
  readReminders,
  REMINDER_KINDS,
  withInstants,
} from '../formReminders'
import {
  chooseSimpleRange,
  chooseSimpleRecurrence,
  fitSimpleRecurrence,
  followDate,
  isOtherRule,
  onDeviceClock,
  type SimpleRangeChoice,
} from '../pickers/repeatRules'
import {isBeforeLocalCalendarDay, moveDateToLocalCalendarDay} from '../recurrenceUi'
import type {Reminder, TaskEditorDraft} from '../types'

export type DateTarget = 'scheduled' | 'deadline'

/** What the task editor holds while it is open. */
export interface TaskForm extends FormReminders {
  title: string
  priority: TaskPriority
  scheduledAt: Date | null
  scheduledHasTime: boolean
  deadline: Date | null
  deadlineHasTime: boolean
  durationMinutes: number | null
  /** At most one of these two is set. */
  simpleRecurrence: SimpleRecurrence | null
  recurring: RecurringRule | null
  /** Somebody has chosen the rule; that of a series only goes along when its date is moved. */
  isRuleChosen: boolean
  /** Of an occurrence: the changes are for all of its series. */
  isWholeSeries: boolean
  workspaceId: string | null
  assigneeId: string | null
  assigneeAgentId: string | null
  /** The agent that had the task when the form was opened: choosing it starts no new run. */
  agentAtWorkId: string | null
}

/** What the editor was opened with. */
export interface TaskFormSource {
  task: Task | TaskEditorDraft | null
  parentTask?: Task | null
  defaultScheduledAt?: Date | null
  defaultScheduledHasTime?: boolean
}

export const getSavedTask = (task: Task | TaskEditorDraft | null): Task | null =>
  task?.id ? (task as Task) : null

/**
 * Another key means another form. A saved record counts by its identity, because it comes back from
 * every sync in a new object and must not take away what is being typed.
 */
export function getTaskFormKey({task, parentTask}: TaskFormSource): string {
  const saved = getSavedTask(task)
  return JSON.stringify([saved ? getTaskIdentity(saved) : task, parentTask?.id ?? null])
}

// Where a repeat starts

interface StartDates {
  scheduledAt: Date | null
  deadline: Date | null
}

/** The date that a task's repeat counts from. */
export function getTaskRecurrenceStartTarget(
  scheduledAt: Date | null | undefined,
  deadline: Date | null | undefined,
): DateTarget | null {
  if (scheduledAt) return 'scheduled'
  return deadline ? 'deadline' : null
}

/** A repeat can't start before today; the date that it counts from moves there with its clock time. */
export function normalizeTaskRecurrenceStartDates(
  {scheduledAt, deadline}: StartDates,
  now: Date = new Date(),
): StartDates {
  const notBeforeToday = (date: Date | null) =>
    date && isBeforeLocalCalendarDay(date, now) ? moveDateToLocalCalendarDay(date, now) : date
  return getTaskRecurrenceStartTarget(scheduledAt, deadline) === 'scheduled'
    ? {scheduledAt: notBeforeToday(scheduledAt), deadline}
    : {scheduledAt, deadline: notBeforeToday(deadline)}
}

/** The earliest day that the date picker offers. */
export function getEarliestDay(form: TaskForm, target: DateTarget, now: Date): Date | null {
  const isRepeating = form.simpleRecurrence !== null || form.recurring !== null
  const isStart = target === 'scheduled' || !form.scheduledAt
  return isRepeating && isStart ? startOfDay(now) : null
}

const onDay = (date: Date, hasTime: boolean, day: Date) =>
  hasTime ? moveDateToLocalCalendarDay(date, day) : day

/** Brings dates, repeat and reminders in line after any of them has changed. */
export function settle(form: TaskForm, now: Date): TaskForm {
  const {simpleRecurrence, recurring} = form
  if (!simpleRecurrence && !recurring) return form
  const dates = normalizeTaskRecurrenceStartDates(form, now)
  const settled = {...form, ...dates}
  if (simpleRecurrence && dates.scheduledAt) {
    const {firstDay, simpleRecurrence: fitted} = fitSimpleRecurrence(
      dates.scheduledAt,
      simpleRecurrence,
      now,
    )
    settled.scheduledAt = onDay(dates.scheduledAt, form.scheduledHasTime, firstDay)
    settled.simpleRecurrence = fitted
  }
  if (recurring) {
    const start = dates.scheduledAt ?? dates.deadline
    if (start) settled.recurring = {...recurring, dtstart: toLocalDateTimeSeconds(start)}
    settled.reminders = form.scheduledHasTime ? asDistances(form.reminders) : []
  }
  return settled
}

// Filling

/** "Every morning at nine" names its day and its hour only in the rule. */
function startIn(rule: RecurringRule): Pick<TaskForm, 'scheduledAt' | 'scheduledHasTime'> | null {
  const scheduledAt = safeDate(rule.dtstart)
  return scheduledAt && {scheduledAt, scheduledHasTime: scheduledAt > startOfDay(scheduledAt)}
}

export function fillTaskForm(
  {task, parentTask, defaultScheduledAt, defaultScheduledHasTime}: TaskFormSource,
  now: Date,
): TaskForm {
  const isNew = !getSavedTask(task)
  const fields = (task ?? {}) as Partial<Task>
  const agentId = fields.assigneeAgentId ?? fields.assigneeAgent?.id ?? null
  const rule = getTaskRecurringValue(fields)
  const hasDate = Boolean(fields.scheduledAt ?? fields.deadline)
  return settle(
    {
      title: fields.title ?? '',
      priority: fields.priority ?? TaskPriority.None,
      scheduledAt:
        readTaskDate(fields, 'scheduledAt') ?? (isNew ? safeDate(defaultScheduledAt) : null),
      scheduledHasTime: Boolean(
        fields.scheduledHasTime ?? (isNew ? defaultScheduledHasTime : false),
      ),
      ...(isNew && rule && !hasDate && startIn(rule)),
      deadline: readTaskDate(fields, 'deadline'),
      deadlineHasTime: Boolean(fields.deadlineHasTime),
      durationMinutes: typeof fields.durationMinutes === 'number' ? fields.durationMinutes : null,
      reminders: fields.reminders ?? [],
      areStoredRemindersKnown: isNew || Boolean(fields.reminders),
      chosenReminderKinds: [],
      simpleRecurrence: getTaskSimpleRecurrenceValue(fields),
      recurring:
        rule &&
        (isNew
          ? onDeviceClock(rule)
          : // Days without a time are those of the series everywhere.
            toDeviceDays(rule, fields.scheduledHasTime ? safeDate(fields.occurrenceAt) : null)),
      isRuleChosen: isNew,
      isWholeSeries: false,
      workspaceId: workspaceIdOf(fields) ?? workspaceIdOf(parentTask),
      assigneeId: fields.assigneeId ?? fields.assignee?.id ?? null,
      assigneeAgentId: agentId,
      agentAtWorkId: agentId,
    },
    now,
  )
}

// Changing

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
  | {type: 'limit'; limit: SeriesLimit; filled: TaskForm | null}
  | {type: 'clear'}

/** The form after one step; the current time decides what "today" is. */
export const taskFormReducer = (
  form: TaskForm,
  {now, ...action}: TaskFormAction & {now: Date},
): TaskForm => {
  const changed = change(form, action as TaskFormAction, now)
  return settle(withMovedReminders(form, changed, now), now)
}

const startOf = ({scheduledAt, deadline}: StartDates) => scheduledAt ?? deadline

/** What reminders before the task count back from. */
export const startTime = (form: TaskForm) => ({
  date: startOf(form),
  dateHasTime: form.scheduledAt ? form.scheduledHasTime : form.deadlineHasTime,
})

/**
 * Reminders before a task move with it. On a day without a time there is nothing to count back from, so they
 * keep their own time there.
 */
function withMovedReminders(before: TaskForm, after: TaskForm, now: Date): TaskForm {
  const from = startOf(before)
  const to = startOf(after)
  if (after.reminders !== before.reminders || !to || from?.getTime() === to.getTime()) return after
  const {dateHasTime: hasTime} = startTime(after)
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
  return {...after, reminders: withInstants(reminders, startTime(after), now)}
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
      return {
        ...form,
        recurring: withStart(action.rule, form, now),
        isRuleChosen: isOtherRule(form, action.rule),
        isWholeSeries: true,
      }
    case 'simpleRule':
      return {
        ...form,
        recurring: null,
        simpleRecurrence: chooseSimpleRecurrence(form.simpleRecurrence, action.rule),
      }
    case 'simpleRange': {
      const {firstDay, simpleRecurrence} = chooseSimpleRange(form.simpleRecurrence, action, now)
      if (!firstDay) return {...form, scheduledAt: null}
      return {
        ...form,
        scheduledAt: onDay(form.scheduledAt ?? firstDay, form.scheduledHasTime, firstDay),
        simpleRecurrence,
      }
    }
    case 'limit':
      return withoutLimit(form, action.limit, action.filled)
    case 'dictate':
      return dictate(form, action.fields, now)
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
        simpleRecurrence: null,
        recurring: null,
        isRuleChosen: true,
        isWholeSeries: true,
      }
  }
}

export const withStart = (
  rule: RecurringRule | null,
  {scheduledAt, deadline}: StartDates,
  now: Date,
) => rule && {...rule, dtstart: toLocalDateTimeSeconds(scheduledAt ?? deadline ?? now)}

function changeDate(form: TaskForm, target: DateTarget, date: Date, hasTime: boolean): TaskForm {
  const changed =
    target === 'scheduled'
      ? {...form, scheduledAt: date, scheduledHasTime: hasTime}
      : {...form, deadline: date, deadlineHasTime: hasTime}
  return {...changed, recurring: followDate(form.recurring, startOf(changed))}
}

const PRIORITIES: readonly unknown[] = Object.values(TaskPriority)

function dictate(form: TaskForm, fields: DictatedTaskFields, now: Date): TaskForm {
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
    const rule = isValidRecurring(fields.recurring) ? onDeviceClock(fields.recurring) : null
    if (rule && !startOf(next)) Object.assign(next, startIn(rule))
    if (form.simpleRecurrence) {
      next.simpleRecurrence = getSimpleTaskRecurrenceFromRecurring(rule)
      next.recurring = null
    } else next.recurring = withStart(rule, next, now)
    next.isRuleChosen = true
    next.isWholeSeries = true
  } else next.recurring = followDate(next.recurring, startOf(next))
  return next
}

// What a series can't hold

export type SeriesLimit = 'deadline' | 'priority'

const isForSeries = (form: TaskForm, isNew: boolean) =>
  form.recurring !== null && (isNew || form.isWholeSeries)

/**
 * What the last step asks of a series that a series can't hold. `filled` is null for a new task.
 */
export function findSeriesLimit(
  before: TaskForm,
  after: TaskForm,
  filled: TaskForm | null,
): SeriesLimit | null {
  const isNew = filled === null
  if (!isForSeries(after, isNew)) return null
  const isNewlySo = !isForSeries(before, isNew)
  const isChosen = (field: 'deadline' | 'priority') =>
    isNewlySo || !isSameValue(before[field], after[field])
  if (after.deadline && !isSameValue(after.deadline, filled?.deadline) && isChosen('deadline'))
    return 'deadline'
  const losesPriority =
    !isNew && after.priority === TaskPriority.None && filled.priority !== TaskPriority.None
  return losesPriority && isChosen('priority') ? 'priority' : null
}

/** A date that only the deadline named is kept as the day on which the task is planned. */
const withoutLimit = (form: TaskForm, limit: SeriesLimit, filled: TaskForm | null): TaskForm =>
  limit === 'priority'
    ? {...form, priority: filled?.priority ?? form.priority}
    : {
        ...form,
        ...(!form.scheduledAt && {
          scheduledAt: form.deadline,
          scheduledHasTime: form.deadlineHasTime,
        }),
        deadline: filled?.deadline ?? null,
        deadlineHasTime: filled?.deadlineHasTime ?? false,
      }
