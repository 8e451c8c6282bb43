import {buildCalendarItems, type CalendarItem} from '@/data/calendar/items'
import type {CalendarEvent, Note, Task, Workspace} from '@/data/types'

export const WORKSPACE_DETAIL_TABS = ['roadmap', 'tasks', 'calendar', 'notes'] as const
export type WorkspaceDetailTab = (typeof WORKSPACE_DETAIL_TABS)[number]

export type DetailRow = {key: string} & (
  | {kind: 'roadmap'}
  | {kind: 'task'; task: Task}
  | {kind: 'event'; item: CalendarItem}
  | {kind: 'note'; note: Note}
)

type InProject = Pick<Task, 'workspaceId' | 'workspace'>

/** What the record itself names counts, before a copy of its project. */
const isIn =
  (workspaceId: string) =>
  ({workspaceId: own, workspace}: InProject) =>
    (own ?? workspace?.id) === workspaceId

interface ProjectRecords {
  tasks: readonly Task[]
  events: readonly CalendarEvent[]
  notes: readonly Note[]
  workspaces: readonly Workspace[]
}

/** What a tab lists, in the order of the store. */
export function buildDetailRows(
  tab: WorkspaceDetailTab,
  workspaceId: string,
  {tasks, events, notes, workspaces}: ProjectRecords,
): DetailRow[] {
  const isOwn = isIn(workspaceId)
  switch (tab) {
    case 'roadmap':
      return [{key: 'roadmap', kind: 'roadmap'}]
    case 'tasks':
      return tasks.filter(isOwn).map(task => ({key: task.id, kind: 'task', task}))
    case 'calendar':
      return buildCalendarItems({events: events.filter(isOwn), tasks: [], workspaces}).map(
        item => ({key: item.id, kind: 'event', item}),
      )
    case 'notes':
      return notes.filter(isOwn).map(note => ({key: note.id, kind: 'note', note}))
  }
}
