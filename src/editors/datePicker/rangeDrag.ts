import {isSameDay} from '@/i18n/dates'
import type {DateRangeSelection, RangeEndpoint} from '../types'
import {
  getDateRangeSelectionFromAnchor,
  getDraggedDateRangeSelection,
  isSameRange,
} from './dateRange'

/** A finger on the day grid of a range: it draws a new range, or moves one end of the given one. */
export interface RangeDrag {
  /** Where it came down. */
  anchor: Date
  endpoint: RangeEndpoint | 'new'
  /** The range as it was. */
  original: DateRangeSelection
  /** What it would become if the finger were lifted now. */
  preview: DateRangeSelection
}

/** Null for a finger that came down on a day that moves nothing. */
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

/** The same object while the finger changes nothing. */
export function moveRangeDrag(drag: RangeDrag, day: Date): RangeDrag {
  const {anchor, endpoint, original} = drag
  const preview =
    endpoint === 'new'
      ? getDateRangeSelectionFromAnchor(anchor, day)
      : getDraggedDateRangeSelection(original.startDate, original.endDate, endpoint, day)
  return isSameRange(preview, drag.preview) ? drag : {...drag, preview}
}
