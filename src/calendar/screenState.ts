import {type CalendarViewMode} from '@/data/calendar/dates'
import {getDayInZone} from '@/data/recurrence/zones'
import type {CalendarEvent} from '@/data/types'
import type {EventEditorDraft} from '@/editors/types'
import {addDays, addMonths, isSameDay, safeDate, startOfDay} from '@/i18n/dates'
import {type CalendarFilters, getDefaultCalendarFilters} from './filters'

/** Everything that the calendar tab remembers while it is mounted, and nothing beyond that. */
export interface CalendarScreenState {
  /** A day at midnight. */
  selectedDate: Date
  view: CalendarViewMode
  query: string
  filters: CalendarFilters
  /** What lies over the calendar: one at a time. */
  panel: 'search' | 'filters' | 'datePicker' | 'bookingLinks' | 'aiSearch' | null
  /** What the AI search begins with. */
  aiQuery: string
  /** Keeps its record while it closes. */
  editor: EditorContent & {isOpen: boolean}
  /** The call that is being prepared. */
  preparedEvent: CalendarEvent | null
}

interface EditorContent {
  /** Null for a new one. */
  event: CalendarEvent | null
  draft: EventEditorDraft | null
  /** Of a new event; it can differ from the day in view. */
  date: Date
}

export type Panel = NonNullable<CalendarScreenState['panel']>

export function getInitialState(now: Date): CalendarScreenState {
  const selectedDate = startOfDay(now)
  return {
    selectedDate,
    view: 'day',
    query: '',
    filters: getDefaultCalendarFilters(),
    panel: null,
    aiQuery: '',
    editor: {isOpen: false, event: null, draft: null, date: selectedDate},
    preparedEvent: null,
  }
}

type Change = (state: CalendarScreenState) => CalendarScreenState

export const selectDate =
  (selectedDate: Date): Change =>
  state => ({...state, selectedDate})

/**
 * Who looked at today finds the new day there in the morning, or after a journey; another day that was chosen
 * stays. Its midnight is another moment outside the zone that the device has left.
 */
export const rollOverSelectedDate =
  (before: Date, today: Date, leftZone?: string): Change =>
  state => {
    const here = (day: Date) => (leftZone === undefined ? day : getDayInZone(leftZone, day))
    const selectedDate = here(state.selectedDate)
    return {...state, selectedDate: isSameDay(selectedDate, here(before)) ? today : selectedDate}
  }

export const selectView =
  (view: CalendarViewMode): Change =>
  state => ({...state, view, panel: null})

/** A month further the first day is selected, a week further the same weekday. */
export const goToAdjacentPeriod =
  (direction: 1 | -1): Change =>
  state => ({
    ...state,
    selectedDate:
      state.view === 'month'
        ? addMonths(state.selectedDate, direction)
        : addDays(state.selectedDate, 7 * direction),
  })

export const setQuery =
  (query: string): Change =>
  state => ({...state, query})

export const setFilters =
  (filters: CalendarFilters): Change =>
  state => ({...state, filters})

export const openPanel =
  (panel: Panel): Change =>
  state => ({...state, panel})

/** One that was opened in its place stays. */
export const closePanel =
  (panel: Panel): Change =>
  state =>
    state.panel === panel ? {...state, panel: null} : state

export const openAiSearch: Change = state => ({...state, panel: 'aiSearch', aiQuery: state.query})

export const openNewEvent =
  (date: Date, draft: EventEditorDraft | null = null): Change =>
  state => ({...state, editor: {isOpen: true, event: null, draft, date}})

/** Where the calendar shows the event; nothing for one without a readable date. */
const dayOf = ({date, start}: CalendarEvent) => {
  const day = safeDate(date) ?? safeDate(start)
  return day && startOfDay(day)
}

export const editEvent =
  (event: CalendarEvent): Change =>
  state => ({
    ...state,
    editor: {isOpen: true, event, draft: null, date: dayOf(event) ?? state.selectedDate},
  })

/** Opens an event that was named elsewhere, on its day. */
export const goToEvent =
  (event: CalendarEvent): Change =>
  state =>
    editEvent(event)({...state, panel: null, selectedDate: dayOf(event) ?? state.selectedDate})

export const closeEditor: Change = state => ({
  ...state,
  editor: {...state.editor, isOpen: false, draft: null},
})

export const prepareEvent =
  (preparedEvent: CalendarEvent | null): Change =>
  state => ({...state, preparedEvent})
