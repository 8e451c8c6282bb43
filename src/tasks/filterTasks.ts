import {workspaceIdOf} from '@/data/model/recordWorkspace'
import type {Task, Workspace} from '@/data/types'
import type {TaskListFilters, TaskTab} from './constants'
import {
  getDueFilterMatch,
  getTaskSearchText,
  getTaskTabMatch,
  getWorkspaceForTask,
  isSharedWorkspace,
  isTaskCompleted,
} from './listLogic'

type WorkspacesById = ReadonlyMap<string, Workspace>

/**
 * Maps workspaces by ID. A workspace embedded in a task replaces the stored one, which may be
 * missing.
 */
export function indexWorkspacesById(
  workspaces: readonly Workspace[],
  tasks: readonly Task[],
): WorkspacesById {
  const byId = new Map(workspaces.map(workspace => [workspace.id, workspace]))
  for (const {workspace} of tasks) if (workspace) byId.set(workspace.id, workspace)
  return byId
}

interface TaskListQuery {
  tab: TaskTab
  searchText: string
  filters: TaskListFilters
  workspacesById: WorkspacesById
  /** Any time of the current day. */
  now: Date
}

/** Returns the tasks that match the tab, the search and the filters, in their given order. */
export function filterTasks(
  tasks: readonly Task[],
  {tab, searchText, filters, workspacesById, now}: TaskListQuery,
): Task[] {
  const query = searchText.trim().toLowerCase()
  const {workspace, priorities, due, completion, sharedOnly} = filters
  const workspaceOf = (task: Task) => getWorkspaceForTask(task, workspacesById)
  const matchesQuery = (task: Task) =>
    `${getTaskSearchText(task)} ${workspaceOf(task)?.name ?? ''}`.toLowerCase().includes(query)

  return tasks.filter(task => {
    const priority = task.priority ?? 'none'
    return (
      getTaskTabMatch(task, tab, now) &&
      (query === '' || matchesQuery(task)) &&
      (priorities.length === 0 || priorities.some(value => value === priority)) &&
      (due.length === 0 || due.some(value => getDueFilterMatch(task, value, now))) &&
      (completion.length === 0 ||
        completion.includes(isTaskCompleted(task) ? 'completed' : 'active')) &&
      (workspace === 'all' || workspaceIdOf(task) === null) &&
      (!sharedOnly || isSharedWorkspace(workspaceOf(task)))
    )
  })
}
