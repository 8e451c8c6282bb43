/**
 * Converts stored records to the app's format. Use one instance per request, since it caches related records.
 */
import type {DatabaseSync} from 'node:sqlite'
import type {ServiceContext} from '../types'
import {getUserIdsWithAccess, getGuestIds, getMemberIds, getRecordRole} from './access'
import {withMergeBase} from './phases'
import type {RecurringRule} from './recurrence'
import {type Fields, findRecord, type StoredRecord} from './table'
import {
  addDays,
  parseClockTime,
  DAY,
  HOUR,
  wallTimeToInstant,
  toIsoString,
  instantToLocalDate,
  MINUTE,
  getStartOfDay,
  instantToWallTime,
} from './time'

interface Person {
  id: string
  name: string
  email: string | null
  avatarUrl: string | null
}

function memoize<Value>(read: (key: string) => Value) {
  const cache = new Map<string, Value>()
  return (key: string) => {
    if (!cache.has(key)) cache.set(key, read(key))
    return cache.get(key) as Value
  }
}

export const getRecurrenceRule = (series: StoredRecord) => series.fields.recurrence as RecurringRule

export function findPerson(db: DatabaseSync, userId: string): Person | null {
  const row = db.prepare('SELECT id, name, email, avatarUrl FROM users WHERE id = ?').get(userId)
  return row ? ({...row} as unknown as Person) : null
}

/** Returns how long after the start a reminder is due, in milliseconds. Negative for one before it. */
export const getReminderOffset = ({kind, offsetMinutes}: Fields) =>
  (kind === 'after' ? 1 : -1) * Number(offsetMinutes ?? 0) * MINUTE

/** Returns the reminders of a series for one occurrence. */
export const getOccurrenceReminders = (series: StoredRecord, instant: string) =>
  ((series.fields.reminders ?? []) as Fields[]).map((reminder, index) => ({
    ...reminder,
    id: `virtual:${series.id}:${instant}:${index}`,
    remindAt: toIsoString(Date.parse(instant) + getReminderOffset(reminder)),
    date: instant,
  }))

/** Returns an occurrence's time fields. */
export function getOccurrenceTimes(series: StoredRecord, instant: string): Fields {
  const rule = getRecurrenceRule(series)
  const start = parseClockTime(series.fields.start)
  if (start === undefined || rule.dtstart.length === 10) {
    const day = instantToLocalDate(rule.timezone, Date.parse(instant))
    return {
      date: day,
      start: '--:--',
      end: '--:--',
      allDay: true,
      allDayEndDate: addDays(day, 1),
    }
  }
  const end = parseClockTime(series.fields.end) ?? start + HOUR
  const length = end < start ? end - start + DAY : end - start
  // In wall time, since a night with a clock change is longer or shorter.
  const endsAt = instantToWallTime(rule.timezone, Date.parse(instant)) + length
  return {
    date: instant,
    start: instant,
    end: toIsoString(wallTimeToInstant(rule.timezone, endsAt)),
    allDay: false,
  }
}

/** Returns an agent's run in the app's format. */
export function serializeRun(row: Fields): Fields {
  const noteId = row.noteId as string | null
  const inputRequest = row.inputRequest === null ? null : JSON.parse(row.inputRequest as string)
  return {
    id: row.id,
    taskId: row.taskId,
    agentId: row.agentId,
    status: row.status,
    sequence: row.sequence,
    publicMessage: null,
    requiresInput: inputRequest !== null,
    inputRequest,
    inputRequestId: inputRequest?.id ?? null,
    cancelRequested: false,
    cancelReason: row.cancelReason,
    noteId,
    resultEntityId: noteId,
    resultEntityType: noteId && 'note',
    resultUrl: noteId && `/notes?openNoteId=${encodeURIComponent(noteId)}`,
  }
}

