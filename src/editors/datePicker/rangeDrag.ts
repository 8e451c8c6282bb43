import {isSameDay} from '@/i18n/dates'
import type {DateRangeSelection, RangeEndpoint} from '../types'
import {
  getDateRangeSelectionFromAnchor,
  getDraggedDateRangeSelection,
  isSameRange,
} from './dateRange'

/** A drag on the day grid, which draws a new range or moves one end of the existing one. */
export interface RangeDrag {
  /** The day on which the drag started. */
  anchor: Date
  endpoint: RangeEndpoint | 'new'
  /** The range before the drag. */
  original: DateRangeSelection
  /** The range that results if the drag ends now. */
  preview: DateRangeSelection
}

/** Starts a drag. Returns null if the day isn't an end of the range. */
export function beginRangeDrag(range: DateRangeSelection, day: Date): RangeDrag | null {
  const {startDate, endDate} = range
  if (!startDate) {
    if (endDate) return null
    const preview = {startDate: day, endDate: null}
    return {anchor: day, endpoint: 'new', original: range, preview}
  }
  const drag = {anchor: day, original: range, preview: range}
  if (isSameDay(day, startDate)) return {...drag, endpoint: 'start'}
  return endDate && isSameDay(day, endDate) ? {...drag, endpoint: 'end'} : null
}

/** Moves the drag to a day. Returns the same object if the range doesn't change. */
export function moveRangeDrag(drag: RangeDrag, day: Date): RangeDrag {
  const {anchor, endpoint, original} = drag
  const preview =
    endpoint === 'new'
      ? getDateRangeSelectionFromAnchor(anchor, day)
      : getDraggedDateRangeSelection(original.startDate, original.endDate, endpoint, day)
  return isSameRange(preview, drag.preview) ? drag : {...drag, preview}
}
