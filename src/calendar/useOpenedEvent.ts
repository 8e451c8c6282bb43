import {useEffect, useRef} from 'react'
import {useDataSelector} from '@/data/context'
import type {CalendarEvent} from '@/data/types'
import {firstValue} from '@/platform/routeParameter'
import {useLatestCallback} from '@/ui/useLatestCallback'

export interface CalendarRouteParams {
  /** The event that a notification or another screen leads to. */
  openEventId: string | string[] | undefined
  /** Takes it out of the address. */
  clear: () => void
}

/** Opens the event that the address names, as often as it names one. */
export function useOpenedEvent(
  {openEventId, clear}: CalendarRouteParams,
  onOpen: (event: CalendarEvent) => void,
) {
  const id = firstValue(openEventId)
  const events = useDataSelector(data => data.events)
  const isLoading = useDataSelector(data => data.isLoading)
  const refreshEvent = useDataSelector(data => data.refreshEvent)
  const open = useLatestCallback((event: CalendarEvent) => {
    onOpen(event)
    clear()
  })
  const openedId = useRef<string>(undefined)
  const readId = useRef<string>(undefined)
  useEffect(() => {
    // What was just taken out of the address can still be read for a moment, so it counts until it has gone.
    if (id === openedId.current) return
    openedId.current = undefined
    if (!id || isLoading) return
    const event = events.find(one => one.id === id)
    if (event) {
      openedId.current = id
      open(event)
    } else if (id !== readId.current) {
      readId.current = id
      // Once read it stands among the others. One that can't be read is asked for again when those change.
      refreshEvent(id).catch(() => {
        readId.current = undefined
      })
    }
  }, [id, events, isLoading, refreshEvent, open])
}
