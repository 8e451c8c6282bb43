/** Finds, adds and removes records of any kind in the store's lists. */
import {normalizeTaskRecurrenceMetadata} from '../recurrence/rules'
import type {CalendarEvent, Note, RecordKind, SyncedRecord, Task, Workspace} from '../types'
import {upsertById} from '../model/lists'
import {workspaceIdOf} from '../model/recordWorkspace'
import {removeFromTaskTree} from './removal'
import {
  addRoot,
  canonicalizeTaskHierarchy,
  findTaskInTree,
  replaceTaskInTaskTree,
} from '../model/taskTree'

/** The store's list for each kind, which is also the name in request paths. */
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
}

/** Normalizes the record's recurrence fields. */
export const normalizeRecord = <Item extends SyncedRecord>(kind: RecordKind, record: Item): Item =>
  kind === 'task' || kind === 'event' ? normalizeTaskRecurrenceMetadata(record) : record

export const findRecordInLists = (
  lists: RecordLists,
  kind: RecordKind,
  id: string,
): SyncedRecord | undefined => {
  if (kind === 'task') return findTaskInTree(lists.tasks, id)
  const records: readonly SyncedRecord[] = lists[COLLECTIONS[kind]]
  return records.find(record => record.id === id)
}

/** Returns the record's title or name. */
export function getRecordName(record: unknown): string {
  const {title, name} = (record ?? {}) as {title?: string; name?: string}
  return title ?? name ?? ''
}

/** Returns the list without the record. Removing a task also removes its subtasks. */
export function removeRecord(
  lists: RecordLists,
  kind: RecordKind,
  id: string,
): Partial<RecordLists> {
  if (kind === 'note') return {notes: lists.notes.filter(note => note.id !== id)}
  if (kind === 'workspace') return {workspaces: lists.workspaces.filter(one => one.id !== id)}
  return kind === 'task'
    ? {tasks: removeFromTaskTree(lists.tasks, [id])}
    : {events: lists.events.filter(event => event.id !== id)}
}

function upsertTask(tasks: Task[], task: Task, position: number): Task[] {
  const existing = findTaskInTree(tasks, task.id)
  if (!existing) return addRoot(tasks, task, position < 0 ? undefined : position)
  return (existing.parentId ?? null) === (task.parentId ?? null)
    ? replaceTaskInTaskTree(tasks, task.id, task)
    : // For duplicate IDs the last entry determines the parent.
      canonicalizeTaskHierarchy([...tasks, task])
}

/** Returns the list with the record replaced, or inserted at `position`, by default at the end. */
export function upsertRecordInLists(
  lists: RecordLists,
  kind: RecordKind,
  record: SyncedRecord,
  position = -1,
): Partial<RecordLists> {
  if (kind === 'note') return {notes: upsertById(lists.notes, record as Note, position)}
  if (kind === 'workspace') {
    return {workspaces: upsertById(lists.workspaces, record as Workspace, position)}
  }
  if (kind === 'event') return {events: upsertById(lists.events, record as CalendarEvent, position)}
  return {tasks: upsertTask(lists.tasks, record as Task, position)}
}

/** Replaces a workspace in all records that refer to it, subtasks included. Null removes the records from it. */
export function replaceWorkspaceInLists(
  {tasks, notes, events}: RecordLists,
  oldId: string,
  workspace: Workspace | null,
): Pick<RecordLists, 'tasks' | 'notes' | 'events'> {
  const replace = <Item extends Task | Note | CalendarEvent>(record: Item): Item =>
    workspaceIdOf(record) === oldId
      ? {...record, workspaceId: workspace?.id ?? null, ...(record.workspace && {workspace})}
      : record
  const replaceInTasks = (list: Task[]): Task[] =>
    list.map(task => {
      const subtasks = task.subtasks && replaceInTasks(task.subtasks)
      const isChanged = subtasks?.some((one, at) => one !== task.subtasks![at])
      return replace(isChanged ? {...task, subtasks} : task)
    })
  return {tasks: replaceInTasks(tasks), notes: notes.map(replace), events: events.map(replace)}
}
