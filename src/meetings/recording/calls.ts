import {buildCalendarItems, isPlaceholderEvent} from '@/data/calendar/items'
import {type CalendarEvent, EventType} from '@/data/types'

/** One call of the calendar, of a series each by itself. */
export interface CallOccurrence {
  event: CalendarEvent
  startAt: Date
  endAt: Date
  occurrenceKey: string
}

/** In the calendar's order. */
export function getCallRecordingEvents(events: readonly CalendarEvent[]): CallOccurrence[] {
  // Few events are calls, and to place all in the calendar takes long.
  const calls = events.filter(event => event.type === EventType.Call && !isPlaceholderEvent(event))
  return buildCalendarItems({events: calls, tasks: [], workspaces: []}).flatMap(item => {
    if (item.source !== 'event' || item.allDay || !item.startAt || !item.endAt) return []
    const {raw: event, startAt, endAt} = item
    const occurrenceKey = `${event.id}:${event.occurrenceAt ?? startAt.toISOString()}`
    return [{event, startAt, endAt, occurrenceKey}]
  })
}
