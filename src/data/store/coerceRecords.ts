/**
 * Brings what comes from outside to our types: texts are texts and lists are lists, whatever a service, a
 * proxy or an older app has made of them. What is right already stays the same object, and fields that the
 * app doesn't know stay as they are.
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
import {hasId} from '../model/lists'
import {COLLECTIONS} from './records'

/** Returns the value itself, or what takes its place. */
type Reader = (value: unknown) => unknown
type Readers = Readonly<Record<string, Reader | undefined>>

/** Sorted, searched and cut without asking: where it is missing, it is there and empty. */
export const text: Reader = value => (typeof value === 'string' ? value : '')
const optionalText: Reader = value => text(value)
export const nullableText: Reader = value =>
  typeof value === 'string' || value === null ? value : null
const flag: Reader = value => (typeof value === 'boolean' || value === null ? value : null)
export const nullableNumber: Reader = value =>
  Number.isFinite(value) || value === null ? value : null

/** As nearly all moments come, which is quicker to see than to work out. */
const USUAL =
  /^\d{4}-(?:0[1-9]|1[0-2])-(?:0[1-9]|1\d|2[0-8])T(?:[01]\d|2[0-3]):[0-5]\d:[0-5]\d\.\d{3}Z$/
const isMoment = (value: unknown) =>
  typeof value === 'string' && (USUAL.test(value) || !Number.isNaN(Date.parse(value)))
const instant: Reader = value => (value === null || isMoment(value) ? value : null)

/** An event's start or end may be a time of day, or the sign that it has none. */
const time: Reader = value =>
  value === null || isMoment(value) || (typeof value === 'string' && isClockTime(value))
    ? value
    : null

export const oneOf = (values: object, otherwise: unknown = null): Reader => {
  const known = new Set<unknown>(Object.values(values)).add(null)
  return value => (known.has(value) ? value : otherwise)
}

function readFields(record: Record<string, unknown>, readers: Readers): Record<string, unknown> {
  let next = record
  for (const name in record) {
    const read = readers[name]
    const value = record[name]
    if (!read || value === undefined) continue
    const own = read(value)
    if (own === value) continue
    if (next === record) next = {...record}
    next[name] = own
  }
  return next
}

/** Without a prototype, since a record may have a field "constructor". */
const readersOf = (fields: Record<string, Reader>): Readers =>
  Object.assign(Object.create(null) as Record<string, Reader>, fields)

const neededIn = (fields: Record<string, Reader>) =>
  Object.keys(fields).filter(name => fields[name] === text)

const missingIn = (record: Record<string, unknown>, needed: readonly string[]) =>
  needed.filter(name => record[name] === undefined)

const withTexts = <Item extends object>(record: Item, names: readonly string[]): Item =>
  names.length === 0 ? record : {...record, ...Object.fromEntries(names.map(name => [name, '']))}

/** A record inside another, or one that the store reads apart. */
export const objectOf = (fields: Record<string, Reader>): Reader => {
  const readers = readersOf(fields)
  const needed = neededIn(fields)
  return value =>
    isRecord(value) ? withTexts(readFields(value, readers), missingIn(value, needed)) : null
}

/** What `read` makes nothing of is left out. */
export const listOf =
  (read: Reader): Reader =>
  value => {
    if (!Array.isArray(value)) return []
    let kept: unknown[] = value
    value.forEach((item: unknown, at) => {
      const own = read(item)
      if (kept === value && own === item && own !== null) return
      if (kept === value) kept = value.slice(0, at)
      if (own !== null) kept.push(own)
    })
    return kept
  }

const maybeList = (read: Reader): Reader => {
  const readList = listOf(read)
  return value => (value === null ? value : readList(value))
}

const person = objectOf({
  id: text,
  name: nullableText,
  firstName: nullableText,
  lastName: nullableText,
  email: nullableText,
  avatarUrl: nullableText,
})

const synced: Record<string, Reader> = {
  createdAt: instant,
  updatedAt: instant,
  serverUpdatedAt: nullableText,
  sync: value => {
    const isKnown = isRecord(value) && typeof value.status === 'string'
    return isKnown && typeof value.message === 'string' ? value : undefined
  },
}

