/** One record of any kind, in all the places where the store holds it. */
import {normalizeTaskRecurrenceMetadata} from '../recurrence/rules'
import type {CalendarEvent, Note, RecordKind, SyncedRecord, Task, Workspace} from '../types'
import {upsertById} from '../model/lists'
import {removeFromTaskTree} from './removal'
import {
  addRoot,
  canonicalizeTaskHierarchy,
  findTaskInTree,
  replaceTaskInTaskTree,
} from '../model/taskTree'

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
}

/** The record with its repeat in the store's form. */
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
  return kind === 'task'
    ? {tasks: removeFromTaskTree(lists.tasks, [id])}
    : {events: lists.events.filter(event => event.id !== id)}
}

function putTask(tasks: Task[], task: Task, position: number): Task[] {
  const held = findTaskInTree(tasks, task.id)
  if (!held) return addRoot(tasks, task, position < 0 ? undefined : position)
  return (held.parentId ?? null) === (task.parentId ?? null)
    ? replaceTaskInTaskTree(tasks, task.id, task)
    : // Of two entries with one id the later says where the task belongs.
      canonicalizeTaskHierarchy([...tasks, task])
}

/**
 * What changes when the record takes the place of the one with its id, or is added at `position`, by
 * default at the end.
 */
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
  return {tasks: putTask(lists.tasks, record as Task, position)}
}
