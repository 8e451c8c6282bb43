import {type CalendarViewMode} from '@/data/calendar/dates'
import {getDayInZone} from '@/data/recurrence/zones'
import type {CalendarEvent} from '@/data/types'
import type {EventEditorDraft} from '@/editors/types'
import {addDays, addMonths, isSameDay, safeDate, startOfDay} from '@/i18n/dates'
import {type CalendarFilters, getDefaultCalendarFilters} from './filters'

/** State of the calendar tab. It is lost when the tab unmounts. */
export interface CalendarScreenState {
  /** Midnight at the start of the selected day. */
  selectedDate: Date
  view: CalendarViewMode
  query: string
  filters: CalendarFilters
  /** The open panel. Only one can be open at a time. */
  panel: 'search' | 'filters' | 'datePicker' | 'bookingLinks' | 'aiSearch' | null
  /** Initial query of the AI search. */
  aiQuery: string
  /** Keeps its event during the closing animation. */
  editor: EditorContent & {isOpen: boolean}
  /** The call whose preparation sheet is open. */
  preparedEvent: CalendarEvent | null
}

interface EditorContent {
  /** Null for a new event. */
  event: CalendarEvent | null
  draft: EventEditorDraft | null
  /** Day of a new event; it can differ from the selected day. */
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
 * Moves the selection to the new day at midnight or after a time zone change if today was selected;
 * another day stays selected. `previousZone` is set if the time zone changed, because stored dates
 * are midnights in that zone.
 */
export const rollOverSelectedDate =
  (before: Date, today: Date, previousZone?: string): Change =>
  state => {
    const toCurrentZone = (day: Date) =>
      previousZone === undefined ? day : getDayInZone(previousZone, day)
    const selectedDate = toCurrentZone(state.selectedDate)
    return {
      ...state,
      selectedDate: isSameDay(selectedDate, toCurrentZone(before)) ? today : selectedDate,
    }
  }

export const selectView =
  (view: CalendarViewMode): Change =>
  state => ({...state, view, panel: null})

/** Selects the first day of the adjacent month, or the same weekday of the adjacent week. */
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

/** Does nothing if another panel has replaced this one. */
export const closePanel =
  (panel: Panel): Change =>
  state =>
    state.panel === panel ? {...state, panel: null} : state

export const openAiSearch: Change = state => ({...state, panel: 'aiSearch', aiQuery: state.query})

export const openNewEvent =
  (date: Date, draft: EventEditorDraft | null = null): Change =>
  state => ({...state, editor: {isOpen: true, event: null, draft, date}})

/** Returns the event's day, or null if its date is invalid. */
const getEventDay = ({date, start}: CalendarEvent) => {
  const day = safeDate(date) ?? safeDate(start)
  return day && startOfDay(day)
}

export const editEvent =
  (event: CalendarEvent): Change =>
  state => ({
    ...state,
    editor: {isOpen: true, event, draft: null, date: getEventDay(event) ?? state.selectedDate},
  })

/** Selects the event's day and opens the event. */
export const goToEvent =
  (event: CalendarEvent): Change =>
  state =>
    editEvent(event)({
      ...state,
      panel: null,
      selectedDate: getEventDay(event) ?? state.selectedDate,
    })

export const closeEditor: Change = state => ({
  ...state,
  editor: {...state.editor, isOpen: false, draft: null},
})

export const prepareEvent =
  (preparedEvent: CalendarEvent | null): Change =>
  state => ({...state, preparedEvent})
