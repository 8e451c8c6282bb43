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
import {isNoteDocument} from './noteContent'
import {hasId} from './lists'
import {COLLECTIONS} from './records'

/** Returns the value itself, or what takes its place. */
type Reader = (value: unknown) => unknown
type Readers = Readonly<Record<string, Reader | undefined>>

/** Sorted, searched and cut without asking: where it is missing, it is there and empty. */
export const text: Reader = value => (typeof value === 'string' ? value : '')
const optionalText: Reader = value => text(value)
export const maybeText: Reader = value =>
  typeof value === 'string' || value === null ? value : null
const flag: Reader = value => (typeof value === 'boolean' || value === null ? value : null)
export const amount: Reader = value => (Number.isFinite(value) || value === null ? value : null)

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
export const part = (fields: Record<string, Reader>): Reader => {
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

const person = part({
  id: text,
  name: maybeText,
  firstName: maybeText,
  lastName: maybeText,
  email: maybeText,
  avatarUrl: maybeText,
})

const synced: Record<string, Reader> = {
  createdAt: instant,
  updatedAt: instant,
  serverUpdatedAt: maybeText,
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
  color: maybeText,
  bgColor: maybeText,
  borderColor: maybeText,
  phases: listOf(
    part({
      id: maybeText,
      title: text,
      result: maybeText,
      dateType: oneOf(PhaseType),
      datePhase: amount,
      plannedStart: instant,
      plannedEnd: instant,
      startDate: instant,
      dueDate: instant,
      status: maybeText,
      enteredAt: instant,
      completedAt: instant,
      closedAt: instant,
    }),
  ),
  productivityStrategy: part({name: text, reason: maybeText, rules: listOf(maybeText)}),
  autoMode: flag,
  userId: maybeText,
  members: maybeList(part({userId: text, role: maybeText, user: person})),
  capabilities: part({canManageMembers: flag}),
}

const REMINDERS: readonly unknown[] = ['before', 'after', 'absolute']
const reminder = part({
  id: maybeText,
  offsetMinutes: amount,
  remindAt: instant,
  date: instant,
})
const reminders = listOf(value =>
  isRecord(value) && REMINDERS.includes(value.kind) ? reminder(value) : null,
)

/** As the service tells them apart from their record. */
export const remindersIn = (reply: unknown) => reminders(reply) as Reminder[]

const rule = {rrule: text, dtstart: text, timezone: text, exDates: listOf(maybeText)}
const series = part({...rule, id: maybeText})
const seriesList = listOf(series)

const repeating: Record<string, Reader> = {
  simpleRecurrence: part({frequency: text, timezone: text, until: maybeText}),
  recurring: part(rule),
  series: value => (Array.isArray(value) ? seriesList(value) : series(value)),
  seriesId: maybeText,
  occurrenceAt: instant,
  isVirtual: flag,
  workspaceId: maybeText,
  workspace: part(workspace),
  userId: maybeText,
  reminders,
}

const agent = part({
  id: text,
  name: text,
  instructions: maybeText,
  description: maybeText,
  avatar: maybeText,
  avatarUrl: maybeText,
  workspaceId: maybeText,
})

const task: Record<string, Reader> = {
  ...synced,
  ...repeating,
  title: text,
  description: maybeText,
  priority: oneOf(TaskPriority, TaskPriority.None),
  status: oneOf(TaskStatus, TaskStatus.Inbox),
  scheduledAt: instant,
  scheduledHasTime: flag,
  deadline: instant,
  deadlineHasTime: flag,
  durationMinutes: amount,
  assigneeId: maybeText,
  assignee: person,
  assigneeAgentId: maybeText,
  assigneeAgent: agent,
  noteId: maybeText,
  parentId: maybeText,
  subtasks: value => recordsOf('task', value),
  completedAt: instant,
  archivedAt: instant,
  agentRun: part({
    id: text,
    status: text,
    sequence: amount,
    publicMessage: maybeText,
    requiresInput: flag,
    cancelRequested: flag,
    inputRequestId: maybeText,
  }),
  agentRunId: maybeText,
  currentTaskRunId: maybeText,
  helpRun: part({id: text, status: maybeText, publicMessage: maybeText, revision: amount}),
  onboardingStepKey: maybeText,
}

const event: Record<string, Reader> = {
  ...synced,
  ...repeating,
  title: text,
  description: maybeText,
  location: maybeText,
  url: maybeText,
  type: oneOf(EventType, EventType.Event),
  date: instant,
  start: time,
  end: time,
  allDay: flag,
  allDayEndDate: instant,
  attendees: listOf(maybeText),
  source: maybeText,
  externalSource: part({}),
  externalId: maybeText,
  externalCalendarId: maybeText,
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
  summary: maybeText,
  text,
  // A damaged block stays as it is: the editor carries it along, and the rest of the note isn't lost for it.
  content: value => (isNoteDocument(value) && !isTooDeep(value) ? value : undefined),
  workspaceId: maybeText,
  workspace: part(workspace),
  eventId: maybeText,
  categoryId: maybeText,
  pinned: flag,
  kind: maybeText,
  type: maybeText,
  noteType: maybeText,
  audioUrl: maybeText,
  audioDuration: amount,
  recordingDuration: amount,
  callRecordingUrl: maybeText,
  userId: maybeText,
  collaborators: maybeList(
    part({
      id: maybeText,
      userId: maybeText,
      role: maybeText,
      name: maybeText,
      email: maybeText,
      avatarUrl: maybeText,
      isActive: flag,
      removedAt: maybeText,
      user: person,
    }),
  ),
  isCollaboration: flag,
  agent: part({id: maybeText, name: maybeText, avatar: maybeText}),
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
export function withNeededFields<Item extends object>(kind: RecordKind, record: Item): Item {
  const missing = missingIn(record as Record<string, unknown>, NEEDED[kind])
  if (missing.length === 0) return record
  const {replaced = []} = record as Partial<Note>
  return {
    ...withTexts(record, missing),
    ...(kind === 'note' && {replaced: [...replaced, ...missing]}),
  }
}

/** Of a record or a change of one only the fields that it has. */
export function withRightTypes<Fields extends object>(kind: RecordKind, given: Fields): Fields {
  const fields = given as Record<string, unknown>
  const typed = readFields(fields, READERS[kind])
  if (kind !== 'note' || typed === fields) return typed as Fields
  const replaced = Object.keys(typed).filter(name => typed[name] !== fields[name])
  return {...typed, replaced} satisfies Partial<Note> as unknown as Fields
}

const KINDS = Object.keys(READERS) as RecordKind[]

/** A whole record with everything that the app counts on. */
export const asRecord = <Item extends object>(kind: RecordKind, record: Item): Item =>
  withNeededFields(kind, withRightTypes(kind, record))

/** The service's addresses at which records stand, one or a list of them. */
const PLACES =
  /^\/(?:(tasks|notes|events|workspaces)(?:\/[^/?]+)?|(tasks|events)\/series(?:\/[^/?]+)?\/occurrences(?:\/[^/?]+)?)(?:\?|$)/

/** The service's answer at that address with its records brought to our types. */
export function replyWithRightTypes(path: string, reply: unknown): unknown {
  const [, first, second] = PLACES.exec(path) ?? []
  const name = first ?? second
  const kind = KINDS.find(one => COLLECTIONS[one] === name)
  if (!kind) return reply
  return Array.isArray(reply)
    ? recordsOf(kind, reply)
    : hasId(reply)
      ? withRightTypes(kind, reply)
      : reply
}

/** The records in it; what can't be one is left out. */
export function recordsOf<Item extends {id: string}>(kind: RecordKind, value: unknown): Item[] {
  return listOf(item => (hasId(item) ? asRecord(kind, item) : null))(value) as Item[]
}
