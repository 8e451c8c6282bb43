/**
 * Coerces external records to our types, since a service, a proxy or an older app version can send fields of
 * the wrong type. A valid record stays the same object, and unknown fields are kept.
 */
import {isRecord} from '@/auth/api/errors'
import {isClockTime} from '@/i18n/clockTimes'
import {
  EventType,
  type Note,
  PhaseType,
  type RecordKind,
  type Reminder,
  TaskPriority,
  TaskStatus,
  WorkspaceType,
} from '../types'
import {isNoteDocument} from '../model/noteContent'
import {CANONICAL_INSTANT} from '../recurrence/time'
import {hasId} from '../model/lists'
import {COLLECTIONS} from './records'

/** Returns a valid value unchanged, and otherwise a replacement. */
type Coercer = (value: unknown) => unknown
type Coercers = Readonly<Record<string, Coercer | undefined>>

/** Required text: screens sort and search it without checking, so a missing value becomes ''. */
export const text: Coercer = value => (typeof value === 'string' ? value : '')
const optionalText: Coercer = value => text(value)
export const nullableText: Coercer = value =>
  typeof value === 'string' || value === null ? value : null
const nullableBoolean: Coercer = value =>
  typeof value === 'boolean' || value === null ? value : null
export const nullableNumber: Coercer = value =>
  Number.isFinite(value) || value === null ? value : null

/** Most timestamps match `CANONICAL_INSTANT`, which is faster than `Date.parse`. */
const isMoment = (value: unknown) =>
  typeof value === 'string' && (CANONICAL_INSTANT.test(value) || !Number.isNaN(Date.parse(value)))
const instant: Coercer = value => (value === null || isMoment(value) ? value : null)

/** An event's start and end can also be a clock time, or "--:--" for all-day. */
const time: Coercer = value =>
  value === null || isMoment(value) || (typeof value === 'string' && isClockTime(value))
    ? value
    : null

export const oneOf = (values: object, fallback: unknown = null): Coercer => {
  const known = new Set<unknown>(Object.values(values)).add(null)
  return value => (known.has(value) ? value : fallback)
}

function coerceFields(
  record: Record<string, unknown>,
  coercers: Coercers,
): Record<string, unknown> {
  let next = record
  for (const name in record) {
    const coerce = coercers[name]
    const value = record[name]
    if (!coerce || value === undefined) continue
    const coerced = coerce(value)
    if (coerced === value) continue
    if (next === record) next = {...record}
    next[name] = coerced
  }
  return next
}

/** Creates a lookup of coercers without a prototype, because a record can have a field named "constructor". */
const createCoercers = (fields: Record<string, Coercer>): Coercers =>
  Object.assign(Object.create(null) as Record<string, Coercer>, fields)

const getRequiredFields = (fields: Record<string, Coercer>) =>
  Object.keys(fields).filter(name => fields[name] === text)

const getMissingFields = (record: Record<string, unknown>, needed: readonly string[]) =>
  needed.filter(name => record[name] === undefined)

const withEmptyTexts = <Item extends object>(record: Item, names: readonly string[]): Item =>
  names.length === 0 ? record : {...record, ...Object.fromEntries(names.map(name => [name, '']))}

/** Coerces a nested record, or one that is requested separately. */
export const objectOf = (fields: Record<string, Coercer>): Coercer => {
  const coercers = createCoercers(fields)
  const needed = getRequiredFields(fields)
  return value =>
    isRecord(value)
      ? withEmptyTexts(coerceFields(value, coercers), getMissingFields(value, needed))
      : null
}

/** Removes the items for which `coerce` returns null. */
export const listOf =
  (coerce: Coercer): Coercer =>
  value => {
    if (!Array.isArray(value)) return []
    let kept: unknown[] = value
    value.forEach((item: unknown, at) => {
      const coerced = coerce(item)
      if (kept === value && coerced === item && coerced !== null) return
      if (kept === value) kept = value.slice(0, at)
      if (coerced !== null) kept.push(coerced)
    })
    return kept
  }

const nullableListOf = (coerce: Coercer): Coercer => {
  const coerceList = listOf(coerce)
  return value => (value === null ? value : coerceList(value))
}

const person = objectOf({
  id: text,
  name: nullableText,
  firstName: nullableText,
  lastName: nullableText,
  email: nullableText,
  avatarUrl: nullableText,
})

