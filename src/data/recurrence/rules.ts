import type {
  CalendarEvent,
  RecurrenceFields,
  RecurringRule,
  SimpleRecurrence,
  SimpleRecurrenceFrequency,
  Task,
} from '@/data/types'
import {isLocalDateInput, createLocalDate, normalizeInstant, parseDateOrNull} from './time'
import {getWallTimeInZone} from './zones'

export {isLocalDateInput}

/** The simple repeats that the service supports on a single task or event. */
export const SIMPLE_RECURRENCE_FREQUENCIES = ['daily', 'monthly', 'yearly'] as const
/** Found on older records: it is parsed, but never sent. */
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

// Simple recurrence

/** Returns the last day as "YYYY-MM-DD". A timestamp is converted to its day in `timezone`. */
export function normalizeSimpleRecurrenceUntil(until: unknown, timezone: string): string | null {
  if (typeof until !== 'string' || until === '') return null
  if (isLocalDateInput(until)) return until
  const moment = parseDateOrNull(until)
  return (moment && getWallTimeInZone(timezone, moment)?.slice(0, 'YYYY-MM-DD'.length)) ?? null
}

export function normalizeSimpleRecurrence(value: unknown): SimpleRecurrence | null {
  if (typeof value !== 'object' || value === null || Array.isArray(value)) return null
  const {frequency, timezone, until} = value as Record<string, unknown>
  if (!isSimpleRecurrenceFrequency(frequency) || !isNonEmptyString(timezone)) return null
  if (until === undefined || until === null) return {frequency, timezone}
  const lastDay = normalizeSimpleRecurrenceUntil(until, timezone)
  return lastDay === null ? null : {frequency, timezone, until: lastDay}
}

/** Returns the value for a request: null clears the recurrence, undefined omits the field. */
export function serializeSimpleRecurrence(value: unknown): SimpleRecurrence | null | undefined {
  if (value === null) return null
  const recurrence = normalizeSimpleRecurrence(value)
  return recurrence && isSupportedSimpleRecurrenceFrequency(recurrence.frequency)
    ? recurrence
    : undefined
}

/** Returns the last day as midnight in the device's time zone. */
export function simpleRecurrenceUntilToDate(until: unknown, timezone: string): Date | null {
  const lastDay = normalizeSimpleRecurrenceUntil(until, timezone)
  if (lastDay === null) return null
  const [year, month, day] = lastDay.split('-').map(Number) as [number, number, number]
  return createLocalDate(year, month - 1, day)
}

/** Converts a series' rule to a simple recurrence; null for weekly rules, which have no equivalent. */
export function getSimpleTaskRecurrenceFromRecurring(
  rule: Partial<RecurringRule> | null | undefined,
): SimpleRecurrence | null {
  if (typeof rule?.rrule !== 'string') return null
  const frequency = /(?:^|[;:])FREQ=([^;\n]*)/.exec(rule.rrule.toUpperCase())?.[1]?.toLowerCase()
  return isSupportedSimpleRecurrenceFrequency(frequency) && isNonEmptyString(rule.timezone)
    ? {frequency, timezone: rule.timezone}
    : null
}

// Series rules

export function isValidRecurring(value: unknown): value is RecurringRule {
  if (typeof value !== 'object' || value === null) return false
  const {rrule, dtstart, timezone} = value as Partial<Record<keyof RecurringRule, unknown>>
  return isNonEmptyString(rrule) && isNonEmptyString(dtstart) && isNonEmptyString(timezone)
}

/** Returns one part of the rule in upper case, or an empty string. */
export const getRulePart = (rrule: string, name: 'FREQ' | 'BYDAY'): string =>
  new RegExp(`${name}=([^;\\r\\n]*)`).exec(rrule.toUpperCase())?.[1] ?? ''

/** Returns only the RRULE parts: requests have separate fields for DTSTART and the time zone. */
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

// Recurrence fields of a record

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
 * Clears the series fields of a record that has a valid simple recurrence: a record can't have both. Returns
 * the same object when nothing changes.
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

/** Normalizes an occurrence's instant for use in paths, keys and exclusions. */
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

/** Returns a key that is the same for the generated and the stored copy of an occurrence. */
function getOccurrenceKey(record: RecurrenceFields, occurrenceAt: unknown): string | null {
  const seriesId = getSeriesId(record)
  if (seriesId === null || getSimpleRecurrenceValue(record)) return null
  const instant = normalizeInstant(occurrenceAt)
  return instant && `series:${seriesId}:${instant}`
}

/** Caches the key per record: records are immutable, and lists compute these keys for the whole account. */
function memoizeOccurrenceKey<Fields extends RecurrenceFields>(
  getOccurrenceAt: (record: Partial<Fields>) => unknown,
) {
  const keys = new WeakMap<object, string | null>()
  return (record: MaybeRecord<Fields>): string | null => {
    if (!record?.seriesId && !record?.series) return null
    let key = keys.get(record)
    if (key === undefined) {
      key = getOccurrenceKey(record, getOccurrenceAt(record))
      keys.set(record, key)
    }
    return key
  }
}

const getTaskOccurrenceKey = memoizeOccurrenceKey<Task>(task => task.occurrenceAt)

const getEventOccurrenceKey = memoizeOccurrenceKey<CalendarEvent>(
  event => event.occurrenceAt ?? event.date,
)

export const isTaskSeriesOccurrence = (task: MaybeRecord<Task>): boolean =>
  getTaskOccurrenceKey(task) !== null
export const isEventSeriesOccurrence = (event: MaybeRecord<CalendarEvent>): boolean =>
  getEventOccurrenceKey(event) !== null

/** Returns the key by which lists remove duplicate tasks. */
export const getTaskIdentity = (task: Task): string =>
  getTaskOccurrenceKey(task) ?? `task:${task.id}`
/** Returns the key by which lists remove duplicate events. */
export const getEventIdentity = (event: CalendarEvent): string =>
  getEventOccurrenceKey(event) ?? `event:${event.id}`

/** Returns whether the new event has a recurrence rule and so must be created as a series. */
export const shouldCreateEventSeries = (event: Partial<CalendarEvent>): boolean =>
  !getSimpleRecurrenceValue(event) && isValidRecurring(event.recurring)
