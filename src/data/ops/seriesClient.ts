/**
 * Finds the occurrences of a series in the store and on the service, and sends changes of one series in
 * order.
 */
import {UserFacingError} from '@/auth/api/errors'
import {sendOnce} from '@/auth/api/sendOnce'
import {isSameDay} from '@/i18n/dates'
import {dataCopy} from '../copy'
import {filterRecordsWithId} from '../model/lists'
import {workspaceIdOf} from '../model/recordWorkspace'
import {parseVirtualOccurrenceId} from '../recurrence/localOccurrences'
import {getTaskRecurringValue, getTaskSeriesId} from '../recurrence/rules'
import {normalizeInstant} from '../recurrence/time'
import type {StoreCore, StoreState} from '../store/core'
import type {OutboxFlush} from '../store/moduleInterfaces'
import {seriesPath} from '../recurrence/payloads'
import type {CalendarEvent, RecurringRule, Task} from '../types'
import type {SeriesAdapter} from './seriesAdapters'

/**
 * A response that took longer is requested again, because other devices may have changed the series
 * meanwhile.
 */
const FRESH_MS = 30_000

/** A series as returned by the service. */
export interface RemoteSeries<Item> {
  /** Null when the service lists no occurrence around the requested moments. */
  rule: RecurringRule | null
  occurrences: Item[]
}

export type SeriesClient<Item extends Task | CalendarEvent> = ReturnType<
  typeof createSeriesClient<Item>
>

export function createSeriesClient<Item extends Task | CalendarEvent>(
  core: StoreCore,
  flush: OutboxFlush,
  adapter: SeriesAdapter<Item>,
) {
  const runningChanges = new Set<{seriesId: string; occurrenceAt?: string; end: Promise<unknown>}>()

  const withItems = (items: Item[]): Partial<StoreState> => ({[adapter.collection]: items})

  const isOfSeries = (item: Item, seriesId: string | null) =>
    core.ids.resolve(getTaskSeriesId(item as Task)) === core.ids.resolve(seriesId)
  const isOccurrence = (item: Item, seriesId: string, occurrenceAt: string) =>
    isOfSeries(item, seriesId) && normalizeInstant(item.occurrenceAt) === occurrenceAt

  /**
   * Finds an occurrence by its instant, or by its day: another device may have moved the series to another
   * time.
   */
  function findOccurrence(occurrences: readonly Item[], occurrenceAt: string): Item | undefined {
    const isThatDay = (item: Item) =>
      isSameDay(new Date(item.occurrenceAt ?? ''), new Date(occurrenceAt))
    return (
      occurrences.find(item => normalizeInstant(item.occurrenceAt) === occurrenceAt) ??
      occurrences.find(isThatDay)
    )
  }

  /** Fetches again if the response took too long, because of a slow connection or a suspended tab. */
  async function fetchFresh(path: string) {
    const requestedAt = core.now()
    const read = () => sendOnce(core.request)(path, {method: 'GET'})
    const reply = await read()
    return core.now() - requestedAt < FRESH_MS ? reply : read()
  }

  return {
    withItems,
    isOfSeries,
    isOccurrence,
    findOccurrence,

    /**
     * Finds a record by ID. Also finds an occurrence by its generated ID after the service has stored it
     * under another one.
     */
    find(id: string): Item | undefined {
      const state = core.get()
      const items = adapter.itemsOf(state)
      const found = adapter.findIn(items, id)
      const parsedId = found ? null : parseVirtualOccurrenceId(id)
      if (!parsedId) return found
      const {seriesId, occurrenceAt} = parsedId
      const ofSeries = items.filter(item => isOfSeries(item, seriesId))
      return findOccurrence(ofSeries, occurrenceAt)
    },

    /**
     * Every change of a series sends the whole rule. Building on the service's current rule keeps what other
     * devices changed in it, so the change fails if that rule can't be read. Returns the occurrences around the
     * first of the moments that has any.
     */
    async read(seriesId: string, moments: readonly number[]): Promise<RemoteSeries<Item>> {
      for (const moment of moments) {
        const reply = (await fetchFresh(adapter.getOccurrencesPath(moment))) ?? []
        if (!Array.isArray(reply)) throw new UserFacingError(dataCopy.errors.wrongObject)
        const occurrences = filterRecordsWithId<Item>(reply).filter(item =>
          isOfSeries(item, seriesId),
        )
        const rules = occurrences.map(item => getTaskRecurringValue(item as Task))
        const rule = rules.find(one => one !== null)
        if (rule) return {rule, occurrences}
      }
      return {rule: null, occurrences: []}
    },

    /**
     * Changes the series, unless `buildBody` returns null. A retry builds the body again, because another device may
     * have changed the series while this one waited for the response.
     */
    async patch(seriesId: string, buildBody: () => Promise<object | null>): Promise<unknown> {
      let body = await buildBody()
      if (!body) return undefined
      let isRepeated = false
      const send = sendOnce(async (path, options) => {
        if (isRepeated) body = await buildBody()
        isRepeated = true
        return core.request(path, {...options, body: JSON.stringify(body)})
      })
      return send(seriesPath(adapter.collection, seriesId), {method: 'PATCH'})
    },

    /**
     * Returns the service's ID of the series, after sending unconfirmed creates of the series and the
     * workspace in `change`. Throws when offline.
     */
    async confirm(seriesId: string, change: Partial<Task | CalendarEvent> = {}) {
      const isCurrent = core.createFreshnessCheck()
      const workspaceId = workspaceIdOf(change)
      if (workspaceId) await flush.waitForRemoteId(workspaceId)
      const id = await flush.waitForRemoteId(seriesId)
      // Another user may have signed in meanwhile.
      if (!isCurrent()) throw new UserFacingError(dataCopy.auth.signInToEdit)
      return id
    },

    /**
     * Sends this device's changes of one series in order, because the retry of a lost request would overwrite a
     * newer change. Changes of different occurrences (`occurrenceAt`) don't overlap, so they run in parallel.
     * A change without `occurrenceAt` affects the whole rule.
     */
    runInOrder<Result>(
      seriesId: string,
      send: () => Promise<Result>,
      occurrenceAt?: string,
    ): Promise<Result> {
      const isCurrent = core.createFreshnessCheck()
      const earlier = [...runningChanges].filter(
        one =>
          core.ids.resolve(one.seriesId) === core.ids.resolve(seriesId) &&
          (!occurrenceAt || !one.occurrenceAt || one.occurrenceAt === occurrenceAt),
      )
      const result = Promise.allSettled(earlier.map(({end}) => end)).then(() => {
        if (!isCurrent()) throw new UserFacingError(dataCopy.auth.signInToEdit)
        return send()
      })
      const runningChange = {seriesId, occurrenceAt, end: result}
      runningChanges.add(runningChange)
      const removeChange = () => void runningChanges.delete(runningChange)
      result.then(removeChange, removeChange)
      return result
    },
  }
}
