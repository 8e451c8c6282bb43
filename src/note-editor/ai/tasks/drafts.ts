import {isRecord} from '@/auth/api/errors'
import {workspaceIdOf} from '@/data/model/recordWorkspace'
import {type Fields, readEach} from '@/data/replyFields'
import {type Note, type Task, TaskPriority, TaskStatus, type Workspace} from '@/data/types'
import {safeDate} from '@/i18n/dates'
import {
  truncateTitle,
  makeEntryId,
  pick,
  pickList,
  pickText,
  readConfidence,
  readEnvelope,
} from '../reading'

/** A task that AI has found in a note. */
export interface NoteAITaskDraft {
  id: string
  title: string
  description?: string
  noteId: string
  workspaceId: string | null
  scheduledAt: string | null
  scheduledHasTime: boolean
  deadline: string | null
  deadlineHasTime: boolean
  durationMinutes: number | null
  priority: TaskPriority
  confidence: number
}

const TITLE_LENGTH = 96
const CONFIDENCE = 0.76

const readPriority = (value: unknown): TaskPriority =>
  Object.values(TaskPriority).find(priority => priority === value) ?? TaskPriority.None

/** Returns null for a date that can't be parsed, because AI also writes dates like "tomorrow". */
function readDate(entry: Fields, key: string): string | null {
  const text = pickText(entry, key)
  return safeDate(text) && text
}

function readDuration({durationMinutes}: Fields): number | null {
  return typeof durationMinutes === 'number' && Number.isFinite(durationMinutes)
    ? durationMinutes || null
    : null
}

type SourceNote = Pick<Note, 'id' | 'workspaceId' | 'workspace'>

function buildDraft(entry: unknown, index: number, note: SourceNote): NoteAITaskDraft | null {
  const title = isRecord(entry) && pickText(entry, 'title', 'name')
  if (!title) return null
  return {
    id: pickText(entry, 'id') ?? makeEntryId('task', index),
    title: truncateTitle(title, TITLE_LENGTH),
    description: pickText(entry, 'description', 'details') ?? undefined,
    noteId: pickText(entry, 'noteId') ?? note.id,
    workspaceId: pickText(entry, 'workspaceId') ?? workspaceIdOf(note),
    scheduledAt: readDate(entry, 'scheduledAt'),
    scheduledHasTime: Boolean(entry.scheduledHasTime),
    deadline: readDate(entry, 'deadline'),
    deadlineHasTime: Boolean(entry.deadlineHasTime),
    durationMinutes: readDuration(entry),
    priority: readPriority(pick(entry, 'priority')),
    confidence: readConfidence(entry, CONFIDENCE),
  }
}

export function buildTaskDraftsFromPayload(reply: unknown, note: SourceNote): NoteAITaskDraft[] {
  const entries = Array.isArray(reply)
    ? reply
    : pickList(readEnvelope(reply), 'taskDrafts', 'tasks', 'items', 'drafts')
  return readEach(entries, (entry, index) => buildDraft(entry, index, note))
}

/** Sets the draft's deadline if it has one, otherwise its scheduled date. */
export function setDraftDate(draft: NoteAITaskDraft, date: Date, hasTime: boolean) {
  const at = date.toISOString()
  return draft.deadline === null
    ? {...draft, scheduledAt: at, scheduledHasTime: hasTime}
    : {...draft, deadline: at, deadlineHasTime: hasTime}
}

export const getDraftTaskFields = ({
  id: _id,
  confidence: _confidence,
  ...fields
}: NoteAITaskDraft) => ({
  ...fields,
  status: TaskStatus.Inbox,
})

/** Returns the draft as a task, for a task card. */
export const toCardTask = (draft: NoteAITaskDraft, workspaces: readonly Workspace[]): Task => ({
  ...getDraftTaskFields(draft),
  id: draft.id,
  workspace: workspaces.find(({id}) => id === draft.workspaceId) ?? null,
  completedAt: null,
  archivedAt: null,
})
