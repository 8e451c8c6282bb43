/** Generates the occurrences of a series that the service hasn't confirmed yet. */
import {
  type CalendarEvent,
  EventType,
  type RecurringRule,
  type Task,
  TaskPriority,
  TaskStatus,
} from '@/data/types'
import {timeToMinutes} from '@/i18n/clockTimes'
import {systemCopy} from '@/i18n/systemCopy'
import {DAY_MS, MINUTE_MS} from '@/i18n/units'
import type {EventSeriesContent, TaskSeriesContent} from './contents'
import type {EventSeriesPayload} from './events'
import {expandLocalRecurrence} from './expand'
import type {TaskSeriesPayload} from './tasks'
import {type DateOrTimestamp, createLocalDate, normalizeInstant} from './time'

/**
 * The same series and instant give the same ID, so building the occurrences again doesn't change
 * their IDs. `parseVirtualOccurrenceId` depends on this format.
 */
const virtualId = (seriesId: string, occurrenceAt: string) => `virtual:${seriesId}:${occurrenceAt}`

/**
 * Parses the ID of a generated occurrence. Works also after the service has stored the occurrence under
 * another ID.
 */
export function parseVirtualOccurrenceId(
  id: string,
): {seriesId: string; occurrenceAt: string} | null {
  // The timestamp is anchored at the end, so a series ID may itself contain colons. Milliseconds
  // and Z are required; an ID with another time format gives null.
  const parts = /^virtual:(.+):(\d{4}-\d\d-\d\dT\d\d:\d\d:\d\d\.\d{3}Z)$/.exec(id)
  return parts && {seriesId: parts[1]!, occurrenceAt: parts[2]!}
}

interface SeriesSource {
  workspaceId?: string | null
  workspace?: Task['workspace']
}

/**
 * The payload's workspace ID wins over the source's. The workspace object is kept only if it has
 * the chosen ID: with "w2" in the payload and a source in "w1", the result is "w2" and a null
 * object, not the details of the wrong workspace.
 */
function workspaceOf(payload: {workspaceId?: string | null}, source: SeriesSource | undefined) {
  const workspace = source?.workspace
  const workspaceId = payload.workspaceId ?? source?.workspaceId ?? workspace?.id ?? null
  return {workspaceId, workspace: workspace && workspace.id === workspaceId ? workspace : null}
}

/**
 * Builds the fields that all occurrences share once, then adds the ID, time and status for each
 * expanded instant. The copies are shallow, so the occurrences share the same `recurring`,
 * `series` and `reminders` objects, and changing one in place changes them all. A start that can't
 * be parsed gives an empty list.
 */
export function buildLocalTaskSeriesOccurrences({
  localSeriesId,
  seriesPayload,
  sourceTask,
  now,
}: {
  localSeriesId: string
  seriesPayload: Partial<TaskSeriesPayload> & Pick<TaskSeriesPayload, 'recurrence'>
  sourceTask?: Partial<Task>
  now: DateOrTimestamp
}): Task[] {
  const {recurrence} = seriesPayload
  const reference = new Date(now)
  const builtAt = reference.toISOString()
  // The next local midnight. Day 32 rolls over into the next month, and counting calendar days
  // instead of 24 hours stays right when the clocks change.
  const tomorrow = createLocalDate(
    reference.getFullYear(),
    reference.getMonth(),
    reference.getDate() + 1,
  ).toISOString()
  const assignee = sourceTask?.assignee
  // Null falls through like undefined, so the source's assignee is used unless the payload names
  // one.
  const assigneeId = seriesPayload.assigneeId ?? sourceTask?.assigneeId ?? assignee?.id ?? null
  // The `Record` type makes a missing series content field a compile error.
  const common = {
    isVirtual: true,
    seriesId: localSeriesId,
    scheduledHasTime: Boolean(seriesPayload.scheduledHasTime),
    title: seriesPayload.title || systemCopy.tasksApi.newTask,
    description: seriesPayload.description ?? null,
    ...workspaceOf(seriesPayload, sourceTask),
    assigneeId,
    assignee: assignee && assignee.id === assigneeId ? assignee : null,
    noteId: seriesPayload.noteId ?? sourceTask?.noteId ?? null,
    priority: seriesPayload.priority ?? TaskPriority.None,
    durationMinutes: seriesPayload.durationMinutes ?? null,
    recurring: recurrence,
    series: [{...recurrence}],
    reminders: [],
    createdAt: builtAt,
    updatedAt: builtAt,
  } satisfies Partial<Task> & Record<TaskSeriesContent, unknown>
  return expandLocalRecurrence(recurrence, reference).map(occurrenceAt => ({
    ...common,
    id: virtualId(localSeriesId, occurrenceAt),
    occurrenceAt,
    scheduledAt: occurrenceAt,
    // Both are ISO timestamps in the same format, so they can be compared as text.
    status: occurrenceAt < tomorrow ? TaskStatus.Today : TaskStatus.Upcoming,
  }))
}

