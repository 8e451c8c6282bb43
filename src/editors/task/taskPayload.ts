import {isDeepEqual} from '@/data/model/lists'
import {readTaskMoment} from '@/data/recurrence/taskDay'
import type {TaskContent} from '@/data/recurrence/contents'
import {
  getTaskRecurringValue,
  getTaskSeriesId,
  isTaskSeriesOccurrence,
} from '@/data/recurrence/rules'
import type {AiAgent, Task, UserSummary, Workspace} from '@/data/types'
import {toLocalDateTimeSeconds} from '@/i18n/dates'
import {getListedAssigneeId} from '@/people/taskAssignee'
import {areRemindersKnown, type FormReminders, resolveReminderTimes} from '../formReminders'
import {listChangedFields, rebasePayloadLists} from '../pickChangedFields'
import {withDeviceTimeZone} from '../pickers/repeatRules'
import {isBeforeLocalCalendarDay} from '../recurrenceUi'
import type {TaskEditorDraft, TaskEditorPayload} from '../types'
import {
  getSavedTask,
  normalizeTaskForm,
  getTaskFormStart,
  getReminderBaseDate,
  type TaskForm,
} from './taskForm'

/** Form state that isn't part of the task. */
type FormOnlyFields =
  | keyof Omit<FormReminders, 'reminders'>
  | 'ownStart'
  | 'isRuleChosen'
  | 'isWholeSeries'
  | 'agentAtWorkId'
/** Task fields that this form doesn't edit. */
type FieldsOfOtherEditors = 'description' | 'noteId' | 'completedAt'
type Content = Exclude<keyof TaskForm, FormOnlyFields> | Exclude<TaskContent, FieldsOfOtherEditors>

/** The values that the user can edit, for comparison. */
const contentOf = (form: TaskForm) =>
  ({
    title: form.title.trim(),
    priority: form.priority,
    scheduledAt: form.scheduledAt?.getTime(),
    scheduledHasTime: form.scheduledHasTime,
    deadline: form.deadline?.getTime(),
    deadlineHasTime: form.deadlineHasTime,
    durationMinutes: form.durationMinutes,
    reminders: form.reminders,
    simpleRecurrence: form.simpleRecurrence,
    // A series' own rule changes with the dates, so it isn't compared.
    recurring: form.isRuleChosen ? form.recurring : null,
    workspaceId: form.workspaceId,
    assigneeId: form.assigneeId,
    assigneeAgentId: form.assigneeAgentId,
  }) satisfies Record<Content, unknown>

/**
 * Whether closing would lose input. Settings of a task without a title don't count, nor do dates that move
 * because midnight has passed.
 */
export const isChanged = (form: TaskForm, filled: TaskForm, now: Date): boolean =>
  Boolean(form.title.trim() || filled.title.trim()) &&
  !isDeepEqual(contentOf(normalizeTaskForm(form, now)), contentOf(normalizeTaskForm(filled, now)))

/** The payload fields of each form value. */
const FIELDS: Record<keyof ReturnType<typeof contentOf>, readonly (keyof TaskEditorPayload)[]> = {
  title: ['title'],
  priority: ['priority'],
  scheduledAt: ['scheduledAt', 'scheduledHasTime'],
  scheduledHasTime: ['scheduledAt', 'scheduledHasTime'],
  deadline: ['deadline', 'deadlineHasTime'],
  deadlineHasTime: ['deadline', 'deadlineHasTime'],
  durationMinutes: ['durationMinutes'],
  reminders: ['reminders'],
  simpleRecurrence: ['simpleRecurrence'],
  recurring: ['recurring'],
  workspaceId: ['workspaceId', 'workspace'],
  assigneeId: ['assigneeId', 'assignee'],
  assigneeAgentId: ['assigneeId', 'assignee', 'assigneeAgentId', 'assigneeAgent'],
}

/** What the user has changed since the form was filled. */
const listChanges = (form: TaskForm, filled: TaskForm, now: Date) =>
  listChangedFields(
    contentOf(normalizeTaskForm(filled, now)),
    contentOf(normalizeTaskForm(form, now)),
    FIELDS,
  )

