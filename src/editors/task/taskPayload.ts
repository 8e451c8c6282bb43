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

/** What is no part of the task: the scope of a change, and what the form knows besides. */
type Besides =
  | keyof Omit<FormReminders, 'reminders'>
  | 'isRuleChosen'
  | 'isWholeSeries'
  | 'agentAtWorkId'
/** These have places of their own. */
type Elsewhere = 'description' | 'noteId' | 'completedAt'
type Content = Exclude<keyof TaskForm, Besides> | Exclude<TaskContent, Elsewhere>

/** What the user can put in. */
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
    // Else it is that of the series, which goes where the dates go.
    recurring: form.isRuleChosen ? form.recurring : null,
    workspaceId: form.workspaceId,
    assigneeId: form.assigneeId,
    assigneeAgentId: form.assigneeAgentId,
  }) satisfies Record<Content, unknown>

/**
 * Whether the user would lose something with the form. Choices for a task that has had no title yet
 * are nothing to keep, and what a new day moves in both is no change.
 */
export const isChanged = (form: TaskForm, filled: TaskForm, now: Date): boolean =>
  Boolean(form.title.trim() || filled.title.trim()) &&
  !isDeepEqual(contentOf(normalizeTaskForm(form, now)), contentOf(normalizeTaskForm(filled, now)))

/** Where the payload holds each part of the form. */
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
 * A repeat is never shown from a past day on, and what is shown is saved: else nobody could bring an
 * overdue occurrence to today in its editor. A whole series keeps its start, what is done its day.
 */
function listMovedDates(form: TaskForm, task: Task, now: Date) {
  const repeat = form.simpleRecurrence ?? (form.isWholeSeries ? null : form.recurring)
  const start = readTaskMoment(task)
  if (!repeat || task.completedAt || !start || !isBeforeLocalCalendarDay(start, now)) return []
  const moved = FIELDS[task.scheduledAt ? 'scheduledAt' : 'deadline']
  // Its last day may have had to go along.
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
  // Whoever travels with a new task open means the clock that it shows by now.
  const recurring = chosenRule && !saved ? withDeviceTimeZone(chosenRule) : chosenRule
  const assigneeId = assigneeAgentId ? null : getListedAssigneeId(form.assigneeId, workspace)
  const changes = saved && listChanges(given, filled, now)
  // The rule as it is stored has the first day of its series, this form's has the opened one.
  const isMoved = changes?.some(name => name === 'scheduledAt' || name === 'recurring') ?? true
  const storedRule = isMoved ? null : getTaskRecurringValue(saved)
  const payload = {
    ...(saved && {
      id: saved.id,
      changes: [...new Set([...changes!, ...listMovedDates(form, saved, now)])],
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
  const before = filled.areStoredRemindersKnown ? {reminders: filled.reminders} : {}
  return rebasePayloadLists('task', payload, before, current)
}
