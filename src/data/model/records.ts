/** One record of any kind, in all the places where the store holds it. */
import {normalizeTaskRecurrenceMetadata} from '../recurrence/rules'
import type {
  CalendarEvent,
  Note,
  RecordKind,
  SyncedRecord,
  Task,
  TodayOverview,
  Workspace,
} from '../types'
import {putItem} from './lists'
import {
  findTaskInOverview,
  mapOverviewTasks,
  restoreEventToOverview,
  restoreTaskToOverview,
} from './overview'
import {removeFromOverview, removeFromTaskTree} from './removal'
import {
  addRoot,
  attachSubtaskToTaskTree,
  canonicalizeTaskHierarchy,
  findTaskInTree,
  replaceTaskInTaskTree,
} from './taskTree'

/** The store's list of each kind; the service's addresses name them so, too. */
export const COLLECTIONS = {
  task: 'tasks',
  note: 'notes',
  event: 'events',
  workspace: 'workspaces',
} as const satisfies Record<RecordKind, string>

export interface RecordLists {
  tasks: Task[]
  notes: Note[]
  events: CalendarEvent[]
  workspaces: Workspace[]
  todayOverview: TodayOverview
}

/** The record with its repeat in the store's form. */
export const normalizeRecord = <Item extends SyncedRecord>(kind: RecordKind, record: Item): Item =>
  kind === 'task' || kind === 'event' ? normalizeTaskRecurrenceMetadata(record) : record

export const findIn = (
  lists: Omit<RecordLists, 'todayOverview'>,
  kind: RecordKind,
  id: string,
): SyncedRecord | undefined => {
  if (kind === 'task') return findTaskInTree(lists.tasks, id)
  const records: readonly SyncedRecord[] = lists[COLLECTIONS[kind]]
  return records.find(record => record.id === id)
}

/** What the user knows it by. */
export function getRecordName(record: unknown): string {
  const {title, name} = (record ?? {}) as {title?: string; name?: string}
  return title ?? name ?? ''
}

/** What changes when the record goes, a task with everything below it. */
export function removeRecord(
  lists: RecordLists,
  kind: RecordKind,
  id: string,
): Partial<RecordLists> {
  if (kind === 'note') return {notes: lists.notes.filter(note => note.id !== id)}
  if (kind === 'workspace') return {workspaces: lists.workspaces.filter(one => one.id !== id)}
  return {
    ...(kind === 'task'
      ? {tasks: removeFromTaskTree(lists.tasks, [id])}
      : {events: lists.events.filter(event => event.id !== id)}),
    todayOverview: removeFromOverview(lists.todayOverview, kind, [id]),
  }
}

function putTask(tasks: Task[], task: Task, position: number): Task[] {
  const held = findTaskInTree(tasks, task.id)
  if (!held) return addRoot(tasks, task, position < 0 ? undefined : position)
  return (held.parentId ?? null) === (task.parentId ?? null)
    ? replaceTaskInTaskTree(tasks, task.id, task)
    : // Of two entries with one id the later says where the task belongs.
      canonicalizeTaskHierarchy([...tasks, task])
}

/** A subtask is shown below its parent, any other task by its own day. */
function putTaskInOverview(
  {tasks: held, todayOverview: overview}: RecordLists,
  task: Task,
  now: Date,
) {
  const parentId = task.parentId?.trim()
  if (!parentId || !(findTaskInTree(held, parentId) ?? findTaskInOverview(overview, parentId))) {
    // A former subtask still stands inside its parent.
    const isNested = Boolean(findTaskInOverview(overview, task.id)?.parentId)
    const cleared = isNested ? removeFromOverview(overview, 'task', [task.id]) : overview
    return restoreTaskToOverview(cleared, task, now)
  }
  return mapOverviewTasks(overview, tasks => {
    if (findTaskInTree(tasks, task.id)?.parentId === parentId) {
      return replaceTaskInTaskTree(tasks, task.id, task)
    }
    return findTaskInTree(tasks, parentId)
      ? attachSubtaskToTaskTree(tasks, parentId, task)
      : removeFromTaskTree(tasks, [task.id])
  })
}

/**
 * What changes when the record takes the place of the one with its id, or is added at `position`, by
 * default at the end.
 */
export function putRecord(
  lists: RecordLists,
  kind: RecordKind,
  record: SyncedRecord,
  now: Date,
  position = -1,
): Partial<RecordLists> {
  if (kind === 'note') return {notes: putItem(lists.notes, record as Note, position)}
  if (kind === 'workspace') {
    return {workspaces: putItem(lists.workspaces, record as Workspace, position)}
  }
  if (kind === 'event') {
    const event = record as CalendarEvent
    return {
      events: putItem(lists.events, event, position),
      todayOverview: restoreEventToOverview(lists.todayOverview, event, now),
    }
  }
  const task = record as Task
  return {
    tasks: putTask(lists.tasks, task, position),
    todayOverview: putTaskInOverview(lists, task, now),
  }
}
