import {UserFacingError} from '@/auth/api/errors'
import {dataCopy} from '../copy'
import {filterRecordsWithId} from '../model/lists'
import {getEventOccurrencesRangePath, getEventsRangePath} from '../recurrence/events'
import type {CalendarWindow} from '../recurrence/payloads'
import type {StoreCore} from '../store/core'
import type {CalendarEvent} from '../types'

/** Long lists take longer than the default timeout allows. */
const LIST_TIMEOUT_MS = 180_000

/**
 * Fetches a list. An empty or `null` response is an empty list; any other response that isn't an array is an
 * error.
 */
export async function fetchList<Item extends {id: string}>(
  core: StoreCore,
  path: string,
): Promise<Item[]> {
  const reply = (await core.request(path, {timeoutMs: LIST_TIMEOUT_MS})) ?? []
  if (!Array.isArray(reply)) throw new UserFacingError(dataCopy.errors.wrongObject)
  return filterRecordsWithId<Item>(reply)
}

/**
 * Creates a function that fetches several date ranges. Duplicates from overlapping ranges are removed by the
 * store.
 */
const createRangeFetcher =
  (getPath: (window: CalendarWindow) => string) =>
  async (core: StoreCore, windows: readonly CalendarWindow[]) =>
    (
      await Promise.all(windows.map(window => fetchList<CalendarEvent>(core, getPath(window))))
    ).flat()

export const fetchEvents = createRangeFetcher(getEventsRangePath)
export const fetchEventOccurrences = createRangeFetcher(getEventOccurrencesRangePath)
