import type {
  CalendarEvent,
  RecurrenceFields,
  RecurringRule,
  SimpleRecurrence,
  SimpleRecurrenceFrequency,
  Task,
} from '@/data/types'
import {isLocalDateInput, localMoment, normalizeInstant, parseDateOrNull} from './time'
import {wallTimeIn} from './zones'

export {isLocalDateInput}

/** The repeats that the service works out for an ordinary record. */
export const SIMPLE_RECURRENCE_FREQUENCIES = ['daily', 'monthly', 'yearly'] as const
/** Still found on older records; understood, but never sent. */
export const LEGACY_SIMPLE_RECURRENCE_FREQUENCIES = ['weekly'] as const

type SupportedSimpleRecurrenceFrequency = (typeof SIMPLE_RECURRENCE_FREQUENCIES)[number]

const isOneOf = (values: readonly string[], value: unknown) =>
  typeof value === 'string' && values.includes(value)

export const isNonEmptyString = (value: unknown): value is string =>
  typeof value === 'string' && value.trim() !== ''

export const isSupportedSimpleRecurrenceFrequency = (
  value: unknown,
): value is SupportedSimpleRecurrenceFrequency => isOneOf(SIMPLE_RECURRENCE_FREQUENCIES, value)

export const isSimpleRecurrenceFrequency = (value: unknown): value is SimpleRecurrenceFrequency =>
  isSupportedSimpleRecurrenceFrequency(value) ||
  isOneOf(LEGACY_SIMPLE_RECURRENCE_FREQUENCIES, value)

// Simple repeats

/** The last day as a local date: a timestamp counts as the day that it is in that zone. */
export function normalizeSimpleRecurrenceUntil(until: unknown, timezone: string): string | null {
  if (typeof until !== 'string' || until === '') return null
  if (isLocalDateInput(until)) return until
  const moment = parseDateOrNull(until)
  return (moment && wallTimeIn(timezone, moment)?.slice(0, 'YYYY-MM-DD'.length)) ?? null
}

export function normalizeSimpleRecurrence(value: unknown): SimpleRecurrence | null {
  if (typeof value !== 'object' || value === null || Array.isArray(value)) return null
  const {frequency, timezone, until} = value as Record<string, unknown>
  if (!isSimpleRecurrenceFrequency(frequency) || !isNonEmptyString(timezone)) return null
  if (until === undefined || until === null) return {frequency, timezone}
  const lastDay = normalizeSimpleRecurrenceUntil(until, timezone)
  return lastDay === null ? null : {frequency, timezone, until: lastDay}
}

/** As it is sent: null clears the repeat, and undefined means to leave the field out. */
export function serializeSimpleRecurrence(value: unknown): SimpleRecurrence | null | undefined {
  if (value === null) return null
  const recurrence = normalizeSimpleRecurrence(value)
  return recurrence && isSupportedSimpleRecurrenceFrequency(recurrence.frequency)
    ? recurrence
    : undefined
}

/** The last day as midnight on the device's clock. */
export function simpleRecurrenceUntilToDate(until: unknown, timezone: string): Date | null {
  const lastDay = normalizeSimpleRecurrenceUntil(until, timezone)
  if (lastDay === null) return null
  const [year, month, day] = lastDay.split('-').map(Number) as [number, number, number]
  return localMoment(year, month - 1, day)
}

/** The simple repeat that a series' rule comes closest to; weekly has none. */
export function getSimpleTaskRecurrenceFromRecurring(
  rule: Partial<RecurringRule> | null | undefined,
): SimpleRecurrence | null {
  if (typeof rule?.rrule !== 'string') return null
  const frequency = /(?:^|[;:])FREQ=([^;\n]*)/.exec(rule.rrule.toUpperCase())?.[1]?.toLowerCase()
  return isSupportedSimpleRecurrenceFrequency(frequency) && isNonEmptyString(rule.timezone)
    ? {frequency, timezone: rule.timezone}
    : null
}

// Rules of a series

export function isValidRecurring(value: unknown): value is RecurringRule {
  if (typeof value !== 'object' || value === null) return false
  const {rrule, dtstart, timezone} = value as Partial<Record<keyof RecurringRule, unknown>>
  return isNonEmptyString(rrule) && isNonEmptyString(dtstart) && isNonEmptyString(timezone)
}

/** The value of one part in capitals; empty when the rule doesn't have it. */
export const getRulePart = (rrule: string, name: 'FREQ' | 'BYDAY'): string =>
  new RegExp(`${name}=([^;\\r\\n]*)`).exec(rrule.toUpperCase())?.[1] ?? ''

/** The rule's parts alone; a series sends its start and zone beside them. */
export function normalizeSeriesRrule(text: string): string {
  const lines = text
    .split('\n')
    .map(line => line.trim())
    .filter(line => line !== '')
  const rule =
    lines.find(line => /^RRULE:/i.test(line)) ?? lines.find(line => !/^DTSTART/i.test(line)) ?? ''
  return rule
    .replace(/^RRULE:/i, '')
    .split(';')
    .filter(part => !/^(?:DTSTART|TZID)=/i.test(part))
    .join(';')
}

// What a record says about its repeat

type MaybeRecord<Fields> = Partial<Fields> | null | undefined

