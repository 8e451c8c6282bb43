/**
 * Normalizes lists before they enter the store. When no record has changed, the previous list is returned.
 */
import {
  canonicalizeNoteCollection,
  normalizeEditedItems,
  reuseEqualRecords,
  uniqueById,
} from '../model/lists'
import {preserveNoteSharingMetadata} from '../model/noteProtection'
import {mergeEventsWithOccurrences} from '../recurrence/events'
import {
  getEventIdentity,
  getTaskIdentity,
  normalizeEventRecurrenceMetadata,
  normalizeTaskRecurrenceMetadata,
} from '../recurrence/rules'
import {mergeTasksWithOccurrences} from '../recurrence/tasks'
import {canonicalizeTaskHierarchy} from '../model/taskTree'
import type {CalendarEvent, Note, Task} from '../types'

const isGenerated = (record: {isVirtual?: boolean}) => record.isVirtual === true
const isStored = (record: {isVirtual?: boolean}) => record.isVirtual !== true

/** Removes duplicate IDs and occurrences. A stored occurrence replaces the generated one. */
function canonicalizeTasks(tasks: readonly Task[], previous?: readonly Task[]): Task[] {
  const unique = uniqueById(tasks).map(normalizeTaskRecurrenceMetadata)
  const generated = unique.filter(isGenerated)
  return canonicalizeTaskHierarchy(
    generated.length > 0 ? mergeTasksWithOccurrences(generated, unique.filter(isStored)) : unique,
    previous,
  )
}

/** Removes duplicate IDs and occurrences. A stored occurrence replaces the generated one. */
function canonicalizeEvents(events: readonly CalendarEvent[]): CalendarEvent[] {
  const unique = uniqueById(events).map(normalizeEventRecurrenceMetadata)
  const generated = unique.filter(isGenerated)
  return generated.length > 0
    ? mergeEventsWithOccurrences(generated, unique.filter(isStored))
    : unique
}

export function reduceTasks(current: Task[], next: Task[]): Task[] {
  if (next === current) return current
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
  const isCanonical = kept === tasks || kept === current
  return isCanonical ? kept : canonicalizeTaskHierarchy(kept, tasks)
}

export function reduceEvents(current: CalendarEvent[], next: CalendarEvent[]): CalendarEvent[] {
  if (next === current) return current
  const events =
    normalizeEditedItems(current, next, normalizeEventRecurrenceMetadata, getEventIdentity) ??
    canonicalizeEvents(next)
  return reuseEqualRecords(current, events)
}

export function reduceNotes(current: Note[], next: Note[]): Note[] {
  if (next === current) return current
  const notes = canonicalizeNoteCollection(preserveNoteSharingMetadata(next, current))
  return reuseEqualRecords(current, notes)
}
