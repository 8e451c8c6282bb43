/**
 * Migrates records with IDs in a format that the service no longer accepts. Each gets a UUID and is queued as
 * a new create.
 */
import {isLocalId, randomCharacters, withLocalSync} from '../model/syncState'
import {buildNoteCreatePayload} from '../model/writeBodies'
import type {CalendarEvent, Note, OutboxItem, SyncState, Task} from '../types'

interface PersistedEntities {
  tasks: Task[]
  events: CalendarEvent[]
  notes: Note[]
  outbox: OutboxItem[]
}

interface MigrationTools {
  createUuid: () => string
  random: () => number
}

const withMigratedSync = <Item extends {sync?: SyncState}>(
  record: Item,
  isNew: boolean,
  now: string,
) =>
  withLocalSync(
    record,
    isNew ? 'local' : (record.sync?.status ?? 'synced'),
    now,
    record.sync?.message,
  )

/** Replaces the IDs and parent IDs in the task tree and updates the sync state of each task. */
export const remapPersistedTasks = (
  tasks: readonly Task[],
  newIds: ReadonlyMap<string, string>,
  now: string,
): Task[] =>
  tasks.map(task => {
    const parentId = task.parentId && newIds.get(task.parentId)
    const remapped: Task = {
      ...task,
      id: newIds.get(task.id) ?? task.id,
      ...(parentId && {parentId}),
      ...(task.subtasks && {subtasks: remapPersistedTasks(task.subtasks, newIds, now)}),
    }
    return withMigratedSync(remapped, newIds.has(task.id), now)
  })

const flattenTasks = (tasks: readonly Task[]): Task[] =>
  tasks.flatMap(task => [task, ...flattenTasks(task.subtasks ?? [])])

export function migratePersistedUuidEntities(
  {tasks, events, notes, outbox}: PersistedEntities,
  now: string,
  {createUuid, random}: MigrationTools,
): PersistedEntities {
  const replace = (records: readonly {id: string; seriesId?: string | null}[], prefix: string) =>
    new Map(
      records
        .filter(({id, seriesId}) => isLocalId(id) && id.startsWith(prefix) && !seriesId)
        .map(({id}) => [id, createUuid()]),
    )
  const taskIds = replace(flattenTasks(tasks), 'local-task-')
  const eventIds = replace(events, 'local-event-')
  const noteIds = replace(notes, 'local-note-')
  if (taskIds.size + eventIds.size + noteIds.size === 0) return {tasks, events, notes, outbox}

  const remap = <Item extends {id: string; sync?: SyncState}>(
    records: readonly Item[],
    newIds: ReadonlyMap<string, string>,
  ) =>
    records.map(record =>
      withMigratedSync(
        {...record, id: newIds.get(record.id) ?? record.id},
        newIds.has(record.id),
        now,
      ),
    )
  const next = {
    tasks: remapPersistedTasks(tasks, taskIds, now),
    events: remap(events, eventIds),
    notes: remap(notes, noteIds),
  }

  const time = Date.parse(now)
  const creates = (
    kind: 'task' | 'event' | 'note',
    records: readonly (Task | CalendarEvent | Note)[],
    newIds: ReadonlyMap<string, string>,
  ): OutboxItem[] => {
    const createdIds = new Set(newIds.values())
    return records
      .filter(({id}) => createdIds.has(id))
      .map(record => ({
        id: [kind, 'create', record.id, time, randomCharacters(5, random)].join(':'),
        kind,
        operation: 'create',
        localId: record.id,
        payload: {...(kind === 'note' ? buildNoteCreatePayload(record as Note) : record)},
        createdAt: record.createdAt || now,
        updatedAt: record.updatedAt || now,
        serverUpdatedAt: null,
        attempts: 0,
      }))
  }
  const replaced = {task: taskIds, event: eventIds, note: noteIds}
  return {
    ...next,
    outbox: [
      ...outbox.filter(
        ({kind, localId}) => !(kind in replaced) || !replaced[kind as 'task'].has(localId),
      ),
      ...creates('task', flattenTasks(next.tasks), taskIds),
      ...creates('event', next.events, eventIds),
      ...creates('note', next.notes, noteIds),
    ],
  }
}
