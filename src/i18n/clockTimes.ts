import {safeDate} from './dates'
import {padToTwoDigits} from './units'

/** Shown in place of the time of an all-day event. */
const NO_TIME = '--:--'

/** Returns whether the text is a time or the placeholder for no time. */
export const isClockTime = (text: string): boolean => /^(\d{1,2}|--):(\d{2}|--)$/.test(text)

export const getMinuteOfDay = (date: Date): number => date.getHours() * 60 + date.getMinutes()

function clockTextToMinutes(text: string): number | null {
  const parts = /^(\d{1,2}):(\d{2})$/.exec(text)
  if (!parts) return null
  const [hour, minute] = [Number(parts[1]), Number(parts[2])]
  return hour < 24 && minute < 60 ? hour * 60 + minute : null
}

/** Returns the minutes since midnight for "9:05", a date or an ISO 8601 text, or null if there is no time. */
export function timeToMinutes(value: unknown): number | null {
  if (!value || value === NO_TIME) return null
  const minutes = typeof value === 'string' ? clockTextToMinutes(value) : null
  if (minutes !== null) return minutes
  const date = safeDate(value)
  return date && getMinuteOfDay(date)
}

/** Formats minutes since midnight as "HH:mm". */
export const minutesToTime = (minutes: number): string =>
  `${padToTwoDigits(Math.floor(minutes / 60))}:${padToTwoDigits(minutes % 60)}`

export function getTimeInput(value: unknown, fallback = '09:00'): string {
  const minutes = timeToMinutes(value)
  return minutes === null ? fallback : minutesToTime(minutes)
}

export const normalizeTimeInput = getTimeInput
