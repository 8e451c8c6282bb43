import {omitFields, omitUndefined} from '@/data/model/changes'
import {type RecurringRule, type Task, TaskPriority} from '@/data/types'
import {toLocalDateTimeSeconds} from '@/i18n/dates'
import {systemCopy} from '@/i18n/systemCopy'
import {changesWorkspace, workspaceIdOf} from '../model/recordWorkspace'
import type {TaskOccurrenceContent, TaskSeriesContent} from './contents'
import {
  type CalendarWindow,
  trimTextForUpdate,
  excludeOccurrence,
  occurrencePath,
  buildRecurrenceBody,
  seriesPath,
  seriesReminders,
  trimTextForCreate,
  buildCalendarWindowQuery,
} from './payloads'
import {getTaskIdentity, getTaskRecurringValue, serializeSimpleRecurrence} from './rules'
import type {DateOrTimestamp} from './time'

/** A task from the editor, whose dates may still be `Date` objects. */
export interface TaskInput extends Omit<Partial<Task>, 'scheduledAt' | 'deadline'> {
  scheduledAt?: Date | string | null
  deadline?: Date | string | null
}

const titleOf = (task: TaskInput) => task.title?.trim() || systemCopy.tasksApi.newTask

// Ordinary tasks

/** Fields that exist only on the device or that the service derives itself. */
const FIELDS_NEVER_SENT = [
  'agentRun',
  'agentRunId',
  'currentTaskRunId',
  'helpRun',
  'assignee',
  'assigneeAgent',
  'assigneeAgentId',
  'isVirtual',
  'occurrenceAt',
  'recurring',
  'serverUpdatedAt',
  'series',
  'seriesId',
  'status',
  'subtasks',
  'sync',
  'workspace',
]

const SERVER_MANAGED_FIELDS = [
  'archivedAt',
  'createdAt',
  'id',
  'serverUpdatedAt',
  'sync',
  'updatedAt',
  'userId',
]

export function sanitizeOrdinaryTaskPayload(changes: TaskInput): Record<string, unknown> {
  const body = omitFields(changes, FIELDS_NEVER_SENT)
  const simpleRecurrence = serializeSimpleRecurrence(body.simpleRecurrence)
  if (simpleRecurrence === undefined) delete body.simpleRecurrence
  else body.simpleRecurrence = simpleRecurrence
  return body
}

/** Builds the body for a queued create from the task's current record and its queued fields. */
export function buildOrdinaryTaskUpsertPayload(
  changes: TaskInput,
  existing: Task | null | undefined,
): Record<string, unknown> {
  const task = omitFields({...existing, ...changes}, SERVER_MANAGED_FIELDS)
  const body = sanitizeOrdinaryTaskPayload(task)
  if (body.assigneeId == null) delete body.assigneeId
  if (body.completedAt == null) delete body.completedAt
  return body
}

// Series

export const changesAssignee = ({assigneeId, assignee}: TaskInput): boolean =>
  assigneeId !== undefined || assignee !== undefined
export const getAssigneeId = ({assigneeId, assignee}: TaskInput): string | null =>
  assigneeId ?? assignee?.id ?? null

const priorityOrUndefined = (priority: TaskPriority | null | undefined) =>
  priority && priority !== TaskPriority.None ? priority : undefined

/** Removes fractions of a second. Other text is returned unchanged. */
const localDateTimeForm = (text: string) =>
  text.trim().replace(/^(\d{4}-\d\d-\d\dT\d\d:\d\d:\d\d)\.\d+$/, '$1')

function getTaskSeriesDtstart(task: TaskInput, ruleStart: string): string {
  const start = task.scheduledAt ?? task.deadline
  if (start instanceof Date && !Number.isNaN(start.getTime())) return toLocalDateTimeSeconds(start)
  return localDateTimeForm(typeof start === 'string' && start.trim() ? start : ruleStart)
}

export const buildTaskSeriesPayload = (task: TaskInput, rule: RecurringRule) =>
  omitUndefined({
    title: titleOf(task),
    description: trimTextForCreate(task.description),
    workspaceId: workspaceIdOf(task),
    assigneeId: getAssigneeId(task),
    noteId: task.noteId ?? undefined,
    priority: priorityOrUndefined(task.priority),
    scheduledHasTime: task.scheduledHasTime ?? false,
    durationMinutes: task.durationMinutes ?? undefined,
    reminders: task.scheduledHasTime === true ? seriesReminders(task.reminders) : undefined,
    recurrence: buildRecurrenceBody(rule, getTaskSeriesDtstart(task, rule.dtstart)),
  } satisfies Record<TaskSeriesContent | 'recurrence', unknown>)

export type TaskSeriesPayload = ReturnType<typeof buildTaskSeriesPayload>

export const buildTaskSeriesPatchPayload = (changes: TaskInput, rule: RecurringRule) =>
  omitUndefined({
    title: changes.title === undefined ? undefined : titleOf(changes),
    description: trimTextForUpdate(changes.description),
    workspaceId: changesWorkspace(changes) ? workspaceIdOf(changes) : undefined,
    assigneeId: changesAssignee(changes) ? getAssigneeId(changes) : undefined,
    noteId: changes.noteId,
    priority: changes.priority ?? undefined,
    scheduledHasTime: changes.scheduledHasTime,
    durationMinutes: changes.durationMinutes,
    reminders: changes.reminders === undefined ? undefined : seriesReminders(changes.reminders),
    recurrence: buildRecurrenceBody(rule, getTaskSeriesDtstart(changes, rule.dtstart)),
  } satisfies Record<TaskSeriesContent | 'recurrence', unknown>)

/**
 * Builds the series update that excludes one occurrence. Null when the recurrence rule or the instant is
 * missing.
 */
export function buildTaskSeriesExclusionPatch(task: Task, occurrenceAt: unknown) {
  const rule = excludeOccurrence(getTaskRecurringValue(task), occurrenceAt)
  return rule && buildTaskSeriesPatchPayload({}, rule)
}

export const buildTaskOccurrencePatch = (changes: TaskInput) =>
  omitUndefined({
    title: changes.title === undefined ? undefined : titleOf(changes),
    description: trimTextForUpdate(changes.description),
    priority: changes.priority,
    scheduledAt: changes.scheduledAt,
    scheduledHasTime: changes.scheduledHasTime,
    durationMinutes: changes.durationMinutes,
    deadline: changes.deadline,
    deadlineHasTime: changes.deadlineHasTime,
    completedAt: changes.completedAt,
    noteId: changes.noteId,
  } satisfies Record<TaskOccurrenceContent, unknown>)

// Addresses

export const getTaskOccurrencePatchPath = (seriesId: string, occurrenceAt: string): string =>
  occurrencePath('tasks', seriesId, occurrenceAt)
export const getTaskSeriesPatchPath = (seriesId: string): string => seriesPath('tasks', seriesId)
export const getTaskSeriesDeletePath = getTaskSeriesPatchPath
export const getTaskOccurrencesRangePath = (range: CalendarWindow | DateOrTimestamp): string =>
  `/tasks/series/occurrences?${buildCalendarWindowQuery(range)}`

// Lists

/** Merges both lists without duplicates. The entry from `occurrences` wins. */
export function mergeTasksWithOccurrences(
  tasks: readonly Task[],
  occurrences: readonly Task[],
): Task[] {
  const merged = new Map<string, Task>()
  for (const list of [tasks, occurrences])
    for (const task of list) merged.set(getTaskIdentity(task), task)
  return [...merged.values()]
}