const workspace: Record<string, Reader> = {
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
  autoMode: flag,
  userId: nullableText,
  members: maybeList(objectOf({userId: text, role: nullableText, user: person})),
  capabilities: objectOf({canManageMembers: flag}),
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

/** As the service tells them apart from their record. */
export const remindersIn = (reply: unknown) => reminders(reply) as Reminder[]

const rule = {rrule: text, dtstart: text, timezone: text, exDates: listOf(nullableText)}
const series = objectOf({...rule, id: nullableText})
const seriesList = listOf(series)

const repeating: Record<string, Reader> = {
  simpleRecurrence: objectOf({frequency: text, timezone: text, until: nullableText}),
  recurring: objectOf(rule),
  series: value => (Array.isArray(value) ? seriesList(value) : series(value)),
  seriesId: nullableText,
  occurrenceAt: instant,
  isVirtual: flag,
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

const task: Record<string, Reader> = {
  ...synced,
  ...repeating,
  title: text,
  description: nullableText,
  priority: oneOf(TaskPriority, TaskPriority.None),
  status: oneOf(TaskStatus, TaskStatus.Inbox),
  scheduledAt: instant,
  scheduledHasTime: flag,
  deadline: instant,
  deadlineHasTime: flag,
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
    requiresInput: flag,
    cancelRequested: flag,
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

const event: Record<string, Reader> = {
  ...synced,
  ...repeating,
  title: text,
  description: nullableText,
  location: nullableText,
  url: nullableText,
  type: oneOf(EventType, EventType.Event),
  date: instant,
  start: time,
  end: time,
  allDay: flag,
  allDayEndDate: instant,
  attendees: listOf(nullableText),
  source: nullableText,
  externalSource: objectOf({}),
  externalId: nullableText,
  externalCalendarId: nullableText,
}

/** Nobody nests this deep by hand, and whoever walks deeper runs out of stack. */
const DEEPEST = 300

const isTooDeep = (value: unknown, depth = 0): boolean =>
  isRecord(value) &&
  Array.isArray(value.content) &&
  (depth === DEEPEST || value.content.some(node => isTooDeep(node, depth + 1)))

const note: Record<string, Reader> = {
  ...synced,
  title: text,
  summary: nullableText,
  text,
  // A damaged block stays as it is: the editor carries it along, and the rest of the note isn't lost for it.
  content: value => (isNoteDocument(value) && !isTooDeep(value) ? value : undefined),
  workspaceId: nullableText,
  workspace: objectOf(workspace),
  eventId: nullableText,
  categoryId: nullableText,
  pinned: flag,
  kind: nullableText,
  type: nullableText,
  noteType: nullableText,
  audioUrl: nullableText,
  audioDuration: nullableNumber,
  recordingDuration: nullableNumber,
  callRecordingUrl: nullableText,
  userId: nullableText,
  collaborators: maybeList(
    objectOf({
      id: nullableText,
      userId: nullableText,
      role: nullableText,
      name: nullableText,
      email: nullableText,
      avatarUrl: nullableText,
      isActive: flag,
      removedAt: nullableText,
      user: person,
    }),
  ),
  isCollaboration: flag,
  agent: objectOf({id: nullableText, name: nullableText, avatar: nullableText}),
  archivedAt: instant,
}

const READERS: Record<RecordKind, Readers> = {
  task: readersOf(task),
  note: readersOf(note),
  event: readersOf(event),
  workspace: readersOf(workspace),
}

const NEEDED: Record<RecordKind, readonly string[]> = {
  task: neededIn(task),
  note: neededIn(note),
  event: neededIn(event),
  workspace: neededIn(workspace),
}

/** A whole record as the store holds it. A change of one may well leave these fields out. */
export function addRequiredFields<Item extends object>(kind: RecordKind, record: Item): Item {
  const missing = missingIn(record as Record<string, unknown>, NEEDED[kind])
  if (missing.length === 0) return record
  const {replaced = []} = record as Partial<Note>
  return {
    ...withTexts(record, missing),
    ...(kind === 'note' && {replaced: [...replaced, ...missing]}),
  }
}

/** Of a record or a change of one only the fields that it has. */
export function coerceFieldTypes<Fields extends object>(kind: RecordKind, given: Fields): Fields {
  const fields = given as Record<string, unknown>
  const typed = readFields(fields, READERS[kind])
  if (kind !== 'note' || typed === fields) return typed as Fields
  const replaced = Object.keys(typed).filter(name => typed[name] !== fields[name])
  return {...typed, replaced} satisfies Partial<Note> as unknown as Fields
}

const KINDS = Object.keys(READERS) as RecordKind[]

/** A whole record with everything that the app counts on. */
export const coerceRecord = <Item extends object>(kind: RecordKind, record: Item): Item =>
  addRequiredFields(kind, coerceFieldTypes(kind, record))

/** The service's addresses at which records stand, one or a list of them. */
const PLACES =
  /^\/(?:(tasks|notes|events|workspaces)(?:\/[^/?]+)?|(tasks|events)\/series(?:\/[^/?]+)?\/occurrences(?:\/[^/?]+)?)(?:\?|$)/

/** The service's answer at that address with its records brought to our types. */
export function coerceReply(path: string, reply: unknown): unknown {
  const [, first, second] = PLACES.exec(path) ?? []
  const name = first ?? second
  const kind = KINDS.find(one => COLLECTIONS[one] === name)
  if (!kind) return reply
  return Array.isArray(reply)
    ? coerceRecords(kind, reply)
    : hasId(reply)
      ? coerceFieldTypes(kind, reply)
      : reply
}

/** The records in it; what can't be one is left out. */
export function coerceRecords<Item extends {id: string}>(kind: RecordKind, value: unknown): Item[] {
  return listOf(item => (hasId(item) ? coerceRecord(kind, item) : null))(value) as Item[]
}
