import {getTimeZoneOffset, wallTimeIn} from '@/data/recurrence/zones'
import {relativeDayLabel} from '@/i18n/dates'
import {getDateTimeLocale} from '@/i18n/locale'

/**
 * A booking page shows days and times as the owner's clocks do, wherever the guest is. A day is written
 * "YYYY-MM-DD".
 */

const DAYS_OFFERED = 7

/** The zone, or UTC where the device doesn't know it. */
export const getTimeZone = (zone: string | null | undefined): string =>
  zone && wallTimeIn(zone, new Date(0)) !== null ? zone : 'UTC'

/** Noon keeps clear of every change of the clocks. */
const noonOf = (day: string) => new Date(`${day}T12:00:00Z`)

export function addDaysToKey(day: string, count: number): string {
  const date = noonOf(day)
  date.setUTCDate(date.getUTCDate() + count)
  return date.toISOString().slice(0, 10)
}

/** Today in the zone, and the days after it. */
export function getDateOptions(zone: string, now = new Date()): string[] {
  const today = (wallTimeIn(zone, now) ?? now.toISOString()).slice(0, 10)
  return Array.from({length: DAYS_OFFERED}, (_, place) => addDaysToKey(today, place))
}

/** When that day begins in the zone. The first guess may lie on the other side of a change of the clocks. */
export function zonedDateTimeToUtc(day: string, time: '00:00', zone: string): Date {
  const guess = Date.parse(`${day}T${time}:00Z`)
  const offsetAt = (instant: number) => getTimeZoneOffset(new Date(instant), zone) ?? 0
  return new Date(guess - offsetAt(guess - offsetAt(guess)))
}

/** The day from its beginning to that of the next one, as instants. */
export const rangeOfDay = (day: string, zone: string) => ({
  from: zonedDateTimeToUtc(day, '00:00', zone).toISOString(),
  to: zonedDateTimeToUtc(addDaysToKey(day, 1), '00:00', zone).toISOString(),
})

const format = (date: Date, parts: Intl.DateTimeFormatOptions) =>
  new Intl.DateTimeFormat(getDateTimeLocale(), parts).format(date)

type Zone = string | null | undefined

/** In the zone; on the device's clock where the link names no zone or an unknown one. */
function formatSlot(text: string, zone: Zone, parts: Intl.DateTimeFormatOptions): string {
  const instant = new Date(text)
  if (Number.isNaN(instant.getTime())) return text
  try {
    return format(instant, {...parts, timeZone: zone || undefined})
  } catch {
    return format(instant, parts)
  }
}

/** "15:30" */
export const formatSlotTime = (text: string, zone: Zone) =>
  formatSlot(text, zone, {hour: '2-digit', minute: '2-digit', hourCycle: 'h23'})

/** "11 March" */
export const formatSlotDay = (text: string, zone: Zone) =>
  formatSlot(text, zone, {day: 'numeric', month: 'long'})

/** What stands on the button of a day: `place` is the one that it has in the list. */
export function dayLabels(day: string, place: number): {primary: string; secondary: string} {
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
