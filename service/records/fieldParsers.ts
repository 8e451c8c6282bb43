/** Parses the fields of a write. Known fields are validated and normalized, others are stored as they are. */
import type {ServiceContext} from '../types'
import {objectOrEmpty, isObject} from '../payload'
import {isValidRule, type RecurringRule, normalizeSeriesStart} from './recurrence'
import {localizedError} from './localizedErrors'
import type {Fields} from './table'
import {wallTimeToInstant, isLocalDate, toIsoString, isSupportedInstant, isTimeZone} from './time'

export const RECORD_SIZE_LIMIT = 8 * 1024 * 1024

/** Returns the value to store, or undefined if it is invalid. */
export type FieldParser = (value: unknown, context: Pick<ServiceContext, 'timeZone'>) => unknown

export const text =
  (limit: number): FieldParser =>
  value =>
    typeof value === 'string' && value.length <= limit ? value : undefined

export const flag: FieldParser = value => (typeof value === 'boolean' ? value : undefined)

export const oneOf =
  (...values: readonly string[]): FieldParser =>
  value =>
    values.includes(value as string) ? value : undefined

export const parseWholeNumberField: FieldParser = value =>
  Number.isSafeInteger(value) && (value as number) >= 0 ? value : undefined

export const parseNumberField: FieldParser = value => (Number.isFinite(value) ? value : undefined)

/** A time without a zone is in the sender's time zone. */
export const parseInstantField: FieldParser = (value, {timeZone}) => {
  if (typeof value !== 'string' || value.length > 40) return undefined
  const isWallTime = /^\d{4}-\d\d-\d\dT[\d:.]+$/.test(value)
  const time = Date.parse(isWallTime ? `${value}Z` : value)
  if (!isSupportedInstant(time)) return undefined
  return toIsoString(isWallTime ? wallTimeToInstant(timeZone, time) : time)
}

/** A date stays a date, because it starts at another instant in each time zone. */
export const parseDateOrInstantField: FieldParser = (value, context) =>
  typeof value === 'string' && isLocalDate(value) ? value : parseInstantField(value, context)

export const parseLocalDateField: FieldParser = value =>
  typeof value === 'string' && isLocalDate(value.slice(0, 10)) ? value.slice(0, 10) : undefined

export const id = text(200)

export const list =
  (limit: number, parseItem: FieldParser = item => item): FieldParser =>
  (value, context) => {
    if (!Array.isArray(value) || value.length > limit) return undefined
    const items = value.map(item => parseItem(item, context))
    return items.includes(undefined) ? undefined : items
  }

export const parseObjectField: FieldParser = value => (isObject(value) ? value : undefined)

export const simpleRecurrence: FieldParser = (value, context) => {
  if (!isObject(value)) return undefined
  const {frequency, timezone, until} = value
  if (!['daily', 'weekly', 'monthly', 'yearly'].includes(frequency as string)) return undefined
  if (typeof timezone !== 'string' || !isTimeZone(timezone)) return undefined
  if (until === undefined || until === null) return {frequency, timezone}
  const lastDay = parseLocalDateField(until, context)
  return lastDay && {frequency, timezone, until: lastDay}
}

/** Fields that the service sets itself. Clients send them back, and they are ignored. */
const READ_ONLY_FIELDS = [
  'id',
  'userId',
  'createdAt',
  'updatedAt',
  'serverUpdatedAt',
  'sync',
  'workspace',
  // Assigning this key would replace the prototype of the stored fields.
  '__proto__',
]

/**
 * Returns the fields to store. `null` clears a field or resets it to its default. `reserved` lists further
 * fields to ignore.
 */
export function parseFields(
  context: ServiceContext,
  body: Fields,
  parsers: Readonly<Record<string, FieldParser>>,
  reserved: readonly string[] = [],
  defaults: Fields = {},
) {
  const fields: Fields = {}
  for (const [name, value] of Object.entries(body)) {
    if (value === undefined || READ_ONLY_FIELDS.includes(name) || reserved.includes(name)) continue
    const parse = Object.hasOwn(parsers, name) ? parsers[name] : undefined
    const parsed = value === null ? (defaults[name] ?? null) : parse ? parse(value, context) : value
    if (parsed === undefined) throw localizedError(context, 400, 'invalid', name)
    fields[name] = parsed
  }
  if (JSON.stringify(fields).length > RECORD_SIZE_LIMIT)
    throw localizedError(context, 413, 'tooLarge')
  return fields
}

/** A new record needs a title. Later writes may omit it, but not clear it. */
export function requireTitle(context: ServiceContext, {title}: Fields, isNew: boolean) {
  if (title === undefined && !isNew) return
  if (typeof title !== 'string' || !title.trim()) throw localizedError(context, 400, 'titleMissing')
}

export function parseRecurrenceRule(context: ServiceContext, value: unknown): RecurringRule {
  const {rrule, dtstart, timezone, exDates} = objectOrEmpty(value)
  if (
    typeof rrule === 'string' &&
    rrule.length <= 1000 &&
    typeof dtstart === 'string' &&
    typeof timezone === 'string' &&
    isTimeZone(timezone)
  ) {
    const start = normalizeSeriesStart(dtstart, timezone)
    const excluded = list(10_000, day =>
      typeof day === 'string' && isLocalDate(day) ? day : parseInstantField(day, context),
    )(exDates ?? [], context) as string[] | undefined
    const rule = start && excluded && {rrule, dtstart: start, timezone, exDates: excluded}
    if (rule && isValidRule(rule)) return rule
  }
  throw localizedError(context, 400, 'invalidRule')
}
