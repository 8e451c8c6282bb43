import {useCallback, useDeferredValue, useEffect, useMemo, useRef, useState} from 'react'
import {useAuth} from '@/auth/AuthProvider'
import {type CalendarViewMode} from '@/data/calendar/dates'
import {buildCalendarItems} from '@/data/calendar/items'
import {useDataSelector} from '@/data/context'
import type {CalendarEvent} from '@/data/types'
import {useRefetchOnReconnect} from '@/data/useRefetchOnReconnect'
import {confirmUnsavedChangesThen} from '@/editors/confirmUnsavedChangesThen'
import type {EventEditorDraft, EventEditorPayload} from '@/editors/types'
import {isSameDay, startOfDay} from '@/i18n/dates'
import {useTimeZone} from '@/i18n/useTimeZone'
import {useToday} from '@/i18n/useToday'
import {useTaskEdits} from '@/tasks/useTaskEdits'
import {openAfterSearch} from '@/ui/listTools/listTools'
import {useInitialTabLoading} from '@/ui/loaders/useInitialTabLoading'
import {useLatestCallback} from '@/ui/useLatestCallback'
import {type CalendarFilters, calendarItemMatchesSearch, filterCalendarItems} from './filters'
import {getGoogleCalendarVisibleSyncRange, syncGoogleCalendar} from './googleCalendar'
import * as screen from './screenState'
import {useEventEdits} from './useEventEdits'
import {useOpenEventNote} from './useOpenEventNote'
import {type CalendarRouteParams, useOpenEventFromRoute} from './useOpenEventFromRoute'

const ignore = () => {}

export type CalendarScreenModel = ReturnType<typeof useCalendarScreen>

export function useCalendarScreen(route: CalendarRouteParams) {
  const [state, change] = useState(() => screen.getInitialState(new Date()))
  const today = useToday()
  const zone = useTimeZone()
  const [last, setLast] = useState({today, zone})
  if (last.zone !== zone || !isSameDay(last.today, today)) {
    setLast({today, zone})
    change(
      screen.rollOverSelectedDate(last.today, today, last.zone === zone ? undefined : last.zone),
    )
  }
  useOpenEventFromRoute(route, event =>
    confirmUnsavedChangesThen(state.editor.isOpen, () => change(screen.goToEvent(event))),
  )
  const records = useRecords(state.selectedDate)
  const items = useVisibleItems(state, records)
  const refresh = useCalendarRefresh(state)
  const edits = useEventEdits()
  const taskEdits = useTaskEdits()
  const openEventNote = useOpenEventNote()
  return {
    state,
    records,
    items,
    refresh,

    selectDate: (date: Date) => change(screen.selectDate(date)),
    goToToday: () => change(screen.selectDate(startOfDay(new Date()))),
    selectView: (view: CalendarViewMode) => change(screen.selectView(view)),
    goBack: () => change(screen.goToAdjacentPeriod(-1)),
    goForward: () => change(screen.goToAdjacentPeriod(1)),

    openPanel: (panel: screen.Panel) => change(screen.openPanel(panel)),
    closePanel: (panel: screen.Panel) => change(screen.closePanel(panel)),
    setQuery: (query: string) => change(screen.setQuery(query)),
    openAiSearch: () => change(screen.openAiSearch),
    setFilters: (filters: CalendarFilters) => change(screen.setFilters(filters)),

    openNewEvent: (date: Date, draft?: EventEditorDraft) =>
      change(screen.openNewEvent(date, draft)),
    openFoundEvent: (eventId: string, found: CalendarEvent) => {
      change(screen.closePanel('aiSearch'))
      // It may have changed since the search.
      const event = records.events.find(({id}) => id === eventId) ?? found
      openAfterSearch(() => change(screen.goToEvent(event)))
    },
    closeEditor: () => change(screen.closeEditor),
    submitEvent: (payload: EventEditorPayload) => edits.save(state.editor.event, payload),
    submitSeries: (payload: EventEditorPayload) => edits.saveSeries(state.editor.event, payload),
    deleteEdited: (event: CalendarEvent) => edits.deleteEvent(event.id),

    closePreparation: () => change(screen.prepareEvent(null)),
    /** What the cards of every view do. */
    cards: {
      onEdit: (event: CalendarEvent) => change(screen.editEvent(event)),
      onPrepareEvent: (event: CalendarEvent) => change(screen.prepareEvent(event)),
      onOpenEventNote: openEventNote,
      onDeleteEvent: edits.remove,
      onToggleTask: taskEdits.cardActions.onToggleTask,
    },
  }
}

