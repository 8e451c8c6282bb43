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
 * The id under which that record is held now, if it is: an occurrence of a series gets one of its own
 * when somebody ticks or changes it, which may be after a notification has named it.
 */
export function findRecordId(
  records: Records,
  kind: 'task' | 'event' | 'note',
  id: string,
): string | undefined {
  const found = findRecord(records, kind, id)
  const turn = found || kind === 'note' ? null : parseVirtualOccurrenceId(id)
  if (!turn) return found?.id
  const isMeant = (seriesId: string | null, occurrenceAt: unknown) =>
    seriesId === turn.seriesId && normalizeInstant(occurrenceAt) === turn.occurrenceAt
  return kind === 'task'
    ? records.tasks.find(task => isMeant(getTaskSeriesId(task), task.occurrenceAt))?.id
    : records.events.find(event => isMeant(getEventSeriesId(event), event.occurrenceAt))?.id
}
