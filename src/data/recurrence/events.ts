import {omitUndefined} from '@/data/model/changes'
import {type CalendarEvent, EventType, type RecurringRule, type Reminder} from '@/data/types'
import {addDays, toLocalDateInput, toLocalDateTimeSeconds} from '@/i18n/dates'
import {systemCopy} from '@/i18n/systemCopy'
import {padToTwoDigits} from '@/i18n/units'
import {changesWorkspace, workspaceIdOf} from '../model/recordWorkspace'
import type {EventContent, EventOccurrenceContent, EventSeriesContent} from './contents'
import {
  type CalendarWindow,
  trimTextForUpdate,
  excludeOccurrence,
  occurrencePath,
  buildRecurrenceBody,
  seriesPath,
  seriesReminders,
  trimTextForCreate,
  buildCalendarWindowQuery,
} from './payloads'
import {
  getEventIdentity,
  getEventRecurringValue,
  isEventSeriesOccurrence,
  serializeSimpleRecurrence,
} from './rules'
import {type DateOrTimestamp, createLocalDate, parseDateOrNull} from './time'

/** An event from the editor, whose dates may still be `Date` objects. */
interface EventInput extends Omit<
  Partial<CalendarEvent>,
  'date' | 'start' | 'end' | 'allDayEndDate'
> {
  date?: Date | string | null
  start?: Date | string | null
  end?: Date | string | null
  allDayEndDate?: Date | string | null
}

const ALL_DAY_TIME = '--:--'
const DEFAULT_START = '09:00'
const DEFAULT_END = '10:00'

const titleOf = (event: EventInput) => event.title?.trim() || systemCopy.events.newEvent

// Dates

/**
 * Returns the event's day as an instant, at the clock time `start` when there is one. Without a date it
 * returns `now`.
 */
export function normalizeEventDateForApi(
  date: Date | string | null | undefined,
  start: unknown,
  now: DateOrTimestamp,
): string {
  const day = typeof date === 'string' ? /^(\d{4})-(\d\d)-(\d\d)$/.exec(date) : null
  const moment = day
    ? createLocalDate(Number(day[1]), Number(day[2]) - 1, Number(day[3]))
    : new Date(parseDateOrNull(date) ?? now)
  const clock = typeof start === 'string' ? /^(\d{1,2}):(\d\d)$/.exec(start) : null
  if (clock) moment.setHours(Number(clock[1]), Number(clock[2]), 0, 0)
  return moment.toISOString()
}

/** Returns the date at the beginning of a text, or the local day of any other value. */
function readLocalDate(value: unknown): string | null {
  const written = typeof value === 'string' ? /^\d{4}-\d\d-\d\d/.exec(value.trim()) : null
  if (written) return written[0]
  const moment = parseDateOrNull(value)
  return moment && toLocalDateInput(moment)
}

/** Returns the first day after an all-day event. A given `endDate` is exclusive already. */
export function getExclusiveAllDayEndDate(
  startDate: Date | string | null | undefined,
  endDate: Date | string | null | undefined,
  now: DateOrTimestamp,
): string {
  const end = readLocalDate(endDate)
  if (end !== null) return end
  const start = readLocalDate(startDate)
  if (start === null) return toLocalDateInput(addDays(new Date(now), 1))
  const [year, month, day] = start.split('-').map(Number) as [number, number, number]
  return toLocalDateInput(createLocalDate(year, month - 1, day + 1))
}

function readClock(start: unknown): {hours: number; minutes: number} | null {
  if (start instanceof Date)
    return Number.isNaN(start.getTime())
      ? null
      : {hours: start.getHours(), minutes: start.getMinutes()}
  const parts = typeof start === 'string' ? /^(\d{1,2}):(\d\d)$/.exec(start) : null
  const [hours, minutes] = [Number(parts?.[1]), Number(parts?.[2])]
  return parts && hours <= 23 && minutes <= 59 ? {hours, minutes} : null
}

/** Adds missing seconds and removes fractions. Text that isn't a local date-time is returned unchanged. */
const localDateTimeForm = (text: string) =>
  text.replace(
    /^(\d{4}-\d\d-\d\dT\d\d:\d\d)(:\d\d)?(?:\.\d+)?$/,
    (_whole, minutes: string, seconds: string | undefined) => minutes + (seconds ?? ':00'),
  )

