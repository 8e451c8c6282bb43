import {isRecord} from '@/auth/api/errors'
import {extractTextFromNoteContent} from '@/data/model/noteContent'
import {findRecordWorkspace, workspaceIdOf} from '@/data/model/recordWorkspace'
import {readTaskMoment} from '@/data/recurrence/taskDay'
import {
  type CalendarEvent,
  EventType,
  type Note,
  type Task,
  TaskPriority,
  TaskStatus,
  type Workspace,
} from '@/data/types'
import {formatDate, formatTime, safeDate} from '@/i18n/dates'
import {searchCopy} from './copy'
import {
  type SmartSearchRequest,
  smartSearchEvents,
  smartSearchNotes,
  smartSearchTasks,
} from './requests'

/** Converts the results of an AI search to list items. */

export interface SmartSearchResult<Item> {
  id: string
  /** The stored record, or the fields from the response if this device lacks it. */
  record: Item
  /** False if `record` may be incomplete and must be fetched before it is opened. */
  isStored: boolean
  title: string
  workspaceName: string
  snippet: string
  dateLabel: string
}

type Fields = Readonly<Record<string, unknown>>

export type SearchedRecord = CalendarEvent | Task | Note

/** The differences between searching tasks, notes and events. */
export interface RecordSearchConfig<Item> {
  name: 'tasks' | 'notes' | 'events'
  request: SmartSearchRequest
  /**
   * Name of the record's field in a search hit. Its ID is in the field of the same name with the
   * suffix "Id".
   */
  field: string
  /** Returns defaults for fields that the response may lack. */
  complete: (found: Fields, hit: Fields) => Partial<Item>
  /** Possible snippets; the first non-empty one is shown. */
  snippets: (hit: Fields, record: Item) => unknown[]
  dateLabel: (record: Item) => string
}

const collapseWhitespace = (value: unknown) =>
  typeof value === 'string' ? value.replace(/\s+/g, ' ').trim() : ''

const SHORT_DATE = {day: 'numeric', month: 'short'} as const

const descriptionOf = (found: Fields, hit: Fields) =>
  (found.description ?? hit.text ?? '') as string

export const eventSearch: RecordSearchConfig<CalendarEvent> = {
  name: 'events',
  request: smartSearchEvents,
  field: 'event',
  complete: (found, hit) => ({
    description: descriptionOf(found, hit),
    type: (found.type as EventType | undefined) ?? EventType.Event,
  }),
  snippets: (hit, event) => [hit.summary, event.description, hit.text],
  dateLabel({date, start, allDay}) {
    // A date without a time is a local date, not midnight in UTC.
    const day = safeDate(date) ?? safeDate(start)
    const time = allDay ? null : safeDate(start)
    return [formatDate(day, SHORT_DATE), formatTime(time)].filter(Boolean).join(', ')
  },
}

export const taskSearch: RecordSearchConfig<Task> = {
  name: 'tasks',
  request: smartSearchTasks,
  field: 'task',
  complete: (found, hit) => ({
    description: descriptionOf(found, hit),
    status: (found.status as TaskStatus | undefined) ?? TaskStatus.Inbox,
    priority: (found.priority as TaskPriority | undefined) ?? TaskPriority.None,
  }),
  snippets: (hit, task) => [hit.summary, task.description, hit.text],
  dateLabel(task) {
    const {scheduledAt, scheduledHasTime, deadlineHasTime} = task
    const moment = readTaskMoment(task)
    const day = formatDate(moment, SHORT_DATE)
    if (day === '') return ''
    const time = (scheduledAt ? scheduledHasTime : deadlineHasTime) ? formatTime(moment) : ''
    const prefix = scheduledAt ? searchCopy.scheduled : searchCopy.due
    return `${prefix}: ${[day, time].filter(Boolean).join(', ')}`
  },
}

export const noteSearch: RecordSearchConfig<Note> = {
  name: 'notes',
  request: smartSearchNotes,
  field: 'note',
  complete: (found, hit) => ({text: (found.text ?? hit.text ?? '') as string}),
  snippets: (hit, note) => [
    hit.summary,
    note.summary,
    hit.text,
    note.text,
    extractTextFromNoteContent(note.content),
  ],
  dateLabel: () => '',
}

const SNIPPET_LENGTH = 220

function shorten(text: string) {
  if (text.length <= SNIPPET_LENGTH) return text
  // The cut can split an emoji (a surrogate pair), so remove a remaining half.
  return `${text.slice(0, SNIPPET_LENGTH - 3).replace(/[\s\uD800-\uDBFF]+$/, '')}…`
}

/** Returns the results in the order of the response, without duplicates. */
export function resolveSearchResults<Item extends SearchedRecord>(
  kind: RecordSearchConfig<Item>,
  reply: unknown,
  findStored: (id: string) => Item | undefined,
  workspaces: readonly Workspace[],
): SmartSearchResult<Item>[] {
  const hits = isRecord(reply) && Array.isArray(reply.items) ? reply.items.filter(isRecord) : []
  const results = new Map<string, SmartSearchResult<Item>>()
  for (const hit of hits) {
    const embedded = hit[kind.field]
    const found = isRecord(embedded) ? embedded : {}
    const id = hit[`${kind.field}Id`] || found.id
    if (typeof id !== 'string' || id === '' || results.has(id)) continue

    const stored = findStored(id)
    const record =
      stored ??
      ({
        ...found,
        workspaceId: found.workspaceId ?? hit.workspaceId ?? null,
        ...kind.complete(found, hit),
        id,
        title:
          collapseWhitespace(found.title) || collapseWhitespace(hit.title) || searchCopy.untitled,
      } as unknown as Item)
    const workspaceId = workspaceIdOf(record) ?? (hit.workspaceId as string | null | undefined)
    const workspace = findRecordWorkspace({...record, workspaceId}, workspaces)
    results.set(id, {
      id,
      record,
      isStored: stored !== undefined,
      title: record.title,
      workspaceName: collapseWhitespace(workspace?.name) || searchCopy.noWorkspace,
      snippet: shorten(kind.snippets(hit, record).map(collapseWhitespace).find(Boolean) ?? ''),
      dateLabel: kind.dateLabel(record),
    })
  }
  return [...results.values()]
}
