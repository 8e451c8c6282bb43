/**
 * The rules that every list passes on its way into the store. A list whose records are all the same
 * as before stays the same list.
 */
import {canonicalizeNoteCollection, reuseEqualRecords, normalizeEditedItems} from '../model/lists'
import {preserveNoteSharingMetadata} from '../model/noteProtection'
import {
  canonicalizeEvents,
  canonicalizeTasks,
  mapOverviewEvents,
  mapOverviewTasks,
} from './overview'
import {
  getEventIdentity,
  getTaskIdentity,
  normalizeEventRecurrenceMetadata,
  normalizeTaskRecurrenceMetadata,
} from '../recurrence/rules'
import {canonicalizeTaskHierarchy} from '../model/taskTree'
import type {CalendarEvent, Note, Task, TodayOverview} from '../types'

/** Lists that have passed already: a snapshot is settled before the overview is made from it. */
const settled = new WeakSet<readonly unknown[]>()

function remember<List extends readonly unknown[]>(list: List): List {
  settled.add(list)
  return list
}

export function reduceTasks(current: Task[], next: Task[]): Task[] {
  if (settled.has(next)) return next
  const edited = normalizeEditedItems(
    current,
    next,
    normalizeTaskRecurrenceMetadata,
    getTaskIdentity,
  )
  const tasks = edited
    ? canonicalizeTaskHierarchy(edited, current)
    : canonicalizeTasks(next, current)
  const kept = reuseEqualRecords(current, tasks)
  const isSettled = kept === tasks || kept === current
  return remember(isSettled ? kept : canonicalizeTaskHierarchy(kept, tasks))
}

export function reduceEvents(current: CalendarEvent[], next: CalendarEvent[]): CalendarEvent[] {
  if (settled.has(next)) return next
  const events =
    normalizeEditedItems(current, next, normalizeEventRecurrenceMetadata, getEventIdentity) ??
    canonicalizeEvents(next)
  return remember(reuseEqualRecords(current, events))
}

export const reduceNotes = (current: Note[], next: Note[]): Note[] =>
  reuseEqualRecords(current, canonicalizeNoteCollection(preserveNoteSharingMetadata(next, current)))

export function reduceTodayOverview(current: TodayOverview, next: TodayOverview): TodayOverview {
  if (next === current) return current
  return mapOverviewEvents(
    mapOverviewTasks(next, (tasks, section) => reduceTasks(current.tasks[section], tasks)),
    (events, section) => reduceEvents(current.events[section] ?? [], events),
  )
}
