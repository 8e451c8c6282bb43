/** Repeating tasks and events: one rule, generated occurrences, and records of their own for those that were changed. */
import {isDeepStrictEqual} from 'node:util'
import type {RequestContext, ServiceModule, ServiceContext} from '../types'
import {objectOrEmpty} from '../payload'
import {requireEditableRecord, hasPermission, resolveWorkspaceId, requirePermission} from './access'
import {attendeesIn, changeEvent, eventFieldParsers, reservedEventFields, windowOf} from './events'
import {type FieldParser, parseFields, parseRecurrenceRule, requireTitle} from './fieldParsers'
import {isOccurrence, occurrencesBetween, type RecurringRule} from './recurrence'
import {localizedError} from './localizedErrors'
import {
  type Fields,
  findOccurrence,
  listRecords,
  occurrencesOf,
  type RecordKind,
  type SeriesKind,
  type StoredRecord,
} from './table'
import {
  changeTask,
  moveSubtasks,
  reservedTaskFields,
  getAllowedAssigneeId,
  taskFieldParsers,
} from './tasks'
import {DAY, isoOf, wallTimeOf} from './time'
import {
  createRecordSerializers,
  occurrenceTimes,
  ruleOf,
  type RecordSerializers,
} from './recordSerializers'
import {restoreWithPermission, createRecord, deleteRecord, updateRecord} from './write'

/** An open question for years of occurrences gets this much at once. */
const LONGEST_WINDOW = 3 * 366 * DAY

interface SeriesTraits {
  seriesKind: SeriesKind
  recordKind: Extract<RecordKind, 'task' | 'event'>
  readers: Readonly<Record<string, FieldParser>>
  reserved: readonly string[]
  newFields: Fields
  /** The fields that depend on others: people have to see the project, hours are those of the rule's zone. */
  settle: (context: ServiceContext, fields: Fields, workspaceId: string | null) => Fields
  viewOf: (views: RecordSerializers, series: StoredRecord, instant: string) => Fields
  /** What an occurrence's own record starts with. */
  recordFields: (series: StoredRecord, instant: string) => Fields
  change: (context: ServiceContext, stored: StoredRecord, body: Fields) => StoredRecord
}

/** "HH:MM" or "--:--", also of an instant. */
const clockText = (value: unknown, {timezone}: RecurringRule) =>
  typeof value === 'string' && value.length > 5
    ? isoOf(wallTimeOf(timezone, Date.parse(value))).slice(11, 16)
    : value

const traits: Record<'task' | 'event', SeriesTraits> = {
  task: {
    seriesKind: 'taskSeries',
    recordKind: 'task',
    readers: taskFieldParsers,
    reserved: [...reservedTaskFields, 'scheduledAt', 'deadline', 'completedAt', 'parentId'],
    newFields: {
      description: null,
      priority: 'none',
      scheduledHasTime: false,
      durationMinutes: null,
      assigneeId: null,
      noteId: null,
    },
    settle: (context, fields, workspaceId) => ({
      assigneeId: getAllowedAssigneeId(context, fields.assigneeId, workspaceId),
    }),
    viewOf: (views, series, instant) => views.taskOccurrence(series, instant),
    recordFields: (_series, instant) => ({
      scheduledAt: instant,
      deadline: null,
      deadlineHasTime: false,
      completedAt: null,
      simpleRecurrence: null,
    }),
    change: changeTask,
  },
  event: {
    seriesKind: 'eventSeries',
    recordKind: 'event',
    readers: eventFieldParsers,
    reserved: [...reservedEventFields, 'date', 'allDay', 'allDayEndDate', 'simpleRecurrence'],
    newFields: {
      description: null,
      location: null,
      url: null,
      type: 'event',
      start: '09:00',
      end: '10:00',
    },
    settle: (context, fields, workspaceId) => ({
      attendees: attendeesIn(context, fields.attendees, workspaceId),
      start: clockText(fields.start, fields.recurrence as RecurringRule),
      end: clockText(fields.end, fields.recurrence as RecurringRule),
    }),
    viewOf: (views, series, instant) => views.eventOccurrence(series, instant),
    recordFields: (series, instant) => ({
      ...occurrenceTimes(series, instant),
      simpleRecurrence: null,
    }),
    change: changeEvent,
  },
}

