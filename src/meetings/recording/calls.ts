import {buildCalendarItems, isPlaceholderEvent} from '@/data/calendar/items'
import {type CalendarEvent, EventType} from '@/data/types'

/** A call in the calendar; one occurrence if it is recurring. */
export interface CallOccurrence {
  event: CalendarEvent
  startAt: Date
  endAt: Date
  occurrenceKey: string
}

/** Returns the calls in chronological order. */
export function getCallRecordingEvents(events: readonly CalendarEvent[]): CallOccurrence[] {
  // Filter first, because building calendar items is slow and only few events are calls.
  const calls = events.filter(event => event.type === EventType.Call && !isPlaceholderEvent(event))
  return buildCalendarItems({events: calls, tasks: [], workspaces: []}).flatMap(item => {
    if (item.source !== 'event' || item.allDay || !item.startAt || !item.endAt) return []
    const {raw: event, startAt, endAt} = item
    const occurrenceKey = `${event.id}:${event.occurrenceAt ?? startAt.toISOString()}`
    return [{event, startAt, endAt, occurrenceKey}]
  })
}
