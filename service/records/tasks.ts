import type {RequestContext, ServiceModule, ServiceContext} from '../types'
import {objectOrEmpty} from '../payload'
import {
  requireEditableRecord,
  hasPermission,
  resolveWorkspaceId,
  requireReadableRecord,
  getWorkspaceRole,
} from './access'
import {
  flag,
  id,
  parseInstantField,
  oneOf,
  parseFields,
  type FieldParser,
  requireTitle,
  simpleRecurrence,
  text,
  parseWholeNumberField,
} from './fieldParsers'
import {findNextDate, type SimpleRecurrence} from './recurrence'
import {localizedError} from './localizedErrors'
import {reminders, normalizeReminders} from './reminders'
import {findSubtasks, type Fields, findRecord, listRecords, type StoredRecord} from './table'
import {advanceDueTaskRuns, assignToAgent, cancelCurrentRun} from './taskRuns'
import {addLocalDays, DAY, instantToLocalDate, toIsoString} from './time'
import {createRecordSerializers} from './recordSerializers'
import {createRecord, deleteRequestedRecord, findOrRestoreForUpsert, updateRecord} from './write'

export const taskFieldParsers: Readonly<Record<string, FieldParser>> = {
  title: text(2000),
  description: text(100_000),
  priority: oneOf('none', 'low', 'medium', 'high', 'urgent'),
  scheduledAt: parseInstantField,
  scheduledHasTime: flag,
  deadline: parseInstantField,
  deadlineHasTime: flag,
  durationMinutes: parseWholeNumberField,
  completedAt: parseInstantField,
  workspaceId: id,
  assigneeId: id,
  parentId: id,
  noteId: id,
  reminders,
  simpleRecurrence,
  onboardingStepKey: text(100),
}

/** Set by the service. Clients can't write them. */
export const reservedTaskFields = [
  'status',
  'archivedAt',
  'subtasks',
  'assignee',
  'assigneeType',
  'assigneeAgent',
  'assigneeAgentId',
  'agentRun',
  'agentRunId',
  'currentTaskRunId',
  'helpRun',
  'recurring',
  'series',
  'seriesId',
  'occurrenceAt',
  'isVirtual',
  'hasRemindersApart',
]

const newTaskFields: Fields = {
  description: null,
  priority: 'none',
  scheduledAt: null,
  scheduledHasTime: false,
  deadline: null,
  deadlineHasTime: false,
  durationMinutes: null,
  completedAt: null,
  assigneeId: null,
  noteId: null,
  simpleRecurrence: null,
}

/** Returns the assignee, or null if they can't see the task, such as a former member. */
export function getAllowedAssigneeId(
  context: ServiceContext,
  assigneeId: unknown,
  workspaceId: string | null,
) {
  if (typeof assigneeId !== 'string') return null
  const isKnown =
    workspaceId === null
      ? assigneeId === context.userId
      : getWorkspaceRole(context.db, workspaceId, assigneeId) !== undefined
  return isKnown ? assigneeId : null
}

/** Deleting and moving a task is recursive. */
const MAX_DEPTH = 50

/**
 * Returns the parent to store. If it was deleted, the subtask becomes a top-level task, so that it isn't
 * lost.
 */
function resolveParentId(context: ServiceContext, taskId: string, parentId: unknown) {
  if (typeof parentId !== 'string' || parentId === '') return null
  const parent = findRecord(context.db, 'task', parentId)
  if (!parent || !hasPermission(context, 'see', parent))
    throw localizedError(context, 404, 'notFound')
  let levels = 0
  for (let ancestor: StoredRecord | undefined = parent; ancestor; levels += 1) {
    if (ancestor.id === taskId || levels > MAX_DEPTH)
      throw localizedError(context, 400, 'invalid', 'parentId')
    ancestor =
      ancestor.parentId === null ? undefined : findRecord(context.db, 'task', ancestor.parentId)
  }
  return parent.deletedAt === null ? parentId : null
}

interface TaskWrite {
  fields: Fields
  workspaceId: string | null
  parentId: string | null
}

function parseTask(
  context: ServiceContext,
  taskId: string,
  body: Fields,
  stored?: StoredRecord,
): TaskWrite {
  const {workspaceId, parentId, ...given} = parseFields(
    context,
    body,
    taskFieldParsers,
    reservedTaskFields,
    newTaskFields,
  )
  requireTitle(context, given, !stored)
  const newWorkspaceId = resolveWorkspaceId(context, workspaceId, stored)
  const fields = normalizeReminders(context, {
    ...(stored ? stored.fields : newTaskFields),
    ...given,
  })
  fields.assigneeId = getAllowedAssigneeId(context, fields.assigneeId, newWorkspaceId)
  if (given.reminders !== undefined) delete fields.hasRemindersApart
  return {
    fields,
    workspaceId: newWorkspaceId,
    parentId:
      parentId === undefined
        ? (stored?.parentId ?? null)
        : resolveParentId(context, taskId, parentId),
  }
}