/** Returns the series' first day at the event's clock time, or only the date for an all-day series. */
function getEventSeriesDtstart(event: EventInput, ruleStart: string): string {
  const date: unknown = event.date ?? ruleStart
  const clock = readClock(event.start)
  const atClock = (moment: Date) => {
    const start = new Date(moment)
    if (clock) start.setHours(clock.hours, clock.minutes, 0, 0)
    return toLocalDateTimeSeconds(start)
  }
  if (date instanceof Date && !Number.isNaN(date.getTime())) return atClock(date)
  if (typeof date !== 'string' || date.trim() === '') return localDateTimeForm(ruleStart.trim())
  const text = date.trim()
  if (/^\d{4}-\d\d-\d\d$/.test(text))
    return clock
      ? `${text}T${padToTwoDigits(clock.hours)}:${padToTwoDigits(clock.minutes)}:00`
      : text
  const moment = clock && parseDateOrNull(text)
  return moment ? atClock(moment) : localDateTimeForm(text)
}

// Ordinary events

/** Returns the user IDs without blanks and duplicates. */
const attendeeList = (attendees: readonly unknown[] | null | undefined): string[] => [
  ...new Set(
    (attendees ?? []).filter((id): id is string => typeof id === 'string' && id.trim() !== ''),
  ),
]

export function buildOrdinaryEventPayload(event: EventInput, now: DateOrTimestamp) {
  const allDay = Boolean(event.allDay)
  const workspaceId = workspaceIdOf(event)
  return omitUndefined({
    title: titleOf(event),
    description: trimTextForCreate(event.description),
    location: trimTextForCreate(event.location),
    url: trimTextForCreate(event.url),
    type: event.type ?? EventType.Event,
    date: normalizeEventDateForApi(event.date, event.start, now),
    start: allDay ? ALL_DAY_TIME : (event.start ?? DEFAULT_START),
    end: allDay ? ALL_DAY_TIME : (event.end ?? DEFAULT_END),
    workspaceId,
    allDay,
    allDayEndDate: allDay
      ? getExclusiveAllDayEndDate(event.date, event.allDayEndDate, now)
      : undefined,
    attendees: workspaceId ? attendeeList(event.attendees) : undefined,
    reminders: event.reminders,
    simpleRecurrence: serializeSimpleRecurrence(event.simpleRecurrence),
  } satisfies Record<EventContent | 'simpleRecurrence', unknown>)
}

/** Builds the body for a queued create from the event's current record and its queued fields. */
export const buildOrdinaryEventUpsertPayload = (
  changes: EventInput,
  existing: CalendarEvent | null | undefined,
  now: DateOrTimestamp,
) => buildOrdinaryEventPayload({...existing, ...changes}, now)

export function buildOrdinaryEventPatchPayload(changes: EventInput, now: DateOrTimestamp) {
  const {title, date, allDay, allDayEndDate} = changes
  return omitUndefined({
    title: title === undefined ? undefined : titleOf(changes),
    description: trimTextForUpdate(changes.description),
    location: trimTextForUpdate(changes.location),
    url: trimTextForUpdate(changes.url),
    type: changes.type,
    date: date === undefined ? undefined : normalizeEventDateForApi(date, changes.start, now),
    start: allDay ? ALL_DAY_TIME : changes.start,
    end: allDay ? ALL_DAY_TIME : changes.end,
    workspaceId: changesWorkspace(changes) ? workspaceIdOf(changes) : undefined,
    allDay,
    allDayEndDate:
      allDayEndDate === null
        ? null
        : allDay || allDayEndDate !== undefined
          ? getExclusiveAllDayEndDate(date, allDayEndDate, now)
          : undefined,
    attendees: changes.attendees === undefined ? undefined : attendeeList(changes.attendees),
    reminders: changes.reminders,
    simpleRecurrence: serializeSimpleRecurrence(changes.simpleRecurrence),
  } satisfies Record<EventContent | 'simpleRecurrence', unknown>)
}

// Series

const seriesType = (type: EventType | undefined) =>
  type === EventType.Call ? EventType.Call : EventType.Event

export function buildEventSeriesPayload(event: EventInput, rule: RecurringRule) {
  const workspaceId = workspaceIdOf(event)
  return omitUndefined({
    title: titleOf(event),
    type: seriesType(event.type),
    workspaceId,
    start: event.start ?? DEFAULT_START,
    end: event.end ?? DEFAULT_END,
    url: trimTextForCreate(event.url),
    location: trimTextForCreate(event.location),
    description: trimTextForCreate(event.description),
    attendees: workspaceId ? attendeeList(event.attendees) : undefined,
    reminders: seriesReminders(event.reminders),
    recurrence: buildRecurrenceBody(rule, getEventSeriesDtstart(event, rule.dtstart)),
  } satisfies Record<EventSeriesContent | 'recurrence', unknown>)
}

export type EventSeriesPayload = ReturnType<typeof buildEventSeriesPayload>

