/** Deletes records of all kinds. A delete can be undone for a few seconds, then it is queued. */
import {COLLECTIONS, findRecordInLists, upsertRecordInLists, removeRecord} from '../store/records'
import {getEntityServerUpdatedAt} from '../model/syncState'
import {applyQueuedChangesToRecord} from '../outbox/applyQueuedChanges'
import type {Outbox} from '../outbox/queue'
import type {StoreCore} from '../store/core'
import type {OutboxFlush} from '../store/moduleInterfaces'
import type {RecordKind, SyncedRecord} from '../types'
import type {UndoDeletes} from './undo'

type Removed = SyncedRecord & {subtasks?: Removed[]}

/** Restores a record after an undo, with the changes that were queued or confirmed since the delete. */
function applyChangesSinceDelete(core: StoreCore, kind: RecordKind, removed: Removed): Removed {
  const record = core.ids.resolveIn(removed)
  const versions = [
    getEntityServerUpdatedAt(record),
    core.writeTracker.getOwnVersion(kind, record.id),
  ]
  // Both versions are ISO timestamps, so they can be sorted as text.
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

/** Returns the IDs of all subtasks, which are deleted, too. */
const getSubtaskIds = ({subtasks = []}: Removed): string[] =>
  subtasks.flatMap(subtask => [subtask.id, ...getSubtaskIds(subtask)])

export interface DeleteOperations {
  deleteRecord: (kind: RecordKind, record: Removed, message: string) => void
}

interface DeleteDependencies {
  outbox: Outbox
  flush: OutboxFlush
  undo: UndoDeletes
}

export function createDeleteOperations(
  core: StoreCore,
  {outbox, flush, undo}: DeleteDependencies,
): DeleteOperations {
  return {
    deleteRecord(kind, record, message) {
      const list: readonly SyncedRecord[] = core.get()[COLLECTIONS[kind]]
      const position = list.findIndex(({id}) => id === record.id)
      const remove = (id: string) => core.update(state => removeRecord(state, kind, id))
      const entityIds = getSubtaskIds(record)

      remove(record.id)
      undo.scheduleUndoDelete({
        kind,
        entityId: record.id,
        record,
        isGone: ({id}) => entityIds.includes(id),
        message,
        async commit() {
          const id = core.ids.resolve(record.id)
          // A remote change may have restored the record in the store.
          remove(id)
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
