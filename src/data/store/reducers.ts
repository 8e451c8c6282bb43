/**
 * The rules that every list passes on its way into the store. A list whose records are all the same
 * as before stays the same list.
 */
import {canonicalizeNoteCollection, keepUnchanged, sameList} from '../model/lists'
import {preserveNoteSharingMetadata} from '../model/noteProtection'
import {canonicalizeEvents, canonicalizeTasks, canonicalizeTodayOverview} from '../model/overview'
import {canonicalizeTaskHierarchy} from '../model/taskTree'
import type {CalendarEvent, Note, Task, TodayOverview} from '../types'

type Next<Value> = Value | ((current: Value) => Value)

const resolveNext = <Value extends object>(current: Value, next: Next<Value>): Value =>
  typeof next === 'function' ? next(current) : next

export function reduceTasks(current: Task[], next: Next<Task[]>): Task[] {
  const tasks = canonicalizeTasks(resolveNext(current, next), current)
  const kept = keepUnchanged(current, tasks)
  return sameList(current, kept === tasks ? tasks : canonicalizeTaskHierarchy(kept, tasks))
}

export const reduceEvents = (
  current: CalendarEvent[],
  next: Next<CalendarEvent[]>,
): CalendarEvent[] =>
  sameList(current, keepUnchanged(current, canonicalizeEvents(resolveNext(current, next))))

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
  return overview === current ? current : canonicalizeTodayOverview(overview)
}
