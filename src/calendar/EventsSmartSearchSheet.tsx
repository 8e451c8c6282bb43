import {useDataSelector} from '@/data/context'
import type {CalendarEvent} from '@/data/types'
import {eventSearch} from '@/search/results'
import {type SearchSheetProps, SmartSearchSheet} from '@/search/SmartSearchSheet'

interface EventsSmartSearchSheetProps extends SearchSheetProps {
  /** Stored events, among which the search results are looked up. */
  events: readonly CalendarEvent[]
  /** `event` is the complete record, fetched from the service if it isn't stored on the device. */
  onOpenEvent: (eventId: string, event: CalendarEvent) => void
}

export function EventsSmartSearchSheet({
  events,
  onOpenEvent,
  ...sheet
}: EventsSmartSearchSheetProps) {
  const refreshEvent = useDataSelector(data => data.refreshEvent)
  return (
    <SmartSearchSheet
      {...sheet}
      kind={eventSearch}
      findStored={id => events.find(event => event.id === id)}
      readRecord={refreshEvent}
      onOpen={onOpenEvent}
    />
  )
}
