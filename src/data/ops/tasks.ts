import {UserFacingError} from '@/auth/api/errors'
import type {DataOperations} from '../context'
import {dataCopy} from '../copy'
import {omitFields, omitUndefined} from '../model/changes'
import {
  moveSubtasks,
  findRecordWorkspace,
  changesWorkspace,
  workspaceIdOf,
} from '../model/recordWorkspace'
import {upsertRecordInLists} from '../store/records'
import {getEntityServerUpdatedAt} from '../model/syncState'
import {encodeDateOnlyFields, getStatusForDate} from '../recurrence/taskDay'
import {attachSubtaskToTaskTree} from '../model/taskTree'
import {trimTextForCreate} from '../recurrence/payloads'
import {getPreviousRemindersAndAttendees} from '../recurrence/rebaseLists'
import {withMovedReminders} from '../recurrence/reminderTimes'
import {isValidRecurring, normalizeTaskRecurrenceMetadata} from '../recurrence/rules'
import {changesAssignee, getAssigneeId} from '../recurrence/tasks'
import {parseDateOrNull} from '../recurrence/time'
import type {StoreCore} from '../store/core'
import type {Task, TaskSeriesSummary, Workspace} from '../types'
import type {DeleteOperations} from './deletes'
import type {SeriesDependencies} from './seriesDeleteOperations'
import {taskSeriesAdapter} from './seriesAdapters'
import {createSeriesOperations} from './seriesOperations'
import {toReminderPayloads} from './taskReminders'

type TaskOperations = Pick<
  DataOperations,
  | 'createTask'
  | 'updateTaskSeries'
  | 'createSubtask'
  | 'updateTask'
  | 'toggleTaskDone'
  | 'deleteTask'
>

/**
 * Input fields that aren't copied to a new task: the store or the service sets them, or they are set
 * explicitly below.
 */
const FIELDS_NOT_COPIED_ON_CREATE = [
  'archivedAt',
  'completedAt',
  'createdAt',
  'id',
  'isVirtual',
  'occurrenceAt',
  'recurring',
  'series',
  'seriesId',
  'status',
  'subtasks',
  'updatedAt',
  'userId',
  'assignee',
  'assigneeAgentId',
  'assigneeAgent',
  'workspace',
]

const FIELDS_NOT_COPIED_ON_UPDATE = [
  ...FIELDS_NOT_COPIED_ON_CREATE.filter(name => name !== 'completedAt'),
  'agentRun',
  'agentRunId',
  'assigneeId',
  'currentTaskRunId',
  'reminders',
  'serverUpdatedAt',
  'sync',
]

const INSTANTS = ['scheduledAt', 'deadline', 'completedAt'] as const

/** Normalizes the editor's input: removes undefined fields and converts `Date` objects. */
function readInput<Fields extends Partial<Task>>(input: Fields): Fields {
  const fields = omitUndefined(input)
  for (const name of INSTANTS) {
    const value: unknown = fields[name]
    if (value instanceof Date) fields[name] = parseDateOrNull(value)?.toISOString() ?? null
  }
  return fields
}

interface TaskDependencies extends SeriesDependencies {
  deletes: DeleteOperations
}

