import {use} from 'react'
import {UserFacingError} from '@/auth/api/errors'
import {DataContext, findRecord, useDataSelector} from '@/data/context'
import {getOccurrenceReminders} from '@/data/ops/taskReminders'
import {isNotFoundError} from '@/data/flush/send'
import {getTaskSeriesId} from '@/data/recurrence/rules'
import type {Task, TaskPriority, Workspace, WorkspaceMember} from '@/data/types'
import {runWithErrorAlert} from '@/editors/runWithErrorAlert'
import {isRecordDeleted} from '@/editors/isRecordDeleted'
import {getRecreatedSeriesRule} from '@/editors/getRecreatedSeriesRule'
import {toTaskChange} from '@/editors/task/taskChange'
import type {TaskEditorPayload} from '@/editors/types'
import {useSaveWithTutorialAction} from '@/onboarding/useCompleteTutorialAction'
import {tasksScreenCopy} from './copy'

/**
 * Returns the fields to recreate a task that was deleted while its form was open. They omit the
 * agent, because recreating a task must not start a run.
 */
function getRecreatedTaskFields({description}: Task, payload: TaskEditorPayload): Partial<Task> {
  const {id: _id, changes: _changes, assigneeAgentId: _agent, ...whole} = payload
  return {...toTaskChange(whole), status: 'today', description}
}

/**
 * Task actions shared by all screens. The editor shows errors of a save itself; errors of a row's
 * actions are shown here as alerts.
 */
export function useTaskEdits() {
  const store = use(DataContext)
  const createTask = useSaveWithTutorialAction(
    'task',
    useDataSelector(data => data.createTask),
  )
  const updateTask = useDataSelector(data => data.updateTask)
  const updateFromRow = useSaveWithTutorialAction('quickAction', updateTask)
  const updateTaskSeries = useDataSelector(data => data.updateTaskSeries)
  const toggleTaskDone = useDataSelector(data => data.toggleTaskDone)
  const deleteTask = useDataSelector(data => data.deleteTask)

  const update = (change: Partial<Task> & {id: string}) =>
    void runWithErrorAlert(() => updateFromRow(change), 'saveFailed')
  return {
    toggleTaskDone,
    deleteTask,

    save: async (task: Task | null, payload: TaskEditorPayload): Promise<unknown> => {
      if (!task) return createTask(toTaskChange(payload))
      const data = store?.get()
      const recreateTask = () => {
        const {recurring, ...fields} = getRecreatedTaskFields(task, payload)
        const {parentId} = task
        return createTask({
          ...fields,
          ...(recurring && {
            reminders: getOccurrenceReminders(payload.reminders, fields.scheduledAt),
          }),
          ...(parentId && data && findRecord(data, 'task', parentId) && {parentId}),
        })
      }
      if (data && isRecordDeleted(data, 'task', task)) return recreateTask()
      try {
        return await updateTask({...toTaskChange(payload), id: task.id})
      } catch (error) {
        // Only the service's 404 shows that an occurrence was deleted with its series.
        if (!getTaskSeriesId(task) || !isNotFoundError(error)) throw error
        return recreateTask()
      }
    },
    saveSeries: async (task: Task | null, payload: TaskEditorPayload) => {
      const change = toTaskChange(payload)
      const seriesId = getTaskSeriesId(change) ?? getTaskSeriesId(task)
      if (!seriesId || !payload.recurring) throw new UserFacingError(tasksScreenCopy.seriesMissing)
      const {recurring, shownAt} = payload
      try {
        await updateTaskSeries(seriesId, change, recurring, shownAt)
      } catch (error) {
        if (!task || !isNotFoundError(error)) throw error
        await createTask({
          ...getRecreatedTaskFields(task, payload),
          recurring: getRecreatedSeriesRule({...payload, recurring}),
        })
      }
    },

    /** Handlers for `TaskListCard`. */
    cardActions: {
      onToggleTask: (task: Task) => runWithErrorAlert(() => toggleTaskDone(task), 'saveFailed'),
      onDeleteTask: (taskId: string) =>
        void runWithErrorAlert(() => deleteTask(taskId), 'deleteFailed'),
      onUpdateTaskPriority: ({id}: Task, priority: TaskPriority) => update({id, priority}),
      onUpdateTaskWorkspace: ({id}: Task, workspace: Workspace | null) =>
        update({id, workspaceId: workspace?.id ?? null, workspace}),
      onUpdateTaskAssignee: ({id}: Task, member: WorkspaceMember | null) =>
        update({id, assigneeId: member?.userId ?? null, assignee: member?.user ?? null}),
      /** Changes the deadline if there is one, even if the row shows the scheduled date. */
      onUpdateTaskDate: ({id, deadline}: Task, date: Date, hasTime: boolean) =>
        update(
          deadline
            ? {id, deadline: date.toISOString(), deadlineHasTime: hasTime}
            : {id, scheduledAt: date.toISOString(), scheduledHasTime: hasTime},
        ),
    },
  }
}
