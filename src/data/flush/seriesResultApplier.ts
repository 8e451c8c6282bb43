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
import {queueWithout} from '../outbox/queue'
import type {CreatedSeries, SeriesSyncResult} from './send'

/** The rule as the service confirmed it, with the queued one where the service is silent. */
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

/** The lists of one kind, as they were read with its series. */
interface Lists<Item> {
  name: 'tasks' | 'events'
  occurrencesName: 'taskOccurrences' | 'eventOccurrences'
  held: readonly Item[]
  read: Item[] | null
  /** What is held and lies where nothing was read. */
  getBeyond: (held: readonly Item[]) => Item[]
  occurrences: Item[] | null
  isGenerated: (item: Item) => boolean
  retag: (items: readonly Item[], from: string, to: string, rule: RecurringRule) => Item[]
  list: (state: StoreState, stored: Item[], occurrences: readonly Item[]) => Item[]
}

/** Puts a series that the service has confirmed in the place of the one that was made here. */
export function createSeriesResultApplier(
  core: StoreCore,
  refreshRecurringOccurrences: () => Promise<void>,
) {
  /** What is queued for a series that was still being created follows it to its new id. */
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
   * The lists as the service has them now. One that couldn't be read, or was read again meanwhile, stays
   * as this device holds it, with the occurrences made here moved over to the confirmed series.
   */
  function apply<Item extends Task | CalendarEvent>(
    item: OutboxItem,
    {series, reading: {claimIfNewest, hasNewerSnapshot}}: SeriesSyncResult,
    getLists: (state: StoreState) => Lists<Item>,
  ) {
    const rule = queuedRule(item)
    if (!rule || !series.id) return
    const seriesId = series.id
    replaceSeriesId(item, seriesId)
    const {name, occurrencesName, occurrences} = getLists(core.get())
    const isWhole = occurrences !== null && claimIfNewest(occurrencesName)
    core.update(state => {
      const {held, read, getBeyond, isGenerated, retag, list} = getLists(state)
      const others = held.filter(one => one.seriesId !== item.localId)
      const generatedNow = isWhole
        ? occurrences
        : [
            ...retag(held, item.localId, seriesId, confirmedRule(series, rule)),
            ...others.filter(isGenerated),
          ]
      const [stored, generated] =
        read && !hasNewerSnapshot() && claimIfNewest(name)
          ? [[...getBeyond(others), ...read], generatedNow]
          : replaceGenerated(others, generatedNow, isGenerated)
      const kept = list({...state, outbox: queueWithout(state, item)}, stored, generated)
      return {[name]: kept}
    })
    // Newer occurrences came while the new series couldn't be told from others with its rule, and left
    // all of those out.
    if (!isWhole) void refreshRecurringOccurrences()
  }

  return (item: OutboxItem, result: SeriesSyncResult) => {
    const {merger, windows} = result.reading
    if (result.kind === 'taskSeries') {
      apply<Task>(item, result, ({tasks}) => ({
        name: 'tasks',
        occurrencesName: 'taskOccurrences',
        held: tasks,
        read: result.tasks,
        getBeyond: () => [],
        occurrences: result.occurrences,
        isGenerated: isGeneratedTaskOccurrence,
        retag: retagLocalTaskSeriesOccurrences,
        list: merger.tasks,
      }))
      return
    }
    apply<CalendarEvent>(item, result, ({events}) => ({
      name: 'events',
      occurrencesName: 'eventOccurrences',
      held: events,
      read: result.events,
      getBeyond: held => getEventsOutsideWindows(windows, held),
      occurrences: result.occurrences,
      isGenerated: isGeneratedEventOccurrence,
      retag: retagLocalEventSeriesOccurrences,
      list: merger.events,
    }))
  }
}
