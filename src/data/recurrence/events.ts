import {omitUndefined} from '@/data/model/changes'
import {type CalendarEvent, EventType, type RecurringRule, type Reminder} from '@/data/types'
import {addDays, toLocalDateInput, toLocalDateTimeSeconds} from '@/i18n/dates'
import {systemCopy} from '@/i18n/systemCopy'
import {twoDigits} from '@/i18n/units'
import {changesWorkspace, workspaceIdOf} from '../model/recordWorkspace'
import type {EventContent, EventOccurrenceContent, EventSeriesContent} from './contents'
import {
  type CalendarWindow,
  textForUpdate,
  excludeOccurrence,
  occurrencePath,
  recurrenceBody,
  seriesPath,
  seriesReminders,
  textForCreate,
  windowQuery,
} from './payloads'
import {
  getEventIdentity,
  getEventRecurringValue,
  isEventSeriesOccurrence,
  serializeSimpleRecurrence,
} from './rules'
import {type DateOrTimestamp, localMoment, parseDateOrNull} from './time'

/** An event as an editor hands it in: dates may still be date values. */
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

/** The instant of an event's day, at the clock time when one is given; now when there is no date. */
export function normalizeEventDateForApi(
  date: Date | string | null | undefined,
  start: unknown,
  now: DateOrTimestamp,
): string {
  const day = typeof date === 'string' ? /^(\d{4})-(\d\d)-(\d\d)$/.exec(date) : null
  const moment = day
    ? localMoment(Number(day[1]), Number(day[2]) - 1, Number(day[3]))
    : new Date(parseDateOrNull(date) ?? now)
  const clock = typeof start === 'string' ? /^(\d{1,2}):(\d\d)$/.exec(start) : null
  if (clock) moment.setHours(Number(clock[1]), Number(clock[2]), 0, 0)
  return moment.toISOString()
}

/** The date that stands in a text, or the local day of a moment. */
function readLocalDate(value: unknown): string | null {
  const written = typeof value === 'string' ? /^\d{4}-\d\d-\d\d/.exec(value.trim()) : null
  if (written) return written[0]
  const moment = parseDateOrNull(value)
  return moment && toLocalDateInput(moment)
}

/** The first day after an all-day event. An end that is given is exclusive already. */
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
  return toLocalDateInput(localMoment(year, month - 1, day + 1))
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

/** With seconds and without a fraction; a text that is no local date-time stays as it is. */
const localDateTimeForm = (text: string) =>
  text.replace(
    /^(\d{4}-\d\d-\d\dT\d\d:\d\d)(:\d\d)?(?:\.\d+)?$/,
    (_whole, minutes: string, seconds: string | undefined) => minutes + (seconds ?? ':00'),
  )

/** The series' first day at the event's clock time; a date alone for an all-day series. */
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
    return clock ? `${text}T${twoDigits(clock.hours)}:${twoDigits(clock.minutes)}:00` : text
  const moment = clock && parseDateOrNull(text)
  return moment ? atClock(moment) : localDateTimeForm(text)
}

// Ordinary events

/** Only invited users that have an id, each once. */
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
    description: textForCreate(event.description),
    location: textForCreate(event.location),
    url: textForCreate(event.url),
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

/** A queued create as it is sent: the record as it stands by then. */
export const buildOrdinaryEventUpsertPayload = (
  changes: EventInput,
  existing: CalendarEvent | null | undefined,
  now: DateOrTimestamp,
) => buildOrdinaryEventPayload({...existing, ...changes}, now)

