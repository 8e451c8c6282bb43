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

/** The current and fetched lists of one kind. */
interface Lists<Item> {
  name: 'tasks' | 'events'
  occurrencesName: 'taskOccurrences' | 'eventOccurrences'
  current: readonly Item[]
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
  list: (state: StoreState, stored: Item[], occurrences: readonly Item[]) => Item[]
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
    getLists: (state: StoreState) => Lists<Item>,
  ) {
    const rule = queuedRule(item)
    if (!rule || !series.id) return
    const seriesId = series.id
    replaceSeriesId(item, seriesId)
    const {name, occurrencesName, occurrences} = getLists(core.get())
    const hasNewOccurrences = occurrences !== null && claimIfNewest(occurrencesName)
    core.update(state => {
      const {current, fetched, getOutsideFetchedRange, isGenerated, replaceSeriesIdIn, list} =
        getLists(state)
      const others = current.filter(one => one.seriesId !== item.localId)
      const newOccurrences = hasNewOccurrences
        ? occurrences
        : [
            ...replaceSeriesIdIn(current, item.localId, seriesId, confirmedRule(series, rule)),
            ...others.filter(isGenerated),
          ]
      const [stored, generated] =
        fetched && !hasNewerSnapshot() && claimIfNewest(name)
          ? [[...getOutsideFetchedRange(others), ...fetched], newOccurrences]
          : replaceGenerated(others, newOccurrences, isGenerated)
      const kept = list({...state, outbox: getOutboxWithout(state, item)}, stored, generated)
      return {[name]: kept}
    })
    // A newer list of occurrences arrived before the create was confirmed. It was stored without occurrences
    // that could belong to this series, so it is fetched again.
    if (!hasNewOccurrences) void refreshRecurringOccurrences()
  }

  return (item: OutboxItem, result: SeriesSyncResult) => {
    const {merger, windows} = result.listFetch
    if (result.kind === 'taskSeries') {
      apply<Task>(item, result, ({tasks}) => ({
        name: 'tasks',
        occurrencesName: 'taskOccurrences',
        current: tasks,
        fetched: result.tasks,
        getOutsideFetchedRange: () => [],
        occurrences: result.occurrences,
        isGenerated: isGeneratedTaskOccurrence,
        replaceSeriesIdIn: retagLocalTaskSeriesOccurrences,
        list: merger.tasks,
      }))
      return
    }
    apply<CalendarEvent>(item, result, ({events}) => ({
      name: 'events',
      occurrencesName: 'eventOccurrences',
      current: events,
      fetched: result.events,
      getOutsideFetchedRange: current => getEventsOutsideWindows(windows, current),
      occurrences: result.occurrences,
      isGenerated: isGeneratedEventOccurrence,
      replaceSeriesIdIn: retagLocalEventSeriesOccurrences,
      list: merger.events,
    }))
  }
}
