import type {DataValues} from '@/data/context'
import {workspaceIdOf} from '@/data/model/recordWorkspace'
import type {Task, Workspace} from '@/data/types'
import {isOnboardingTask} from '@/onboarding/isOnboardingTask'
import {TASK_GROUP_LIMITS, TASK_TABS, type TaskTab} from './constants'
import {filterTasks, indexWorkspacesById} from './filterTasks'
import {getTaskTabCount, groupTasksByDate, sortTasks, type TaskGroup} from './listLogic'
import {initialTasksScreenState} from './screenState'

/** Enough rows to fill the tallest screen. */
const FIRST_ROWS = 20

/** Shown by the tasks tab at startup until the store is hydrated. */
export interface TasksStartupCache {
  counts: Record<TaskTab, number>
  /** Groups with the first tasks of the list, which fill the screen. */
  groups: TaskGroup[]
  workspaces: Workspace[]
}

export const countTabs = (tasks: readonly Task[], today: Date) =>
  Object.fromEntries(
    TASK_TABS.map(({value}) => [value, getTaskTabCount(tasks, value, today)]),
  ) as Record<TaskTab, number>

/** Truncates the groups to `rows` tasks in total. `count` keeps the full size of each group. */
function truncateGroups(groups: readonly TaskGroup[], rows: number): TaskGroup[] {
  let remaining = rows
  return groups.map(group => {
    // The completed group is collapsed at startup.
    const limit = group.id === 'completed' ? 0 : (TASK_GROUP_LIMITS[group.id] ?? remaining)
    const tasks = group.tasks.slice(0, Math.min(remaining, limit))
    remaining -= tasks.length
    return {...group, count: group.tasks.length, tasks}
  })
}

export function buildTasksStartupCache(data: DataValues, today: Date): TasksStartupCache {
  const tasks = data.tasks.filter(task => !isOnboardingTask(task))
  const {tab, sort, searchText, filters} = initialTasksScreenState
  const workspacesById = indexWorkspacesById(data.workspaces, tasks)
  const query = {tab, searchText, filters, workspacesById, now: today}
  const listed = groupTasksByDate(filterTasks(sortTasks(tasks, sort), query), today)
  const groups = truncateGroups(listed, FIRST_ROWS)
  const shown = new Set(groups.flatMap(group => group.tasks.map(workspaceIdOf)))
  return {
    counts: countTabs(tasks, today),
    groups,
    workspaces: data.workspaces.filter(({id}) => shown.has(id)),
  }
}
