import {toLocalDateTimeSeconds} from '@/i18n/dates'
import {DAY_MS} from '@/i18n/units'
import {expandLocalRecurrence} from '../recurrence/expand'
import type {CalendarWindow} from '../recurrence/payloads'
import {getTaskSeriesId} from '../recurrence/rules'
import {normalizeInstant, parseDateOrNull} from '../recurrence/time'
import {convertWallTimeToDate} from '../recurrence/zones'
import type {StoreState} from '../store/core'
import type {CalendarEvent, RecurringRule, Task} from '../types'

interface CreatedSeriesFinder {
  /** Date range that contains an occurrence of the series. */
  window: CalendarWindow
  findId: (occurrences: readonly (Task | CalendarEvent)[]) => string | null
}

/**
 * Finds a newly created series whose response had no ID, by its title and the time of one occurrence. Series
 * that the store already has are ignored, even if their content is the same. Returns null for a rule without
 * occurrences.
 */
export function createCreatedSeriesFinder(
  {tasks, events}: Pick<StoreState, 'tasks' | 'events'>,
  {title, recurrence}: {title?: string; recurrence: RecurringRule},
  now: number,
): CreatedSeriesFinder | null {
  const start = parseDateOrNull(recurrence.dtstart)?.getTime() ?? now
  const instants = expandLocalRecurrence(recurrence, Math.max(start, now))
  const localInstant = instants.find(one => Date.parse(one) >= now) ?? instants.at(-1)
  if (!localInstant) return null
  // The device may have changed its time zone since the series was created.
  const wallTime = toLocalDateTimeSeconds(new Date(localInstant))
  const from = convertWallTimeToDate(recurrence.timezone, wallTime)
  const instant = from.toISOString()
  const knownSeriesIds = new Set([...tasks, ...events].map(getTaskSeriesId))
  return {
    window: {from, to: new Date(from.getTime() + DAY_MS)},
    findId(occurrences) {
      const found = occurrences.find(
        one =>
          one.title === title &&
          normalizeInstant(one.occurrenceAt) === instant &&
          !knownSeriesIds.has(getTaskSeriesId(one)),
      )
      return getTaskSeriesId(found)
    },
  }
}
