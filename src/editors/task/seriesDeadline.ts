import {isDeepEqual} from '@/data/model/lists'
import type {TaskForm} from './taskForm'

const isForSeries = (form: TaskForm, isNew: boolean) =>
  form.recurring !== null && (isNew || form.isWholeSeries)

/**
 * Returns whether the last action set a deadline although a series can't store one. `filled` is null for a
 * new task.
 */
export function hasUnsupportedDeadline(
  before: TaskForm,
  after: TaskForm,
  filled: TaskForm | null,
): boolean {
  const isNew = filled === null
  if (!isForSeries(after, isNew) || !after.deadline) return false
  return (
    !isDeepEqual(after.deadline, filled?.deadline) &&
    (!isForSeries(before, isNew) || !isDeepEqual(before.deadline, after.deadline))
  )
}

/** Without a scheduled date, the removed deadline becomes the scheduled date. */
export const revertDeadline = (form: TaskForm, filled: TaskForm | null): TaskForm => ({
  ...form,
  ...(!form.scheduledAt && {
    scheduledAt: form.deadline,
    scheduledHasTime: form.deadlineHasTime,
  }),
  deadline: filled?.deadline ?? null,
  deadlineHasTime: filled?.deadlineHasTime ?? false,
})