export function createTaskOperations(
  core: StoreCore,
  dependencies: TaskDependencies,
): TaskOperations {
  const {outbox, deletes} = dependencies
  const today = () => new Date(core.now())
  const findWorkspace = (workspaceId: string | null | undefined): Workspace | null =>
    findRecordWorkspace({workspaceId}, core.get().workspaces)
  const findAgent = (id: string) => {
    const {aiAgents, aiAgentsByWorkspace} = core.get()
    return [...aiAgents, ...Object.values(aiAgentsByWorkspace).flat()].find(one => one.id === id)
  }

  const seriesOperations = createSeriesOperations(core, dependencies, taskSeriesAdapter)

  function trackTaskCreated(task: Partial<Task>, isSubtask: boolean) {
    core.deps.capture('task created', {
      is_recurring: false,
      has_workspace: Boolean(task.workspaceId),
      has_reminder: Boolean(task.reminders?.length),
      has_deadline: Boolean(task.deadline),
      has_scheduled_at: Boolean(task.scheduledAt),
      is_subtask: isSubtask,
    })
  }

  /** Returns the new assignee: `sent` for the request, `kept` only for the store. */
  function readAssignment(change: Partial<Task>, stored: Task) {
    const wantsAgent = Boolean(change.assigneeAgentId)
    if (wantsAgent && !stored.assigneeId) {
      const {assigneeAgentId} = change
      const assigneeAgent = change.assigneeAgent ?? stored.assigneeAgent ?? null
      return {sent: {}, kept: {assigneeAgentId, assigneeAgent}}
    }
    const assigneeId = getAssigneeId(change)
    const isPersonChosen =
      changesAssignee(change) &&
      ((!wantsAgent && Boolean(stored.assigneeAgentId)) ||
        assigneeId !== (stored.assigneeId ?? null))
    if (!isPersonChosen) return {sent: {}, kept: {}}
    return {
      sent: {assigneeId},
      kept: {
        assignee: change.assignee ?? null,
        assigneeAgentId: null,
        assigneeAgent: null,
        currentTaskRunId: null,
      },
    }
  }

  /**
   * Queues the workspace change for unconfirmed subtasks, which would otherwise be created in the old
   * workspace.
   */
  function queueSubtaskMoves(subtasks: readonly Task[], workspaceId: string | null) {
    for (const subtask of subtasks) {
      if (workspaceIdOf(subtask) !== workspaceId) continue
      if (core.hasUnconfirmedCreate(subtask)) {
        outbox.enqueueChange('task', 'update', subtask.id, {
          payload: {workspaceId},
          serverUpdatedAt: getEntityServerUpdatedAt(subtask),
          recordName: subtask.title,
        })
      }
      queueSubtaskMoves(subtask.subtasks ?? [], workspaceId)
    }
  }

  function updateOrdinaryTask(given: Partial<Task>, stored: Task | undefined): Task {
    const change = withMovedReminders('task', encodeDateOnlyFields(given, stored), stored)
    core.assertCanEdit(stored, change)
    if (!stored) throw new UserFacingError(dataCopy.errors.taskNotOnDevice)
    const {id} = stored
    const {sent, kept} = readAssignment(change, stored)
    const isMoved = changesWorkspace(change)
    const workspaceId = workspaceIdOf(change)
    const payload: Partial<Task> = {
      ...omitFields(change, FIELDS_NOT_COPIED_ON_UPDATE),
      ...(change.title !== undefined && {
        title: change.title?.trim() || dataCopy.defaults.newTask,
      }),
      ...(change.description !== undefined && {description: change.description?.trim() || null}),
      ...(change.reminders && {reminders: toReminderPayloads(change.reminders)}),
      ...(isMoved && {workspaceId}),
      ...sent,
    }
    const {completedAt, status = completedAt ? 'completed' : undefined} = {...stored, ...change}
    if (change.scheduledAt !== undefined && !change.status && status !== 'completed') {
      payload.status = getStatusForDate(change.scheduledAt, today())
    }
    const serverUpdatedAt = getEntityServerUpdatedAt(stored)
    const previousWorkspaceId = workspaceIdOf(stored)
    const newWorkspace = isMoved && {
      workspaceId,
      workspace: change.workspace === undefined ? findWorkspace(workspaceId) : change.workspace,
    }
    const hasChangedWorkspace = newWorkspace && workspaceId !== previousWorkspaceId
    const task = core.withLocalSync(
      normalizeTaskRecurrenceMetadata<Task>({
        ...stored,
        ...payload,
        ...(change.status && {status: change.status}),
        ...kept,
        ...newWorkspace,
        ...(hasChangedWorkspace && {
          subtasks: moveSubtasks(stored, previousWorkspaceId, newWorkspace),
        }),
        updatedAt: core.nowIso(),
        serverUpdatedAt,
      }),
      'local',
    )
    core.update(state => upsertRecordInLists(state, 'task', task))
    outbox.enqueueChange('task', 'update', id, {
      payload: payload as Record<string, unknown>,
      listsBefore: getPreviousRemindersAndAttendees(payload, stored),
      serverUpdatedAt,
      recordName: task.title,
    })
    if (hasChangedWorkspace) queueSubtaskMoves(task.subtasks ?? [], workspaceId)
    return task
  }

  const operations: TaskOperations = {
    async createTask(input) {
      core.requireAuthenticated()
      let task = readInput(input)
      const agentId = task.assigneeAgentId?.trim()
      if (agentId) {
        const isCurrent = core.createFreshnessCheck()
        await core.requireAiConsent()
        if (!isCurrent()) throw new UserFacingError(dataCopy.auth.signInToEdit)
        task = core.ids.resolveIn(task)
      }
      const {recurring} = task
      if (recurring && !isValidRecurring(recurring)) {
        throw new UserFacingError(dataCopy.errors.taskRecurringInvalid)
      }
      const workspaceId = workspaceIdOf(task)
      core.assertWorkspaceCanEdit(workspaceId)
      if (recurring) {
        const series = seriesOperations.createSeries(task, recurring, {is_subtask: false})
        return {...series, assignee: task.assignee ?? null} as unknown as TaskSeriesSummary
      }

      task = encodeDateOnlyFields(task)
      const payload = omitUndefined({
        ...omitFields(task, FIELDS_NOT_COPIED_ON_CREATE),
        title: task.title?.trim() || dataCopy.defaults.newTask,
        description: trimTextForCreate(task.description),
        priority: task.priority ?? 'none',
        scheduledAt: task.scheduledAt ?? null,
        scheduledHasTime: task.scheduledHasTime ?? false,
        deadline: task.deadline ?? null,
        deadlineHasTime: task.deadlineHasTime ?? false,
        durationMinutes: task.durationMinutes ?? null,
        workspaceId,
        assigneeId: agentId ? null : getAssigneeId(task),
      })
      const now = core.nowIso()
      const created = core.withLocalSync(
        normalizeTaskRecurrenceMetadata<Task>({
          ...payload,
          id: core.createUuid(),
          // The form's default status is "today", so a planned date takes precedence.
          status: task.scheduledAt
            ? getStatusForDate(task.scheduledAt, today())
            : (task.status ?? 'inbox'),
          workspace: findWorkspace(workspaceId),
          assignee: (payload.assigneeId && task.assignee) || null,
          assigneeAgentId: agentId || null,
          assigneeAgent: agentId ? (task.assigneeAgent ?? findAgent(agentId) ?? null) : null,
          createdAt: now,
          updatedAt: now,
          serverUpdatedAt: null,
        }),
        'local',
      )
      core.update(state => upsertRecordInLists(state, 'task', created))
      outbox.enqueueChange('task', 'create', created.id, {
        payload,
        serverUpdatedAt: null,
        agentIdAfterCreate: agentId || undefined,
      })
      trackTaskCreated(created, false)
      return created
    },

    async createSubtask(givenParentId, input) {
      const trimmedParentId = givenParentId.trim()
      if (!trimmedParentId) throw new UserFacingError(dataCopy.errors.parentTaskMissing)
      const title = input.title?.trim()
      if (!title) throw new UserFacingError(dataCopy.errors.subtaskTitleRequired)
      core.requireAuthenticated()
      const parent = seriesOperations.find(trimmedParentId)
      if (parent?.isVirtual) throw new UserFacingError(dataCopy.errors.subtaskOnVirtual)
      const parentId = parent?.id ?? trimmedParentId
      const fields = encodeDateOnlyFields(readInput(input))
      const workspaceId = fields.workspaceId ?? workspaceIdOf(parent)
      core.assertCanEdit(parent, fields)

      const now = core.nowIso()
      const subtask = core.withLocalSync(
        normalizeTaskRecurrenceMetadata<Task>({
          ...fields,
          id: core.createUuid(),
          parentId,
          title,
          status: fields.status ?? 'inbox',
          priority: fields.priority ?? 'none',
          workspaceId,
          createdAt: now,
          updatedAt: now,
          serverUpdatedAt: null,
        }),
        'local',
      )
      core.update(({tasks}) => ({tasks: attachSubtaskToTaskTree(tasks, parentId, subtask)}))
      outbox.enqueueChange('task', 'create', subtask.id, {
        payload: {...subtask},
        serverUpdatedAt: null,
      })
      trackTaskCreated(subtask, true)
      return subtask
    },

    async updateTask(input) {
      core.requireAuthenticated()
      const change = readInput(input)
      const stored = seriesOperations.find(change.id)
      const occurrence = seriesOperations.readOccurrence(change, stored)
      return occurrence
        ? seriesOperations.updateOccurrence(
            withMovedReminders('task', change, stored),
            stored,
            occurrence,
          )
        : updateOrdinaryTask(change, stored)
    },

    async toggleTaskDone(task) {
      const isDone = task.status === 'completed' || Boolean(task.completedAt)
      await operations.updateTask(
        isDone
          ? {id: task.id, status: 'today', completedAt: null}
          : {id: task.id, status: 'completed', completedAt: core.nowIso()},
      )
      core.deps.capture('task completion toggled', {is_completed: !isDone})
    },

    updateTaskSeries: async (seriesId, change, recurring, shownAt) =>
      seriesOperations.updateSeries(seriesId, readInput(change), recurring, shownAt),

    async deleteTask(id, options) {
      core.requireAuthenticated()
      const task = seriesOperations.find(id)
      if (!task) return
      core.assertCanEdit(task)
      if (await seriesOperations.deleteItem(task, options)) return
      deletes.deleteRecord('task', task, dataCopy.toasts.taskDeleted)
    },
  }
  return operations
}
