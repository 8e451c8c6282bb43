import {findFirstText} from '@/data/replyFields'
import {coerceRecord} from '@/data/store/coerceRecords'
import {
  type CalendarEvent,
  EventType,
  type Note,
  type ProductivityStrategy,
  type Task,
  TaskPriority,
  TaskStatus,
  type Workspace,
  type WorkspacePhase,
  WorkspaceType,
} from '@/data/types'
import {workspacesCopy} from '../copy'
import {computePillColors, type WorkspacePalette} from '../palette'

/** A workspace that hasn't been created yet. */

export interface WorkspaceDraft extends WorkspacePalette {
  name: string
  goal: string
  icon: string
  type: WorkspaceType
  visibility: 'Private' | 'Shared'
  phases: WorkspacePhase[]
  initialTasks: Partial<Task>[]
  calendarEvents: Partial<CalendarEvent>[]
  notes: Partial<Note>[]
  productivityStrategy: ProductivityStrategy | null
}

export const getOccupiedWorkspaceColors = (workspaces: readonly Workspace[]): string[] =>
  workspaces.flatMap(({color}) => (typeof color === 'string' && color ? color : []))

const DEFAULT_WORKSPACE_PALETTE = computePillColors('workspace')

/** Returns the draft as a complete workspace, which the cards of its tasks, events and notes need. */
export const getWorkspaceDraftCardWorkspace = (source: Partial<Workspace>): Workspace => ({
  ...source,
  id: source.id ?? 'workspace-draft-preview',
  name: source.name || workspacesCopy.defaults.newProject,
  goal: source.goal ?? '',
  icon: source.icon || 'Folder',
  color: source.color || DEFAULT_WORKSPACE_PALETTE.color,
  bgColor: source.bgColor || DEFAULT_WORKSPACE_PALETTE.bgColor,
  borderColor: source.borderColor || DEFAULT_WORKSPACE_PALETTE.borderColor,
  type: source.type === WorkspaceType.Work ? WorkspaceType.Work : WorkspaceType.Personal,
  visibility: source.visibility === 'Shared' ? 'Shared' : 'Private',
  phases: source.phases ?? [],
})

// The AI may send any value as an element's text, or null for the whole element.

export const toTaskCard = (task: Partial<Task> | null, index: number, workspace: Workspace): Task =>
  coerceRecord<Task>('task', {
    ...task,
    id: findFirstText(task?.id) ?? `workspace-draft-task-${index}`,
    title: findFirstText(task?.title) ?? workspacesCopy.defaults.newTask,
    status: task?.status ?? TaskStatus.Today,
    priority: task?.priority ?? TaskPriority.None,
    workspaceId: workspace.id,
    workspace,
  })

export const toEventCard = (
  event: Partial<CalendarEvent> | null,
  index: number,
  workspace: Workspace,
): CalendarEvent =>
  coerceRecord<CalendarEvent>('event', {
    ...event,
    id: findFirstText(event?.id) ?? `workspace-draft-event-${index}`,
    title: findFirstText(event?.title) ?? workspacesCopy.defaults.newEvent,
    date: event?.date ?? new Date().toISOString(),
    start: event?.start ?? (event?.allDay ? '--:--' : '09:00'),
    end: event?.end ?? (event?.allDay ? '--:--' : '10:00'),
    type: event?.type ?? EventType.Event,
    workspaceId: event?.workspaceId ?? workspace.id,
    workspace: event?.workspace ?? workspace,
    allDay: Boolean(event?.allDay),
  })

export const toNoteCard = (note: Partial<Note> | null, index: number, workspace: Workspace): Note =>
  coerceRecord<Note>('note', {
    ...note,
    id: findFirstText(note?.id) ?? `workspace-draft-note-${index}`,
    title: findFirstText(note?.title) ?? workspacesCopy.defaults.note,
    text: note?.text ?? note?.summary ?? '',
    content: note?.content ?? {type: 'doc', content: []},
    workspaceId: note?.workspaceId ?? workspace.id,
    workspace: note?.workspace ?? workspace,
  })

export const removeIndex = <Item>(items: readonly Item[], removedIndex: number) =>
  items.filter((_item, index) => index !== removedIndex)
