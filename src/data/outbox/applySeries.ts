import {rebuildTodayOverview} from '../model/overview'
import {
  retagLocalEventSeriesOccurrences,
  retagLocalTaskSeriesOccurrences,
} from '../recurrence/localOccurrences'
import {
  isEventSeriesOccurrence,
  isTaskSeriesOccurrence,
  isValidRecurring,
} from '../recurrence/rules'
import type {StoreCore} from '../store/core'
import {eventsBeyond} from '../sync/listed'
import type {OutboxItem, RecurringRule} from '../types'
import {isSeriesKind} from './queue'
import type {
  CreatedSeries,
  EventSeriesSyncResult,
  SeriesSyncResult,
  TaskSeriesSyncResult,
} from './send'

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

/** Puts a series that the service has confirmed in the place of the one that was made here. */
export function createSeriesResults(
  core: StoreCore,
  refreshRecurringOccurrences: () => Promise<void>,
) {
  const today = () => new Date(core.now())
  const queueWithout = (item: OutboxItem) => core.get().outbox.filter(({id}) => id !== item.id)

  /** Queued deletes of a series that was still being created follow it to its new id. */
  function replaceSeriesId(item: OutboxItem, seriesId: string | undefined) {
    if (!seriesId || !isSeriesKind(item.kind)) return
    core.ids.add(item.localId, seriesId)
    core.update(({outbox}) => ({
      outbox: outbox.map(queued =>
        queued.kind === item.kind && queued.localId === item.localId && queued.id !== item.id
          ? {...queued, localId: seriesId}
          : queued,
      ),
    }))
  }

  /**
   * Newer occurrences came while the new series couldn't be told from others with its rule, and left
   * all of those out.
   */
  const readOccurrencesAgain = () => void refreshRecurringOccurrences()

  /**
   * The lists as the service has them now. One that couldn't be read, or was read again meanwhile, stays
   * as this device holds it, with the occurrences made here moved over to the confirmed series.
   */
  function applyTaskSeries(
    item: OutboxItem,
    {series, reading: {listed, isNewest, isOvertaken}, tasks, occurrences}: TaskSeriesSyncResult,
  ) {
    const rule = queuedRule(item)
    if (!rule) return
    replaceSeriesId(item, series.id)
    const isWhole = occurrences !== null && isNewest('taskOccurrences')
    core.update(state => {
      const others = state.tasks.filter(({seriesId}) => seriesId !== item.localId)
      const made = retagLocalTaskSeriesOccurrences(
        state.tasks,
        item.localId,
        series.id!,
        confirmedRule(series, rule),
      )
      const kept = listed.tasks(
        {...state, outbox: queueWithout(item)},
        tasks && !isOvertaken() && isNewest('tasks')
          ? tasks
          : others.filter(task => !isTaskSeriesOccurrence(task)),
        isWhole ? occurrences : [...made, ...others.filter(isTaskSeriesOccurrence)],
      )
      return {tasks: kept, todayOverview: rebuildTodayOverview(state, {tasks: kept}, today())}
    })
    if (!isWhole) readOccurrencesAgain()
  }

  function applyEventSeries(
    item: OutboxItem,
    {
      series,
      reading: {windows, listed, isNewest, isOvertaken},
      events,
      occurrences,
    }: EventSeriesSyncResult,
  ) {
    const rule = queuedRule(item)
    if (!rule) return
    replaceSeriesId(item, series.id)
    const isWhole = occurrences !== null && isNewest('eventOccurrences')
    core.update(state => {
      const others = state.events.filter(({seriesId}) => seriesId !== item.localId)
      const made = retagLocalEventSeriesOccurrences(
        state.events,
        item.localId,
        series.id!,
        confirmedRule(series, rule),
      )
      const kept = listed.events(
        {...state, outbox: queueWithout(item)},
        events && !isOvertaken() && isNewest('events')
          ? [...eventsBeyond(windows, others), ...events]
          : others.filter(event => !isEventSeriesOccurrence(event)),
        isWhole ? occurrences : [...made, ...others.filter(isEventSeriesOccurrence)],
      )
      return {events: kept, todayOverview: rebuildTodayOverview(state, {events: kept}, today())}
    })
    if (!isWhole) readOccurrencesAgain()
  }

  return (item: OutboxItem, result: SeriesSyncResult) =>
    result.kind === 'taskSeries' ? applyTaskSeries(item, result) : applyEventSeries(item, result)
}
