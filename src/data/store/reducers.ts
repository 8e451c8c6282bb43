/**
 * Normalizes lists before they enter the store. When no record has changed, the previous list is returned.
 */
import {canonicalizeNoteCollection, reuseEqualRecords, normalizeEditedItems} from '../model/lists'
import {preserveNoteSharingMetadata} from '../model/noteProtection'
import {canonicalizeEvents, canonicalizeTasks} from './overview'
import {
  getEventIdentity,
  getTaskIdentity,
  normalizeEventRecurrenceMetadata,
  normalizeTaskRecurrenceMetadata,
} from '../recurrence/rules'
import {canonicalizeTaskHierarchy} from '../model/taskTree'
import type {CalendarEvent, Note, Task} from '../types'

/**
 * Lists that are already normalized. The overview is built from them, and normalizing them again would be
 * slow.
 */
const normalizedLists = new WeakSet<readonly unknown[]>()

function markNormalized<List extends readonly unknown[]>(list: List): List {
  normalizedLists.add(list)
  return list
}

export function reduceTasks(current: Task[], next: Task[]): Task[] {
  if (normalizedLists.has(next)) return next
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
  return markNormalized(isCanonical ? kept : canonicalizeTaskHierarchy(kept, tasks))
}

export function reduceEvents(current: CalendarEvent[], next: CalendarEvent[]): CalendarEvent[] {
  if (normalizedLists.has(next)) return next
  const events =
    normalizeEditedItems(current, next, normalizeEventRecurrenceMetadata, getEventIdentity) ??
    canonicalizeEvents(next)
  return markNormalized(reuseEqualRecords(current, events))
}

export const reduceNotes = (current: Note[], next: Note[]): Note[] =>
  reuseEqualRecords(current, canonicalizeNoteCollection(preserveNoteSharingMetadata(next, current)))
