/** Reads the fields of a write: known ones are checked and brought into one form, others are kept as they are. */
import type {ServiceContext} from '../types'
import {objectOrEmpty, isObject} from '../payload'
import {isValidRule, type RecurringRule, seriesStart} from './recurrence'
import {localizedError} from './localizedErrors'
import type {Fields} from './table'
import {instantOf, isLocalDay, isoOf, isPlannable, isTimeZone} from './time'

export const RECORD_SIZE_LIMIT = 8 * 1024 * 1024

/** The value as it's kept, or nothing when it can't be read. */
export type FieldParser = (value: unknown, tools: Pick<ServiceContext, 'timeZone'>) => unknown

export const text =
  (limit: number): FieldParser =>
  value =>
    typeof value === 'string' && value.length <= limit ? value : undefined

export const flag: FieldParser = value => (typeof value === 'boolean' ? value : undefined)

export const oneOf =
  (...values: readonly string[]): FieldParser =>
  value =>
    values.includes(value as string) ? value : undefined

export const wholeNumber: FieldParser = value =>
  Number.isSafeInteger(value) && (value as number) >= 0 ? value : undefined

export const number: FieldParser = value => (Number.isFinite(value) ? value : undefined)

/** A time without a zone is that of the sender's clock. */
export const instant: FieldParser = (value, {timeZone}) => {
  if (typeof value !== 'string' || value.length > 40) return undefined
  const isWallTime = /^\d{4}-\d\d-\d\dT[\d:.]+$/.test(value)
  const time = Date.parse(isWallTime ? `${value}Z` : value)
  if (!isPlannable(time)) return undefined
  return isoOf(isWallTime ? instantOf(timeZone, time) : time)
}

/** A day stays a day: it begins elsewhere at another instant. */
export const dayOrInstant: FieldParser = (value, tools) =>
  typeof value === 'string' && isLocalDay(value) ? value : instant(value, tools)

export const localDate: FieldParser = value =>
  typeof value === 'string' && isLocalDay(value.slice(0, 10)) ? value.slice(0, 10) : undefined

export const id = text(200)

export const list =
  (limit: number, readItem: FieldParser = item => item): FieldParser =>
  (value, tools) => {
    if (!Array.isArray(value) || value.length > limit) return undefined
    const items = value.map(item => readItem(item, tools))
    return items.includes(undefined) ? undefined : items
  }

export const object: FieldParser = value => (isObject(value) ? value : undefined)

export const simpleRecurrence: FieldParser = (value, tools) => {
  if (!isObject(value)) return undefined
  const {frequency, timezone, until} = value
  if (!['daily', 'weekly', 'monthly', 'yearly'].includes(frequency as string)) return undefined
  if (typeof timezone !== 'string' || !isTimeZone(timezone)) return undefined
  if (until === undefined || until === null) return {frequency, timezone}
  const lastDay = localDate(until, tools)
  return lastDay && {frequency, timezone, until: lastDay}
}

/** Of any record: the service works these out itself, and never takes them from a client. */
const READ_ONLY_FIELDS = [
  'id',
  'userId',
  'createdAt',
  'updatedAt',
  'serverUpdatedAt',
  'sync',
  'workspace',
  // Would bring in fields that nobody has read.
  '__proto__',
]

/**
 * The fields to keep out of a body. `null` clears a field, or brings it back to its default; `reserved`
 * names more of the service's own.
 */
export function parseFields(
  tools: ServiceContext,
  body: Fields,
  readers: Readonly<Record<string, FieldParser>>,
  reserved: readonly string[] = [],
  defaults: Fields = {},
) {
  const fields: Fields = {}
  for (const [name, value] of Object.entries(body)) {
    if (value === undefined || READ_ONLY_FIELDS.includes(name) || reserved.includes(name)) continue
    const read = Object.hasOwn(readers, name) ? readers[name] : undefined
    const kept = value === null ? (defaults[name] ?? null) : read ? read(value, tools) : value
    if (kept === undefined) throw localizedError(tools, 400, 'invalid', name)
    fields[name] = kept
  }
  if (JSON.stringify(fields).length > RECORD_SIZE_LIMIT)
    throw localizedError(tools, 413, 'tooLarge')
  return fields
}

/** A new record needs a title; a later write may leave it out, but not empty. */
export function requireTitle(tools: ServiceContext, {title}: Fields, isNew: boolean) {
  if (title === undefined && !isNew) return
  if (typeof title !== 'string' || !title.trim()) throw localizedError(tools, 400, 'titleMissing')
}

export function readRule(tools: ServiceContext, value: unknown): RecurringRule {
  const {rrule, dtstart, timezone, exDates} = objectOrEmpty(value)
  if (
    typeof rrule === 'string' &&
    rrule.length <= 1000 &&
    typeof dtstart === 'string' &&
    typeof timezone === 'string' &&
    isTimeZone(timezone)
  ) {
    const start = seriesStart(dtstart, timezone)
    const leftOut = list(10_000, day =>
      typeof day === 'string' && isLocalDay(day) ? day : instant(day, tools),
    )(exDates ?? [], tools) as string[] | undefined
    const rule = start && leftOut && {rrule, dtstart: start, timezone, exDates: leftOut}
    if (rule && isValidRule(rule)) return rule
  }
  throw localizedError(tools, 400, 'invalidRule')
}
