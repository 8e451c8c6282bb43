import type {DataValues} from '@/data/context'
import {workspaceIdOf} from '@/data/model/recordWorkspace'
import type {Task, Workspace} from '@/data/types'
import {isOnboardingTask} from '@/onboarding/isOnboardingTask'
import {TASK_GROUP_LIMITS, TASK_TABS, type TaskTab} from './constants'
import {filterTasks, indexWorkspacesById} from './filterTasks'
import {getTaskTabCount, groupTasksByDate, sortTasks, type TaskGroup} from './listLogic'
import {initialTasksScreenState} from './screenState'

/** As many rows as the tallest window shows at once. */
const FIRST_ROWS = 20

/** What the tab shows at a start until the account's records have been read. */
export interface TasksStartupCache {
  counts: Record<TaskTab, number>
  /** The list's beginning. */
  groups: TaskGroup[]
  workspaces: Workspace[]
}

export const countTabs = (tasks: readonly Task[], today: Date) =>
  Object.fromEntries(
    TASK_TABS.map(({value}) => [value, getTaskTabCount(tasks, value, today)]),
  ) as Record<TaskTab, number>

/** The groups as far as `rows` reach, each with the number of all its tasks. */
function beginningOf(groups: readonly TaskGroup[], rows: number): TaskGroup[] {
  let left = rows
  return groups.map(group => {
    // The completed ones are folded.
    const limit = group.id === 'completed' ? 0 : (TASK_GROUP_LIMITS[group.id] ?? left)
    const tasks = group.tasks.slice(0, Math.min(left, limit))
    left -= tasks.length
    return {...group, count: group.tasks.length, tasks}
  })
}

export function buildTasksStartupCache(data: DataValues, today: Date): TasksStartupCache {
  const tasks = data.tasks.filter(task => !isOnboardingTask(task))
  const {tab, sort, searchText, filters} = initialTasksScreenState
  const workspacesById = indexWorkspacesById(data.workspaces, tasks)
  const query = {tab, searchText, filters, workspacesById, now: today}
  const listed = groupTasksByDate(filterTasks(sortTasks(tasks, sort), query), today)
  const groups = beginningOf(listed, FIRST_ROWS)
  const shown = new Set(groups.flatMap(group => group.tasks.map(workspaceIdOf)))
  return {
    counts: countTabs(tasks, today),
    groups,
    workspaces: data.workspaces.filter(({id}) => shown.has(id)),
  }
}
