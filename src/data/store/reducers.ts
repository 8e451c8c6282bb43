/**
 * The rules that every list passes on its way into the store. A list whose records are all the same
 * as before stays the same list.
 */
import {canonicalizeNoteCollection, keepUnchanged, sameList, settleEdit} from '../model/lists'
import {preserveNoteSharingMetadata} from '../model/noteProtection'
import {
  canonicalizeEvents,
  canonicalizeTasks,
  mapOverviewEvents,
  mapOverviewTasks,
} from '../model/overview'
import {
  getEventIdentity,
  getTaskIdentity,
  normalizeEventRecurrenceMetadata,
  normalizeTaskRecurrenceMetadata,
} from '../recurrence/rules'
import {canonicalizeTaskHierarchy} from '../model/taskTree'
import type {CalendarEvent, Note, Task, TodayOverview} from '../types'

type Next<Value> = Value | ((current: Value) => Value)

const resolveNext = <Value extends object>(current: Value, next: Next<Value>): Value =>
  typeof next === 'function' ? next(current) : next

/** Lists that have passed already: a snapshot is settled before the overview is made from it. */
const settled = new WeakSet<readonly unknown[]>()

function remember<List extends readonly unknown[]>(list: List): List {
  settled.add(list)
  return list
}

export function reduceTasks(current: Task[], next: Next<Task[]>): Task[] {
  const list = resolveNext(current, next)
  if (settled.has(list)) return list
  const edited = settleEdit(current, list, normalizeTaskRecurrenceMetadata, getTaskIdentity)
  const tasks = edited
    ? canonicalizeTaskHierarchy(edited, current)
    : canonicalizeTasks(list, current)
  const kept = keepUnchanged(current, tasks)
  return remember(
    sameList(current, kept === tasks ? tasks : canonicalizeTaskHierarchy(kept, tasks)),
  )
}

export function reduceEvents(
  current: CalendarEvent[],
  next: Next<CalendarEvent[]>,
): CalendarEvent[] {
  const list = resolveNext(current, next)
  if (settled.has(list)) return list
  const events =
    settleEdit(current, list, normalizeEventRecurrenceMetadata, getEventIdentity) ??
    canonicalizeEvents(list)
  return remember(sameList(current, keepUnchanged(current, events)))
}

export const reduceNotes = (current: Note[], next: Next<Note[]>): Note[] =>
  sameList(
    current,
    keepUnchanged(
      current,
      canonicalizeNoteCollection(preserveNoteSharingMetadata(resolveNext(current, next), current)),
    ),
  )

export function reduceTodayOverview(
  current: TodayOverview,
  next: Next<TodayOverview>,
): TodayOverview {
  const overview = resolveNext(current, next)
  if (overview === current) return current
  return mapOverviewEvents(
    mapOverviewTasks(overview, (tasks, section) => reduceTasks(current.tasks[section], tasks)),
    (events, section) => reduceEvents(current.events[section] ?? [], events),
  )
}
