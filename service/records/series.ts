/**
 * Recurring tasks and events. Occurrences are generated from the series' rule; changed ones have records of
 * their own.
 */
import {isDeepStrictEqual} from 'node:util'
import type {RequestContext, ServiceModule, ServiceContext} from '../types'
import {objectOrEmpty} from '../payload'
import {requireEditableRecord, hasPermission, resolveWorkspaceId, requirePermission} from './access'
import {
  filterAttendees,
  changeEvent,
  eventFieldParsers,
  reservedEventFields,
  parseRequestedRange,
} from './events'
import {type FieldParser, parseFields, parseRecurrenceRule, requireTitle} from './fieldParsers'
import {isOccurrence, listOccurrencesBetween, type RecurringRule} from './recurrence'
import {localizedError} from './localizedErrors'
import {
  type Fields,
  findOccurrence,
  listRecords,
  findOccurrenceRecords,
  findRecord,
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
import {DAY, toIsoString, instantToWallTime, isSupportedInstant} from './time'
import {
  createRecordSerializers,
  getOccurrenceReminders,
  getOccurrenceTimes,
  getRecurrenceRule,
} from './recordSerializers'
import {
  restoreRecord,
  restoreWithPermission,
  createRecord,
  deleteRecord,
  updateRecord,
} from './write'

/** Limits the occurrences returned for a request without an end. */
const MAX_RANGE_MS = 3 * 366 * DAY

interface SeriesTraits {
  seriesKind: SeriesKind
  recordKind: Extract<RecordKind, 'task' | 'event'>
  parsers: Readonly<Record<string, FieldParser>>
  reserved: readonly string[]
  newFields: Fields
  /**
   * Returns the fields that depend on others: the assignee or attendees must be members of the workspace, and
   * clock times are in the rule's zone.
   */
  resolveFields: (context: ServiceContext, fields: Fields, workspaceId: string | null) => Fields
  /** Returns the initial fields of an occurrence's own record. */
  recordFields: (series: StoredRecord, instant: string) => Fields
  change: (context: ServiceContext, stored: StoredRecord, body: Fields) => StoredRecord
}

/** Converts an instant to "HH:MM" in the rule's zone. Returns clock times and "--:--" unchanged. */
const clockText = (value: unknown, {timezone}: RecurringRule) =>
  typeof value === 'string' && value.length > 5
    ? toIsoString(instantToWallTime(timezone, Date.parse(value))).slice(11, 16)
    : value

const traits: Record<'task' | 'event', SeriesTraits> = {
  task: {
    seriesKind: 'taskSeries',
    recordKind: 'task',
    parsers: taskFieldParsers,
    reserved: [...reservedTaskFields, 'scheduledAt', 'deadline', 'completedAt', 'parentId'],
    newFields: {
      description: null,
      priority: 'none',
      scheduledHasTime: false,
      durationMinutes: null,
      assigneeId: null,
      noteId: null,
    },
    resolveFields: (context, fields, workspaceId) => ({
      assigneeId: getAllowedAssigneeId(context, fields.assigneeId, workspaceId),
    }),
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
    parsers: eventFieldParsers,
    reserved: [...reservedEventFields, 'date', 'allDay', 'allDayEndDate', 'simpleRecurrence'],
    newFields: {
      description: null,
      location: null,
      url: null,
      type: 'event',
      start: '09:00',
      end: '10:00',
    },
    resolveFields: (context, fields, workspaceId) => ({
      attendees: filterAttendees(context, fields.attendees, workspaceId),
      start: clockText(fields.start, fields.recurrence as RecurringRule),
      end: clockText(fields.end, fields.recurrence as RecurringRule),
    }),
    recordFields: (series, instant) => ({
      ...getOccurrenceTimes(series, instant),
      simpleRecurrence: null,
    }),
    change: changeEvent,
  },
}

function parseSeries(
  context: ServiceContext,
  kind: SeriesTraits,
  body: Fields,
  stored?: StoredRecord,
) {
  const {recurrence, ...rest} = body
  const {workspaceId, ...given} = parseFields(
    context,
    rest,
    kind.parsers,
    kind.reserved,
    kind.newFields,
  )
  requireTitle(context, given, !stored)
  const newWorkspaceId = resolveWorkspaceId(context, workspaceId, stored)
  const fields: Fields = {
    ...(stored ? stored.fields : kind.newFields),
    ...given,
    ...((recurrence !== undefined || !stored) && {
      recurrence: parseRecurrenceRule(context, recurrence),
    }),
  }
  return {
    fields: {...fields, ...kind.resolveFields(context, fields, newWorkspaceId)},
    workspaceId: newWorkspaceId,
  }
}

/** Returns the series in the app's format, with the rule's fields at the top level. */
const serializeSeries = ({
  id,
  ownerId,
  workspaceId,
  fields,
  createdAt,
  updatedAt,
}: StoredRecord) => {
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

/** Returns each occurrence once: its own record if it has one, otherwise generated from the rule. */
export function listOccurrences(
  context: ServiceContext,
  recordKind: 'task' | 'event',
  {from, to}: {from: number; to: number},
) {
  const kind = traits[recordKind]
  const serializers = createRecordSerializers(context)
  const serializeOccurrence = serializers[`${recordKind}Occurrence`]
  const start = Number.isFinite(from) ? from : context.now() - 180 * DAY
  const end = Math.min(Number.isFinite(to) ? to : start + 366 * DAY, start + MAX_RANGE_MS)
  const occurrences: {at: string; view: Fields}[] = []
  for (const series of listRecords(context.db, context.userId, kind.seriesKind)) {
    const stored = findOccurrenceRecords(context.db, series.id)
    const storedInstants = new Set(stored.map(({occurrenceAt}) => occurrenceAt))
    for (const record of stored) {
      const at = record.occurrenceAt!
      if (
        record.deletedAt === null &&
        hasPermission(context, 'see', record) &&
        at >= toIsoString(start) &&
        at <= toIsoString(end)
      ) {
        occurrences.push({at, view: serializers[recordKind](record)})
      }
    }
    for (const at of listOccurrencesBetween(getRecurrenceRule(series), start, end)) {
      if (!storedInstants.has(at)) occurrences.push({at, view: serializeOccurrence(series, at)})
    }
  }
  return occurrences
    .toSorted((one, other) => (one.at < other.at ? -1 : one.at > other.at ? 1 : 0))
    .map(({view}) => view)
}

/** Returns the occurrences with records of their own, except those moved to where the user can't change them. */
const findEditableOccurrences = (context: ServiceContext, seriesId: string) =>
  findOccurrenceRecords(context.db, seriesId).filter(record =>
    hasPermission(context, 'restore', record),
  )

/**
 * After a change of the rule, deletes open future occurrences that it no longer generates. They would appear
 * in addition to the new ones. Restores those when the rule generates them again, or their dates would stay
 * empty. Occurrences that somebody deleted stay deleted.
 */
function updateOrphanedOccurrences(context: ServiceContext, series: StoredRecord) {
  const serviceContext = {...context, userId: ''}
  const now = toIsoString(context.now())
  for (const record of findEditableOccurrences(context, series.id)) {
    const {occurrenceAt, deletedAt, fields} = record
    const isGenerated = isOccurrence(getRecurrenceRule(series), occurrenceAt!)
    if (deletedAt !== null) {
      if (fields.isOrphaned && isGenerated) restoreRecord(serviceContext, record)
    } else if (occurrenceAt! > now && !fields.completedAt && !isGenerated)
      deleteRecord(serviceContext, {...record, fields: {...fields, isOrphaned: true}})
  }
}

/**
 * Deletes the records of excluded occurrences. The device that excluded them may not know yet that they have
 * records.
 */
function deleteExcludedOccurrences(
  context: ServiceContext,
  before: RecurringRule,
  series: StoredRecord,
) {
  for (const record of findEditableOccurrences(context, series.id)) {
    const at = record.occurrenceAt!
    if (isOccurrence(before, at) && !isOccurrence(getRecurrenceRule(series), at))
      deleteRecord({...context, userId: ''}, record)
  }
}

/**
 * Moves changed occurrences with their series to another workspace, except those that were already moved
 * elsewhere.
 */
function moveOccurrences(
  context: ServiceContext,
  before: StoredRecord,
  {workspaceId}: StoredRecord,
) {
  if (before.workspaceId === workspaceId) return
  for (const record of findEditableOccurrences(context, before.id)) {
    if (record.workspaceId !== before.workspaceId) continue
    moveSubtasks(context, updateRecord(context, record, {workspaceId}), before.workspaceId)
  }
}

/** Returns the fields that an occurrence's own record has if nobody changed it. */
function getInheritedFields(kind: SeriesTraits, series: StoredRecord, instant: string): Fields {
  const {recurrence: _, ...fields} = series.fields
  return {
    ...fields,
    ...kind.recordFields(series, instant),
    reminders: getOccurrenceReminders(series, instant),
  }
}

/**
 * Applies changes of the series to occurrences with records of their own, except in fields that were changed
 * there.
 */
function updateOccurrences(
  context: ServiceContext,
  kind: SeriesTraits,
  before: StoredRecord,
  after: StoredRecord,
) {
  for (const record of findEditableOccurrences(context, before.id)) {
    if (record.deletedAt !== null) continue
    const previous = getInheritedFields(kind, before, record.occurrenceAt!)
    const inherited = Object.entries(getInheritedFields(kind, after, record.occurrenceAt!)).filter(
      ([name, value]) =>
        !isDeepStrictEqual(value, previous[name]) &&
        isDeepStrictEqual(record.fields[name], previous[name]),
    )
    if (inherited.length === 0) continue
    const fields = {...record.fields, ...Object.fromEntries(inherited)}
    updateRecord({...context, userId: ''}, record, {fields})
  }
}

function changeSeries(context: RequestContext, kind: SeriesTraits) {
  const series = requireEditableRecord(context, kind.seriesKind, context.params.seriesId!)
  const changed = updateRecord(
    context,
    series,
    parseSeries(context, kind, objectOrEmpty(context.request.body), series),
  )
  moveOccurrences(context, series, changed)
  const [before, after] = [getRecurrenceRule(series), getRecurrenceRule(changed)]
  if (
    before.rrule !== after.rrule ||
    before.dtstart !== after.dtstart ||
    before.timezone !== after.timezone
  ) {
    updateOrphanedOccurrences(context, changed)
  } else deleteExcludedOccurrences(context, before, changed)
  updateOccurrences(context, kind, series, changed)
  return serializeSeries(changed)
}

/** Returns the occurrence's own record, and creates it if necessary. */
function findOrCreateOccurrence(context: RequestContext, kind: SeriesTraits) {
  const {db, params} = context
  const time = Date.parse(params.instant!)
  if (!isSupportedInstant(time)) throw localizedError(context, 400, 'occurrenceNotFound')
  const occurrenceAt = toIsoString(time)
  const stored = findOccurrence(db, params.seriesId!, occurrenceAt)
  const isVisible = stored?.kind === kind.recordKind && hasPermission(context, 'see', stored)
  // It may have been moved to a workspace whose members can't see the series.
  if (isVisible && stored.deletedAt === null) {
    requirePermission(context, 'edit', stored)
    return stored
  }
  const series = requireEditableRecord(context, kind.seriesKind, params.seriesId!)
  if (isVisible) return restoreWithPermission(context, stored)
  if (stored || !isOccurrence(getRecurrenceRule(series), occurrenceAt))
    throw localizedError(context, 404, 'occurrenceNotFound')
  return createRecord(context, {
    kind: kind.recordKind,
    id: context.newId(),
    ownerId: series.ownerId,
    workspaceId: series.workspaceId,
    seriesId: series.id,
    occurrenceAt,
    fields: getInheritedFields(kind, series, occurrenceAt),
  })
}

/**
 * Deletes a series with its occurrences. If the series is deleted or the user can't see it, deletes the occurrences
 * that were moved to another workspace.
 */
function deleteSeries(context: RequestContext, {recordKind, seriesKind}: SeriesTraits) {
  const id = context.params.seriesId!
  const occurrences = findEditableOccurrences(context, id).filter(
    record => record.kind === recordKind && record.deletedAt === null,
  )
  const series = findRecord(context.db, seriesKind, id)
  const isVisible = series?.deletedAt === null && hasPermission(context, 'see', series)
  if (isVisible || occurrences.length === 0)
    deleteRecord(context, requireEditableRecord(context, seriesKind, id))
  for (const record of occurrences) deleteRecord(context, record, isVisible ? id : null)
}

const routesOf = (recordKind: 'task' | 'event'): ServiceModule['routes'] => {
  const kind = traits[recordKind]
  const path = `/${recordKind}s/series`
  return [
    {
      method: 'GET',
      path: `${path}/occurrences`,
      handle: context => listOccurrences(context, recordKind, parseRequestedRange(context)),
    },
    {
      method: 'POST',
      path,
      handle(context) {
        const series = createRecord(context, {
          kind: kind.seriesKind,
          id: context.newId(),
          ...parseSeries(context, kind, objectOrEmpty(context.request.body)),
        })
        return {status: 201, body: serializeSeries(series)}
      },
    },
    {method: 'PATCH', path: `${path}/:seriesId`, handle: context => changeSeries(context, kind)},
    {method: 'DELETE', path: `${path}/:seriesId`, handle: context => deleteSeries(context, kind)},
    {
      method: 'PATCH',
      path: `${path}/:seriesId/occurrences/:instant`,
      handle(context) {
        const record = findOrCreateOccurrence(context, kind)
        const body = objectOrEmpty(context.request.body)
        const changed = Object.keys(body).length === 0 ? record : kind.change(context, record, body)
        return createRecordSerializers(context)[recordKind](changed)
      },
    },
  ]
}

export const series: ServiceModule = {routes: [...routesOf('task'), ...routesOf('event')]}
