/*
 * Turns the store's records into the rows of the selected workspace tab. Each list is narrowed to
 * the workspace first and then wrapped with a key and a kind, by which the view picks the
 * component to draw.
 */
import {buildCalendarItems, type CalendarItem} from '@/data/calendar/items'
import {type WorkspaceReference, workspaceIdOf} from '@/data/model/recordWorkspace'
import type {CalendarEvent, Note, Task, Workspace} from '@/data/types'

/**
 * The tab type is derived from this list, so a new name here also needs a case in each switch over
 * that type.
 */
export const WORKSPACE_DETAIL_TABS = ['roadmap', 'tasks', 'calendar', 'notes'] as const
export type WorkspaceDetailTab = (typeof WORKSPACE_DETAIL_TABS)[number]

export type DetailRow = {key: string} & (
  | {kind: 'roadmap'}
  | {kind: 'task'; task: Task}
  | {kind: 'event'; item: CalendarItem}
  | {kind: 'note'; note: Note}
)

interface ProjectRecords {
  tasks: readonly Task[]
  events: readonly CalendarEvent[]
  notes: readonly Note[]
  workspaces: readonly Workspace[]
}

/** Returns a tab's rows in the order of the store. */
export function buildDetailRows(
  tab: WorkspaceDetailTab,
  workspaceId: string,
  {tasks, events, notes, workspaces}: ProjectRecords,
): DetailRow[] {
  const isInWorkspace = (record: WorkspaceReference) => workspaceIdOf(record) === workspaceId
  switch (tab) {
    case 'roadmap':
      return [{key: 'roadmap', kind: 'roadmap'}]
    case 'tasks':
      return tasks.filter(isInWorkspace).map(task => ({key: task.id, kind: 'task', task}))
    case 'calendar':
      // The task list is passed empty, so this tab holds events only; tasks have their own tab.
      return buildCalendarItems({events: events.filter(isInWorkspace), tasks: [], workspaces}).map(
        item => ({key: item.id, kind: 'event', item}),
      )
    case 'notes':
      return notes.filter(isInWorkspace).map(note => ({key: note.id, kind: 'note', note}))
  }
}
