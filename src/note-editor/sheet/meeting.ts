import type {CalendarEvent} from '@/data/types'
import {formatDate, formatTime, safeDate} from '@/i18n/dates'
import {noteEditorCopy} from '../copy'

const CLOCK_TIME = /^(\d{1,2}:\d{2})(:\d{2})?$/

/** Returns the date and time of the note's meeting. */
export function getMeetingDetail({date, start, allDay}: CalendarEvent): string {
  // A date without a time is a local day, not midnight in UTC.
  const day = formatDate(safeDate(date) ?? safeDate(start), {day: 'numeric', month: 'short'})
  const time = CLOCK_TIME.exec(start?.trim() ?? '')?.[1] ?? formatTime(safeDate(start))
  return [day, allDay ? noteEditorCopy.allDay : time].filter(Boolean).join(', ')
}
