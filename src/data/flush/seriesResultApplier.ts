import {
  retagLocalEventSeriesOccurrences,
  retagLocalTaskSeriesOccurrences,
} from '../recurrence/localOccurrences'
import {isValidRecurring} from '../recurrence/rules'
import {replaceUnconfirmedDeleteSeriesId} from '../recurrence/tombstones'
import type {StoreCore, StoreState} from '../store/core'
import {
  isGeneratedEventOccurrence,
  isGeneratedTaskOccurrence,
  replaceGenerated,
} from '../lists/listMerger'
import {getEventsOutsideWindows} from '../lists/listFetchTracker'
import type {CalendarEvent, OutboxItem, RecurringRule, Task} from '../types'
import {getOutboxWithout} from '../outbox/queue'
import type {CreatedSeries, SeriesSyncResult} from './send'

/** Returns the confirmed recurrence rule. Fields missing in the response are taken from the queued one. */
const confirmedRule = (series: CreatedSeries, queued: RecurringRule): RecurringRule => ({
  rrule: series.rrule || queued.rrule,
  dtstart: series.dtstart || queued.dtstart,
  timezone: series.timezone || queued.timezone,
  exDates: series.exDates ?? queued.exDates ?? [],
})

function queuedRule(item: OutboxItem): RecurringRule | null {
  const series = item.payload?.seriesPayload as {recurrence?: unknown} | undefined
  return isValidRecurring(series?.recurrence) ? series.recurrence : null
}

/** The fetched lists of one kind, and how to merge them into the store's list. */
interface FetchedSeriesLists<Item> {
  name: 'tasks' | 'events'
  occurrencesName: 'taskOccurrences' | 'eventOccurrences'
  getCurrent: (state: StoreState) => readonly Item[]
  fetched: Item[] | null
  /** Returns the current records outside the fetched date ranges. */
  getOutsideFetchedRange: (current: readonly Item[]) => Item[]
  occurrences: Item[] | null
  isGenerated: (item: Item) => boolean
  replaceSeriesIdIn: (
    items: readonly Item[],
    from: string,
    to: string,
    rule: RecurringRule,
  ) => Item[]
  merge: (state: StoreState, stored: Item[], occurrences: readonly Item[]) => Item[]
}

/** Replaces a local series by the one that the service has confirmed. */
export function createSeriesResultApplier(
  core: StoreCore,
  refreshRecurringOccurrences: () => Promise<void>,
) {
  /** Replaces the local series ID in queued changes and tombstones. */
  function replaceSeriesId(item: OutboxItem, seriesId: string) {
    core.ids.add(item.localId, seriesId)
    core.update(({outbox, localSeriesTombstones}) => ({
      localSeriesTombstones: replaceUnconfirmedDeleteSeriesId(
        localSeriesTombstones,
        item.localId,
        seriesId,
      ),
      outbox: outbox.map(queued =>
        queued.kind === item.kind && queued.localId === item.localId && queued.id !== item.id
          ? {...queued, localId: seriesId}
          : queued,
      ),
    }))
  }

  /**
   * Applies the fetched lists. If one is missing or outdated, the store's list is kept, and its local
   * occurrences get the confirmed series ID.
   */
  function apply<Item extends Task | CalendarEvent>(
    item: OutboxItem,
    {series, listFetch: {claimIfNewest, hasNewerSnapshot}}: SeriesSyncResult,
    lists: FetchedSeriesLists<Item>,
  ) {
    const rule = queuedRule(item)
    if (!rule || !series.id) return
    const seriesId = series.id
    replaceSeriesId(item, seriesId)
    const {name, fetched, occurrences, isGenerated} = lists
    const hasNewOccurrences = occurrences !== null && claimIfNewest(lists.occurrencesName)
    core.update(state => {
      const current = lists.getCurrent(state)
      const others = current.filter(one => one.seriesId !== item.localId)
      const newOccurrences = hasNewOccurrences
        ? occurrences
        : [
            ...lists.replaceSeriesIdIn(
              current,
              item.localId,
              seriesId,
              confirmedRule(series, rule),
            ),
            ...others.filter(isGenerated),
          ]
      const [stored, generated] =
        fetched && !hasNewerSnapshot() && claimIfNewest(name)
          ? [[...lists.getOutsideFetchedRange(others), ...fetched], newOccurrences]
          : replaceGenerated(others, newOccurrences, isGenerated)
      const outbox = getOutboxWithout(state, item)
      return {[name]: lists.merge({...state, outbox}, stored, generated)}
    })
    // A newer list of occurrences arrived before the create was confirmed. It was stored without occurrences
    // that could belong to this series, so it is fetched again.
    if (!hasNewOccurrences) void refreshRecurringOccurrences()
  }

  return (item: OutboxItem, result: SeriesSyncResult) => {
    const {merger, windows} = result.listFetch
    if (result.kind === 'taskSeries') {
      apply<Task>(item, result, {
        name: 'tasks',
        occurrencesName: 'taskOccurrences',
        getCurrent: ({tasks}) => tasks,
        fetched: result.tasks,
        getOutsideFetchedRange: () => [],
        occurrences: result.occurrences,
        isGenerated: isGeneratedTaskOccurrence,
        replaceSeriesIdIn: retagLocalTaskSeriesOccurrences,
        merge: merger.tasks,
      })
      return
    }
    apply<CalendarEvent>(item, result, {
      name: 'events',
      occurrencesName: 'eventOccurrences',
      getCurrent: ({events}) => events,
      fetched: result.events,
      getOutsideFetchedRange: current => getEventsOutsideWindows(windows, current),
      occurrences: result.occurrences,
      isGenerated: isGeneratedEventOccurrence,
      replaceSeriesIdIn: retagLocalEventSeriesOccurrences,
      merge: merger.events,
    })
  }
}
