import {addDays, clockTime, instantOf, isoOf, localDay} from '../records/time'

/** "-2 11:00" is the day before yesterday at eleven; a day alone means its midnight. */
type DemoTime = number | string

/** The clock on which the account's last weeks pass. It never goes beyond the present. */
export function createDemoClock(timeZone: string, startedAt: number) {
  const today = localDay(timeZone, startedAt)
  let now = startedAt
  const dayAfter = (days: number) => addDays(today, days)
  const momentOf = (at: DemoTime) => {
    const [days = '0', time = '00:00'] = String(at).split(' ')
    return instantOf(timeZone, Date.parse(dayAfter(Number(days))) + clockTime(time)!)
  }
  const hasTime = (at: DemoTime | undefined) => typeof at === 'string' && at.includes(' ')
  /** A day alone is kept as the app keeps it: by an hour that lies on the same day nearly everywhere. */
  const sharedMomentOf = (at: DemoTime) => {
    const day = dayAfter(Number(at))
    const shared = Date.parse(`${day}T10:00:00.000Z`)
    return localDay(timeZone, shared) === day ? shared : momentOf(`${at} 12:00`)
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
      at === undefined ? null : isoOf(hasTime(at) ? momentOf(at) : sharedMomentOf(at)),
    hasTime,
  }
}

export type DemoClock = ReturnType<typeof createDemoClock>
