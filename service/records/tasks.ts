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
  instant,
  oneOf,
  parseFields,
  type FieldParser,
  requireTitle,
  simpleRecurrence,
  text,
  wholeNumber,
} from './fieldParsers'
import {nextSimpleDay, type SimpleRecurrence} from './recurrence'
import {localizedError} from './localizedErrors'
import {reminders, withReminders} from './reminders'
import {childrenOf, type Fields, findRecord, listRecords, type StoredRecord} from './table'
import {advanceRuns, assignToAgent, endRunOf} from './taskRuns'
import {instantOf, isoOf, localDay, wallTimeOf} from './time'
import {createRecordSerializers} from './recordSerializers'
import {createRecord, handleDeleteRequest, findOrRestoreForUpsert, updateRecord} from './write'

export const taskFieldParsers: Readonly<Record<string, FieldParser>> = {
  title: text(2000),
  description: text(100_000),
  priority: oneOf('none', 'low', 'medium', 'high', 'urgent'),
  scheduledAt: instant,
  scheduledHasTime: flag,
  deadline: instant,
  deadlineHasTime: flag,
  durationMinutes: wholeNumber,
  completedAt: instant,
  workspaceId: id,
  assigneeId: id,
  parentId: id,
  noteId: id,
  reminders,
  simpleRecurrence,
  onboardingStepKey: text(100),
}

/** Worked out here, or kept beside the open fields. */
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

/** A person can only be given what they see; the reply tells when a former member was left out. */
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

/** What is done with a task is done with all below it, one in the other. */
const MOST_LEVELS = 50

/** The parent to keep. A subtask whose parent has been deleted stands on its own rather than being lost. */
function parentFor(context: ServiceContext, taskId: string, parentId: unknown) {
  if (typeof parentId !== 'string' || parentId === '') return null
  const parent = findRecord(context.db, 'task', parentId)
  if (!parent || !hasPermission(context, 'see', parent))
    throw localizedError(context, 404, 'notFound')
  let levels = 0
  for (let above: StoredRecord | undefined = parent; above; levels += 1) {
    if (above.id === taskId || levels > MOST_LEVELS)
      throw localizedError(context, 400, 'invalid', 'parentId')
    above = above.parentId === null ? undefined : findRecord(context.db, 'task', above.parentId)
  }
  return parent.deletedAt === null ? parentId : null
}

interface TaskWrite {
  fields: Fields
  workspaceId: string | null
  parentId: string | null
}

function readTask(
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
  const place = resolveWorkspaceId(context, workspaceId, stored)
  const fields = withReminders(context, {...(stored ? stored.fields : newTaskFields), ...given})
  fields.assigneeId = getAllowedAssigneeId(context, fields.assigneeId, place)
  if (given.reminders !== undefined) delete fields.hasRemindersApart
  return {
    fields,
    workspaceId: place,
    parentId:
      parentId === undefined ? (stored?.parentId ?? null) : parentFor(context, taskId, parentId),
  }
}

/** Subtasks follow their task into another project, so that the same people see them. */
export function moveSubtasks(context: ServiceContext, task: StoredRecord, from: string | null) {
  if (task.workspaceId === from) return
  for (const child of childrenOf(context.db, task.id)) {
    if (child.workspaceId !== from) continue
    moveSubtasks(context, updateRecord(context, child, {workspaceId: task.workspaceId}), from)
  }
}

/** A ticked task that repeats leaves its next turn behind as a task of its own. */
function repeatTask(context: ServiceContext, task: StoredRecord, timeZone: string) {
  const recurrence = task.fields.simpleRecurrence as SimpleRecurrence
  const dateField = task.fields.scheduledAt ? 'scheduledAt' : 'deadline'
  const date = task.fields[dateField]
  if (typeof date !== 'string') return task
  const zone = recurrence.timezone || timeZone
  const day = localDay(zone, Date.parse(date))
  const nextDay = nextSimpleDay(recurrence, day, localDay(zone, context.now()))
  if (!nextDay) return task
  const shift = Date.parse(nextDay) - Date.parse(day)
  const shifted = (value: unknown) =>
    typeof value === 'string'
      ? isoOf(instantOf(zone, wallTimeOf(zone, Date.parse(value)) + shift))
      : value
  const {
    agentRunId: _,
    currentTaskRunId: __,
    helpRun: ___,
    reminders: given,
    ...fields
  } = task.fields
  // Nobody made it.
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
        scheduledAt: shifted(fields.scheduledAt),
        deadline: shifted(fields.deadline),
        reminders: ((given ?? []) as Fields[]).map(reminder => ({
          ...reminder,
          id: context.newId(),
          ...(reminder.remindAt !== undefined && {remindAt: shifted(reminder.remindAt)}),
          ...(reminder.date !== undefined && {date: shifted(reminder.date)}),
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
  const write = readTask(context, stored.id, body, stored)
  if (body.assigneeId !== undefined) {
    Object.assign(write.fields, {assigneeAgentId: null, currentTaskRunId: null})
    // No other agent takes over.
    endRunOf(context, stored, 'USER_CANCELLED')
  }
  const isDoneNow = Boolean(write.fields.completedAt) && !stored.fields.completedAt
  const changed = updateRecord(context, stored, write)
  moveSubtasks(context, changed, stored.workspaceId)
  return isDoneNow && write.fields.simpleRecurrence
    ? repeatTask(context, changed, context.timeZone)
    : changed
}

function putTask(context: RequestContext) {
  const id = context.params.id!
  const stored = findOrRestoreForUpsert(context, 'task', id)
  const write = readTask(context, id, objectOrEmpty(context.request.body), stored)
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
  return createRecord(context, {kind: 'task', id, ...readTask(context, id, body)})
}

export function listTasks(context: ServiceContext) {
  advanceRuns(context)
  return listRecords(context.db, context.userId, 'task').map(createRecordSerializers(context).task)
}

export const tasks: ServiceModule = {
  routes: [
    {method: 'GET', path: '/tasks', handle: listTasks},
    {
      method: 'GET',
      path: '/tasks/:id',
      handle(context) {
        advanceRuns(context)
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
    {method: 'DELETE', path: '/tasks/:id', handle: context => handleDeleteRequest(context, 'task')},
  ],
}