type Records = ReturnType<typeof useRecords>

function useRecords(selectedDate: Date) {
  // Deferred, so that a tick on another tab doesn't wait for thousands of events to be laid out anew.
  const events = useDeferredValue(useDataSelector(data => data.events))
  const tasks = useDeferredValue(useDataSelector(data => data.tasks))
  const workspaces = useDeferredValue(useDataSelector(data => data.workspaces))
  // With them, or the day would stand there empty until they are laid out.
  const isStoreLoading = useDeferredValue(useDataSelector(data => data.isLoading))
  const isFirstFrame = useInitialTabLoading()
  const isEmpty = events.length + tasks.length + workspaces.length === 0
  return {
    events,
    tasks,
    workspaces,
    isLoading: isFirstFrame || (isStoreLoading && isEmpty),
    isLoadingFarDays: useFarDays(selectedDate, isStoreLoading),
  }
}

const QUICK_ANSWER_MS = 400

/**
 * The store itself has what is near today; other days are read when they come into view, or once there is a
 * connection. Until then they look free, so a slow answer needs a sign, and so does a missing one.
 */
function useFarDays(selectedDate: Date, isStoreLoading: boolean): boolean {
  const loadEventsAround = useDataSelector(data => data.loadEventsAround)
  const day = selectedDate.getTime()
  const [isMissing, setIsMissing] = useState(false)
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined)
  const tellRead = useLatestCallback((read: number) => {
    if (read !== day) return
    clearTimeout(timer.current)
    setIsMissing(false)
  })
  useEffect(() => {
    if (isStoreLoading) return
    timer.current = setTimeout(() => setIsMissing(true), QUICK_ANSWER_MS)
    return () => clearTimeout(timer.current)
  }, [day, isStoreLoading])
  const read = useCallback(async () => {
    if (!(await loadEventsAround(new Date(day)))) throw new Error('The day could not be read')
    tellRead(day)
  }, [loadEventsAround, day, tellRead])
  useRefetchOnReconnect(isStoreLoading ? null : read)
  return isMissing
}

/** One list for all views. Going to another day leaves it alone, unless a filter follows that day. */
function useVisibleItems(
  {filters, query: typed, selectedDate}: screen.CalendarScreenState,
  {events, tasks, workspaces}: Records,
) {
  const zone = useTimeZone()
  const items = useMemo(
    () => buildCalendarItems({events, tasks, workspaces, zone}),
    [events, tasks, workspaces, zone],
  )
  const query = useDeferredValue(typed)
  const today = useToday()
  const followedDay = filters.period === 'today' ? today : selectedDate
  const filteredDay = filters.period === 'all' ? 0 : followedDay.getTime()
  return useMemo(
    () =>
      filterCalendarItems(items, filters, new Date(filteredDay)).filter(item =>
        calendarItemMatchesSearch(item, query),
      ),
    [items, filters, filteredDay, query],
  )
}

/** Google's calendar is read first, as far as the user has connected one. */
function useCalendarRefresh({selectedDate, view}: screen.CalendarScreenState) {
  const {apiFetch, isAuthenticated} = useAuth()
  const refreshEvents = useDataSelector(data => data.refreshEvents)
  const refresh = useLatestCallback(async () => {
    if (isAuthenticated) {
      const range = getGoogleCalendarVisibleSyncRange({selectedDate, viewMode: view})
      await syncGoogleCalendar(apiFetch, range).catch(ignore)
    }
    await refreshEvents()
  })
  useEffect(() => {
    if (isAuthenticated) refresh().catch(ignore)
  }, [isAuthenticated, refresh])
  return refresh
}
