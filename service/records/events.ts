import type {RequestContext, ServiceModule, ServiceContext} from '../types'
import {objectOrEmpty} from '../payload'
import {
  requireEditableRecord,
  requireReadableRecord,
  resolveWorkspaceId,
  getWorkspaceRole,
} from './access'
import {getEventTimes} from './eventTimes'
import {
  parseDateOrInstantField,
  flag,
  id as entityId,
  parseInstantField,
  list,
  parseLocalDateField,
  parseObjectField,
  oneOf,
  parseFields,
  type FieldParser,
  requireTitle,
  simpleRecurrence,
  text,
} from './fieldParsers'
import {findNextDate, type SimpleRecurrence} from './recurrence'
import {reminders, normalizeReminders} from './reminders'
import {type Fields, listRecords, type StoredRecord} from './table'
import {
  addLocalDays,
  toTimestamp,
  parseClockTime,
  DAY,
  getLocalDate,
  toIsoString,
  isSupportedInstant,
  instantToLocalDate,
} from './time'
import {createRecordSerializers} from './recordSerializers'
import {createRecord, deleteRequestedRecord, updateRecord} from './write'

/** Accepts "9:05", "--:--" or an instant. */
const timeField: FieldParser = (value, context) =>
  value === '--:--' || parseClockTime(value) !== undefined
    ? value
    : parseInstantField(value, context)

export const eventFieldParsers: Readonly<Record<string, FieldParser>> = {
  title: text(2000),
  description: text(100_000),
  location: text(2000),
  url: text(4000),
  type: oneOf('event', 'call', 'task'),
  date: parseDateOrInstantField,
  start: timeField,
  end: timeField,
  allDay: flag,
  allDayEndDate: parseLocalDateField,
  workspaceId: entityId,
  attendees: list(500, entityId),
  reminders,
  simpleRecurrence,
  source: text(100),
  externalId: text(1000),
  externalCalendarId: text(1000),
  externalSource: parseObjectField,
}

export const reservedEventFields = [
  'recurring',
  'series',
  'seriesId',
  'occurrenceAt',
  'isVirtual',
  'hasRemindersApart',
]

const newEventFields: Fields = {
  description: null,
  location: null,
  url: null,
  type: 'event',
  simpleRecurrence: null,
}

/** Returns the attendees who are members of the event's workspace. Others can't be invited. */
export const filterAttendees = (
  {db}: ServiceContext,
  attendees: unknown,
  workspaceId: string | null,
) =>
  workspaceId === null || !Array.isArray(attendees)
    ? []
    : attendees.filter(userId => getWorkspaceRole(db, workspaceId, userId as string) !== undefined)

const TIME_FIELDS = ['date', 'start', 'end', 'allDay', 'allDayEndDate']

function parseEvent(
  context: ServiceContext,
  body: Fields,
  stored?: Pick<StoredRecord, 'fields' | 'workspaceId' | 'ownerId'>,
) {
  const {workspaceId, ...given} = parseFields(
    context,
    body,
    eventFieldParsers,
    reservedEventFields,
    newEventFields,
  )
  requireTitle(context, given, !stored)
  const newWorkspaceId = resolveWorkspaceId(context, workspaceId, stored)
  const base = stored?.fields ?? newEventFields
  const isMoved = !stored || TIME_FIELDS.some(name => given[name] !== undefined)
  const fields = normalizeReminders(context, {
    ...base,
    ...given,
    ...(isMoved && getEventTimes(given, stored?.fields ?? {}, context.timeZone, context.now())),
  })
  fields.attendees = filterAttendees(context, fields.attendees, newWorkspaceId)
  if (given.reminders !== undefined) delete fields.hasRemindersApart
  return {fields, workspaceId: newWorkspaceId}
}

export const addEvent = (context: ServiceContext, body: Fields) =>
  createRecord(context, {kind: 'event', id: context.newId(), ...parseEvent(context, body)})

export const changeEvent = (context: ServiceContext, stored: StoredRecord, body: Fields) =>
  updateRecord(context, stored, parseEvent(context, body, stored))

/** Moves a past event with a simple recurrence to its next date. */
function moveRepeatingEvent(context: ServiceContext, event: StoredRecord) {
  const recurrence = event.fields.simpleRecurrence as SimpleRecurrence | null | undefined
  if (!recurrence) return event
  const today = instantToLocalDate(recurrence.timezone, context.now())
  const day = getLocalDate(recurrence.timezone, event.fields.date as string)
  const nextDay = day < today ? findNextDate(recurrence, day, today) : undefined
  if (!nextDay) return event
  const times = getEventTimes({date: nextDay}, event.fields, recurrence.timezone, context.now())
  const daysLater = (Date.parse(nextDay) - Date.parse(day)) / DAY
  const moveToNextDay = (remindAt: unknown) =>
    toIsoString(addLocalDays(recurrence.timezone, Date.parse(remindAt as string), daysLater))
  const {reminders: given, ...fields} = event.fields
  // Without a userId, since no user made this change: it must not appear in the activity log.
  return updateRecord({...context, userId: ''}, event, {
    fields: normalizeReminders(
      {...context, timeZone: recurrence.timezone},
      {
        ...fields,
        ...times,
        ...(Array.isArray(given) && {
          reminders: (given as Fields[]).map(({remindAt, date, ...reminder}) =>
            reminder.kind === 'absolute'
              ? {...reminder, remindAt, date}
              : // The reminders of an all-day event can't be worked out from a start time.
                event.fields.allDay && remindAt
                ? {...reminder, remindAt: moveToNextDay(remindAt)}
                : reminder,
          ),
        }),
      },
    ),
  })
}

export function listEvents(context: ServiceContext, from = -Infinity, to = Infinity) {
  return listRecords(context.db, context.userId, 'event')
    .map(event => moveRepeatingEvent(context, event))
    .filter(({fields}) => {
      const {date, end, allDay, allDayEndDate} = fields as Record<string, string>
      const starts = toTimestamp(context.timeZone, date!)
      const ends = toTimestamp(context.timeZone, (allDay ? allDayEndDate : end)!)
      return starts <= to && ends >= from
    })
    .map(createRecordSerializers(context).event)
}

/** Returns the requested time range. Missing or invalid bounds are infinite. */
export function parseRequestedRange({request}: RequestContext) {
  const bound = (name: string, open: number) => {
    const time = Date.parse(request.query.get(name) ?? '')
    return isSupportedInstant(time) ? time : open
  }
  return {from: bound('from', -Infinity), to: bound('to', Infinity)}
}

export const events: ServiceModule = {
  routes: [
    {
      method: 'GET',
      path: '/events',
      handle(context) {
        const {from, to} = parseRequestedRange(context)
        return listEvents(context, from, to)
      },
    },
    {
      method: 'GET',
      path: '/events/:id',
      handle: context =>
        createRecordSerializers(context).event(
          requireReadableRecord(context, 'event', context.params.id!),
        ),
    },
    {
      method: 'POST',
      path: '/events',
      handle(context) {
        const event = addEvent(context, objectOrEmpty(context.request.body))
        return {status: 201, body: createRecordSerializers(context).event(event)}
      },
    },
    {
      method: 'PATCH',
      path: '/events/:id',
      handle(context) {
        const stored = requireEditableRecord(context, 'event', context.params.id!)
        return createRecordSerializers(context).event(
          changeEvent(context, stored, objectOrEmpty(context.request.body)),
        )
      },
    },
    {
      method: 'DELETE',
      path: '/events/:id',
      handle: context => deleteRequestedRecord(context, 'event'),
    },
  ],
}
