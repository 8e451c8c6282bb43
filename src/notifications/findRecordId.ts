import {findRecord} from '@/data/context'
import {parseVirtualOccurrenceId} from '@/data/recurrence/localOccurrences'
import {getEventSeriesId, getTaskSeriesId} from '@/data/recurrence/rules'
import {normalizeInstant} from '@/data/recurrence/time'
import type {CalendarEvent, Note, Task} from '@/data/types'

interface Records {
  tasks: Task[]
  events: CalendarEvent[]
  notes: Note[]
}

/**
 * Returns a record's current ID, or undefined if it isn't on this device. An occurrence gets a new
 * ID when it is first changed, which may be after the notification was sent.
 */
export function findRecordId(
  records: Records,
  kind: 'task' | 'event' | 'note',
  id: string,
): string | undefined {
  const found = findRecord(records, kind, id)
  const occurrence = found || kind === 'note' ? null : parseVirtualOccurrenceId(id)
  if (!occurrence) return found?.id
  const isOccurrence = (seriesId: string | null, occurrenceAt: unknown) =>
    seriesId === occurrence.seriesId && normalizeInstant(occurrenceAt) === occurrence.occurrenceAt
  return kind === 'task'
    ? records.tasks.find(task => isOccurrence(getTaskSeriesId(task), task.occurrenceAt))?.id
    : records.events.find(event => isOccurrence(getEventSeriesId(event), event.occurrenceAt))?.id
}
