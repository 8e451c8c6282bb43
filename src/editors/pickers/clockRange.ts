/** Two times of one day, in minutes since midnight. */
export interface ClockRange {
  start: number
  end: number
}

export type RangeEnd = keyof ClockRange

const DEFAULT_START = 9 * 60
const DEFAULT_DURATION = 30
const LAST_MINUTE = 24 * 60 - 1

const clamp = (minutes: number) => Math.max(0, Math.min(LAST_MINUTE, minutes))

/** Reads "9", "930", "9.30" and "9:30" alike; null when the text is no time of day. */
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

/** What the picker opens with. An end that is not after the start counts as missing. */
export function openClockRange(
  startText: string | null | undefined,
  endText: string | null | undefined,
): ClockRange {
  const start = parseTimeInput(startText) ?? DEFAULT_START
  const end = parseTimeInput(endText)
  return {start, end: end !== null && end > start ? end : clamp(start + DEFAULT_DURATION)}
}

export const clockRangeDuration = ({start, end}: ClockRange): number => Math.max(0, end - start)

export const withDuration = ({start}: ClockRange, minutes: number): ClockRange => ({
  start,
  end: clamp(start + minutes),
})

/** A start that moves takes the end with it; an end moves alone. */
export const withTime = (range: ClockRange, which: RangeEnd, time: number): ClockRange =>
  which === 'end'
    ? {...range, end: time}
    : withDuration({...range, start: time}, clockRangeDuration(range) || DEFAULT_DURATION)
