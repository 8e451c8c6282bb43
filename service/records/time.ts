/** Time zone calculations. A wall time is stored as the milliseconds that it would have in UTC. */

export const SECOND = 1000
export const MINUTE = 60 * SECOND
export const HOUR = 60 * MINUTE
export const DAY = 24 * HOUR

const QUARTER = 15 * MINUTE
const MAX_CACHED_OFFSETS = 100_000

interface Zone {
  format: Intl.DateTimeFormat
  offsets: Map<number, number>
}

const MAX_ZONE_NAME_LENGTH = 64
const MAX_CACHED_ZONES = 1000
/**
 * Requests without a session name time zones, too, so the cache is limited. When full it is cleared, so that
 * invalid names can't keep others out.
 */
const zones = new Map<string, Zone | null>()

function zoneOf(timeZone: string) {
  if (timeZone.length > MAX_ZONE_NAME_LENGTH) return null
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
    if (zones.size >= MAX_CACHED_ZONES) zones.clear()
    zones.set(timeZone, zone)
  }
  return zone
}

export const isTimeZone = (timeZone: string) => zoneOf(timeZone) !== null

/**
 * Returns the zone's offset from UTC. Clocks change at full quarters of an hour, so one cached value per
 * quarter is enough.
 */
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
    if (zone.offsets.size >= MAX_CACHED_OFFSETS) zone.offsets.clear()
    zone.offsets.set(quarter, offset)
  }
  return offset
}

export const instantToWallTime = (timeZone: string, instant: number) =>
  instant + offsetAt(timeZone, instant)

/**
 * Returns the instant of a wall time. A time skipped by a clock change moves forward; of a repeated one, the
 * first is returned.
 */
export function wallTimeToInstant(timeZone: string, wallTime: number) {
  const before = offsetAt(timeZone, wallTime - DAY)
  const after = offsetAt(timeZone, wallTime + DAY)
  const isValidOffset = (offset: number) => offsetAt(timeZone, wallTime - offset) === offset
  if (isValidOffset(before)) return wallTime - before
  return wallTime - (isValidOffset(after) ? after : before)
}

/** Adds days and keeps the clock time, even across a clock change. */
export const addLocalDays = (timeZone: string, instant: number, days: number) =>
  wallTimeToInstant(timeZone, instantToWallTime(timeZone, instant) + days * DAY)

export const toIsoString = (instant: number) => new Date(instant).toISOString()

/** Returns the date of a wall time as "YYYY-MM-DD". */
export const wallTimeToDate = (wallTime: number) => toIsoString(wallTime).slice(0, 10)

export const instantToLocalDate = (timeZone: string, instant: number) =>
  wallTimeToDate(instantToWallTime(timeZone, instant))

export const getStartOfDay = (timeZone: string, day: string) =>
  wallTimeToInstant(timeZone, Date.parse(day))

/** Adds days to a date. */
export const addDays = (day: string, count: number) => wallTimeToDate(Date.parse(day) + count * DAY)

/** Years outside of this range would take too long to count through. */
const [EARLIEST, LATEST] = ['1900-01-01', '2200-01-01'].map(Date.parse) as [number, number]

/** Returns false for NaN, too. */
export const isSupportedInstant = (instant: number) => instant >= EARLIEST && instant < LATEST

export const isLocalDate = (value: string) =>
  /^\d{4}-\d{2}-\d{2}$/.test(value) &&
  isSupportedInstant(Date.parse(value)) &&
  wallTimeToDate(Date.parse(value)) === value

/** Returns the date of an instant in the zone. A date is returned unchanged. */
export const getLocalDate = (timeZone: string, date: string) =>
  isLocalDate(date) ? date : instantToLocalDate(timeZone, Date.parse(date))

/** Returns the time of an instant, or the start of a date in the zone. */
export const toTimestamp = (timeZone: string, date: string) =>
  isLocalDate(date) ? getStartOfDay(timeZone, date) : Date.parse(date)

/** Returns milliseconds since midnight for "9:05" or "09:05", and undefined for "--:--" and other texts. */
export function parseClockTime(text: unknown) {
  const match = typeof text === 'string' ? /^(\d{1,2}):(\d{2})$/.exec(text) : null
  if (!match) return undefined
  const [hours, minutes] = [Number(match[1]), Number(match[2])]
  return hours < 24 && minutes < 60 ? (hours * 60 + minutes) * MINUTE : undefined
}
