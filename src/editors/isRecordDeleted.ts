import {type DataContextValue, findRecord} from '@/data/context'
import {findTaskInTree} from '@/data/model/taskTree'
import {getTaskSeriesId} from '@/data/recurrence/rules'
import type {CalendarEvent, Task} from '@/data/types'

/** The service's overview can contain records that its lists omit. */
const isShownToday = ({todayOverview}: DataContextValue, kind: 'task' | 'event', id: string) =>
  kind === 'task'
    ? Object.values(todayOverview.tasks).some(list => findTaskInTree(list, id))
    : Object.values(todayOverview.events).some(list => list.some(event => event.id === id))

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
  const id = data.getCurrentId(record.id)
  return !findRecord(data, kind, id) && !isShownToday(data, kind, id)
}
