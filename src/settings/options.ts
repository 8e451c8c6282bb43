/*
 * Lists the choices offered in the settings and turns time zones into readable text. Each option
 * pairs a value with either a finished label or a `labelKey` for a translated one.
 */
import {getTimeZoneOffset} from '@/data/recurrence/zones'
import {MINUTE_MS, padToTwoDigits} from '@/i18n/units'
import type {ThemePreference} from '@/ui/theme/ThemeProvider'

/** Each language is listed under its own name. */
export const SETTINGS_LANGUAGE_OPTIONS = [
  {label: 'English', value: 'en'},
  {label: 'Русский', value: 'ru'},
  {label: 'Español', value: 'es'},
] as const

/**
 * The keys name texts under `misc` in the settings copy, so renaming one there means renaming it
 * here.
 */
export const APPEARANCE_OPTIONS = [
  {labelKey: 'appearanceSystem', value: 'system'},
  {labelKey: 'appearanceLight', value: 'light'},
  {labelKey: 'appearanceDark', value: 'dark'},
] as const satisfies {labelKey: string; value: ThemePreference}[]

/** City names aren't translated. */
export const SETTINGS_TIMEZONE_PRESETS = [
  {label: 'London', value: 'Europe/London'},
  {label: 'Berlin', value: 'Europe/Berlin'},
  {label: 'Moscow', value: 'Europe/Moscow'},
  {label: 'Tbilisi', value: 'Asia/Tbilisi'},
  {label: 'Dubai', value: 'Asia/Dubai'},
  {label: 'Bangkok', value: 'Asia/Bangkok'},
  {label: 'Singapore', value: 'Asia/Singapore'},
  {label: 'Tokyo', value: 'Asia/Tokyo'},
  {label: 'Sydney', value: 'Australia/Sydney'},
  {label: 'New York', value: 'America/New_York'},
  {label: 'Chicago', value: 'America/Chicago'},
  {label: 'Denver', value: 'America/Denver'},
  {label: 'Los Angeles', value: 'America/Los_Angeles'},
] as const

export const WORKING_DAY_OPTIONS = ['mon', 'tue', 'wed', 'thu', 'fri', 'sat', 'sun'] as const

export const DAILY_LOAD_OPTIONS = [
  {labelKey: 'light', value: '4h'},
  {labelKey: 'medium', value: '8h'},
  {labelKey: 'high', value: '12h'},
] as const

/** Returns the city of a preset time zone, or else the IANA name. */
export const timezoneName = (timezone: string): string =>
  SETTINGS_TIMEZONE_PRESETS.find(({value}) => value === timezone)?.label ?? timezone

/** Returns for example "GMT+5:30", or "" for an unknown time zone. */
export function getTimezoneOffsetLabel(timezone: string, now = new Date()): string {
  // The offset depends on the date: New York is at -4 hours in summer and -5 in winter.
  const offset = getTimeZoneOffset(now, timezone)
  // Compares with null because 0 is a valid offset and gives "GMT+0".
  if (offset === null) return ''
  // Drops the sign before splitting, since `Math.floor` would turn -3.5 hours into -4. An offset
  // of -210 minutes gives 210, then 3 and 30, so "GMT-3:30".
  const total = Math.abs(offset / MINUTE_MS)
  const minutes = total % 60
  const sign = offset < 0 ? '-' : '+'
  // Whole hours get no minutes, so 180 gives "GMT+3".
  return `GMT${sign}${Math.floor(total / 60)}${minutes ? `:${padToTwoDigits(minutes)}` : ''}`
}
