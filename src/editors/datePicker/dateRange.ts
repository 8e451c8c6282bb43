import {isSameDay, startOfDay} from '@/i18n/dates'
import type {DateRangeSelection, RangeEndpoint} from '../types'

/**
 * How a first and a last day are chosen. Everything compares and returns local days, never the
 * caller's own dates or their time of day.
 */

type MaybeDate = Date | null | undefined

const dayOf = (date: MaybeDate) => (date ? startOfDay(date) : null)

export const isDatePickerDateDisabled = (date: Date, minimum?: MaybeDate): boolean =>
  minimum ? startOfDay(date) < startOfDay(minimum) : false

const ordered = (a: Date, b: Date): DateRangeSelection =>
  a > b ? {startDate: b, endDate: a} : {startDate: a, endDate: b}

/** Raises both days to the minimum and puts them in order. */
export function normalizeDateRangeSelection(
  startDate?: MaybeDate,
  endDate?: MaybeDate,
  minimum?: MaybeDate,
): DateRangeSelection {
  const raised = (date: MaybeDate) =>
    dayOf(date && isDatePickerDateDisabled(date, minimum) ? minimum : date)
  const [start, end] = [raised(startDate), raised(endDate)]
  return start && end ? ordered(start, end) : {startDate: start, endDate: end}
}

export const clampDay = (day: Date, minimum?: MaybeDate): Date =>
  startOfDay(minimum && isDatePickerDateDisabled(day, minimum) ? minimum : day)

const isSameDayOrBothMissing = (a: MaybeDate, b: MaybeDate) => (a && b ? isSameDay(a, b) : !a && !b)

export const isSameRange = (
  a: {startDate?: MaybeDate; endDate?: MaybeDate},
  b: {startDate?: MaybeDate; endDate?: MaybeDate},
): boolean =>
  isSameDayOrBothMissing(a.startDate, b.startDate) && isSameDayOrBothMissing(a.endDate, b.endDate)

/** A tap closes an open range, or begins a new one. */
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
 * One end was dragged to a day, past the other end if need be. Always give the range as it was when
 * the drag began: going back then undoes a swap.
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
    // There is one day only, and the range grows out of it to either side.
    return isSameDay(day, start) ? {startDate: start, endDate: end} : ordered(start, day)
  }
  return ordered(endpoint === 'start' ? end : start, day)
}

/** A new range, drawn from one day to another. */
export function getDateRangeSelectionFromAnchor(anchor: Date, day: Date): DateRangeSelection {
  const [from, to] = [startOfDay(anchor), startOfDay(day)]
  return isSameDay(from, to) ? {startDate: from, endDate: null} : ordered(from, to)
}

// The day grid. Its cells are drawn with these very numbers.

export const CALENDAR_GRID_COLUMNS = 7
/** Between neighbouring columns and rows. */
export const CALENDAR_GRID_GAP = 4
/** Left and right of the cells. */
export const CALENDAR_GRID_INSET = 2

/** The grid's frame, in the same coordinates as the points that are looked up in it. */
export interface CalendarGridLayout {
  windowX: number
  windowY: number
  width: number
  height: number
}

const within = (value: number, last: number) => Math.max(0, Math.min(last, value))

/** The day of the nearest cell, also for a point in a gap or outside the grid. */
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
