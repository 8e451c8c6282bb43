import CalendarDays from 'lucide-react-native/icons/calendar-days'
import {useDataSelector} from '@/data/context'
import type {CalendarEvent, Workspace} from '@/data/types'
import {eventSearch} from './results'
import {SmartSearchSheet} from './SmartSearchSheet'
import {useSmartSearch} from './useSmartSearch'

interface EventsSmartSearchSheetProps {
  visible: boolean
  initialQuery?: string
  /** The events on the device, which the hits are looked up in. */
  events: readonly CalendarEvent[]
  workspaces: readonly Workspace[]
  onClose: () => void
  /** `event` is the whole record, read from the service where the device lacks it. */
  onOpenEvent: (eventId: string, event: CalendarEvent) => void
}

/** Finds events by what they mean, in every project. */
export function EventsSmartSearchSheet({
  events,
  workspaces,
  onOpenEvent,
  ...sheet
}: EventsSmartSearchSheetProps) {
  const search = useSmartSearch(
    eventSearch,
    id => events.find(event => event.id === id),
    workspaces,
  )
  const refreshEvent = useDataSelector(data => data.refreshEvent)
  return (
    <SmartSearchSheet
      {...sheet}
      kind="events"
      icon={CalendarDays}
      height="82%"
      bottomSpace={144}
      search={search}
      readRecord={refreshEvent}
      onOpen={onOpenEvent}
    />
  )
}