/**
 * The form shows an overdue recurring task on today, and saving it moves it there. A whole series keeps its
 * start, a completed task its day, and a task that somebody else has moved meanwhile its new day.
 */
function listMovedDates(form: TaskForm, saved: Task, task: Task, now: Date) {
  const repeat = form.simpleRecurrence ?? (form.isWholeSeries ? null : form.recurring)
  const start = readTaskMoment(task)
  if (!repeat || task.completedAt || !start || !isBeforeLocalCalendarDay(start, now)) return []
  if (start.getTime() !== readTaskMoment(saved)?.getTime()) return []
  const moved = FIELDS[task.scheduledAt ? 'scheduledAt' : 'deadline']
  // The last day may have moved with it.
  return form.simpleRecurrence ? [...moved, ...FIELDS.simpleRecurrence] : moved
}

interface TaskPayloadContext {
  task: Task | TaskEditorDraft | null
  /** The saved task as it is now. */
  current?: Task | null
  parentTask?: Task | null
  workspace: Workspace | null
  assignee: UserSummary | null
  assigneeAgent: AiAgent | null
}

export function buildTaskPayload(
  given: TaskForm,
  {task, current, parentTask, workspace, assignee, assigneeAgent}: TaskPayloadContext,
  now: Date,
  filled: TaskForm = given,
): TaskEditorPayload {
  const form = normalizeTaskForm(given, now)
  const saved = getSavedTask(task)
  const {simpleRecurrence, assigneeAgentId} = form
  const chosenRule = simpleRecurrence ? null : form.recurring
  // The time zone may have changed while the form was open: its clock times are those of the current zone.
  const recurring = chosenRule && !saved ? withDeviceTimeZone(chosenRule) : chosenRule
  const assigneeId = assigneeAgentId ? null : getListedAssigneeId(form.assigneeId, workspace)
  const changes = saved && listChanges(given, filled, now)
  // The stored rule starts on the first day of the series, the form's rule on the opened occurrence.
  const isMoved = changes?.some(name => name === 'scheduledAt' || name === 'recurring') ?? true
  const storedRule = isMoved ? null : getTaskRecurringValue(saved)
  const payload = {
    ...(saved && {
      id: saved.id,
      changes: [...new Set([...changes!, ...listMovedDates(form, saved, current ?? saved, now)])],
    }),
    ...(parentTask?.id && {parentId: parentTask.id}),
    ...(saved &&
      isTaskSeriesOccurrence(saved) && {
        seriesId: getTaskSeriesId(saved),
        occurrenceAt: saved.occurrenceAt,
        isVirtual: saved.isVirtual,
        ...(form.isWholeSeries && {
          shownAt: getReminderBaseDate(normalizeTaskForm(filled, now)).date,
        }),
      }),
    title: form.title.trim(),
    priority: form.priority,
    scheduledAt: form.scheduledAt,
    scheduledHasTime: form.scheduledHasTime,
    deadline: form.deadline,
    deadlineHasTime: form.deadlineHasTime,
    durationMinutes: form.durationMinutes,
    simpleRecurrence,
    recurring:
      recurring &&
      (storedRule ?? {
        ...recurring,
        dtstart: toLocalDateTimeSeconds(getTaskFormStart(form) ?? now),
      }),
    workspaceId: form.workspaceId,
    workspace,
    assigneeId,
    assignee: assigneeId ? assignee : null,
    ...(assigneeAgentId && {assigneeAgentId, assigneeAgent}),
    ...(areRemindersKnown(form) && {
      reminders: recurring
        ? form.reminders
        : resolveReminderTimes(form.reminders, getReminderBaseDate(form), now),
    }),
    ...(!saved && {status: 'today'}),
  } satisfies TaskEditorPayload & Record<Exclude<Content, 'reminders' | 'assigneeAgentId'>, unknown>
  return rebasePayloadLists('task', payload, {reminders: filled.reminders}, current)
}
