import {minutesToTime} from '@/i18n/clockTimes'

/** Start and end in minutes since midnight of the start's day. */
export interface TimeRange {
  start: number
  end: number
  /** Set if the stored range ends on the next day. All other ranges end before midnight. */
  passesMidnight?: true
}

export type TimeRangeEndpoint = 'start' | 'end'

const DEFAULT_START = 9 * 60
const DEFAULT_DURATION = 30
const DAY = 24 * 60

/** Parses "9", "930", "9.30" or "9:30" to minutes. Returns null for an invalid time. */
export function parseTimeInput(text: string | null | undefined): number | null {
  const trimmed = text?.trim() ?? ''
  const digits = trimmed.replace(/\D/g, '')
  const parts = trimmed.includes(':')
    ? /^(\d{1,2}):(\d{1,2})$/.exec(trimmed)
    : /^(\d{1,2})(\d{2})?$/.exec(digits)
  if (!parts) return null
  const [hour, minute] = [Number(parts[1]), Number(parts[2] ?? 0)]
  return hour < 24 && minute < 60 ? hour * 60 + minute : null
}

/**
 * Returns the picker's initial range. An end before the start is on the next day if `mayPassMidnight` is set, and is
 * ignored otherwise.
 */
export function parseTimeRange(
  startText: string | null | undefined,
  endText: string | null | undefined,
  mayPassMidnight = false,
): TimeRange {
  const start = parseTimeInput(startText) ?? DEFAULT_START
  const end = parseTimeInput(endText)
  if (end !== null && end > start) return {start, end}
  if (end !== null && end < start && mayPassMidnight) {
    return {start, end: end + DAY, passesMidnight: true}
  }
  return setTimeRangeDuration({start, end: start}, DEFAULT_DURATION)
}

export const getTimeRangeDuration = ({start, end}: TimeRange): number => Math.max(0, end - start)

export const setTimeRangeDuration = (range: TimeRange, minutes: number): TimeRange => ({
  ...range,
  end: Math.min(range.start + minutes, (range.passesMidnight ? range.start + DAY : DAY) - 1),
})

/** Moves one endpoint. Moving the start also moves the end, to keep the duration. */
export const moveTimeRangeEndpoint = (
  range: TimeRange,
  which: TimeRangeEndpoint,
  time: number,
  duration = getTimeRangeDuration(range),
): TimeRange =>
  which === 'end'
    ? {...range, end: range.passesMidnight && time < range.start ? time + DAY : time}
    : setTimeRangeDuration({...range, start: time}, duration || DEFAULT_DURATION)

/** Formats both endpoints as "HH:mm". */
export const getTimeRangeTexts = ({start, end}: TimeRange) => ({
  start: minutesToTime(start),
  end: minutesToTime(end % DAY),
})
