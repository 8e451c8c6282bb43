import {type DataContextValue, findRecord} from '@/data/context'
import {getTaskSeriesId} from '@/data/recurrence/rules'
import type {CalendarEvent, Task} from '@/data/types'

/** Unlike tasks, events that only the service's overview contains aren't in the store's lists. */
function isEventShownToday({todayOverview}: DataContextValue, id: string) {
  const {eventToday, eventUpcoming = []} = todayOverview.events
  return [...eventToday, ...eventUpcoming].some(shown => shown.id === id)
}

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
  return !findRecord(data, kind, id) && !(kind === 'event' && isEventShownToday(data, id))
}
