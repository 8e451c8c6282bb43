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
  return {
    timeZone,
    startedAt,
    today,
    now: () => now,
    goTo: (moment: number) => void (now = Math.min(moment, startedAt)),
    dayAfter,
    momentOf,
    instantText: (at: DemoTime | undefined) => (at === undefined ? null : isoOf(momentOf(at))),
    hasTime: (at: DemoTime | undefined) => typeof at === 'string' && at.includes(' '),
  }
}

export type DemoClock = ReturnType<typeof createDemoClock>
