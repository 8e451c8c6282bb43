import {UserFacingError} from '@/auth/api/errors'
import {findRecord} from '../context'
import {dataCopy} from '../copy'
import {omitFields} from '../model/changes'
import {COLLECTIONS, normalizeRecord} from '../store/records'
import {coerceRecords} from '../store/coerceRecords'
import type {StoreCore} from '../store/core'
import type {Refresh, SnapshotApplier} from '../store/moduleInterfaces'
import type {CalendarEvent, Task} from '../types'

const TREE_FIELDS = ['parentId', 'subtasks']

interface RecordFetcherDependencies {
  /** Returns a function that is false once the response must no longer be shown. */
  createSignedInFreshnessCheck: () => () => boolean
  snapshots: SnapshotApplier
}

/** Fetches single records and adds them to the store. */
export function createRecordFetcher(
  core: StoreCore,
  {createSignedInFreshnessCheck, snapshots}: RecordFetcherDependencies,
): Pick<Refresh, 'refreshEvent' | 'refreshTask'> {
  const createFetch =
    <Item extends Task | CalendarEvent>(kind: 'task' | 'event') =>
    async (id: string): Promise<Item> => {
      core.requireAuthenticated()
      const isCurrent = createSignedInFreshnessCheck()
      const reply = await core.request(`/${COLLECTIONS[kind]}/${encodeURIComponent(id)}`)
      const fetched = coerceRecords<Item>(kind, [reply])[0]
      if (!fetched) throw new UserFacingError(dataCopy.errors.wrongObject)
      const record = normalizeRecord(kind, fetched)
      if (isCurrent()) {
        // The service can omit empty fields, so the store's values are cleared, except for the task's place in the
        // tree: services that nest subtasks in lists may omit it here.
        const known = omitFields({...findRecord(core.get(), kind, record.id)}, TREE_FIELDS)
        const emptied = Object.fromEntries(Object.keys(known).map(field => [field, undefined]))
        const payload = {...emptied, ...record}
        snapshots.applySyncEvent({entityType: kind, entityId: record.id, payload})
      }
      return record
    }
  return {refreshEvent: createFetch<CalendarEvent>('event'), refreshTask: createFetch<Task>('task')}
}