/**
 * Works like the task builder, but also derives an end for each occurrence from the clock times of
 * the series.
 */
export function buildLocalEventSeriesOccurrences({
  localSeriesId,
  seriesPayload,
  sourceEvent,
  now,
}: {
  localSeriesId: string
  seriesPayload: Partial<EventSeriesPayload> & Pick<EventSeriesPayload, 'recurrence'>
  sourceEvent?: Partial<CalendarEvent>
  now: DateOrTimestamp
}): CalendarEvent[] {
  const {recurrence} = seriesPayload
  const reference = new Date(now)
  const builtAt = reference.toISOString()
  const start = (seriesPayload.start as string | undefined) ?? sourceEvent?.start ?? '09:00'
  const end = (seriesPayload.end as string | undefined) ?? sourceEvent?.end ?? '10:00'
  // Negative when the event passes midnight: 22:00 to 06:00 is 360 - 1320 = -960. A time that
  // can't be read counts as 0.
  const minutes = (timeToMinutes(end) ?? 0) - (timeToMinutes(start) ?? 0)
  /** Adds clock minutes, not elapsed time, so the end is right when the clocks change during the event. */
  const endOf = (occurrenceAt: string) => {
    const moment = new Date(occurrenceAt)
    // A negative length gets a day added: -960 + 1440 = 480 minutes. Equal times stay at 0, so
    // they don't become a full day. `setMinutes` carries the excess into hours and days.
    moment.setMinutes(moment.getMinutes() + minutes + (minutes < 0 ? DAY_MS / MINUTE_MS : 0))
    return moment.toISOString()
  }
  // `start` and `end` are clock times here. They remain only on all-day events; the mapping below
  // overwrites them on others.
  const common = {
    isVirtual: true,
    seriesId: localSeriesId,
    start,
    end,
    allDay: start === '--:--' || sourceEvent?.allDay === true,
    title: seriesPayload.title || systemCopy.events.newEvent,
    type: seriesPayload.type ?? sourceEvent?.type ?? EventType.Event,
    ...workspaceOf(seriesPayload, sourceEvent),
    url: seriesPayload.url ?? null,
    location: seriesPayload.location ?? null,
    description: seriesPayload.description ?? null,
    attendees: seriesPayload.attendees ?? [],
    reminders: [],
    recurring: recurrence,
    series: {id: localSeriesId, ...recurrence},
    createdAt: builtAt,
    updatedAt: builtAt,
  } satisfies Partial<CalendarEvent> & Record<EventSeriesContent, unknown>
  return expandLocalRecurrence(recurrence, reference).map(occurrenceAt => ({
    ...common,
    id: virtualId(localSeriesId, occurrenceAt),
    occurrenceAt,
    date: occurrenceAt,
    // Instants, because clock times would mean another moment if the device changed its time zone before the
    // series was sent.
    ...(!common.allDay && {start: occurrenceAt, end: endOf(occurrenceAt)}),
  }))
}

/**
 * Returns only the records of the local series that have an occurrence time, so the caller must
 * keep the other records itself.
 */
function replaceSeriesId<Item extends Task | CalendarEvent>(
  records: readonly Item[],
  localSeriesId: string,
  seriesId: string,
  fields: Partial<Item>,
): Item[] {
  return records
    .filter(record => record.seriesId === localSeriesId && record.occurrenceAt)
    .map(record => {
      // The local sync state is dropped, because the series now has the service's ID.
      const {sync: _local, ...kept} = record
      // Normalizing gives the ID the same time format as a newly built one, even if the record's
      // text differs. If that yields nothing, the original text is used.
      const occurrenceAt = normalizeInstant(record.occurrenceAt) ?? record.occurrenceAt!
      // `id` and `seriesId` come last, so neither the old record nor `fields` can override them.
      return {...kept, ...fields, id: virtualId(seriesId, occurrenceAt), seriesId} as Item
    })
}

/** Replaces the local series ID of generated occurrences with the service's ID. */
export const retagLocalTaskSeriesOccurrences = (
  tasks: readonly Task[],
  localSeriesId: string,
  seriesId: string,
  rule: RecurringRule,
): Task[] => replaceSeriesId(tasks, localSeriesId, seriesId, {recurring: rule, series: [{...rule}]})

/** Replaces the local series ID of generated occurrences with the service's ID. */
export const retagLocalEventSeriesOccurrences = (
  events: readonly CalendarEvent[],
  localSeriesId: string,
  seriesId: string,
  rule: RecurringRule,
): CalendarEvent[] =>
  replaceSeriesId(events, localSeriesId, seriesId, {
    recurring: rule,
    series: {id: seriesId, ...rule},
  })
