/** Operations on linked records: subtasks and reminders of tasks, and series in workspaces. */
import type {Task} from '@/data/types'
import {SHARED_PROJECT} from './device'
import {moveTask} from './planning'
import {pickOccurrence} from './repeating'
import {addReminder} from './sharedLists'
import {
  addSubtask,
  pickWeighted,
  createUniqueFutureTime,
  type Operation,
  getEditableTasks,
  pickRandom,
  pickWorkspaceId,
} from './scene'

const addSubtaskToOccurrence: Operation = async scene => {
  const {device, random} = scene
  // A task matches only if `isVirtual` is exactly false; one where the field is missing is passed
  // over, even if it belongs to a series.
  const changed = device.data.tasks.filter(
    task => task.seriesId && task.isVirtual === false && device.mayEdit(task),
  )
  const parent = pickRandom(changed, random)
  return parent ? addSubtask(scene, parent) : 'finds no changed occurrence'
}

const moveToWorkspace: Operation = async scene => {
  const {device, checker, random} = scene
  const {data} = device
  const isTask = random() < 0.5
  const occurrence = pickOccurrence(scene, isTask)
  if (!occurrence) return 'finds no series'
  const {id, seriesId, recurring, title} = occurrence
  // `rule` decides between the whole series and one occurrence. A draw below 0.5 passes on the
  // occurrence's own `recurring` value; otherwise, or if that value is empty, only the picked
  // occurrence is updated.
  const rule = random() < 0.5 ? recurring : null
  const workspaceId = pickWorkspaceId(scene, 0.7)
  const isShared = data.workspaces.some(
    ({id, goal}) => id === workspaceId && goal === SHARED_PROJECT,
  )
  // If the user later becomes a viewer, a single occurrence would remain after its series is deleted.
  const change = {workspaceId: (isShared && !rule ? null : workspaceId) ?? null}
  const updateOne = isTask ? data.updateTask : data.updateEvent
  const updateAll = isTask ? data.updateTaskSeries : data.updateEventSeries
  // Starts the move without awaiting it, so the returned text may describe a move that is still
  // running, and later operations can overlap with it. A null `workspaceId` is sent on purpose,
  // e.g. when a single occurrence drew the shared project.
  const update: Promise<unknown> = rule
    ? updateAll(seriesId!, change, rule)
    : updateOne({id, ...change})
  // Without this handler a failed move would be an unhandled rejection, since nothing awaits it. A
  // TypeError is reported to the checker as an error of the device; other errors end here without
  // a report.
  update.catch((error: unknown) => {
    if (error instanceof TypeError) checker.report(`${device.name} threw an error: ${error.stack}`)
  })
  return `moves ${rule ? 'all' : 'one'} ${title} to ${change.workspaceId}`
}

const moveAndRemind: Operation = async scene => {
  const {device, random} = scene
  const task = pickRandom<Task>(getEditableTasks(device), random)
  if (!task) return 'finds no task for a reminder'
  const done = await moveTask(scene, task)
  // The user may have lost the right to edit the task meanwhile.
  if (random() < 0.5 || !device.mayEdit(task)) return done
  return `${done}, ${await addReminder({...scene, kind: 'task', record: task})}`
}

/** Adds a simple recurrence: when the task is completed, the service creates the next one. */
const addSimpleRecurrence: Operation = async scene => {
  const {device, checker, random} = scene
  const task = pickRandom<Task>(getEditableTasks(device), random)
  if (!task || task.completedAt) return 'finds no task for a recurrence'
  const scheduledAt = createUniqueFutureTime(scene)
  // Tells the checker about the new time before the update starts. The recurrence and
  // `scheduledHasTime` are sent below but not recorded.
  checker.recordChange(device.name, task.id, {scheduledAt})
  const frequency = pickRandom(['daily', 'monthly'] as const, random)!
  const simpleRecurrence = {frequency, timezone: 'Europe/Berlin'}
  await device.data.updateTask({id: task.id, scheduledAt, scheduledHasTime: true, simpleRecurrence})
  return `repeats ${task.title} ${frequency}`
}

const LINKED_RECORD_OPERATIONS = [
  [4, addSubtaskToOccurrence],
  [3, moveToWorkspace],
  [3, moveAndRemind],
  [2, addSimpleRecurrence],
] as const

export const runLinkedRecordOperation: Operation = scene =>
  pickWeighted(LINKED_RECORD_OPERATIONS, scene.random)(scene)
