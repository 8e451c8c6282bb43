import {minuteOfDay, minutesToTime, timeToMinutes} from '@/i18n/clockTimes'
import {addDays, addMonths, getDateKey, startOfDay, startOfWeek} from '@/i18n/dates'

/** The month in whole weeks, Monday first: four to six rows of seven days. */
export function getMonthGrid(month: Date): Date[] {
  const days: Date[] = []
  const next = getDateKey(addMonths(month, 1))
  for (let day = startOfWeek(addMonths(month, 0)); ; day = addDays(day, 1)) {
    if (days.length % 7 === 0 && getDateKey(day) >= next) return days
    days.push(day)
  }
}

/** The coming Saturday; on a Saturday the one after. */
export const getNextWeekend = (today: Date): Date =>
  addDays(startOfDay(today), 6 - today.getDay() || 7)

const MINUTES_PER_DAY = 24 * 60

/** "HH:mm" some minutes later or earlier, past midnight too. */
export const shiftTime = (time: string, minutes: number): string =>
  minutesToTime(
    ((((timeToMinutes(time) ?? 0) + minutes) % MINUTES_PER_DAY) + MINUTES_PER_DAY) %
      MINUTES_PER_DAY,
  )

/** "HH:mm" of the next quarter of an hour; a quarter that has just begun counts. */
export const getNextQuarterTime = (now: Date = new Date()): string =>
  shiftTime('00:00', Math.ceil(minuteOfDay(now) / 15) * 15)

export function atTime(day: Date, time: string): Date {
  const minutes = timeToMinutes(time) ?? 0
  return new Date(day.getFullYear(), day.getMonth(), day.getDate(), 0, minutes)
}
