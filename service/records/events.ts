import type {RequestContext, ServiceModule, ServiceContext} from '../types'
import {objectOrEmpty} from '../payload'
import {
  requireEditableRecord,
  requireReadableRecord,
  resolveWorkspaceId,
  getWorkspaceRole,
} from './access'
import {eventTimes} from './eventTimes'
import {
  dayOrInstant,
  flag,
  id as entityId,
  instant,
  list,
  localDate,
  object,
  oneOf,
  parseFields,
  type FieldParser,
  requireTitle,
  simpleRecurrence,
  text,
} from './fieldParsers'
import {nextSimpleDay, type SimpleRecurrence} from './recurrence'
import {reminders, withReminders} from './reminders'
import {type Fields, listRecords, type StoredRecord} from './table'
import {
  addLocalDays,
  beginningIn,
  clockTime,
  DAY,
  dayIn,
  isoOf,
  isPlannable,
  localDay,
} from './time'
import {createRecordSerializers} from './recordSerializers'
import {createRecord, handleDeleteRequest, updateRecord} from './write'

/** "9:05", "--:--" or an instant. */
const hour: FieldParser = (value, tools) =>
  value === '--:--' || clockTime(value) !== undefined ? value : instant(value, tools)

export const eventFieldParsers: Readonly<Record<string, FieldParser>> = {
  title: text(2000),
  description: text(100_000),
  location: text(2000),
  url: text(4000),
  type: oneOf('event', 'call', 'task'),
  date: dayOrInstant,
  start: hour,
  end: hour,
  allDay: flag,
  allDayEndDate: localDate,
  workspaceId: entityId,
  attendees: list(500, entityId),
  reminders,
  simpleRecurrence,
  source: text(100),
  externalId: text(1000),
  externalCalendarId: text(1000),
  externalSource: object,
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

/** Only members of the event's project can be invited to it. */
export const attendeesIn = ({db}: ServiceContext, attendees: unknown, workspaceId: string | null) =>
  workspaceId === null || !Array.isArray(attendees)
    ? []
    : attendees.filter(userId => getWorkspaceRole(db, workspaceId, userId as string) !== undefined)

const TIME_FIELDS = ['date', 'start', 'end', 'allDay', 'allDayEndDate']

function readEvent(
  tools: ServiceContext,
  body: Fields,
  stored?: Pick<StoredRecord, 'fields' | 'workspaceId'>,
) {
  const {workspaceId, ...given} = parseFields(
    tools,
    body,
    eventFieldParsers,
    reservedEventFields,
    newEventFields,
  )
  requireTitle(tools, given, !stored)
  const place = resolveWorkspaceId(tools, workspaceId, stored)
  const known = stored?.fields ?? newEventFields
  const isMoved = !stored || TIME_FIELDS.some(name => given[name] !== undefined)
  const fields = withReminders(tools, {
    ...known,
    ...given,
    ...(isMoved && eventTimes(given, stored?.fields ?? {}, tools.timeZone, tools.now())),
  })
  fields.attendees = attendeesIn(tools, fields.attendees, place)
  if (given.reminders !== undefined) delete fields.hasRemindersApart
  return {fields, workspaceId: place}
}

export const addEvent = (tools: ServiceContext, body: Fields) =>
  createRecord(tools, {kind: 'event', id: tools.newId(), ...readEvent(tools, body)})

export const changeEvent = (tools: ServiceContext, stored: StoredRecord, body: Fields) =>
  updateRecord(tools, stored, readEvent(tools, body, stored))

/** An event that repeats by itself stands on its next day once its day is over. */
function moveRepeatingEvent(tools: ServiceContext, event: StoredRecord) {
  const recurrence = event.fields.simpleRecurrence as SimpleRecurrence | null | undefined
  if (!recurrence) return event
  const today = localDay(recurrence.timezone, tools.now())
  const day = dayIn(recurrence.timezone, event.fields.date as string)
  const nextDay = day < today ? nextSimpleDay(recurrence, day, today) : undefined
  if (!nextDay) return event
  const times = eventTimes({date: nextDay}, event.fields, recurrence.timezone, tools.now())
  const daysLater = (Date.parse(nextDay) - Date.parse(day)) / DAY
  const moveToNextDay = (remindAt: unknown) =>
    isoOf(addLocalDays(recurrence.timezone, Date.parse(remindAt as string), daysLater))
  const {reminders: given, ...fields} = event.fields
  // Time did this, and nobody's activity should say otherwise.
  return updateRecord({...tools, userId: ''}, event, {
    fields: withReminders(
      {...tools, timeZone: recurrence.timezone},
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

export function listEvents(tools: ServiceContext, from = -Infinity, to = Infinity) {
  return listRecords(tools.db, tools.userId, 'event')
    .map(event => moveRepeatingEvent(tools, event))
    .filter(({fields}) => {
      const {date, end, allDay, allDayEndDate} = fields as Record<string, string>
      const starts = beginningIn(tools.timeZone, date!)
      const ends = beginningIn(tools.timeZone, (allDay ? allDayEndDate : end)!)
      return starts <= to && ends >= from
    })
    .map(createRecordSerializers(tools).event)
}

/** The bounds that a request names; one that is missing, unreadable or far away is open. */
export function windowOf({request}: RequestContext) {
  const bound = (name: string, open: number) => {
    const time = Date.parse(request.query.get(name) ?? '')
    return isPlannable(time) ? time : open
  }
  return {from: bound('from', -Infinity), to: bound('to', Infinity)}
}

export const events: ServiceModule = {
  routes: [
    {
      method: 'GET',
      path: '/events',
      handle(context) {
        const {from, to} = windowOf(context)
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
      handle: context => handleDeleteRequest(context, 'event'),
    },
  ],
}
