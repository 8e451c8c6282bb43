import {type DataContextValue, findRecord} from '@/data/context'
import {getTaskSeriesId} from '@/data/recurrence/rules'
import type {CalendarEvent, Task} from '@/data/types'

/**
 * Returns whether the record was deleted while it was open here. Always false for an occurrence, because only its
 * series shows whether it still exists.
 */
export function isRecordDeleted(
  data: DataContextValue,
  kind: 'task' | 'event',
  record: Pick<Task & CalendarEvent, 'seriesId'> & {id?: string},
): boolean {
  if (!record.id || data.isLoading || getTaskSeriesId(record)) return false
  return !findRecord(data, kind, data.getCurrentId(record.id))
}
