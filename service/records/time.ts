/** Wall clocks of named zones. A wall time is kept as the milliseconds that it would be in UTC. */

export const SECOND = 1000
export const MINUTE = 60 * SECOND
export const HOUR = 60 * MINUTE
export const DAY = 24 * HOUR

const QUARTER = 15 * MINUTE
const OFFSETS_KEPT = 100_000

interface Zone {
  format: Intl.DateTimeFormat
  offsets: Map<number, number>
}

const LONGEST_ZONE_NAME = 64
const ZONES_KEPT = 1000
/** Strangers name zones, too: neither may they fill this with odd ones, nor keep others out of it. */
const zones = new Map<string, Zone | null>()

function zoneOf(timeZone: string) {
  if (timeZone.length > LONGEST_ZONE_NAME) return null
  let zone = zones.get(timeZone)
  if (zone === undefined) {
    try {
      const format = new Intl.DateTimeFormat('en-US', {
        timeZone,
        hourCycle: 'h23',
        year: 'numeric',
        month: 'numeric',
        day: 'numeric',
        hour: 'numeric',
        minute: 'numeric',
        second: 'numeric',
      })
      zone = {format, offsets: new Map()}
    } catch {
      zone = null
    }
    if (zones.size >= ZONES_KEPT) zones.clear()
    zones.set(timeZone, zone)
  }
  return zone
}

export const isTimeZone = (timeZone: string) => zoneOf(timeZone) !== null

/** How far the zone's clocks are ahead of UTC. Clocks change on a quarter of an hour, so one answer serves it whole. */
function offsetAt(timeZone: string, instant: number) {
  const zone = zoneOf(timeZone)
  if (!zone) return 0
  const quarter = Math.floor(instant / QUARTER) * QUARTER
  let offset = zone.offsets.get(quarter)
  if (offset === undefined) {
    const shown: Record<string, number> = {}
    for (const {type, value} of zone.format.formatToParts(quarter)) shown[type] = Number(value)
    const {year = 0, month = 1, day = 1, hour = 0, minute = 0, second = 0} = shown
    offset = Date.UTC(year, month - 1, day, hour, minute, second) - quarter
    if (zone.offsets.size >= OFFSETS_KEPT) zone.offsets.clear()
    zone.offsets.set(quarter, offset)
  }
  return offset
}

export const wallTimeOf = (timeZone: string, instant: number) =>
  instant + offsetAt(timeZone, instant)

/** A time that the clocks skip moves on by the skipped hour; of one that they show twice, it's the first. */
export function instantOf(timeZone: string, wallTime: number) {
  const before = offsetAt(timeZone, wallTime - DAY)
  const after = offsetAt(timeZone, wallTime + DAY)
  const fits = (offset: number) => offsetAt(timeZone, wallTime - offset) === offset
  if (fits(before)) return wallTime - before
  return wallTime - (fits(after) ? after : before)
}

/** The same clock time that many days later, also when the clocks change in between. */
export const addLocalDays = (timeZone: string, instant: number, days: number) =>
  instantOf(timeZone, wallTimeOf(timeZone, instant) + days * DAY)

export const isoOf = (instant: number) => new Date(instant).toISOString()

/** "YYYY-MM-DD" of a wall time. */
export const dayOf = (wallTime: number) => isoOf(wallTime).slice(0, 10)

export const localDay = (timeZone: string, instant: number) => dayOf(wallTimeOf(timeZone, instant))

export const startOfDay = (timeZone: string, day: string) => instantOf(timeZone, Date.parse(day))

/** The calendar day that many days later. */
export const addDays = (day: string, count: number) => dayOf(Date.parse(day) + count * DAY)

/** Nobody plans outside of these years, and to count through all the days up to there would take for ever. */
const [EARLIEST, LATEST] = ['1900-01-01', '2200-01-01'].map(Date.parse) as [number, number]

/** Also not where an instant can't be read. */
export const isPlannable = (instant: number) => instant >= EARLIEST && instant < LATEST

export const isLocalDay = (value: string) =>
  /^\d{4}-\d{2}-\d{2}$/.test(value) &&
  isPlannable(Date.parse(value)) &&
  dayOf(Date.parse(value)) === value

/** The day of an instant where the zone's clocks are read. A day stays that day everywhere. */
export const dayIn = (timeZone: string, date: string) =>
  isLocalDay(date) ? date : localDay(timeZone, Date.parse(date))

/** When an instant is, or when a day begins in the zone. */
export const beginningIn = (timeZone: string, date: string) =>
  isLocalDay(date) ? startOfDay(timeZone, date) : Date.parse(date)

/** Milliseconds since midnight of "9:05" or "09:05"; nothing for "--:--" and other texts. */
export function clockTime(text: unknown) {
  const match = typeof text === 'string' ? /^(\d{1,2}):(\d{2})$/.exec(text) : null
  if (!match) return undefined
  const [hours, minutes] = [Number(match[1]), Number(match[2])]
  return hours < 24 && minutes < 60 ? (hours * 60 + minutes) * MINUTE : undefined
}
