/** Reminders live on their record; the app also reads and changes them one by one. */
import type {RequestContext, ServiceModule, ServiceContext} from '../types'
import {objectOrEmpty, isObject, stringOrEmpty} from '../payload'
import {requireEditableRecord, requireReadableRecord} from './access'
import {instant, list, oneOf, type FieldParser} from './fieldParsers'
import {localizedError} from './localizedErrors'
import type {Fields, StoredRecord} from './table'
import {beginningIn, clockTime, isoOf, isPlannable, MINUTE} from './time'
import {updateRecord} from './write'

interface StoredReminder extends Fields {
  id: string
  kind: string
}

const kind = oneOf('before', 'after', 'absolute')

const LONGEST_OFFSET = 10 * 366 * 24 * 60

const offset: FieldParser = value =>
  typeof value === 'number' && Math.abs(value) <= LONGEST_OFFSET ? value : undefined

const reminder: FieldParser = (value, context) => {
  if (!isObject(value) || kind(value.kind, context) === undefined) return undefined
  const {offsetMinutes = null, remindAt = null, date = null} = value
  const read = {
    offsetMinutes: offsetMinutes === null ? null : offset(offsetMinutes, context),
    remindAt: remindAt === null ? null : instant(remindAt, context),
    date: date === null ? null : instant(date, context),
  }
  if (Object.values(read).includes(undefined)) return undefined
  const given = Object.entries(read).filter(([, part]) => part !== null)
  return {
    ...(typeof value.id === 'string' && {id: value.id}),
    kind: value.kind,
    ...Object.fromEntries(given),
  }
}

export const reminders = list(50, reminder)

type Surroundings = Pick<ServiceContext, 'newId' | 'timeZone'>

/** When the record begins, as its reminders count it. */
function beginningOf({timeZone}: Surroundings, {scheduledAt, deadline, start, date}: Fields) {
  const begins = scheduledAt ?? deadline ?? (start === '--:--' ? date : start)
  if (typeof begins !== 'string' || clockTime(begins) !== undefined) return undefined
  const instant = beginningIn(timeZone, begins)
  // A field that this kind of record doesn't have is kept as it came.
  return isPlannable(instant) ? instant : undefined
}

function normalizeReminder(context: Surroundings, given: Fields, record: Fields): StoredReminder {
  const begins = beginningOf(context, record)
  const shift = (given.kind === 'after' ? 1 : -1) * Number(given.offsetMinutes ?? 0) * MINUTE
  // A relative reminder moves with the start time. All-day records have none, so theirs keep their own time.
  const hasTime = record.scheduledAt ? record.scheduledHasTime : record.deadlineHasTime
  const isAllDay = hasTime === false || record.allDay === true
  // "In half an hour" counts from when it was said; in a series from each turn, whose date it then has.
  const countsFromBeginning = given.kind === 'before' || (given.kind === 'after' && given.date)
  const isRelative = countsFromBeginning && typeof given.offsetMinutes === 'number' && !isAllDay
  const remindAt =
    begins !== undefined && (isRelative || given.remindAt === undefined)
      ? isoOf(begins + shift)
      : given.remindAt
  return {
    ...given,
    id: typeof given.id === 'string' ? given.id : context.newId(),
    kind: given.kind as string,
    ...(remindAt !== undefined && {remindAt}),
  }
}

/** The record's fields with an id and a time on each reminder. */
export function withReminders(context: Surroundings, fields: Fields): Fields {
  if (!Array.isArray(fields.reminders)) return fields
  return {
    ...fields,
    reminders: (fields.reminders as Fields[]).map(given =>
      normalizeReminder(context, given, fields),
    ),
  }
}

const remindersOf = ({fields}: StoredRecord) => (fields.reminders ?? []) as StoredReminder[]

/** A record that never came with reminders goes on without them; the editors ask for them. */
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

function read(context: RequestContext, value: unknown) {
  const given = reminder(value, context) as Fields | undefined
  if (!given) throw localizedError(context, 400, 'invalid', 'reminder')
  return given
}

/** The record of this account that holds this reminder. */
function ownerOfReminder(context: RequestContext, kind: 'task' | 'event') {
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
        const {id: _, ...given} = read(context, body)
        const added = normalizeReminder(context, given, record.fields)
        saveReminders(context, record, [...remindersOf(record), added])
        return {status: 201, body: added}
      },
    },
    {
      method: 'PATCH',
      path: `${path}/:id`,
      handle(context) {
        const record = ownerOfReminder(context, kind)
        if (!record) throw localizedError(context, 404, 'notFound')
        const id = context.params.id!
        const given = {...read(context, context.request.body), id}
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
        const record = ownerOfReminder(context, kind)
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
