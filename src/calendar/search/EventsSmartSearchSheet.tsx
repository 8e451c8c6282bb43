import CalendarDays from 'lucide-react-native/icons/calendar-days'
import {useAuth} from '@/auth/AuthProvider'
import {useDataSelector} from '@/data/context'
import type {CalendarEvent, Workspace} from '@/data/types'
import {smartSearchEvents} from './requests'
import {eventSearch, resolveSearchResults} from './results'
import {SmartSearchSheet} from './SmartSearchSheet'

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
  const {apiFetch} = useAuth()
  const refreshEvent = useDataSelector(data => data.refreshEvent)
  return (
    <SmartSearchSheet
      {...sheet}
      kind="events"
      icon={CalendarDays}
      height="82%"
      bottomSpace={144}
      search={async query => {
        const reply = await smartSearchEvents(apiFetch, {query, workspaceId: null, limit: 20})
        const findStored = (id: string) => events.find(event => event.id === id)
        return resolveSearchResults(eventSearch, reply, findStored, workspaces)
      }}
      readRecord={refreshEvent}
      onOpen={onOpenEvent}
    />
  )
}