export function createRecordSerializers(context: Pick<ServiceContext, 'db' | 'now' | 'timeZone'>) {
  const {db, now, timeZone} = context
  const tomorrow = addDays(instantToLocalDate(timeZone, now()), 1)
  const tomorrowBegins = toIsoString(getStartOfDay(timeZone, tomorrow))

  const person = memoize(userId => findPerson(db, userId))
  const seriesById = memoize(
    id => findRecord(db, 'taskSeries', id) ?? findRecord(db, 'eventSeries', id),
  )
  const agent = memoize(id => {
    const row = db.prepare('SELECT id, name, avatar FROM ai_agents WHERE id = ?').get(id)
    return row ? {...row} : null
  })
  /** A workspace with several members is shared, whatever its stored visibility. */
  const visibilityOf = ({id, fields}: Pick<StoredRecord, 'id' | 'fields'>) =>
    getMemberIds(db, id).length > 1 ? 'Shared' : fields.visibility
  const workspaceSummary = memoize(id => {
    const record = findRecord(db, 'workspace', id)
    if (!record) return null
    const {name, type, icon, color, bgColor, borderColor} = record.fields
    return {id, name, type, icon, color, bgColor, borderColor, visibility: visibilityOf(record)}
  })

  const common = ({id, ownerId, workspaceId, createdAt, updatedAt}: StoredRecord) => ({
    id,
    userId: ownerId,
    workspaceId,
    workspace: workspaceId === null ? null : workspaceSummary(workspaceId),
    createdAt,
    updatedAt,
  })

  /**
   * If the reminders were set through their own routes, the record is sent without them, and the editors
   * request them.
   */
  const publicFields = ({fields}: StoredRecord): Fields => {
    if (!fields.hasRemindersApart) return fields
    const {hasRemindersApart: _, reminders: __, ...rest} = fields
    return rest
  }

  function seriesFields({seriesId, occurrenceAt}: StoredRecord): Fields {
    if (seriesId === null) return {}
    const series = seriesById(seriesId)
    const rule = series ? getRecurrenceRule(series) : null
    return {
      seriesId,
      occurrenceAt,
      isVirtual: false,
      recurring: rule,
      series: rule && {id: seriesId, ...rule},
    }
  }

  /** Returns the fields that only an occurrence without a record of its own has. */
  function occurrenceFields(series: StoredRecord, instant: string): Fields {
    const rule = getRecurrenceRule(series)
    return {
      id: `virtual:${series.id}:${instant}`,
      isVirtual: true,
      seriesId: series.id,
      occurrenceAt: instant,
      recurring: rule,
      series: {id: series.id, ...rule},
      reminders: getOccurrenceReminders(series, instant),
    }
  }

  /** The status isn't stored. It follows from the dates and the reader's time zone. */
  function statusOf({completedAt, scheduledAt, scheduledHasTime}: Fields, rule?: unknown) {
    if (completedAt) return 'completed'
    if (typeof scheduledAt !== 'string') return 'inbox'
    // The date of a recurring task without a time is in the time zone of its rule.
    const isComing =
      rule && !scheduledHasTime
        ? instantToLocalDate((rule as RecurringRule).timezone, Date.parse(scheduledAt)) >= tomorrow
        : scheduledAt >= tomorrowBegins
    return isComing ? 'upcoming' : 'today'
  }

  const runSummary = ({agentRunId}: Fields) => {
    if (typeof agentRunId !== 'string') return {}
    const row = db.prepare('SELECT * FROM task_runs WHERE id = ?').get(agentRunId)
    return {agentRun: row ? serializeRun(row) : null}
  }

  const assigned = ({assigneeId, assigneeAgentId}: Fields) => ({
    assignee: typeof assigneeId === 'string' ? person(assigneeId) : null,
    assigneeAgent: typeof assigneeAgentId === 'string' ? agent(assigneeAgentId) : null,
  })

  /** A note in a workspace counts as shared once it has a collaborative document. */
  function sharingOf(note: StoredRecord): Fields {
    const isWrittenTogether =
      note.workspaceId !== null &&
      db.prepare('SELECT 1 FROM note_documents WHERE noteId = ?').get(note.id) !== undefined
    if (!isWrittenTogether && getGuestIds(db, note.id).length === 0)
      return {collaborators: [], isCollaboration: false}
    const people = new Set([note.ownerId, ...getUserIdsWithAccess(db, note)])
    return {
      collaborators: [...people].map(userId => ({
        id: userId,
        userId,
        role: getRecordRole(db, note, userId) ?? 'viewer',
        isActive: true,
        removedAt: null,
        user: person(userId),
      })),
      isCollaboration: people.size > 1,
    }
  }

  return {
    task: (record: StoredRecord): Fields => {
      const ofSeries = seriesFields(record)
      return {
        ...publicFields(record),
        ...common(record),
        ...ofSeries,
        ...assigned(record.fields),
        ...runSummary(record.fields),
        parentId: record.parentId,
        status: statusOf(record.fields, ofSeries.recurring),
      }
    },

    note: (record: StoredRecord): Fields => ({
      ...record.fields,
      ...common(record),
      ...sharingOf(record),
    }),

    event: (record: StoredRecord): Fields => ({
      ...publicFields(record),
      ...common(record),
      ...seriesFields(record),
    }),

    workspace: ({id, ownerId, createdAt, updatedAt, fields}: StoredRecord): Fields => ({
      ...fields,
      phases: (fields.phases as Fields[]).map(withMergeBase),
      id,
      userId: ownerId,
      visibility: visibilityOf({id, fields}),
      createdAt,
      updatedAt,
      members: db
        .prepare(
          `SELECT userId, role FROM workspace_members WHERE workspaceId = ?
            ORDER BY role <> 'owner', joinedAt, userId`,
        )
        .all(id)
        .map(({userId, role}) => ({userId, role, user: person(userId as string)})),
    }),

    taskOccurrence(series: StoredRecord, instant: string): Fields {
      const {recurrence, ...fields} = series.fields
      const scheduled = {...fields, scheduledAt: instant}
      return {
        ...scheduled,
        ...common(series),
        ...assigned(fields),
        ...occurrenceFields(series, instant),
        deadline: null,
        completedAt: null,
        parentId: null,
        status: statusOf(scheduled, recurrence),
      }
    },

    eventOccurrence(series: StoredRecord, instant: string): Fields {
      const {recurrence: _, ...fields} = series.fields
      return {
        ...fields,
        ...common(series),
        ...getOccurrenceTimes(series, instant),
        ...occurrenceFields(series, instant),
      }
    },
  }
}
