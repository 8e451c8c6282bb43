import type {CalendarWindow} from '../recurrence/payloads'
import type {StoreCore, StoreState} from '../store/core'
import type {FetchedLists, ListFetch, SnapshotApplier} from '../store/moduleInterfaces'
import type {CalendarEvent, SyncedRecord, Task} from '../types'
import {createListMerger, isGeneratedEventOccurrence} from './listMerger'

type Answer = keyof FetchedLists | 'plan'

/** Tells later which of several readings of the same list is the newest. */
export function createListFetchTracker(core: StoreCore, snapshots: SnapshotApplier) {
  let count = 0
  const latest: Partial<Record<Answer, number>> = {}
  return {
    /** How many have begun. */
    count: () => count,
    begin(windows: readonly CalendarWindow[]): ListFetch {
      count += 1
      const own = count
      const wholeLists = snapshots.getSnapshotCount()
      return {
        startedAt: core.now(),
        windows,
        listed: createListMerger(core, core.writeTracker.getPosition(), snapshots.deferRecord),
        claimIfNewest(collection) {
          if (own < (latest[collection] ?? 0)) return false
          latest[collection] = own
          return true
        },
        hasNewerSnapshot: () => snapshots.getSnapshotCount() !== wholeLists,
      }
    },
  }
}

/** The first of the values that names a day; times of day don't. */
const dayOf = (...values: unknown[]) =>
  Date.parse(values.find((value): value is string => /^\d{4}-/.test(String(value))) ?? '')

/**
 * The events that lists of those parts of the calendar say nothing about. Those worked out from a rule
 * are left to the service.
 */
export const getEventsOutsideWindows = (
  windows: readonly CalendarWindow[],
  events: readonly CalendarEvent[],
): CalendarEvent[] =>
  events.filter(event => {
    if (isGeneratedEventOccurrence(event)) return false
    const starts = dayOf(event.date, event.start)
    const ends = dayOf(event.allDayEndDate, event.end, event.date, event.start)
    return windows.every(({from, to}) => starts > to.getTime() || ends < from.getTime())
  })

/** The store's lists with those that were read, as far as nothing newer has come since. */
export function mergeFetchedLists(
  {windows, listed, claimIfNewest}: ListFetch,
  state: StoreState,
  read: FetchedLists,
) {
  const take = <Name extends keyof FetchedLists>(name: Name) =>
    read[name] && claimIfNewest(name) ? read[name] : null
  const tasks = take('tasks')
  const events = take('events')
  return listed.all(state, {
    tasks,
    taskOccurrences: tasks && take('taskOccurrences'),
    notes: take('notes'),
    events: events && [...getEventsOutsideWindows(windows, state.events), ...events],
    eventOccurrences: events && take('eventOccurrences'),
    workspaces: take('workspaces'),
  })
}

/** Whether the list lacks something that is held, or has an older version of it. */
function isStaleList(
  read: readonly SyncedRecord[] | null | undefined,
  held: readonly SyncedRecord[],
): boolean {
  if (!read) return false
  const versions = new Map(read.map(({id, updatedAt}) => [id, updatedAt]))
  const isNewer = ({id, serverUpdatedAt, isVirtual, subtasks = []}: Partial<Task>): boolean =>
    (!isVirtual && Boolean(serverUpdatedAt) && !((versions.get(id!) ?? '') >= serverUpdatedAt!)) ||
    subtasks.some(isNewer)
  return held.some(isNewer)
}

/** What others made shortly before the connection brought whole lists may stand in those alone. */
export function isStaleFetch(
  {hasNewerSnapshot, windows}: ListFetch,
  {tasks, notes, events, workspaces}: StoreState,
  read: FetchedLists,
): boolean {
  if (!hasNewerSnapshot()) return false
  return (
    isStaleList(read.tasks, tasks) ||
    isStaleList(read.notes, notes) ||
    isStaleList(
      read.events && [...getEventsOutsideWindows(windows, events), ...read.events],
      events,
    ) ||
    isStaleList(read.workspaces, workspaces)
  )
}