function readSeries(
  context: ServiceContext,
  kind: SeriesTraits,
  body: Fields,
  stored?: StoredRecord,
) {
  const {recurrence, ...rest} = body
  const {workspaceId, ...given} = parseFields(
    context,
    rest,
    kind.readers,
    kind.reserved,
    kind.newFields,
  )
  requireTitle(context, given, !stored)
  const place = resolveWorkspaceId(context, workspaceId, stored)
  const fields: Fields = {
    ...(stored ? stored.fields : kind.newFields),
    ...given,
    ...((recurrence !== undefined || !stored) && {
      recurrence: parseRecurrenceRule(context, recurrence),
    }),
  }
  return {fields: {...fields, ...kind.settle(context, fields, place)}, workspaceId: place}
}

/** The series as the app reads it: the rule's parts stand beside the fields. */
const seriesReply = ({id, ownerId, workspaceId, fields, createdAt, updatedAt}: StoredRecord) => {
  const {recurrence, ...rest} = fields
  return {
    ...rest,
    ...(recurrence as RecurringRule),
    id,
    userId: ownerId,
    workspaceId,
    createdAt,
    updatedAt,
  }
}

/** One entry for each series and instant: its own record where there is one, else one made from the rule. */
export function listOccurrences(
  context: ServiceContext,
  recordKind: 'task' | 'event',
  {from, to}: {from: number; to: number},
) {
  const kind = traits[recordKind]
  const views = createRecordSerializers(context)
  const start = Number.isFinite(from) ? from : context.now() - 180 * DAY
  const end = Math.min(Number.isFinite(to) ? to : start + 366 * DAY, start + LONGEST_WINDOW)
  const occurrences: {at: string; view: Fields}[] = []
  for (const series of listRecords(context.db, context.userId, kind.seriesKind)) {
    const stored = occurrencesOf(context.db, series.id)
    const taken = new Set(stored.map(({occurrenceAt}) => occurrenceAt))
    for (const record of stored) {
      const at = record.occurrenceAt!
      if (
        record.deletedAt === null &&
        hasPermission(context, 'see', record) &&
        at >= isoOf(start) &&
        at <= isoOf(end)
      ) {
        occurrences.push({at, view: views[recordKind](record)})
      }
    }
    for (const at of occurrencesBetween(ruleOf(series), start, end)) {
      if (!taken.has(at)) occurrences.push({at, view: kind.viewOf(views, series, at)})
    }
  }
  return occurrences
    .toSorted((one, other) => (one.at < other.at ? -1 : one.at > other.at ? 1 : 0))
    .map(({view}) => view)
}

/** Where the rule no longer leads, open occurrences to come would stand beside the new ones. */
function deleteOrphanedOccurrences(context: ServiceContext, series: StoredRecord) {
  const now = isoOf(context.now())
  for (const record of occurrencesOf(context.db, series.id)) {
    const at = record.occurrenceAt!
    if (at > now && !record.fields.completedAt && !isOccurrence(ruleOf(series), at)) {
      deleteRecord({...context, userId: ''}, record)
    }
  }
}

/** Whoever leaves an occurrence out may not have heard yet that somebody gave it a record of its own. */
function deleteExcludedOccurrences(
  context: ServiceContext,
  before: RecurringRule,
  series: StoredRecord,
) {
  for (const record of occurrencesOf(context.db, series.id)) {
    const at = record.occurrenceAt!
    if (
      hasPermission(context, 'restore', record) &&
      isOccurrence(before, at) &&
      !isOccurrence(ruleOf(series), at)
    ) {
      deleteRecord({...context, userId: ''}, record)
    }
  }
}

/** Changed occurrences follow their series into another project; those moved elsewhere stay there. */
function moveOccurrences(
  context: ServiceContext,
  before: StoredRecord,
  {workspaceId}: StoredRecord,
) {
  if (before.workspaceId === workspaceId) return
  for (const record of occurrencesOf(context.db, before.id)) {
    if (record.workspaceId !== before.workspaceId) continue
    moveSubtasks(context, updateRecord(context, record, {workspaceId}), before.workspaceId)
  }
}

/** What the series says of the occurrence at that instant, as its own record holds it. */
function fieldsAt(
  context: ServiceContext,
  kind: SeriesTraits,
  series: StoredRecord,
  instant: string,
): Fields {
  const {recurrence: _, ...fields} = series.fields
  return {
    ...fields,
    ...kind.recordFields(series, instant),
    reminders: kind.viewOf(createRecordSerializers(context), series, instant).reminders,
  }
}