function getSeriesId(record: MaybeRecord<RecurrenceFields>): string | null {
  if (!record) return null
  const {series} = record
  const id = record.seriesId ?? (series && !Array.isArray(series) ? series.id : null)
  return isNonEmptyString(id) ? id : null
}

const getSimpleRecurrenceValue = (record: MaybeRecord<RecurrenceFields>) =>
  record?.simpleRecurrence ? normalizeSimpleRecurrence(record.simpleRecurrence) : null

function getRecurringValue(record: MaybeRecord<RecurrenceFields>): RecurringRule | null {
  if (!record || getSimpleRecurrenceValue(record)) return null
  const {recurring, series} = record
  if (isValidRecurring(recurring)) return recurring
  if (Array.isArray(series)) return series.find(isValidRecurring) ?? null
  return isValidRecurring(series) ? series : null
}

const sameSimpleRecurrence = (given: object, normalized: SimpleRecurrence) => {
  const keys = Object.keys(given) as (keyof SimpleRecurrence)[]
  return (
    keys.length === Object.keys(normalized).length &&
    keys.every(key => (given as SimpleRecurrence)[key] === normalized[key])
  )
}

/**
 * A record either repeats by itself or belongs to a series, never both: a valid simple repeat clears
 * the fields of a series. A record that is consistent already comes back as it is.
 */
function normalizeRecurrenceMetadata<Fields extends RecurrenceFields>(record: Fields): Fields {
  const simpleRecurrence = getSimpleRecurrenceValue(record)
  if (!simpleRecurrence) {
    const recurring = getRecurringValue(record)
    return record.simpleRecurrence === null && record.recurring === recurring
      ? record
      : {...record, simpleRecurrence: null, recurring}
  }
  const isConsistent =
    record.recurring === null &&
    record.series === null &&
    record.seriesId === null &&
    record.occurrenceAt === null &&
    record.isVirtual === false &&
    sameSimpleRecurrence(record.simpleRecurrence!, simpleRecurrence)
  return isConsistent
    ? record
    : {
        ...record,
        simpleRecurrence,
        recurring: null,
        series: null,
        seriesId: null,
        occurrenceAt: null,
        isVirtual: false,
      }
}

export const getTaskSeriesId: (task: MaybeRecord<Task>) => string | null = getSeriesId
export const getEventSeriesId: (event: MaybeRecord<CalendarEvent>) => string | null = getSeriesId

/** The instant of an occurrence in the form in which paths, keys and exclusions hold it. */
export const normalizeTaskOccurrenceAt: (value: unknown) => string | null = normalizeInstant
export const normalizeOccurrenceAt: (value: unknown) => string | null = normalizeInstant

export const getTaskSimpleRecurrenceValue: (task: MaybeRecord<Task>) => SimpleRecurrence | null =
  getSimpleRecurrenceValue
export const getEventSimpleRecurrenceValue: (
  event: MaybeRecord<CalendarEvent>,
) => SimpleRecurrence | null = getSimpleRecurrenceValue

export const getTaskRecurringValue: (task: MaybeRecord<Task>) => RecurringRule | null =
  getRecurringValue
export const getEventRecurringValue: (event: MaybeRecord<CalendarEvent>) => RecurringRule | null =
  getRecurringValue

export const normalizeTaskRecurrenceMetadata: <T extends Partial<Task>>(task: T) => T =
  normalizeRecurrenceMetadata
export const normalizeEventRecurrenceMetadata: <E extends Partial<CalendarEvent>>(event: E) => E =
  normalizeRecurrenceMetadata

/** The key under which an occurrence is known, whoever generated or stored it. */
function getOccurrenceKey(record: RecurrenceFields, occurrenceAt: unknown): string | null {
  const seriesId = getSeriesId(record)
  if (seriesId === null || getSimpleRecurrenceValue(record)) return null
  const instant = normalizeInstant(occurrenceAt)
  return instant && `series:${seriesId}:${instant}`
}

/** A record never changes, and whole accounts are asked again and again. */
function rememberKey<Fields extends RecurrenceFields>(read: (record: Partial<Fields>) => unknown) {
  const known = new WeakMap<object, string | null>()
  return (record: MaybeRecord<Fields>): string | null => {
    if (!record?.seriesId && !record?.series) return null
    let key = known.get(record)
    if (key === undefined) {
      key = getOccurrenceKey(record, read(record))
      known.set(record, key)
    }
    return key
  }
}

const getTaskOccurrenceKey = rememberKey<Task>(task => task.occurrenceAt)

const getEventOccurrenceKey = rememberKey<CalendarEvent>(event => event.occurrenceAt ?? event.date)

export const isTaskSeriesOccurrence = (task: MaybeRecord<Task>): boolean =>
  getTaskOccurrenceKey(task) !== null
export const isEventSeriesOccurrence = (event: MaybeRecord<CalendarEvent>): boolean =>
  getEventOccurrenceKey(event) !== null

/** What makes two entries of a list the same task. */
export const getTaskIdentity = (task: Task): string =>
  getTaskOccurrenceKey(task) ?? `task:${task.id}`
/** What makes two entries of a list the same event. */
export const getEventIdentity = (event: CalendarEvent): string =>
  getEventOccurrenceKey(event) ?? `event:${event.id}`

/** Whether creating the event means creating a series. */
export const shouldCreateEventSeries = (event: Partial<CalendarEvent>): boolean =>
  !getSimpleRecurrenceValue(event) && isValidRecurring(event.recurring)
