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
      // Prefer the stored event: it may have changed since the search.
      const event = records.events.find(({id}) => id === eventId) ?? found
      openAfterSearch(() => change(screen.goToEvent(event)))
    },
    closeEditor: () => change(screen.closeEditor),
    submitEvent: (payload: EventEditorPayload) => edits.save(state.editor.event, payload),
    submitSeries: (payload: EventEditorPayload) => edits.saveSeries(state.editor.event, payload),
    deleteEdited: (event: CalendarEvent) => edits.deleteEvent(event.id),

    closePreparation: () => change(screen.prepareEvent(null)),
    /** Card actions shared by all views. */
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
  // Deferred: otherwise, completing a task on another tab waits until thousands of events are laid
  // out.
  const events = useDeferredValue(useDataSelector(data => data.events))
  const tasks = useDeferredValue(useDataSelector(data => data.tasks))
  const workspaces = useDeferredValue(useDataSelector(data => data.workspaces))
  // Deferred together with the records, so that the loading state stays until they are rendered.
  const isStoreLoading = useDeferredValue(useDataSelector(data => data.isLoading))
  const isFirstFrame = useInitialTabLoading()
  const isEmpty = events.length + tasks.length + workspaces.length === 0
  return {
    events,
    tasks,
    workspaces,
    isLoading: isFirstFrame || (isStoreLoading && isEmpty),
    isLoadingFarDays: useLoadEventsAround(selectedDate, isStoreLoading),
  }
}

const LOADING_INDICATOR_DELAY_MS = 400

/**
 * Loads the events around the selected day when it changes and after a reconnect; the store itself
 * only loads days near today. Returns true if they are still missing after a short delay, because
 * the day looks free until then.
 */
function useLoadEventsAround(selectedDate: Date, isStoreLoading: boolean): boolean {
  const loadEventsAround = useDataSelector(data => data.loadEventsAround)
  const day = selectedDate.getTime()
  const [isMissing, setIsMissing] = useState(false)
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined)
  const markLoaded = useLatestCallback((read: number) => {
    if (read !== day) return
    clearTimeout(timer.current)
    setIsMissing(false)
  })
  useEffect(() => {
    if (isStoreLoading) return
    timer.current = setTimeout(() => setIsMissing(true), LOADING_INDICATOR_DELAY_MS)
    return () => clearTimeout(timer.current)
  }, [day, isStoreLoading])
  const read = useCallback(async () => {
    if (!(await loadEventsAround(new Date(day)))) throw new Error('The day could not be read')
    markLoaded(day)
  }, [loadEventsAround, day, markLoaded])
  useRefetchOnReconnect(isStoreLoading ? null : read)
  return isMissing
}

/**
 * Returns the filtered items for all views. Selecting another day changes them only if the period
 * filter depends on that day.
 */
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
  const periodDay = filters.period === 'today' ? today : selectedDate
  const filteredDay = filters.period === 'all' ? 0 : periodDay.getTime()
  return useMemo(
    () =>
      filterCalendarItems(items, filters, new Date(filteredDay)).filter(item =>
        calendarItemMatchesSearch(item, query),
      ),
    [items, filters, filteredDay, query],
  )
}

/** Returns a function that syncs Google Calendar and then refreshes the events. */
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
