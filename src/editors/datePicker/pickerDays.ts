import {getMinuteOfDay, minutesToTime, timeToMinutes} from '@/i18n/clockTimes'
import {addDays, addMonths, getDateKey, startOfDay, startOfWeek} from '@/i18n/dates'

/** Returns the days of the month in whole weeks from Monday, in four to six rows. */
export function getMonthGrid(month: Date): Date[] {
  const days: Date[] = []
  const next = getDateKey(addMonths(month, 1))
  for (let day = startOfWeek(addMonths(month, 0)); ; day = addDays(day, 1)) {
    if (days.length % 7 === 0 && getDateKey(day) >= next) return days
    days.push(day)
  }
}

/** Returns the next Saturday. On a Saturday, this is a week later. */
export const getNextWeekend = (today: Date): Date =>
  addDays(startOfDay(today), 6 - today.getDay() || 7)

const MINUTES_PER_DAY = 24 * 60

/** Adds minutes to an "HH:mm" time, continuing past midnight. */
export const shiftTime = (time: string, minutes: number): string =>
  minutesToTime(
    ((((timeToMinutes(time) ?? 0) + minutes) % MINUTES_PER_DAY) + MINUTES_PER_DAY) %
      MINUTES_PER_DAY,
  )

/** Returns the next quarter of an hour as "HH:mm", or the current one if it has just started. */
export const getNextQuarterTime = (now: Date = new Date()): string =>
  shiftTime('00:00', Math.ceil(getMinuteOfDay(now) / 15) * 15)

export function atTime(day: Date, time: string): Date {
  const minutes = timeToMinutes(time) ?? 0
  return new Date(day.getFullYear(), day.getMonth(), day.getDate(), 0, minutes)
}
