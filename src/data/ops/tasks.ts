import {dataCopy} from '../copy'
import type {DataOperations} from '../context'
import {getEntityServerUpdatedAt} from '../model/syncState'
import {findTaskInOverview, mergeTaskIntoOverview, restoreTaskToOverview} from '../model/overview'
import {findTaskInTree, replaceTaskInTaskTree} from '../model/taskTree'
import {removeFromOverview, removeFromTaskTree} from '../model/removal'
import type {StoreCore} from '../store/core'
import type {Task} from '../types'

export type TaskOperations = Pick<
  DataOperations,
  | 'createTask'
  | 'updateTaskSeries'
  | 'createSubtask'
  | 'updateTask'
  | 'toggleTaskDone'
  | 'deleteTask'
>

export function createTaskOperations(core: StoreCore): TaskOperations {
  const notYet = async (): Promise<never> => {
    core.requireAuthenticated()
    throw new Error(dataCopy.errors.tryAgain)
  }
  const findTask = (id: string) =>
    findTaskInTree(core.get().tasks, id) ?? findTaskInOverview(core.get().todayOverview, id)

  const operations: TaskOperations = {
    async createTask(input) {
      core.requireAuthenticated()
      core.assertWorkspaceCanEdit(input.workspaceId)
      const now = core.nowIso()
      const payload = {
        title: input.title?.trim() || dataCopy.defaults.newTask,
        description: input.description?.trim() || undefined,
        priority: input.priority ?? 'none',
        scheduledAt: input.scheduledAt ?? null,
        scheduledHasTime: input.scheduledHasTime ?? false,
        deadline: input.deadline ?? null,
        deadlineHasTime: input.deadlineHasTime ?? false,
        durationMinutes: input.durationMinutes ?? null,
        workspaceId: input.workspaceId ?? null,
      }
      const task = core.withLocalSync<Task>(
        {
          ...payload,
          id: core.createUuid(),
          status: input.status ?? 'inbox',
          createdAt: now,
          updatedAt: now,
          serverUpdatedAt: null,
        },
        'local',
      )
      core.update(({tasks, todayOverview}) => ({
        tasks: [...tasks, task],
        todayOverview: restoreTaskToOverview(todayOverview, task, new Date(core.now())),
      }))
      core.modules.outbox.enqueueChange('task', 'create', task.id, {
        payload,
        serverUpdatedAt: null,
      })
      return task
    },
    updateTaskSeries: notYet,
    createSubtask: notYet,
    async updateTask(change) {
      core.requireAuthenticated()
      const stored = findTask(change.id)
      if (!stored) throw new Error(dataCopy.errors.taskNotOnDevice)
      core.assertWorkspaceCanEdit(stored.workspaceId)
      const {id, status, ...payload} = change
      const serverUpdatedAt = getEntityServerUpdatedAt(stored)
      const task = core.withLocalSync(
        {
          ...stored,
          ...payload,
          ...(status && {status}),
          updatedAt: core.nowIso(),
          serverUpdatedAt,
        },
        'local',
      )
      core.update(({tasks, todayOverview}) => ({
        tasks: replaceTaskInTaskTree(tasks, id, task),
        todayOverview: mergeTaskIntoOverview(todayOverview, task, new Date(core.now())),
      }))
      core.modules.outbox.enqueueChange('task', 'update', id, {payload, serverUpdatedAt})
      return task
    },
    async toggleTaskDone(task) {
      const isDone = task.status === 'completed' || Boolean(task.completedAt)
      await operations.updateTask(
        isDone
          ? {id: task.id, status: 'today', completedAt: null}
          : {id: task.id, status: 'completed', completedAt: core.nowIso()},
      )
    },
    async deleteTask(id) {
      core.requireAuthenticated()
      const task = findTask(id)
      if (!task) return
      core.assertWorkspaceCanEdit(task.workspaceId)
      core.update(({tasks, todayOverview}) => ({
        tasks: removeFromTaskTree(tasks, [id]),
        todayOverview: removeFromOverview(todayOverview, 'task', [id]),
      }))
      core.modules.undo.scheduleUndoDelete({
        kind: 'task',
        entityId: id,
        message: dataCopy.toasts.taskDeleted,
        async commit() {
          core.modules.outbox.enqueueChange('task', 'delete', id)
          await core.modules.flush.flushOutbox()
        },
        restore() {
          core.update(({tasks, todayOverview}) => ({
            tasks: [...tasks, task],
            todayOverview: restoreTaskToOverview(todayOverview, task, new Date(core.now())),
          }))
        },
      })
    },
  }
  return operations
}