export function buildEventSeriesPatchPayload(changes: EventInput, rule: RecurringRule) {
  const workspaceId = changesWorkspace(changes) ? workspaceIdOf(changes) : undefined
  const keepsAttendees = changes.attendees !== undefined && workspaceId !== null
  return omitUndefined({
    title: changes.title === undefined ? undefined : titleOf(changes),
    type: changes.type === undefined ? undefined : seriesType(changes.type),
    workspaceId,
    start: changes.start,
    end: changes.end,
    url: trimTextForUpdate(changes.url),
    location: trimTextForUpdate(changes.location),
    description: trimTextForUpdate(changes.description),
    attendees: keepsAttendees ? attendeeList(changes.attendees) : undefined,
    reminders: changes.reminders === undefined ? undefined : seriesReminders(changes.reminders),
    recurrence: buildRecurrenceBody(rule, getEventSeriesDtstart(changes, rule.dtstart)),
  } satisfies Record<EventSeriesContent | 'recurrence', unknown>)
}

/**
 * Builds the series update that excludes one occurrence. Null when the recurrence rule or the instant is
 * missing.
 */
export function buildEventSeriesExclusionPatch(event: CalendarEvent, occurrenceAt: unknown) {
  const rule = excludeOccurrence(getEventRecurringValue(event), occurrenceAt)
  return rule && buildEventSeriesPatchPayload({}, rule)
}

export const buildOccurrencePatch = (changes: EventInput, now: DateOrTimestamp) =>
  omitUndefined({
    title: changes.title === undefined ? undefined : titleOf(changes),
    date:
      changes.date === undefined
        ? undefined
        : normalizeEventDateForApi(changes.date, changes.start, now),
    start: changes.start,
    end: changes.end,
    url: trimTextForUpdate(changes.url),
    location: trimTextForUpdate(changes.location),
    description: trimTextForUpdate(changes.description),
  } satisfies Record<EventOccurrenceContent, unknown>)

// Addresses

export const getOccurrencePatchPath = (seriesId: string, occurrenceAt: string): string =>
  occurrencePath('events', seriesId, occurrenceAt)
export const getEventSeriesPatchPath = (seriesId: string): string => seriesPath('events', seriesId)
export const getEventSeriesDeletePath = getEventSeriesPatchPath
export const getEventsRangePath = (range: CalendarWindow | DateOrTimestamp): string =>
  `/events?${buildCalendarWindowQuery(range)}`
export const getEventOccurrencesRangePath = (range: CalendarWindow | DateOrTimestamp): string =>
  `/events/series/occurrences?${buildCalendarWindowQuery(range)}`

// Reminders

interface EventReminderSyncPlan {
  /** IDs of reminders to delete on the service. */
  deleteIds: string[]
  /** Without `existingId` the reminder is created. */
  upserts: {reminder: Reminder; existingId?: string}[]
}

/** Compares the service's reminders with the desired ones. Prefers updates to a delete and a create. */
export function planEventReminderSync(
  existing: readonly Reminder[],
  desired: readonly Reminder[],
): EventReminderSyncPlan {
  const unmatched = existing.filter(reminder => reminder.id)
  const takeMatchingId = (matches: (reminder: Reminder) => boolean) => {
    const at = unmatched.findIndex(matches)
    return at === -1 ? undefined : unmatched.splice(at, 1)[0]!.id
  }
  const upserts = desired
    .filter(reminder => reminder.kind)
    .map(reminder => {
      const existingId =
        (reminder.id && takeMatchingId(({id}) => id === reminder.id)) ||
        takeMatchingId(({kind}) => kind === reminder.kind)
      return existingId ? {reminder, existingId} : {reminder}
    })
  return {deleteIds: unmatched.map(({id}) => id!), upserts}
}

/** Builds the body of a create when `eventId` is given, otherwise of an update. */
export const buildEventReminderPayload = (reminder: Reminder, eventId?: string) =>
  omitUndefined({
    eventId: eventId || undefined,
    kind: reminder.kind,
    offsetMinutes: reminder.offsetMinutes ?? undefined,
    date: reminder.date || undefined,
    remindAt: reminder.remindAt || undefined,
  })

// Lists and the editor

/** Merges both lists without duplicates. A stored occurrence replaces a generated one. */
export function mergeEventsWithOccurrences(
  events: readonly CalendarEvent[],
  occurrences: readonly CalendarEvent[],
): CalendarEvent[] {
  const merged = new Map<string, CalendarEvent>()
  for (const list of [events, occurrences])
    for (const event of list) {
      const key = getEventIdentity(event)
      const existing = merged.get(key)
      if (!existing || event.isVirtual !== true || existing.isVirtual === true)
        merged.set(key, event)
    }
  return [...merged.values()]
}

/** Returns the label and state of the editor's "repeat" button. */
export const getEventRepeatControl = (
  event?: Partial<CalendarEvent> | null,
  label?: string | null,
): {action: 'open-picker'; label: string; filled: boolean} => ({
  action: 'open-picker',
  label: label ?? systemCopy.events.repeat,
  filled: Boolean(label) || (Boolean(event?.id) && isEventSeriesOccurrence(event)),
})
