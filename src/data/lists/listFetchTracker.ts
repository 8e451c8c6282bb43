import type {CalendarWindow} from '../recurrence/payloads'
import type {StoreCore, StoreState} from '../store/core'
import type {FetchedLists, ListFetch, SnapshotApplier} from '../store/moduleInterfaces'
import type {CalendarEvent, SyncedRecord, Task} from '../types'
import {createListMerger, isGeneratedEventOccurrence} from './listMerger'

type ListName = keyof FetchedLists | 'plan'

/** Tracks which of several concurrent fetches of the same list is the newest. */
export function createListFetchTracker(core: StoreCore, snapshots: SnapshotApplier) {
  let count = 0
  const latest: Partial<Record<ListName, number>> = {}
  return {
    /** The number of fetches started. */
    count: () => count,
    begin(windows: readonly CalendarWindow[]): ListFetch {
      count += 1
      const fetchNumber = count
      const initialSnapshotCount = snapshots.getSnapshotCount()
      return {
        startedAt: core.now(),
        windows,
        merger: createListMerger(core, core.writeTracker.getPosition(), snapshots.deferRecord),
        claimIfNewest(collection) {
          if (fetchNumber < (latest[collection] ?? 0)) return false
          latest[collection] = fetchNumber
          return true
        },
        hasNewerSnapshot: () => snapshots.getSnapshotCount() !== initialSnapshotCount,
      }
    },
  }
}

/** Returns the timestamp of the first value with a date; clock times are skipped. */
const getTimestamp = (...values: unknown[]) =>
  Date.parse(values.find((value): value is string => /^\d{4}-/.test(String(value))) ?? '')

/**
 * Returns the events outside the fetched date ranges, which the response can't contain. Generated occurrences
 * are omitted, because the service sends them all.
 */
export const getEventsOutsideWindows = (
  windows: readonly CalendarWindow[],
  events: readonly CalendarEvent[],
): CalendarEvent[] =>
  events.filter(event => {
    if (isGeneratedEventOccurrence(event)) return false
    const starts = getTimestamp(event.date, event.start)
    const ends = getTimestamp(event.allDayEndDate, event.end, event.date, event.start)
    return windows.every(({from, to}) => starts > to.getTime() || ends < from.getTime())
  })

/** Merges the fetched lists into the store's, except those for which a newer response has arrived. */
export function mergeFetchedLists(
  {windows, merger, claimIfNewest}: ListFetch,
  state: StoreState,
  fetched: FetchedLists,
) {
  const takeIfNewest = <Name extends keyof FetchedLists>(name: Name) =>
    fetched[name] && claimIfNewest(name) ? fetched[name] : null
  const tasks = takeIfNewest('tasks')
  const events = takeIfNewest('events')
  return merger.all(state, {
    tasks,
    taskOccurrences: tasks && takeIfNewest('taskOccurrences'),
    notes: takeIfNewest('notes'),
    events: events && [...getEventsOutsideWindows(windows, state.events), ...events],
    eventOccurrences: events && takeIfNewest('eventOccurrences'),
    workspaces: takeIfNewest('workspaces'),
  })
}

/** Returns whether the fetched list lacks a record of the store or has an older version. */
function isStaleList(
  fetched: readonly SyncedRecord[] | null | undefined,
  current: readonly SyncedRecord[],
): boolean {
  if (!fetched) return false
  const versions = new Map(fetched.map(({id, updatedAt}) => [id, updatedAt]))
  const isNewer = ({id, serverUpdatedAt, isVirtual, subtasks = []}: Partial<Task>): boolean =>
    (!isVirtual && Boolean(serverUpdatedAt) && !((versions.get(id!) ?? '') >= serverUpdatedAt!)) ||
    subtasks.some(isNewer)
  return current.some(isNewer)
}

/** Returns whether a snapshot that arrived during the fetch contains newer records than the fetched lists. */
export function isStaleFetch(
  {hasNewerSnapshot, windows}: ListFetch,
  {tasks, notes, events, workspaces}: StoreState,
  fetched: FetchedLists,
): boolean {
  if (!hasNewerSnapshot()) return false
  return (
    isStaleList(fetched.tasks, tasks) ||
    isStaleList(fetched.notes, notes) ||
    isStaleList(
      fetched.events && [...getEventsOutsideWindows(windows, events), ...fetched.events],
      events,
    ) ||
    isStaleList(fetched.workspaces, workspaces)
  )
}
