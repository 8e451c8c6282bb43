/** Finds the occurrences of a series, here and on the service, and lets its changes go in turn. */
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
import type {CalendarEvent, RecurringRule, Task} from '../types'
import type {SeriesAdapter} from './seriesAdapters'

/** A reply that took longer is requested again: other devices may have changed the series since. */
const FRESH_MS = 30_000

/** A series as the service has it now. */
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
  kind: SeriesAdapter<Item>,
) {
  const underWay = new Set<{seriesId: string; occurrenceAt?: string; end: Promise<unknown>}>()

  const withItems = (items: Item[]): Partial<StoreState> => ({[kind.collection]: items})

  const isOfSeries = (item: Item, seriesId: string | null) =>
    core.ids.resolve(getTaskSeriesId(item as Task)) === core.ids.resolve(seriesId)
  const isOccurrence = (item: Item, seriesId: string, occurrenceAt: string) =>
    isOfSeries(item, seriesId) && normalizeInstant(item.occurrenceAt) === occurrenceAt

  /** Another device may have moved the whole series to another hour while this one was open. */
  function findOccurrence(occurrences: readonly Item[], occurrenceAt: string): Item | undefined {
    const isThatDay = (item: Item) =>
      isSameDay(new Date(item.occurrenceAt ?? ''), new Date(occurrenceAt))
    return (
      occurrences.find(item => normalizeInstant(item.occurrenceAt) === occurrenceAt) ??
      occurrences.find(isThatDay)
    )
  }

  /** A slow connection, or a tab that slept meanwhile, is asked once more. */
  async function askNow(path: string) {
    const askedAt = core.now()
    const read = () => sendOnce(core.request)(path, {method: 'GET'})
    const reply = await read()
    return core.now() - askedAt < FRESH_MS ? reply : read()
  }

  return {
    withItems,
    isOfSeries,
    isOccurrence,
    findOccurrence,

    /** The record with that id; also by the one that an occurrence had before it got another. */
    find(id: string): Item | undefined {
      const state = core.get()
      const items = kind.itemsOf(state)
      const found = kind.findIn(items, id)
      const named = found ? null : parseVirtualOccurrenceId(id)
      if (!named) return found
      const {seriesId, occurrenceAt} = named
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
        const reply = (await askNow(kind.getOccurrencesPath(moment))) ?? []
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
     * The service's id of the series, once it has one and so has the project that the change names; fails
     * without a connection to give them one.
     */
    async confirm(seriesId: string, change: Partial<Task | CalendarEvent> = {}) {
      const isCurrent = core.createFreshnessCheck()
      const workspaceId = workspaceIdOf(change)
      if (workspaceId) await flush.waitForRemoteId(workspaceId)
      const id = await flush.waitForRemoteId(seriesId)
      // Whoever is signed in by now must not change this account's series.
      if (!isCurrent()) throw new UserFacingError(dataCopy.auth.signInToEdit)
      return id
    },

    /**
     * Sends this device's changes of one series in order, because the retry of a lost request would overwrite a
     * newer change. Changes of different occurrences (`occurrenceAt`) don't overlap, so they run in parallel.
     * A change without `occurrenceAt` affects the whole rule.
     */
    inTurn<Result>(
      seriesId: string,
      send: () => Promise<Result>,
      occurrenceAt?: string,
    ): Promise<Result> {
      const isCurrent = core.createFreshnessCheck()
      const earlier = [...underWay].filter(
        one =>
          core.ids.resolve(one.seriesId) === core.ids.resolve(seriesId) &&
          (!occurrenceAt || !one.occurrenceAt || one.occurrenceAt === occurrenceAt),
      )
      const result = Promise.allSettled(earlier.map(({end}) => end)).then(() => {
        if (!isCurrent()) throw new UserFacingError(dataCopy.auth.signInToEdit)
        return send()
      })
      const own = {seriesId, occurrenceAt, end: result}
      underWay.add(own)
      const leave = () => void underWay.delete(own)
      result.then(leave, leave)
      return result
    },
  }
}
