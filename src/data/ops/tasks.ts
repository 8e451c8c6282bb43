import {WordedError} from '@/auth/api/errors'
import type {DataOperations} from '../context'
import {dataCopy} from '../copy'
import {without, withoutAbsent} from '../model/changes'
import {mapOverviewTasks, rebuildTodayOverview, restoreTaskToOverview} from '../model/overview'
import {touchesWorkspace, workspaceIdOf} from '../model/projectOf'
import {putRecord} from '../model/records'
import {getEntityServerUpdatedAt} from '../model/syncState'
import {attachSubtaskToTaskTree, findTaskInTree} from '../model/taskTree'
import {hasValidRemoteEntityId} from '../outbox/send'
import {
  buildLocalTaskSeriesOccurrences,
  retagLocalTaskSeriesOccurrences,
} from '../recurrence/localOccurrences'
import {statedText} from '../recurrence/payloads'
import {promptMissingTaskSeriesDelete, promptRecurringDeleteScope} from '../recurrence/prompts'
import {
  getTaskIdentity,
  getTaskRecurringValue,
  getTaskSeriesId,
  getTaskSimpleRecurrenceValue,
  isTaskSeriesOccurrence,
  isValidRecurring,
  normalizeTaskOccurrenceAt,
  normalizeTaskRecurrenceMetadata,
} from '../recurrence/rules'
import {
  buildTaskOccurrencePatch,
  buildTaskSeriesExclusionPatch,
  buildTaskSeriesPatchPayload,
  buildTaskSeriesPayload,
  getTaskOccurrencePatchPath,
  getTaskSeriesPatchPath,
  mergeTasksWithOccurrences,
  sanitizeOrdinaryTaskPayload,
  type TaskInput,
} from '../recurrence/tasks'
import {readMoment} from '../recurrence/time'
import type {StoreCore} from '../store/core'
import type {Refresh} from '../sync/refresh'
import type {RecurringRule, Task, TaskSeriesSummary, Workspace} from '../types'
import type {Deletes} from './deletes'
import {createRepeats, type RepeatNeeds} from './repeats'
import {sendNow} from './sendNow'
import {movedReminders, remindersOfOccurrence, savedReminders} from './taskReminders'

type TaskOperations = Pick<
  DataOperations,
  | 'createTask'
  | 'updateTaskSeries'
  | 'createSubtask'
  | 'updateTask'
  | 'toggleTaskDone'
  | 'deleteTask'
>

