/** Routes for reading and changing single reminders. They are stored in their record. */
import type {RequestContext, ServiceModule, ServiceContext} from '../types'
import {objectOrEmpty, isObject, stringOrEmpty} from '../payload'
import {getReminderOffset} from './recordSerializers'
import {requireEditableRecord, requireReadableRecord} from './access'
import {parseInstantField, list, oneOf, type FieldParser} from './fieldParsers'
import {localizedError} from './localizedErrors'
import type {Fields, StoredRecord} from './table'
import {toTimestamp, parseClockTime, toIsoString, isSupportedInstant} from './time'
import {updateRecord} from './write'

interface StoredReminder extends Fields {
  id: string
  kind: string
}

const kind = oneOf('before', 'after', 'absolute')

const MAX_OFFSET_MINUTES = 10 * 366 * 24 * 60

const offset: FieldParser = value =>
  typeof value === 'number' && Math.abs(value) <= MAX_OFFSET_MINUTES ? value : undefined

const reminder: FieldParser = (value, context) => {
  if (!isObject(value) || kind(value.kind, context) === undefined) return undefined
  const {offsetMinutes = null, remindAt = null, date = null} = value
  const parsed = {
    offsetMinutes: offsetMinutes === null ? null : offset(offsetMinutes, context),
    remindAt: remindAt === null ? null : parseInstantField(remindAt, context),
    date: date === null ? null : parseInstantField(date, context),
  }
  if (Object.values(parsed).includes(undefined)) return undefined
  const given = Object.entries(parsed).filter(([, part]) => part !== null)
  return {
    ...(typeof value.id === 'string' && {id: value.id}),
    kind: value.kind,
    ...Object.fromEntries(given),
  }
}

export const reminders = list(50, reminder)

type ReminderContext = Pick<ServiceContext, 'newId' | 'timeZone'>

/** Returns the start time that the record's reminders refer to. */
function findStartTime({timeZone}: ReminderContext, {scheduledAt, deadline, start, date}: Fields) {
  const startTime = scheduledAt ?? deadline ?? (start === '--:--' ? date : start)
  if (typeof startTime !== 'string' || parseClockTime(startTime) !== undefined) return undefined
  const instant = toTimestamp(timeZone, startTime)
  // Records may contain fields of other kinds, which aren't validated.
  return isSupportedInstant(instant) ? instant : undefined
}

function normalizeReminder(
  context: ReminderContext,
  given: Fields,
  record: Fields,
): StoredReminder {
  const startTime = findStartTime(context, record)
  // A relative reminder moves with the start time. All-day records have none, so theirs keep their own time.
  const hasTime = record.scheduledAt ? record.scheduledHasTime : record.deadlineHasTime
  const isAllDay = hasTime === false || record.allDay === true
  // "In half an hour" counts from when it was said and has no `date`. In a series it counts from each
  // occurrence.
  const countsFromStart = given.kind === 'before' || (given.kind === 'after' && given.date)
  const isRelative = countsFromStart && typeof given.offsetMinutes === 'number' && !isAllDay
  const remindAt =
    startTime !== undefined && (isRelative || given.remindAt === undefined)
      ? toIsoString(startTime + getReminderOffset(given))
      : given.remindAt
  return {
    ...given,
    id: typeof given.id === 'string' ? given.id : context.newId(),
    kind: given.kind as string,
    ...(remindAt !== undefined && {remindAt}),
  }
}

/** Sets the ID and time of each reminder. */
export function normalizeReminders(context: ReminderContext, fields: Fields): Fields {
  if (!Array.isArray(fields.reminders)) return fields
  return {
    ...fields,
    reminders: (fields.reminders as Fields[]).map(given =>
      normalizeReminder(context, given, fields),
    ),
  }
}

const remindersOf = ({fields}: StoredRecord) => (fields.reminders ?? []) as StoredReminder[]

/**
 * Saves the reminders. If the record was created without any, it is still sent without them, and editors
 * request them.
 */
const saveReminders = (
  context: ServiceContext,
  record: StoredRecord,
  kept: readonly StoredReminder[],
) =>
  updateRecord(context, record, {
    fields: {
      ...record.fields,
      reminders: kept,
      ...(record.fields.reminders === undefined && {hasRemindersApart: true}),
    },
  })

function requireReminder(context: RequestContext, value: unknown) {
  const given = reminder(value, context) as Fields | undefined
  if (!given) throw localizedError(context, 400, 'invalid', 'reminder')
  return given
}

/** Finds the record that contains the requested reminder. */
function findRecordOfReminder(context: RequestContext, kind: 'task' | 'event') {
  const row = context.db
    .prepare(
      `SELECT records.id FROM records, json_each(records.fields, '$.reminders') AS reminder
        WHERE records.kind = :kind AND records.deletedAt IS NULL
          AND (records.ownerId = :userId OR records.workspaceId IN
            (SELECT workspaceId FROM workspace_members WHERE userId = :userId))
          AND json_extract(reminder.value, '$.id') = :id`,
    )
    .get({kind, userId: context.userId, id: context.params.id!})
  return row && requireEditableRecord(context, kind, row.id as string)
}

const routesFor = (kind: 'task' | 'event'): ServiceModule['routes'] => {
  const path = `/${kind}s-reminders`
  return [
    {
      method: 'GET',
      path: `${path}/${kind}/:recordId`,
      handle: context =>
        remindersOf(requireReadableRecord(context, kind, context.params.recordId!)),
    },
    {
      method: 'POST',
      path,
      handle(context) {
        const body = objectOrEmpty(context.request.body)
        const record = requireEditableRecord(context, kind, stringOrEmpty(body[`${kind}Id`]))
        const {id: _, ...given} = requireReminder(context, body)
        const added = normalizeReminder(context, given, record.fields)
        saveReminders(context, record, [...remindersOf(record), added])
        return {status: 201, body: added}
      },
    },
    {
      method: 'PATCH',
      path: `${path}/:id`,
      handle(context) {
        const record = findRecordOfReminder(context, kind)
        if (!record) throw localizedError(context, 404, 'notFound')
        const id = context.params.id!
        const given = {...requireReminder(context, context.request.body), id}
        const changed = normalizeReminder(context, given, record.fields)
        const kept = remindersOf(record).map(known => (known.id === id ? changed : known))
        saveReminders(context, record, kept)
        return changed
      },
    },
    {
      method: 'DELETE',
      path: `${path}/:id`,
      handle(context) {
        const record = findRecordOfReminder(context, kind)
        if (!record) return
        const kept = remindersOf(record).filter(({id}) => id !== context.params.id)
        saveReminders(context, record, kept)
      },
    },
  ]
}

export const remindersModule: ServiceModule = {
  routes: [...routesFor('task'), ...routesFor('event')],
}
