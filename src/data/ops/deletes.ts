/** What the deletes of all records have in common: they can be undone for a moment, then they are queued. */
import {COLLECTIONS, findRecordInLists, upsertRecordInLists, removeRecord} from '../store/records'
import {getEntityServerUpdatedAt} from '../model/syncState'
import {applyQueuedChangesToRecord} from '../outbox/applyQueuedChanges'
import type {Outbox} from '../outbox/queue'
import type {StoreCore} from '../store/core'
import type {OutboxFlush} from '../store/moduleInterfaces'
import type {RecordKind, SyncedRecord} from '../types'
import type {UndoDeletes} from './undo'

type Removed = SyncedRecord & {subtasks?: Removed[]}

/**
 * A removed record as it comes back. Changes that waited or were on their way when it was removed may
 * have reached the service by now, and others may have been queued.
 */
function applyChangesSinceDelete(core: StoreCore, kind: RecordKind, removed: Removed): Removed {
  const record = core.ids.resolveIn(removed)
  const versions = [getEntityServerUpdatedAt(record), core.writeTracker.versionOf(kind, record.id)]
  // Instants in one form sort as texts.
  const newest = versions
    .filter(version => version !== null)
    .sort()
    .at(-1)
  const current = applyQueuedChangesToRecord(
    kind,
    {...record, updatedAt: newest ?? record.updatedAt},
    core.get().outbox,
    core.nowIso(),
  )
  const {subtasks} = record
  return {
    ...(current ?? record),
    ...(subtasks && {
      subtasks: subtasks.map(subtask => applyChangesSinceDelete(core, kind, subtask)),
    }),
  }
}

/** The subtasks that go along. */
const idsBelow = ({subtasks = []}: Removed): string[] =>
  subtasks.flatMap(subtask => [subtask.id, ...idsBelow(subtask)])

export interface DeleteOperations {
  deleteRecord: (kind: RecordKind, record: Removed, message: string) => void
}

interface DeleteNeeds {
  outbox: Outbox
  flush: OutboxFlush
  undo: UndoDeletes
}

export function createDeleteOperations(
  core: StoreCore,
  {outbox, flush, undo}: DeleteNeeds,
): DeleteOperations {
  return {
    deleteRecord(kind, record, message) {
      const list: readonly SyncedRecord[] = core.get()[COLLECTIONS[kind]]
      const position = list.findIndex(({id}) => id === record.id)
      const remove = (id: string) => core.update(state => removeRecord(state, kind, id))

      remove(record.id)
      undo.scheduleUndoDelete({
        kind,
        entityId: record.id,
        record,
        message,
        async commit() {
          const id = core.ids.resolve(record.id)
          // Another device's change of the record may have brought it back meanwhile.
          remove(id)
          const entityIds = idsBelow(record)
          outbox.enqueueChange(
            kind,
            'delete',
            id,
            entityIds.length > 0 ? {payload: {entityIds}} : undefined,
          )
          await flush.flushOutbox()
        },
        restore() {
          const current = applyChangesSinceDelete(core, kind, record)
          core.update(state =>
            findRecordInLists(state, kind, current.id)
              ? {}
              : upsertRecordInLists(state, kind, current, position),
          )
        },
      })
    },
  }
}
