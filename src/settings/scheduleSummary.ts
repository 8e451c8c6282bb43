import {settingsCopy} from './copy'
import {timezoneName} from './options'
import type {UserSettings} from './userSettings'

const WORK_WEEK = ['mon', 'tue', 'wed', 'thu', 'fri']

function workingDaysText(days: readonly string[]): string {
  const isWorkWeek = days.length === WORK_WEEK.length && WORK_WEEK.every(day => days.includes(day))
  if (isWorkWeek) return settingsCopy.values.workWeek
  const names: Readonly<Record<string, string>> = settingsCopy.weekdaysShort
  return days.map(day => names[day] ?? '').join(', ')
}

/** Returns for example "09:00-18:00"; a missing time is "--:--". */
export const hoursText = (start: string | null, end: string | null) =>
  `${start ?? '--:--'}-${end ?? '--:--'}`

/** Returns for example "Moscow · Mon-Fri · 09:00-18:00". */
export const describeSchedule = (settings: UserSettings): string =>
  [
    timezoneName(settings.timezone),
    workingDaysText(settings.workingDays),
    hoursText(settings.workTimeStart, settings.workTimeEnd),
  ]
    .filter(Boolean)
    .join(' · ')
