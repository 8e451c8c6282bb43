import {
  addDays,
  parseClockTime,
  wallTimeToInstant,
  toIsoString,
  instantToLocalDate,
} from '../records/time'

/** Days from today: "-2 11:00" is the day before yesterday at 11:00, and -2 its midnight. */
type DemoTime = number | string

/** Returns a clock that can be set to any moment up to `startedAt`, the present. */
export function createDemoClock(timeZone: string, startedAt: number) {
  const today = instantToLocalDate(timeZone, startedAt)
  let now = startedAt
  const dayAfter = (days: number) => addDays(today, days)
  const momentOf = (at: DemoTime) => {
    const [days = '0', time = '00:00'] = String(at).split(' ')
    return wallTimeToInstant(timeZone, Date.parse(dayAfter(Number(days))) + parseClockTime(time)!)
  }
  const hasTime = (at: DemoTime | undefined) => typeof at === 'string' && at.includes(' ')
  /** The app stores a date without a time as 10:00 UTC, which is the same date in nearly every time zone. */
  const sharedMomentOf = (at: DemoTime) => {
    const day = dayAfter(Number(at))
    const shared = Date.parse(`${day}T10:00:00.000Z`)
    return instantToLocalDate(timeZone, shared) === day ? shared : momentOf(`${at} 12:00`)
  }
  return {
    timeZone,
    startedAt,
    today,
    now: () => now,
    goTo: (moment: number) => void (now = Math.min(moment, startedAt)),
    dayAfter,
    momentOf,
    instantText: (at: DemoTime | undefined) =>
      at === undefined ? null : toIsoString(hasTime(at) ? momentOf(at) : sharedMomentOf(at)),
    hasTime,
  }
}

export type DemoClock = ReturnType<typeof createDemoClock>
