import {convertWallTimeToDate, getWallTimeInZone} from '@/data/recurrence/zones'
import {relativeDayLabel} from '@/i18n/dates'
import {getDateTimeLocale} from '@/i18n/locale'

/**
 * Dates and times of a booking page, in the owner's time zone wherever the guest is. Days are
 * "YYYY-MM-DD".
 */

const DAYS_OFFERED = 7

/** Returns the time zone, or UTC if the device doesn't support it. */
export const getTimeZone = (zone: string | null | undefined): string =>
  zone && getWallTimeInZone(zone, new Date(0)) !== null ? zone : 'UTC'

/** Noon is never affected by a DST change. */
const noonOf = (day: string) => new Date(`${day}T12:00:00Z`)

export function addDaysToKey(day: string, count: number): string {
  const date = noonOf(day)
  date.setUTCDate(date.getUTCDate() + count)
  return date.toISOString().slice(0, 10)
}

/** Returns today in the time zone and the following days. */
export function getDateOptions(zone: string, now = new Date()): string[] {
  const today = (getWallTimeInZone(zone, now) ?? now.toISOString()).slice(0, 10)
  return Array.from({length: DAYS_OFFERED}, (_, place) => addDaysToKey(today, place))
}

export const zonedDateTimeToUtc = (day: string, time: '00:00', zone: string): Date =>
  convertWallTimeToDate(zone, `${day}T${time}:00`)

/** Returns the start of the day and of the next one as timestamps. */
export const getDayRange = (day: string, zone: string) => ({
  from: zonedDateTimeToUtc(day, '00:00', zone).toISOString(),
  to: zonedDateTimeToUtc(addDaysToKey(day, 1), '00:00', zone).toISOString(),
})

const format = (date: Date, parts: Intl.DateTimeFormatOptions) =>
  new Intl.DateTimeFormat(getDateTimeLocale(), parts).format(date)

type Zone = string | null | undefined

/** Formats in the time zone, or in the device's if it is missing or unknown. */
function formatSlot(text: string, zone: Zone, parts: Intl.DateTimeFormatOptions): string {
  const instant = new Date(text)
  if (Number.isNaN(instant.getTime())) return text
  try {
    return format(instant, {...parts, timeZone: zone || undefined})
  } catch {
    return format(instant, parts)
  }
}

/** Returns for example "15:30". */
export const formatSlotTime = (text: string, zone: Zone) =>
  formatSlot(text, zone, {hour: '2-digit', minute: '2-digit', hourCycle: 'h23'})

/** Returns for example "11 March". */
export const formatSlotDay = (text: string, zone: Zone) =>
  formatSlot(text, zone, {day: 'numeric', month: 'long'})

/** Returns the texts of a day's button. `place` is its index in the list. */
export function formatDayLabels(day: string, place: number): {primary: string; secondary: string} {
  const date = noonOf(day)
  const weekday = () => format(date, {timeZone: 'UTC', weekday: 'short'}).replace('.', '')
  return {
    primary:
      place === 0
        ? relativeDayLabel('today')
        : place === 1
          ? relativeDayLabel('tomorrow')
          : weekday(),
    secondary: format(date, {timeZone: 'UTC', day: 'numeric', month: 'short'}),
  }
}
