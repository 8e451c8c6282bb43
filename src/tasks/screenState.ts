import type {TaskRun} from '@/data/model/aiTypes'
import type {Task} from '@/data/types'
import {createInitialListTools, type ListTools, toggled} from '@/ui/listTools/listTools'
import {
  DEFAULT_TASK_LIST_FILTERS,
  type TaskGroupId,
  type TaskListFilters,
  type TaskSortKey,
  type TaskTab,
} from './constants'

/** State of the tasks tab. It is lost when the tab unmounts. */
export interface TasksScreenState extends ListTools<TaskListFilters, TaskSortKey> {
  tab: TaskTab
  collapsedGroupIds: ReadonlySet<TaskGroupId>
  expandedGroupIds: ReadonlySet<TaskGroupId>
  /** Null while the editor is closed; `task` is null for a new task. */
  editor: {task: Task | null} | null
  help: {task: Task; resumeRunId: string | null} | null
  run: {task: Task; run: TaskRun} | null
  agents: {highlightedId: string | null} | null
}

export const initialTasksScreenState: TasksScreenState = {
  ...createInitialListTools('date', DEFAULT_TASK_LIST_FILTERS),
  tab: 'all',
  collapsedGroupIds: new Set(['completed']),
  expandedGroupIds: new Set(),
  editor: null,
  help: null,
  run: null,
  agents: null,
}

export const countFilters = (filters: TaskListFilters): number =>
  filters.priorities.length +
  filters.due.length +
  filters.completion.length +
  Number(filters.workspace !== 'all') +
  Number(filters.sharedOnly)

type Change = (state: TasksScreenState) => TasksScreenState

export const selectTab =
  (tab: TaskTab): Change =>
  state => ({...state, tab})

const withToggled = (ids: ReadonlySet<TaskGroupId>, id: TaskGroupId) =>
  new Set(toggled([...ids], id))

export const toggleGroup =
  (id: TaskGroupId): Change =>
  state => ({...state, collapsedGroupIds: withToggled(state.collapsedGroupIds, id)})

export const expandGroup =
  (id: TaskGroupId): Change =>
  state => ({...state, expandedGroupIds: new Set([...state.expandedGroupIds, id])})

export const openEditor =
  (task: Task | null): Change =>
  state => ({...state, panel: null, editor: {task}})

export const closeEditor: Change = state => ({...state, editor: null})

export const openHelp =
  (task: Task, resumeRunId: string | null = null): Change =>
  state => ({...state, panel: null, help: {task, resumeRunId}})

export const closeHelp: Change = state => ({...state, help: null})

export const openRun =
  (task: Task, run: TaskRun): Change =>
  state => ({...state, editor: null, run: {task, run}})

export const closeRun: Change = state => ({...state, run: null})

export const openAgents =
  (highlightedId: string | null = null): Change =>
  state => ({...state, agents: {highlightedId}})

export const closeAgents: Change = state => ({...state, agents: null})
