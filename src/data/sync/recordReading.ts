import {WordedError} from '@/auth/api/errors'
import {dataCopy} from '../copy'
import {COLLECTIONS, normalizeRecord} from '../model/records'
import {recordsOf} from '../model/recordTypes'
import type {StoreCore} from '../store/core'
import type {Refresh, Snapshots} from '../store/parts'
import type {CalendarEvent, Task} from '../types'

interface ReadingNeeds {
  /** Says later whether an answer may still be shown. */
  guardReading: () => () => boolean
  snapshots: Snapshots
}

/** Reads a single record that something names, and keeps it among the others. */
export function createRecordReading(
  core: StoreCore,
  {guardReading, snapshots}: ReadingNeeds,
): Pick<Refresh, 'refreshEvent' | 'refreshTask'> {
  const readOne =
    <Item extends Task | CalendarEvent>(kind: 'task' | 'event') =>
    async (id: string): Promise<Item> => {
      core.requireAuthenticated()
      const isCurrent = guardReading()
      const reply = await core.request(`/${COLLECTIONS[kind]}/${encodeURIComponent(id)}`)
      const read = recordsOf<Item>(kind, [reply])[0]
      if (!read) throw new WordedError(dataCopy.errors.wrongObject)
      const record = normalizeRecord(kind, read)
      if (isCurrent()) {
        snapshots.applySyncEvent({entityType: kind, entityId: record.id, payload: record})
      }
      return record
    }
  return {refreshEvent: readOne<CalendarEvent>('event'), refreshTask: readOne<Task>('task')}
}
