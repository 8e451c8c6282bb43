import {UserFacingError} from '@/auth/api/errors'
import {dataCopy} from '../copy'
import {filterRecordsWithId} from '../model/lists'
import {getEventOccurrencesRangePath, getEventsRangePath} from '../recurrence/events'
import type {CalendarWindow} from '../recurrence/payloads'
import type {StoreCore} from '../store/core'
import type {CalendarEvent} from '../types'

/** Lists may be long. */
const LIST_TIMEOUT_MS = 180_000

/** Fetches a list. An empty or `null` reply is an empty list; any other reply that is no list is a failure. */
export async function fetchList<Item extends {id: string}>(
  core: StoreCore,
  path: string,
): Promise<Item[]> {
  const reply = (await core.request(path, {timeoutMs: LIST_TIMEOUT_MS})) ?? []
  if (!Array.isArray(reply)) throw new UserFacingError(dataCopy.errors.wrongObject)
  return filterRecordsWithId<Item>(reply)
}

/** Parts of the calendar may overlap: what comes twice is merged on its way into the store. */
const readParts =
  (getPath: (window: CalendarWindow) => string) =>
  async (core: StoreCore, windows: readonly CalendarWindow[]) =>
    (
      await Promise.all(windows.map(window => fetchList<CalendarEvent>(core, getPath(window))))
    ).flat()

export const fetchEvents = readParts(getEventsRangePath)
export const fetchEventOccurrences = readParts(getEventOccurrencesRangePath)