/**
 * Moves subtasks with their task to another workspace, so that the same members see them. Throws if the move would
 * take somebody else's subtask away from its owner.
 */
export function moveSubtasks(context: ServiceContext, task: StoredRecord, from: string | null) {
  if (task.workspaceId === from) return
  for (const child of findSubtasks(context.db, task)) {
    const isInOthersTrash = child.deletedAt !== null && child.ownerId !== context.userId
    if (child.workspaceId !== from || isInOthersTrash) continue
    const workspaceId = resolveWorkspaceId(context, task.workspaceId, child)
    moveSubtasks(context, updateRecord(context, child, {workspaceId}), from)
  }
}

/** Creates the next task when a recurring one was completed. */
function createNextTask(context: ServiceContext, task: StoredRecord, timeZone: string) {
  const recurrence = task.fields.simpleRecurrence as SimpleRecurrence
  const dateField = task.fields.scheduledAt ? 'scheduledAt' : 'deadline'
  const date = task.fields[dateField]
  if (typeof date !== 'string') return task
  const zone = recurrence.timezone || timeZone
  const day = instantToLocalDate(zone, Date.parse(date))
  const nextDay = findNextDate(recurrence, day, instantToLocalDate(zone, context.now()))
  if (!nextDay) return task
  const daysLater = (Date.parse(nextDay) - Date.parse(day)) / DAY
  const shiftDate = (value: unknown) =>
    typeof value === 'string'
      ? toIsoString(addLocalDays(zone, Date.parse(value), daysLater))
      : value
  const {
    agentRunId: _,
    currentTaskRunId: __,
    helpRun: ___,
    reminders: given,
    ...fields
  } = task.fields
  // Without a userId, since no user created this task: it must not appear in the activity log.
  createRecord(
    {...context, userId: ''},
    {
      kind: 'task',
      id: context.newId(),
      ownerId: task.ownerId,
      workspaceId: task.workspaceId,
      parentId: task.parentId,
      fields: {
        ...fields,
        completedAt: null,
        scheduledAt: shiftDate(fields.scheduledAt),
        deadline: shiftDate(fields.deadline),
        reminders: ((given ?? []) as Fields[]).map(reminder => ({
          ...reminder,
          id: context.newId(),
          ...(reminder.remindAt !== undefined && {remindAt: shiftDate(reminder.remindAt)}),
          ...(reminder.date !== undefined && {date: shiftDate(reminder.date)}),
        })),
      },
    },
  )
  return updateRecord(context, task, {fields: {...task.fields, simpleRecurrence: null}})
}

export function changeTask(
  context: ServiceContext,
  stored: StoredRecord,
  body: Fields,
): StoredRecord {
  const write = parseTask(context, stored.id, body, stored)
  if (body.assigneeId !== undefined) {
    Object.assign(write.fields, {assigneeAgentId: null, currentTaskRunId: null})
    // The reason must not say that another agent was assigned.
    cancelCurrentRun(context, stored, 'USER_CANCELLED')
  }
  const isCompletedNow = Boolean(write.fields.completedAt) && !stored.fields.completedAt
  const changed = updateRecord(context, stored, write)
  moveSubtasks(context, changed, stored.workspaceId)
  return isCompletedNow && write.fields.simpleRecurrence
    ? createNextTask(context, changed, context.timeZone)
    : changed
}

function putTask(context: RequestContext) {
  const id = context.params.id!
  const stored = findOrRestoreForUpsert(context, 'task', id)
  const write = parseTask(context, id, objectOrEmpty(context.request.body), stored)
  return stored
    ? updateRecord(context, stored, write)
    : createRecord(context, {kind: 'task', id, ...write})
}

function patchTask(context: RequestContext) {
  const body = objectOrEmpty(context.request.body)
  const stored = requireEditableRecord(context, 'task', context.params.id!)
  if (body.assigneeType === 'AGENT') return assignToAgent(context, stored, String(body.assigneeId))
  return createRecordSerializers(context).task(changeTask(context, stored, body))
}

export function addTask(context: ServiceContext, body: Fields): StoredRecord {
  const id = context.newId()
  return createRecord(context, {kind: 'task', id, ...parseTask(context, id, body)})
}

export function listTasks(context: ServiceContext) {
  advanceDueTaskRuns(context)
  return listRecords(context.db, context.userId, 'task').map(createRecordSerializers(context).task)
}

export const tasks: ServiceModule = {
  routes: [
    {method: 'GET', path: '/tasks', handle: listTasks},
    {
      method: 'GET',
      path: '/tasks/:id',
      handle(context) {
        advanceDueTaskRuns(context)
        return createRecordSerializers(context).task(
          requireReadableRecord(context, 'task', context.params.id!),
        )
      },
    },
    {
      method: 'PUT',
      path: '/tasks/:id',
      handle: context => createRecordSerializers(context).task(putTask(context)),
    },
    {method: 'PATCH', path: '/tasks/:id', handle: patchTask},
    {
      method: 'DELETE',
      path: '/tasks/:id',
      handle: context => deleteRequestedRecord(context, 'task'),
    },
  ],
}