export function buildOrdinaryEventPatchPayload(changes: EventInput, now: DateOrTimestamp) {
  const {title, date, allDay, allDayEndDate} = changes
  return omitUndefined({
    title: title === undefined ? undefined : titleOf(changes),
    description: textForUpdate(changes.description),
    location: textForUpdate(changes.location),
    url: textForUpdate(changes.url),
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
    url: textForCreate(event.url),
    location: textForCreate(event.location),
    description: textForCreate(event.description),
    attendees: workspaceId ? attendeeList(event.attendees) : undefined,
    reminders: seriesReminders(event.reminders),
    recurrence: recurrenceBody(rule, getEventSeriesDtstart(event, rule.dtstart)),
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
    url: textForUpdate(changes.url),
    location: textForUpdate(changes.location),
    description: textForUpdate(changes.description),
    attendees: keepsAttendees ? attendeeList(changes.attendees) : undefined,
    reminders: changes.reminders === undefined ? undefined : seriesReminders(changes.reminders),
    recurrence: recurrenceBody(rule, getEventSeriesDtstart(changes, rule.dtstart)),
  } satisfies Record<EventSeriesContent | 'recurrence', unknown>)
}

/** Leaves one occurrence out of its series; null when the event's rule or the instant is missing. */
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
    url: textForUpdate(changes.url),
    location: textForUpdate(changes.location),
    description: textForUpdate(changes.description),
  } satisfies Record<EventOccurrenceContent, unknown>)

// Addresses

export const getOccurrencePatchPath = (seriesId: string, occurrenceAt: string): string =>
  occurrencePath('events', seriesId, occurrenceAt)
export const getEventSeriesPatchPath = (seriesId: string): string => seriesPath('events', seriesId)
export const getEventSeriesDeletePath = getEventSeriesPatchPath
export const getEventsRangePath = (range: CalendarWindow | DateOrTimestamp): string =>
  `/events?${windowQuery(range)}`
export const getEventOccurrencesRangePath = (range: CalendarWindow | DateOrTimestamp): string =>
  `/events/series/occurrences?${windowQuery(range)}`

// Reminders

interface EventReminderSyncPlan {
  /** Reminders of the service that are wanted no longer. */
  deleteIds: string[]
  /** Without `existingId` the reminder is new. */
  upserts: {reminder: Reminder; existingId?: string}[]
}

/** How to bring the service's reminders in line, changing as many in place as possible. */
export function planEventReminderSync(
  existing: readonly Reminder[],
  desired: readonly Reminder[],
): EventReminderSyncPlan {
  const free = existing.filter(reminder => reminder.id)
  const claim = (matches: (reminder: Reminder) => boolean) => {
    const at = free.findIndex(matches)
    return at === -1 ? undefined : free.splice(at, 1)[0]!.id
  }
  const upserts = desired
    .filter(reminder => reminder.kind)
    .map(reminder => {
      const existingId =
        (reminder.id && claim(({id}) => id === reminder.id)) ||
        claim(({kind}) => kind === reminder.kind)
      return existingId ? {reminder, existingId} : {reminder}
    })
  return {deleteIds: free.map(({id}) => id!), upserts}
}

/** With an event id the body creates the reminder, without one it changes it. */
export const buildEventReminderPayload = (reminder: Reminder, eventId?: string) =>
  omitUndefined({
    eventId: eventId || undefined,
    kind: reminder.kind,
    offsetMinutes: reminder.offsetMinutes ?? undefined,
    date: reminder.date || undefined,
    remindAt: reminder.remindAt || undefined,
  })

// Lists and the editor

/** One entry for each event and occurrence; a stored occurrence beats a generated one. */
export function mergeEventsWithOccurrences(
  events: readonly CalendarEvent[],
  occurrences: readonly CalendarEvent[],
): CalendarEvent[] {
  const merged = new Map<string, CalendarEvent>()
  for (const list of [events, occurrences])
    for (const event of list) {
      const key = getEventIdentity(event)
      const held = merged.get(key)
      if (!held || event.isVirtual !== true || held.isVirtual === true) merged.set(key, event)
    }
  return [...merged.values()]
}

/** The editor's "repeat" button. */
export const getEventRepeatControl = (
  event?: Partial<CalendarEvent> | null,
  label?: string | null,
): {action: 'open-picker'; label: string; filled: boolean} => ({
  action: 'open-picker',
  label: label ?? systemCopy.events.repeat,
  filled: Boolean(label) || (Boolean(event?.id) && isEventSeriesOccurrence(event)),
})
