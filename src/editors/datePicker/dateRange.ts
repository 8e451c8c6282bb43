import {isSameDay, startOfDay} from '@/i18n/dates'
import {isBeforeLocalCalendarDay} from '../recurrenceUi'
import type {DateRangeSelection, RangeEndpoint} from '../types'

/**
 * Functions for selecting a range of days. They compare and return local days, without the time of the passed dates.
 */

type MaybeDate = Date | null | undefined

const dayOf = (date: MaybeDate) => (date ? startOfDay(date) : null)

export const isDatePickerDateDisabled = (date: Date, minimum?: MaybeDate): boolean =>
  minimum ? isBeforeLocalCalendarDay(date, minimum) : false

export const clampDay = (day: Date, minimum?: MaybeDate): Date =>
  startOfDay(minimum && isDatePickerDateDisabled(day, minimum) ? minimum : day)

const ordered = (a: Date, b: Date): DateRangeSelection =>
  a > b ? {startDate: b, endDate: a} : {startDate: a, endDate: b}

/** Moves days before the minimum to the minimum, and swaps them if the end is before the start. */
export function normalizeDateRangeSelection(
  startDate?: MaybeDate,
  endDate?: MaybeDate,
  minimum?: MaybeDate,
): DateRangeSelection {
  const start = startDate ? clampDay(startDate, minimum) : null
  const end = endDate ? clampDay(endDate, minimum) : null
  return start && end ? ordered(start, end) : {startDate: start, endDate: end}
}

const isSameDayOrBothMissing = (a: MaybeDate, b: MaybeDate) => (a && b ? isSameDay(a, b) : !a && !b)

export const isSameRange = (
  a: {startDate?: MaybeDate; endDate?: MaybeDate},
  b: {startDate?: MaybeDate; endDate?: MaybeDate},
): boolean =>
  isSameDayOrBothMissing(a.startDate, b.startDate) && isSameDayOrBothMissing(a.endDate, b.endDate)

/** Returns the range after a tap: completes a range without an end, or starts a new one. */
export function getNextDateRangeSelection(
  startDate: MaybeDate,
  endDate: MaybeDate,
  tapped: Date,
): DateRangeSelection {
  const [start, day] = [dayOf(startDate), startOfDay(tapped)]
  if (!start || endDate || day < start) return {startDate: day, endDate: null}
  return {startDate: start, endDate: day}
}

/**
 * Returns the range after dragging one end to a day, even past the other end. Always pass the range from before the
 * drag, so that dragging back undoes the swap.
 */
export function getDraggedDateRangeSelection(
  startDate: MaybeDate,
  endDate: MaybeDate,
  endpoint: RangeEndpoint,
  dragged: Date,
): DateRangeSelection {
  const [start, end, day] = [dayOf(startDate), dayOf(endDate), startOfDay(dragged)]
  if (!start) return {startDate: day, endDate: null}
  if (!end || isSameDay(start, end)) {
    // A range of one day can be extended in both directions.
    return isSameDay(day, start) ? {startDate: start, endDate: end} : ordered(start, day)
  }
  return ordered(endpoint === 'start' ? end : start, day)
}

/** Returns a range drawn from one day to another. */
export function getDateRangeSelectionFromAnchor(anchor: Date, day: Date): DateRangeSelection {
  const [from, to] = [startOfDay(anchor), startOfDay(day)]
  return isSameDay(from, to) ? {startDate: from, endDate: null} : ordered(from, to)
}

// Layout of the day grid. `CalendarDayGrid` renders with the same numbers.

export const CALENDAR_GRID_COLUMNS = 7
/** Space between columns and between rows. */
export const CALENDAR_GRID_GAP = 4
/** Space to the left and right of the cells. */
export const CALENDAR_GRID_INSET = 2

/** Position and size of the calendar grid, in the same coordinates as the touch points. */
export interface CalendarGridLayout {
  windowX: number
  windowY: number
  width: number
  height: number
}

const within = (value: number, last: number) => Math.max(0, Math.min(last, value))

/** Returns the day of the cell nearest to a point, which may be in a gap or outside the grid. */
export function getClosestCalendarDayFromPoint(
  days: readonly Date[],
  layout: CalendarGridLayout | null | undefined,
  x: number,
  y: number,
): Date | null {
  if (!layout) return null
  const rows = Math.ceil(days.length / CALENDAR_GRID_COLUMNS)
  const gaps = (cells: number) => CALENDAR_GRID_GAP * (cells - 1)
  const cellWidth =
    (layout.width - 2 * CALENDAR_GRID_INSET - gaps(CALENDAR_GRID_COLUMNS)) / CALENDAR_GRID_COLUMNS
  const cellHeight = (layout.height - gaps(rows)) / rows
  if (rows === 0 || cellWidth <= 0 || cellHeight <= 0) return null

  const steps = (distance: number, cell: number) =>
    Math.round((distance - cell / 2) / (cell + CALENDAR_GRID_GAP))
  const column = within(
    steps(x - layout.windowX - CALENDAR_GRID_INSET, cellWidth),
    CALENDAR_GRID_COLUMNS - 1,
  )
  const row = within(steps(y - layout.windowY, cellHeight), rows - 1)
  const day = days[within(row * CALENDAR_GRID_COLUMNS + column, days.length - 1)]
  return dayOf(day)
}
