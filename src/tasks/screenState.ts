import {startOfDay} from '@/i18n/dates'
import type {Task, TaskRun} from '@/data/types'
import {
  DEFAULT_TASK_LIST_FILTERS,
  type TaskGroupId,
  type TaskListFilters,
  type TaskSortKey,
  type TaskTab,
} from './constants'

/** Everything that the tasks tab remembers while it is mounted, and nothing beyond that. */
export interface TasksScreenState {
  tab: TaskTab
  /** The date of a task that is made while the tab shows one day. */
  newTaskDate: Date | null
  searchText: string
  /** These three cover one another's place, so only one is open. */
  panel: 'search' | 'filters' | 'sort' | null
  sort: TaskSortKey
  filters: TaskListFilters
  /** What is being chosen in the filter sheet; dropped unless it is applied. */
  draftFilters: TaskListFilters
  collapsedGroupIds: ReadonlySet<TaskGroupId>
  expandedGroupIds: ReadonlySet<TaskGroupId>
  /** Null while closed; `task` is null for a new one. */
  editor: {task: Task | null} | null
  /** What the AI search begins with; null while closed. */
  aiSearchQuery: string | null
  help: {task: Task; resumeRunId: string | null} | null
  run: {task: Task; run: TaskRun} | null
  agents: {highlightedId: string | null} | null
}

export const initialTasksScreenState: TasksScreenState = {
  tab: 'all',
  newTaskDate: null,
  searchText: '',
  panel: null,
  sort: 'date',
  filters: DEFAULT_TASK_LIST_FILTERS,
  draftFilters: DEFAULT_TASK_LIST_FILTERS,
  collapsedGroupIds: new Set(['completed']),
  expandedGroupIds: new Set(),
  editor: null,
  aiSearchQuery: null,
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

export const toggled = <Value>(values: readonly Value[], value: Value): Value[] =>
  values.includes(value) ? values.filter(other => other !== value) : [...values, value]

type Change = (state: TasksScreenState) => TasksScreenState

export const selectTab =
  (tab: TaskTab, now: Date): Change =>
  state =>
    tab === state.tab
      ? state
      : {...state, tab, newTaskDate: tab === 'today' ? startOfDay(now) : null}

export const typeSearch =
  (searchText: string): Change =>
  state => ({...state, searchText})

export const openSearch: Change = state => ({...state, panel: 'search'})

/** A sheet that was opened in the panel's place stays. */
export const closePanel =
  (panel: NonNullable<TasksScreenState['panel']>): Change =>
  state =>
    state.panel === panel ? {...state, panel: null} : state

export const clearSearch: Change = state => closePanel('search')({...state, searchText: ''})

export const openFilters: Change = state => ({
  ...state,
  panel: 'filters',
  draftFilters: state.filters,
})

export const draftFilters =
  (draft: Partial<TaskListFilters>): Change =>
  state => ({...state, draftFilters: {...state.draftFilters, ...draft}})

export const applyFilters: Change = state => ({
  ...state,
  panel: null,
  filters: state.draftFilters,
})

export const openSort: Change = state => ({...state, panel: 'sort'})

export const chooseSort =
  (sort: TaskSortKey): Change =>
  state => ({...state, sort, panel: null})

/** Shows what the search and the filters hid; the tab and the order stay. */
export const resetFilters: Change = state => ({
  ...state,
  searchText: '',
  filters: DEFAULT_TASK_LIST_FILTERS,
})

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

export const openAiSearch: Change = state => ({
  ...state,
  panel: null,
  aiSearchQuery: state.searchText,
})

export const closeAiSearch: Change = state => ({...state, aiSearchQuery: null})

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
