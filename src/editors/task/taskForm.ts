import {workspaceIdOf} from '@/data/model/recordWorkspace'
import {readTaskDate} from '@/data/recurrence/taskDay'
import {
  getTaskIdentity,
  getTaskRecurringValue,
  getTaskSimpleRecurrenceValue,
} from '@/data/recurrence/rules'
import {dayOf, convertRuleToDeviceZone, getWallTimeInZone} from '@/data/recurrence/zones'
import {type RecurringRule, type Task, TaskPriority} from '@/data/types'
import {safeDate, startOfDay, toLocalDateInput, toLocalDateTimeSeconds} from '@/i18n/dates'
import {toRelativeReminders, type FormReminders} from '../formReminders'
import {type FormRepeat, getFirstRuleDay, shiftFormRuleDays} from '../formRepeat'
import {fitSimpleRecurrence, withDeviceTimeZone} from '../pickers/repeatRules'
import {isBeforeLocalCalendarDay, moveDateToLocalCalendarDay} from '../recurrenceUi'
import type {TaskEditorDraft} from '../types'

export type DateTarget = 'scheduled' | 'deadline'

/** The state of the task editor's form. */
export interface TaskForm extends FormReminders, FormRepeat {
  title: string
  priority: TaskPriority
  scheduledAt: Date | null
  scheduledHasTime: boolean
  deadline: Date | null
  deadlineHasTime: boolean
  /** The chosen start, if it is past, while the form shows the first day of the repeat instead. */
  ownStart: Date | null
  durationMinutes: number | null
  workspaceId: string | null
  assigneeId: string | null
  assigneeAgentId: string | null
  /** The agent assigned when the form opened. Choosing it again starts no new run. */
  agentAtWorkId: string | null
}

/** The task or draft from which the task form is filled, and the defaults for a new task. */
export interface TaskFormSource {
  task: Task | TaskEditorDraft | null
  parentTask?: Task | null
  defaultScheduledAt?: Date | null
  defaultScheduledHasTime?: boolean
}

export const getSavedTask = (task: Task | TaskEditorDraft | null): Task | null =>
  task?.id ? (task as Task) : null

/**
 * The form is filled again when this key changes. A saved task is compared by its identity: every sync brings
 * a new object, which must not discard typed input.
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

/** Returns which date a task's recurrence starts from. */
export function getTaskRecurrenceStartTarget(
  scheduledAt: Date | null | undefined,
  deadline: Date | null | undefined,
): DateTarget | null {
  if (scheduledAt) return 'scheduled'
  return deadline ? 'deadline' : null
}

/** Moves a past recurrence start to today and keeps its clock time. */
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

export const getTaskFormStart = ({scheduledAt, deadline}: StartDates) => scheduledAt ?? deadline

/** The start that "before" reminders count back from. */
export const getReminderBaseDate = (form: TaskForm) => ({
  date: getTaskFormStart(form),
  dateHasTime: form.scheduledAt ? form.scheduledHasTime : form.deadlineHasTime,
})

/** Adjusts the rule's days after a change of time zone: the same moment can fall on another day. */
export function convertFormTimeZone(form: TaskForm, zone: string): TaskForm {
  const {date, dateHasTime} = getReminderBaseDate(form)
  const there = date && dateHasTime && getWallTimeInZone(zone, date)
  return there
    ? {...form, recurring: shiftFormRuleDays(form, dayOf(there), toLocalDateInput(date))}
    : form
}

/** The earliest day that the date picker offers. */
export function getEarliestDay(form: TaskForm, target: DateTarget, now: Date): Date | null {
  const isRepeating = form.simpleRecurrence !== null || form.recurring !== null
  const isStart = target === 'scheduled' || !form.scheduledAt
  return isRepeating && isStart ? startOfDay(now) : null
}

export const moveToDay = (date: Date, hasTime: boolean, day: Date) =>
  hasTime ? moveDateToLocalCalendarDay(date, day) : day

/** Makes dates, recurrence and reminders consistent after a change. */
export function normalizeTaskForm(given: TaskForm, now: Date): TaskForm {
  const name = given.scheduledAt ? 'scheduledAt' : 'deadline'
  const form = {...given, [name]: given.ownStart ?? given[name], ownStart: null}
  const {simpleRecurrence, recurring} = form
  if (!simpleRecurrence && !recurring) return form
  const dates = normalizeTaskRecurrenceStartDates(form, now)
  const soonest = dates[name]
  let ownStart: Date | null = null
  if (recurring && form.isRuleChosen && soonest && soonest !== form[name]) {
    dates[name] = moveDateToLocalCalendarDay(soonest, getFirstRuleDay(soonest, recurring))
    ownStart = form[name]
  }
  const settled = {...form, ...dates, ownStart}
  if (simpleRecurrence && dates.scheduledAt) {
    const {firstDay, simpleRecurrence: fitted} = fitSimpleRecurrence(
      dates.scheduledAt,
      simpleRecurrence,
      now,
    )
    settled.scheduledAt = moveToDay(dates.scheduledAt, form.scheduledHasTime, firstDay)
    settled.simpleRecurrence = fitted
  }
  if (recurring) {
    const start = getTaskFormStart(dates)
    if (start) settled.recurring = {...recurring, dtstart: toLocalDateTimeSeconds(start)}
    settled.reminders = form.scheduledHasTime ? toRelativeReminders(form.reminders) : []
  }
  return settled
}

// Filling

/**
 * Returns the start of a recurrence rule as the task's date. A draft such as "every morning at nine" has no other
 * date.
 */
export function getStartFromRule(
  rule: RecurringRule,
): Pick<TaskForm, 'scheduledAt' | 'scheduledHasTime'> | null {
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
  return normalizeTaskForm(
    {
      title: fields.title ?? '',
      priority: fields.priority ?? TaskPriority.None,
      scheduledAt:
        readTaskDate(fields, 'scheduledAt') ?? (isNew ? safeDate(defaultScheduledAt) : null),
      scheduledHasTime: Boolean(
        fields.scheduledHasTime ?? (isNew ? defaultScheduledHasTime : false),
      ),
      ...(isNew && rule && !hasDate && getStartFromRule(rule)),
      deadline: readTaskDate(fields, 'deadline'),
      deadlineHasTime: Boolean(fields.deadlineHasTime),
      ownStart: null,
      durationMinutes: typeof fields.durationMinutes === 'number' ? fields.durationMinutes : null,
      reminders: fields.reminders ?? [],
      areStoredRemindersKnown: isNew || Boolean(fields.reminders),
      chosenReminderKinds: [],
      simpleRecurrence: getTaskSimpleRecurrenceValue(fields),
      recurring:
        rule &&
        (isNew
          ? withDeviceTimeZone(rule)
          : // Days without a time are those of the series everywhere.
            convertRuleToDeviceZone(
              rule,
              fields.scheduledHasTime ? safeDate(fields.occurrenceAt) : null,
            )),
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