const synced: Record<string, Coercer> = {
  createdAt: instant,
  updatedAt: instant,
  serverUpdatedAt: nullableText,
  sync: value => {
    const isKnown = isRecord(value) && typeof value.status === 'string'
    return isKnown && typeof value.message === 'string' ? value : undefined
  },
}

const workspace: Record<string, Coercer> = {
  ...synced,
  name: text,
  goal: optionalText,
  type: oneOf(WorkspaceType, WorkspaceType.Personal),
  icon: optionalText,
  visibility: oneOf(['Private', 'Shared'], 'Private'),
  color: nullableText,
  bgColor: nullableText,
  borderColor: nullableText,
  phases: listOf(
    objectOf({
      id: nullableText,
      title: text,
      result: nullableText,
      dateType: oneOf(PhaseType),
      datePhase: nullableNumber,
      plannedStart: instant,
      plannedEnd: instant,
      startDate: instant,
      dueDate: instant,
      status: nullableText,
      enteredAt: instant,
      completedAt: instant,
      closedAt: instant,
    }),
  ),
  productivityStrategy: objectOf({name: text, reason: nullableText, rules: listOf(nullableText)}),
  autoMode: nullableBoolean,
  userId: nullableText,
  members: nullableListOf(objectOf({userId: text, role: nullableText, user: person})),
  capabilities: objectOf({canManageMembers: nullableBoolean}),
}

const REMINDERS: readonly unknown[] = ['before', 'after', 'absolute']
const reminder = objectOf({
  id: nullableText,
  offsetMinutes: nullableNumber,
  remindAt: instant,
  date: instant,
})
const reminders = listOf(value =>
  isRecord(value) && REMINDERS.includes(value.kind) ? reminder(value) : null,
)

/** Coerces the reminders from a separate response. */
export const coerceReminders = (reply: unknown) => reminders(reply) as Reminder[]

const rule = {rrule: text, dtstart: text, timezone: text, exDates: listOf(nullableText)}
const series = objectOf({...rule, id: nullableText})
const seriesList = listOf(series)

const recurrenceFields: Record<string, Coercer> = {
  simpleRecurrence: objectOf({frequency: text, timezone: text, until: nullableText}),
  recurring: objectOf(rule),
  series: value => (Array.isArray(value) ? seriesList(value) : series(value)),
  seriesId: nullableText,
  occurrenceAt: instant,
  isVirtual: nullableBoolean,
  workspaceId: nullableText,
  workspace: objectOf(workspace),
  userId: nullableText,
  reminders,
}

const agent = objectOf({
  id: text,
  name: text,
  instructions: nullableText,
  description: nullableText,
  avatar: nullableText,
  avatarUrl: nullableText,
  workspaceId: nullableText,
})

const task: Record<string, Coercer> = {
  ...synced,
  ...recurrenceFields,
  title: text,
  description: nullableText,
  priority: oneOf(TaskPriority, TaskPriority.None),
  status: oneOf(TaskStatus, TaskStatus.Inbox),
  scheduledAt: instant,
  scheduledHasTime: nullableBoolean,
  deadline: instant,
  deadlineHasTime: nullableBoolean,
  durationMinutes: nullableNumber,
  assigneeId: nullableText,
  assignee: person,
  assigneeAgentId: nullableText,
  assigneeAgent: agent,
  noteId: nullableText,
  parentId: nullableText,
  subtasks: value => coerceRecords('task', value),
  completedAt: instant,
  archivedAt: instant,
  agentRun: objectOf({
    id: text,
    status: text,
    sequence: nullableNumber,
    publicMessage: nullableText,
    requiresInput: nullableBoolean,
    cancelRequested: nullableBoolean,
    inputRequestId: nullableText,
  }),
  agentRunId: nullableText,
  currentTaskRunId: nullableText,
  helpRun: objectOf({
    id: text,
    status: nullableText,
    publicMessage: nullableText,
    revision: nullableNumber,
  }),
  onboardingStepKey: nullableText,
}

const event: Record<string, Coercer> = {
  ...synced,
  ...recurrenceFields,
  title: text,
  description: nullableText,
  location: nullableText,
  url: nullableText,
  type: oneOf(EventType, EventType.Event),
  date: instant,
  start: time,
  end: time,
  allDay: nullableBoolean,
  allDayEndDate: instant,
  attendees: listOf(nullableText),
  source: nullableText,
  externalSource: objectOf({}),
  externalId: nullableText,
  externalCalendarId: nullableText,
}

