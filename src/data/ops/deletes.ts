/** What the deletes of all records have in common: they can be undone for a moment, then they are queued. */
import {findRecord} from '../context'
import {getEntityServerUpdatedAt} from '../model/syncState'
import {applyOutboxToEntities} from '../outbox/project'
import {isSameRecord} from '../outbox/queue'
import type {StoreCore} from '../store/core'
import type {RecordKind, SyncedRecord} from '../types'

interface RecordDelete {
  kind: RecordKind
  id: string
  message: string
  /** Takes the record out of the store's lists; `id` is the one in use by then. */
  remove: (id: string) => void
  restore: () => void
}

export function deleteRecord(core: StoreCore, {kind, id, message, remove, restore}: RecordDelete) {
  const record: SyncedRecord | undefined = findRecord(core.get(), kind, id)
  remove(id)
  core.modules.undo.scheduleUndoDelete({
    kind,
    entityId: id,
    record,
    message,
    async commit() {
      const currentId = core.ids.resolve(id)
      // Another device's change of the record may have brought it back meanwhile.
      remove(currentId)
      core.modules.outbox.enqueueChange(kind, 'delete', currentId)
      await core.modules.flush.flushOutbox()
    },
    restore,
  })
}

/**
 * A removed record as it comes back. Changes that waited or were on their way when it was removed may
 * have reached the service by now, and others may have been queued.
 */
export function asItStandsNow<Item extends SyncedRecord>(
  core: StoreCore,
  kind: RecordKind,
  removed: Item,
): Item {
  const record = core.ids.resolveIn(removed)
  const versions = [getEntityServerUpdatedAt(record), core.confirmed.versionOf(kind, record.id)]
  // Instants in one form sort as texts.
  const newest = versions
    .filter(version => version !== null)
    .sort()
    .at(-1)
  const [current] = applyOutboxToEntities(
    kind,
    [{...record, updatedAt: newest ?? record.updatedAt}],
    core.get().outbox.filter(item => isSameRecord(item, {kind, localId: record.id})),
    core.nowIso(),
  )
  return current ?? record
}

/** The list with the item back at its old place, as far as the list still reaches there. */
export function insertAt<Item>(items: readonly Item[], position: number, item: Item): Item[] {
  const at = position < 0 ? items.length : position
  return [...items.slice(0, at), item, ...items.slice(at)]
}