/** Of a new task only the store and the service decide these, or they are set one by one. */
const NOT_TAKEN_OVER_ON_CREATE = [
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

const NOT_TAKEN_OVER_ON_UPDATE = [
  ...NOT_TAKEN_OVER_ON_CREATE.filter(name => name !== 'completedAt'),
  'agentRun',
  'agentRunId',
  'assigneeId',
  'currentTaskRunId',
  'reminders',
  'serverUpdatedAt',
  'sync',
]

const INSTANTS = ['scheduledAt', 'deadline', 'completedAt'] as const

/** What an editor hands in: fields without a value say nothing, and its dates may be date values. */
function readInput<Fields extends Partial<Task>>(input: Fields): Fields {
  const fields = withoutAbsent(input)
  for (const name of INSTANTS) {
    const value: unknown = fields[name]
    if (value instanceof Date) fields[name] = readMoment(value)?.toISOString() ?? null
  }
  return fields
}

/** A rule starts at a time of the device's clock, so an instant has to become one. */
const onDeviceClock = (value: string | null | undefined) =>
  value && /T.*(?:Z|[+-]\d\d:?\d\d)$/i.test(value) ? readMoment(value) : value

const asSeriesInput = <Fields extends Partial<Task>>(task: Fields): TaskInput => ({
  ...task,
  ...('scheduledAt' in task && {scheduledAt: onDeviceClock(task.scheduledAt)}),
  ...('deadline' in task && {deadline: onDeviceClock(task.deadline)}),
})

const touchesAssignee = ({assigneeId, assignee}: Partial<Task>) =>
  assigneeId !== undefined || assignee !== undefined
const assigneeIdOf = ({assigneeId, assignee}: Partial<Task>) => assigneeId ?? assignee?.id ?? null

interface TaskNeeds extends Omit<RepeatNeeds, keyof Refresh> {
  deletes: Deletes
  refresh: Refresh
}

export function createTaskOperations(core: StoreCore, needs: TaskNeeds): TaskOperations {
  const {outbox, deletes, refresh} = needs
  const today = () => new Date(core.now())
  const findWorkspace = (id: string | null | undefined): Workspace | null =>
    core.get().workspaces.find(workspace => workspace.id === id) ?? null
  const findAgent = (id: string) => {
    const {aiAgents, aiAgentsByWorkspace} = core.get()
    return [...aiAgents, ...Object.values(aiAgentsByWorkspace).flat()].find(one => one.id === id)
  }

  const repeats = createRepeats<Task>(
    core,
    {...needs, ...refresh},
    {
      kind: 'task',
      collection: 'tasks',
      findIn: findTaskInTree,
      getSeriesId: getTaskSeriesId,
      getRule: getTaskRecurringValue,
      getIdentity: getTaskIdentity,
      getStart: task => readMoment(task.scheduledAt ?? task.deadline),
      retag: retagLocalTaskSeriesOccurrences,
      buildExclusionPatch: buildTaskSeriesExclusionPatch,
      mapOverview: mapOverviewTasks,
      restoreToOverview: restoreTaskToOverview,
      promptMissingSeries: () => promptMissingTaskSeriesDelete(core.deps.showAlert),
      refresh: () => refresh.refreshTasks(),
      settingsMissing: () => dataCopy.toasts.repeatSettingsMissingTasks,
      seriesNotDeleted: details => dataCopy.toasts.occurrencesNotDeletedTask(details),
    },
  )

  function createSeries(task: Partial<Task>, rule: RecurringRule): TaskSeriesSummary {
    const id = core.createLocalId('taskSeries')
    const seriesPayload = buildTaskSeriesPayload(asSeriesInput(task), rule)
    const workspace = task.workspace ?? findWorkspace(seriesPayload.workspaceId)
    const localOccurrences = buildLocalTaskSeriesOccurrences({
      localSeriesId: id,
      seriesPayload,
      sourceTask: {...task, workspace},
      now: core.now(),
    }).map(occurrence => core.withLocalSync(occurrence, 'local'))
    core.update(state => {
      const tasks = mergeTasksWithOccurrences(state.tasks, localOccurrences)
      return {tasks, todayOverview: rebuildTodayOverview(state, {tasks}, today())}
    })
    outbox.enqueueChange('taskSeries', 'create', id, {
      payload: {seriesPayload, localOccurrences},
    })
    core.deps.capture('task created', {
      is_recurring: true,
      has_workspace: Boolean(seriesPayload.workspaceId),
      has_reminder: Boolean(seriesPayload.reminders?.length),
      is_subtask: false,
    })
    const {recurrence, ...fields} = seriesPayload
    return {...fields, ...recurrence, id, assignee: task.assignee ?? null}
  }

  function announceTask(task: Partial<Task>, isSubtask: boolean) {
    core.deps.capture('task created', {
      is_recurring: false,
      has_workspace: Boolean(task.workspaceId),
      has_reminder: Boolean(task.reminders?.length),
      has_deadline: Boolean(task.deadline),
      has_scheduled_at: Boolean(task.scheduledAt),
      is_subtask: isSubtask,
    })
  }

  /** Who the task belongs to after the change, in the store and for the service. */
  function readAssignment(change: Partial<Task>, stored: Task) {
    const wantsAgent = Boolean(change.assigneeAgentId)
    if (wantsAgent && !stored.assigneeId) {
      const {assigneeAgentId} = change
      const assigneeAgent = change.assigneeAgent ?? stored.assigneeAgent ?? null
      return {sent: {}, kept: {assigneeAgentId, assigneeAgent}}
    }
    const assigneeId = assigneeIdOf(change)
    const isPersonChosen =
      touchesAssignee(change) &&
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

  function updateOrdinaryTask(change: Partial<Task>, stored: Task | undefined): Task {
    core.assertCanEdit(stored, change)
    if (!stored) throw new WordedError(dataCopy.errors.taskNotOnDevice)
    const {id} = stored
    const {sent, kept} = readAssignment(change, stored)
    const isMoved = touchesWorkspace(change)
    const workspaceId = workspaceIdOf(change)
    const reminders = change.reminders ?? movedReminders(stored, {...stored, ...change})
    const payload: Partial<Task> = {
      ...without(change, NOT_TAKEN_OVER_ON_UPDATE),
      ...(change.title !== undefined && {
        title: change.title?.trim() || dataCopy.defaults.newTask,
      }),
      ...(change.description !== undefined && {description: change.description?.trim() || null}),
      ...(reminders && {reminders: savedReminders(reminders)}),
      ...(isMoved && {workspaceId}),
      ...sent,
    }
    const serverUpdatedAt = getEntityServerUpdatedAt(stored)
    const task = core.withLocalSync(
      normalizeTaskRecurrenceMetadata<Task>({
        ...stored,
        ...payload,
        ...(change.status && {status: change.status}),
        ...kept,
        ...(isMoved && {
          workspace: change.workspace === undefined ? findWorkspace(workspaceId) : change.workspace,
        }),
        updatedAt: core.nowIso(),
        serverUpdatedAt,
      }),
      'local',
    )
    core.update(state => putRecord(state, 'task', task, today()))
    outbox.enqueueChange('task', 'update', id, {
      payload: payload as Record<string, unknown>,
      serverUpdatedAt,
      recordName: task.title,
    })
    return task
  }

  async function patchTask(path: string, body: object): Promise<Task> {
    const reply = await sendNow(core, 'PATCH', path, body)
    if (!hasValidRemoteEntityId(reply)) throw new WordedError(dataCopy.errors.wrongObject)
    return normalizeTaskRecurrenceMetadata(reply as Task)
  }

  /** The service gives the occurrence a record of its own, so this can't wait in the queue. */
  async function updateOccurrence(
    given: Partial<Task>,
    stored: Task | undefined,
    localSeriesId: string,
    occurrenceAt: string,
  ): Promise<Task> {
    core.assertCanEdit(stored, given)
    const isCurrent = core.guard()
    const seriesId = await repeats.confirmSeries(localSeriesId, given)
    const change = core.ids.resolveIn(given)
    const merged = {...core.ids.resolveIn(stored), ...change}
    const occurrence = await patchTask(
      getTaskOccurrencePatchPath(seriesId, occurrenceAt),
      // Only the change: what this device holds besides may be older than what the service has.
      buildTaskOccurrencePatch(change),
    )

    const place = touchesWorkspace(change) && {workspaceId: workspaceIdOf(change)}
    const person = touchesAssignee(change) && {assigneeId: assigneeIdOf(change)}
    const ordinary = {
      ...(change.completedAt !== undefined && {completedAt: change.completedAt}),
      ...place,
      ...person,
      ...(change.reminders !== undefined && {
        reminders: remindersOfOccurrence(change.reminders, merged.scheduledAt),
      }),
    }
    const latest =
      Object.keys(ordinary).length > 0
        ? await patchTask(
            `/tasks/${encodeURIComponent(occurrence.id)}`,
            sanitizeOrdinaryTaskPayload(ordinary),
          )
        : occurrence

    const task = core.withSynced<Task>({
      ...occurrence,
      ...latest,
      seriesId: getTaskSeriesId(latest) ?? getTaskSeriesId(occurrence) ?? seriesId,
      occurrenceAt: latest.occurrenceAt ?? occurrence.occurrenceAt ?? occurrenceAt,
      isVirtual: false,
      ...(place && {...place, workspace: change.workspace ?? null}),
      ...(person && {...person, assignee: change.assignee ?? null}),
      reminders: latest.reminders ?? occurrence.reminders,
    })
    if (isCurrent()) repeats.putOccurrence(task, seriesId, occurrenceAt)
    return task
  }

  const operations: TaskOperations = {
    async createTask(input) {
      core.requireAuthenticated()
      let task = readInput(input)
      const agentId = task.assigneeAgentId?.trim()
      if (agentId) {
        const isCurrent = core.guard()
        await core.requireAiConsent()
        if (!isCurrent()) throw new WordedError(dataCopy.auth.signInToEdit)
        task = core.ids.resolveIn(task)
      }
      const {recurring} = task
      if (recurring && !isValidRecurring(recurring)) {
        throw new WordedError(dataCopy.errors.taskRecurringInvalid)
      }
      const workspaceId = workspaceIdOf(task)
      core.assertWorkspaceCanEdit(workspaceId)
      if (recurring) return createSeries(task, recurring)

      const payload = withoutAbsent({
        ...without(task, NOT_TAKEN_OVER_ON_CREATE),
        title: task.title?.trim() || dataCopy.defaults.newTask,
        description: statedText(task.description),
        priority: task.priority ?? 'none',
        scheduledAt: task.scheduledAt ?? null,
        scheduledHasTime: task.scheduledHasTime ?? false,
        deadline: task.deadline ?? null,
        deadlineHasTime: task.deadlineHasTime ?? false,
        durationMinutes: task.durationMinutes ?? null,
        workspaceId,
        assigneeId: agentId ? null : assigneeIdOf(task),
      })
      const now = core.nowIso()
      const created = core.withLocalSync(
        normalizeTaskRecurrenceMetadata<Task>({
          ...payload,
          id: core.createUuid(),
          status: task.status ?? 'inbox',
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
      core.update(state => putRecord(state, 'task', created, today()))
      outbox.enqueueChange('task', 'create', created.id, {
        payload,
        serverUpdatedAt: null,
        agentIdAfterCreate: agentId || undefined,
      })
      announceTask(created, false)
      return created
    },

    async createSubtask(givenParentId, input) {
      const trimmedParentId = givenParentId.trim()
      if (!trimmedParentId) throw new WordedError(dataCopy.errors.parentTaskMissing)
      const title = input.title?.trim()
      if (!title) throw new WordedError(dataCopy.errors.subtaskTitleRequired)
      core.requireAuthenticated()
      const parent = repeats.find(trimmedParentId)
      if (parent?.isVirtual) throw new WordedError(dataCopy.errors.subtaskOnVirtual)
      const parentId = parent?.id ?? trimmedParentId
      const fields = readInput(input)
      const workspaceId = fields.workspaceId ?? (parent ? workspaceIdOf(parent) : null)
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
      const attach = (tasks: Task[]) => attachSubtaskToTaskTree(tasks, parentId, subtask)
      core.update(({tasks, todayOverview}) => ({
        tasks: attach(tasks),
        todayOverview: mapOverviewTasks(todayOverview, attach),
      }))
      outbox.enqueueChange('task', 'create', subtask.id, {
        payload: {...subtask},
        serverUpdatedAt: null,
      })
      announceTask(subtask, true)
      return subtask
    },

    async updateTask(input) {
      core.requireAuthenticated()
      const change = readInput(input)
      const stored = repeats.find(change.id)
      const merged: Partial<Task> = {...stored, ...change}
      const seriesId = getTaskSeriesId(change) ?? getTaskSeriesId(stored)
      const occurrenceAt = normalizeTaskOccurrenceAt(stored?.occurrenceAt ?? change.occurrenceAt)
      const isRepeating =
        !getTaskSimpleRecurrenceValue(merged) &&
        Boolean(seriesId || change.occurrenceAt || change.isVirtual || stored?.isVirtual)
      if (!isRepeating) return updateOrdinaryTask(change, stored)
      if (
        !seriesId ||
        !occurrenceAt ||
        !isTaskSeriesOccurrence({...merged, seriesId, occurrenceAt})
      ) {
        throw new WordedError(dataCopy.errors.taskOccurrenceMissing)
      }
      return repeats.inTurn(seriesId, () =>
        updateOccurrence(change, stored, seriesId, occurrenceAt),
      )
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

    async updateTaskSeries(givenSeriesId, input, recurring) {
      core.requireAuthenticated()
      if (!givenSeriesId) throw new WordedError(dataCopy.errors.taskSeriesMissing)
      if (!isValidRecurring(recurring)) throw new WordedError(dataCopy.errors.taskRecurringInvalid)
      core.assertWorkspaceCanEdit(workspaceIdOf(input))
      const reply = await repeats.inTurn(givenSeriesId, async () => {
        const seriesId = await repeats.confirmSeries(givenSeriesId, input)
        const change = core.ids.resolveIn(readInput(input))
        const rule = repeats.getLatestRule(seriesId, change, recurring)
        const body = buildTaskSeriesPatchPayload(asSeriesInput(change), rule)
        const sent = repeats.inSeriesZone(change, body)
        return sendNow(core, 'PATCH', getTaskSeriesPatchPath(seriesId), sent)
      })
      await refresh.refreshTasks()
      return reply
    },

    async deleteTask(id, options) {
      core.requireAuthenticated()
      const task = repeats.find(id)
      if (!task) return
      core.assertCanEdit(task)
      if (!isTaskSeriesOccurrence(task)) {
        return deletes.deleteRecord('task', task, dataCopy.toasts.taskDeleted)
      }

      const isCurrent = core.guard()
      const scope =
        options?.scope ?? (await promptRecurringDeleteScope('task', core.deps.showAlert))
      if (!scope || !isCurrent()) return
      // The lists may have been read anew while the question was open.
      const current = repeats.find(task.id) ?? core.ids.resolveIn(task)
      const seriesId = getTaskSeriesId(current)!
      if (scope === 'series') repeats.deleteSeries(current, seriesId)
      else {
        const occurrenceAt = normalizeTaskOccurrenceAt(current.occurrenceAt)!
        repeats.deleteOccurrence(current, seriesId, occurrenceAt)
      }
    },
  }
  return operations
}
