import {UserFacingError} from '@/auth/api/errors'
import {dataCopy} from '../copy'
import {COLLECTIONS, normalizeRecord} from '../store/records'
import {coerceRecords} from '../store/coerceRecords'
import type {StoreCore} from '../store/core'
import type {Refresh, SnapshotApplier} from '../store/moduleInterfaces'
import type {CalendarEvent, Task} from '../types'

interface ReadingNeeds {
  /** Says later whether an answer may still be shown. */
  createSignedInFreshnessCheck: () => () => boolean
  snapshots: SnapshotApplier
}

/** Reads a single record that something names, and keeps it among the others. */
export function createRecordFetcher(
  core: StoreCore,
  {createSignedInFreshnessCheck, snapshots}: ReadingNeeds,
): Pick<Refresh, 'refreshEvent' | 'refreshTask'> {
  const readOne =
    <Item extends Task | CalendarEvent>(kind: 'task' | 'event') =>
    async (id: string): Promise<Item> => {
      core.requireAuthenticated()
      const isCurrent = createSignedInFreshnessCheck()
      const reply = await core.request(`/${COLLECTIONS[kind]}/${encodeURIComponent(id)}`)
      const read = coerceRecords<Item>(kind, [reply])[0]
      if (!read) throw new UserFacingError(dataCopy.errors.wrongObject)
      const record = normalizeRecord(kind, read)
      if (isCurrent()) {
        snapshots.applySyncEvent({entityType: kind, entityId: record.id, payload: record})
      }
      return record
    }
  return {refreshEvent: readOne<CalendarEvent>('event'), refreshTask: readOne<Task>('task')}
}