/** An occurrence with a record of its own still follows its series in all that nobody changed of it. */
function updateOccurrences(
  context: ServiceContext,
  kind: SeriesTraits,
  before: StoredRecord,
  after: StoredRecord,
) {
  for (const record of occurrencesOf(context.db, before.id)) {
    if (record.deletedAt !== null) continue
    const was = fieldsAt(context, kind, before, record.occurrenceAt!)
    const followed = Object.entries(fieldsAt(context, kind, after, record.occurrenceAt!)).filter(
      ([name, value]) =>
        !isDeepStrictEqual(value, was[name]) && isDeepStrictEqual(record.fields[name], was[name]),
    )
    if (followed.length === 0) continue
    const fields = {...record.fields, ...Object.fromEntries(followed)}
    updateRecord({...context, userId: ''}, record, {fields})
  }
}

function changeSeries(context: RequestContext, kind: SeriesTraits) {
  const series = requireEditableRecord(context, kind.seriesKind, context.params.seriesId!)
  const changed = updateRecord(
    context,
    series,
    readSeries(context, kind, objectOrEmpty(context.request.body), series),
  )
  moveOccurrences(context, series, changed)
  const [before, after] = [ruleOf(series), ruleOf(changed)]
  if (
    before.rrule !== after.rrule ||
    before.dtstart !== after.dtstart ||
    before.timezone !== after.timezone
  ) {
    deleteOrphanedOccurrences(context, changed)
  } else deleteExcludedOccurrences(context, before, changed)
  updateOccurrences(context, kind, series, changed)
  return seriesReply(changed)
}

/** The occurrence's own record, made now if it only stood in the rule so far. */
function occurrenceRecord(context: RequestContext, kind: SeriesTraits) {
  const series = requireEditableRecord(context, kind.seriesKind, context.params.seriesId!)
  const time = Date.parse(context.params.instant!)
  if (Number.isNaN(time)) throw localizedError(context, 400, 'occurrenceNotFound')
  const occurrenceAt = isoOf(time)
  const stored = findOccurrence(context.db, series.id, occurrenceAt)
  if (stored) {
    // It may have been moved to where this user sees nothing.
    if (!hasPermission(context, 'see', stored))
      throw localizedError(context, 404, 'occurrenceNotFound')
    if (stored.deletedAt !== null) return restoreWithPermission(context, stored)
    requirePermission(context, 'edit', stored)
    return stored
  }
  if (!isOccurrence(ruleOf(series), occurrenceAt))
    throw localizedError(context, 404, 'occurrenceNotFound')
  return createRecord(context, {
    kind: kind.recordKind,
    id: context.newId(),
    ownerId: series.ownerId,
    workspaceId: series.workspaceId,
    seriesId: series.id,
    occurrenceAt,
    fields: fieldsAt(context, kind, series, occurrenceAt),
  })
}

function deleteSeries(context: RequestContext, kind: SeriesTraits) {
  const series = requireEditableRecord(context, kind.seriesKind, context.params.seriesId!)
  deleteRecord(context, series)
  for (const record of occurrencesOf(context.db, series.id))
    if (hasPermission(context, 'restore', record)) deleteRecord(context, record, series.id)
}

const routesOf = (recordKind: 'task' | 'event'): ServiceModule['routes'] => {
  const kind = traits[recordKind]
  const path = `/${recordKind}s/series`
  return [
    {
      method: 'GET',
      path: `${path}/occurrences`,
      handle: context => listOccurrences(context, recordKind, windowOf(context)),
    },
    {
      method: 'POST',
      path,
      handle(context) {
        const series = createRecord(context, {
          kind: kind.seriesKind,
          id: context.newId(),
          ...readSeries(context, kind, objectOrEmpty(context.request.body)),
        })
        return {status: 201, body: seriesReply(series)}
      },
    },
    {method: 'PATCH', path: `${path}/:seriesId`, handle: context => changeSeries(context, kind)},
    {method: 'DELETE', path: `${path}/:seriesId`, handle: context => deleteSeries(context, kind)},
    {
      method: 'PATCH',
      path: `${path}/:seriesId/occurrences/:instant`,
      handle(context) {
        const record = occurrenceRecord(context, kind)
        const body = objectOrEmpty(context.request.body)
        const changed = Object.keys(body).length === 0 ? record : kind.change(context, record, body)
        return createRecordSerializers(context)[recordKind](changed)
      },
    },
  ]
}

export const series: ServiceModule = {routes: [...routesOf('task'), ...routesOf('event')]}
