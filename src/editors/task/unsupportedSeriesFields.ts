import {isDeepEqual} from '@/data/model/lists'
import {TaskPriority} from '@/data/types'
import type {TaskForm} from './taskForm'

/** Values that the editor offers but a series can't store. */
export type UnsupportedSeriesField = 'deadline' | 'priority'

const isForSeries = (form: TaskForm, isNew: boolean) =>
  form.recurring !== null && (isNew || form.isWholeSeries)

/**
 * Returns the field that the last action set although a series can't store it. `filled` is null for a new
 * task.
 */
export function findUnsupportedSeriesField(
  before: TaskForm,
  after: TaskForm,
  filled: TaskForm | null,
): UnsupportedSeriesField | null {
  const isNew = filled === null
  if (!isForSeries(after, isNew)) return null
  const isNewlySo = !isForSeries(before, isNew)
  const isChosen = (field: 'deadline' | 'priority') =>
    isNewlySo || !isDeepEqual(before[field], after[field])
  if (after.deadline && !isDeepEqual(after.deadline, filled?.deadline) && isChosen('deadline'))
    return 'deadline'
  const losesPriority =
    !isNew && after.priority === TaskPriority.None && filled.priority !== TaskPriority.None
  return losesPriority && isChosen('priority') ? 'priority' : null
}

/** Without a scheduled date, the removed deadline becomes the scheduled date. */
export const revertUnsupportedSeriesField = (
  form: TaskForm,
  limit: UnsupportedSeriesField,
  filled: TaskForm | null,
): TaskForm =>
  limit === 'priority'
    ? {...form, priority: filled?.priority ?? form.priority}
    : {
        ...form,
        ...(!form.scheduledAt && {
          scheduledAt: form.deadline,
          scheduledHasTime: form.deadlineHasTime,
        }),
        deadline: filled?.deadline ?? null,
        deadlineHasTime: filled?.deadlineHasTime ?? false,
      }
