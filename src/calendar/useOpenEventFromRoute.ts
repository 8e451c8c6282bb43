import {useDataSelector} from '@/data/context'
import type {CalendarEvent} from '@/data/types'
import {useOpenRecordFromRoute} from '@/data/useOpenRecordFromRoute'

export interface CalendarRouteParams {
  /** ID of the event to open, set by a notification or another screen. */
  openEventId: string | string[] | undefined
  /** Removes the param from the URL. */
  clear: () => void
}

export function useOpenEventFromRoute(
  {openEventId, clear}: CalendarRouteParams,
  onOpen: (event: CalendarEvent) => void,
) {
  useOpenRecordFromRoute({
    id: openEventId,
    records: useDataSelector(data => data.events),
    read: useDataSelector(data => data.refreshEvent),
    open: onOpen,
    clear,
  })
}