/** Maximum nesting depth of a document. Deeper ones would overflow the stack of recursive functions. */
const MAX_DEPTH = 300

const isTooDeep = (value: unknown, depth = 0): boolean =>
  isRecord(value) &&
  Array.isArray(value.content) &&
  (depth === MAX_DEPTH || value.content.some(node => isTooDeep(node, depth + 1)))

const note: Record<string, Coercer> = {
  ...synced,
  title: text,
  summary: nullableText,
  text,
  // Only the document itself is checked. The editor preserves invalid blocks, so the rest of the note isn't
  // lost.
  content: value => (isNoteDocument(value) && !isTooDeep(value) ? value : undefined),
  workspaceId: nullableText,
  workspace: objectOf(workspace),
  eventId: nullableText,
  categoryId: nullableText,
  pinned: nullableBoolean,
  kind: nullableText,
  type: nullableText,
  noteType: nullableText,
  audioUrl: nullableText,
  audioDuration: nullableNumber,
  recordingDuration: nullableNumber,
  callRecordingUrl: nullableText,
  userId: nullableText,
  collaborators: nullableListOf(
    objectOf({
      id: nullableText,
      userId: nullableText,
      role: nullableText,
      name: nullableText,
      email: nullableText,
      avatarUrl: nullableText,
      isActive: nullableBoolean,
      removedAt: nullableText,
      user: person,
    }),
  ),
  isCollaboration: nullableBoolean,
  agent: objectOf({id: nullableText, name: nullableText, avatar: nullableText}),
  archivedAt: instant,
}

const COERCERS: Record<RecordKind, Coercers> = {
  task: createCoercers(task),
  note: createCoercers(note),
  event: createCoercers(event),
  workspace: createCoercers(workspace),
}

const REQUIRED_FIELDS: Record<RecordKind, readonly string[]> = {
  task: getRequiredFields(task),
  note: getRequiredFields(note),
  event: getRequiredFields(event),
  workspace: getRequiredFields(workspace),
}

/** Adds missing required fields to a complete record. A partial update can omit them. */
export function addRequiredFields<Item extends object>(kind: RecordKind, record: Item): Item {
  const missing = getMissingFields(record as Record<string, unknown>, REQUIRED_FIELDS[kind])
  if (missing.length === 0) return record
  const {replaced = []} = record as Partial<Note>
  return {
    ...withEmptyTexts(record, missing),
    ...(kind === 'note' && {replaced: [...replaced, ...missing]}),
  }
}

/** Coerces only the fields that are present, so it also works for partial updates. */
export function coerceFieldTypes<Fields extends object>(kind: RecordKind, given: Fields): Fields {
  const fields = given as Record<string, unknown>
  const typed = coerceFields(fields, COERCERS[kind])
  if (kind !== 'note' || typed === fields) return typed as Fields
  const replaced = Object.keys(typed).filter(name => typed[name] !== fields[name])
  return {...typed, replaced} satisfies Partial<Note> as unknown as Fields
}

const KINDS = Object.keys(COERCERS) as RecordKind[]

/** Coerces a complete record and adds its missing required fields. */
export const coerceRecord = <Item extends object>(kind: RecordKind, record: Item): Item =>
  addRequiredFields(kind, coerceFieldTypes(kind, record))

/** Matches the paths whose response is a record or a list of records. */
const RECORD_PATHS =
  /^\/(?:(tasks|notes|events|workspaces)(?:\/[^/?]+)?|(tasks|events)\/series(?:\/[^/?]+)?\/occurrences(?:\/[^/?]+)?)(?:\?|$)/

/** Coerces the records in the response of a request to `path`. */
export function coerceReply(path: string, reply: unknown): unknown {
  const [, first, second] = RECORD_PATHS.exec(path) ?? []
  const name = first ?? second
  const kind = KINDS.find(one => COLLECTIONS[one] === name)
  if (!kind) return reply
  return Array.isArray(reply)
    ? coerceRecords(kind, reply)
    : hasId(reply)
      ? coerceFieldTypes(kind, reply)
      : reply
}

/** Coerces a list of records and removes invalid entries. */
export function coerceRecords<Item extends {id: string}>(kind: RecordKind, value: unknown): Item[] {
  return listOf(item => (hasId(item) ? coerceRecord(kind, item) : null))(value) as Item[]
}
