import {useDataSelector} from '@/data/context'
import type {CalendarEvent} from '@/data/types'
import {useOpenRecordFromRoute} from '@/data/useOpenRecordFromRoute'

export interface CalendarRouteParams {
  /** The event that a notification or another screen leads to. */
  openEventId: string | string[] | undefined
  /** Takes it out of the address. */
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
