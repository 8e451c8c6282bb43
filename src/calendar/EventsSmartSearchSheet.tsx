import {useDataSelector} from '@/data/context'
import type {CalendarEvent} from '@/data/types'
import {eventSearch} from '@/search/results'
import {type SearchSheetProps, SmartSearchSheet} from '@/search/SmartSearchSheet'

interface EventsSmartSearchSheetProps extends SearchSheetProps {
  /** The events on the device, which the hits are looked up in. */
  events: readonly CalendarEvent[]
  /** `event` is the whole record, read from the service where the device lacks it. */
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
