import {useEffect, useMemo, useState} from 'react'
import {useDataSelector, useStartupCache} from '@/data/context'
import {findTaskInTree} from '@/data/model/taskTree'
import type {Task} from '@/data/types'
import type {TaskEditorPayload} from '@/editors/types'
import {confirmUnsavedChangesThen} from '@/editors/confirmUnsavedChangesThen'
import {isOnboardingTask} from '@/onboarding/isOnboardingTask'
import {useInitialTabLoading} from '@/ui/loaders/useInitialTabLoading'
import {createListToolActions, openAfterSearch} from '@/ui/listTools/listTools'
import {useAfterPaint} from '@/ui/useAfterPaint'
import {DEFAULT_TASK_LIST_FILTERS, type TaskTab} from './constants'
import {countTabs, type TasksStartupCache} from './tasksStartupCache'
import {filterTasks, indexWorkspacesById} from './filterTasks'
import {groupTasksByDate, sortTasks} from './listLogic'
import * as screen from './screenState'
import {useToday} from '@/i18n/useToday'
import {useTaskEdits} from './useTaskEdits'
import {type TasksRoute, useOpenTaskFromRoute} from './useOpenTaskFromRoute'

const ignore = () => {}

export type TasksScreenModel = ReturnType<typeof useTasksScreen>

export function useTasksScreen(route: TasksRoute) {
  const [state, change] = useState(screen.initialTasksScreenState)
  const listActions = createListToolActions(change, DEFAULT_TASK_LIST_FILTERS)
  const list = useTaskList(state)
  const edits = useTaskEdits()

  const hydrateTaskRun = useDataSelector(data => data.hydrateTaskRun)
  const refreshTask = useDataSelector(data => data.refreshTask)
  const taskRunsById = useDataSelector(data => data.taskRunsById)
  const isLoading = useDataSelector(data => data.isLoading)
  const replaceEditor = (step: Parameters<typeof change>[0]) =>
    confirmUnsavedChangesThen(state.editor !== null, () => change(step))
  useOpenTaskFromRoute(
    route,
    {isLoading, tasks: list.storedTasks, taskRunsById, refreshTask, hydrateTaskRun},
    {
      openTask: task => replaceEditor(screen.openEditor(task)),
      openHelp: (task, runId) => change(screen.openHelp(task, runId)),
      openRun: (task, run) => replaceEditor(screen.openRun(task, run)),
      openAgents: highlightedId => change(screen.openAgents(highlightedId)),
    },
  )

  const editedTask = state.editor?.task ?? null
  return {
    state,
    list,
    edits,

    ...listActions,
    selectTab: (tab: TaskTab) => change(screen.selectTab(tab)),
    toggleGroup: (id: Parameters<typeof screen.toggleGroup>[0]) => change(screen.toggleGroup(id)),
    expandGroup: (id: Parameters<typeof screen.expandGroup>[0]) => change(screen.expandGroup(id)),

    openFoundTask: (taskId: string, found: Task) => {
      listActions.closeAiSearch()
      // Prefer the stored task: it may have changed since the search.
      const task = findTaskInTree(list.tasks, taskId) ?? found
      openAfterSearch(() => change(screen.openEditor(task)))
    },

    openNewTask: () => change(screen.openEditor(null)),
    openTask: (task: Task) => change(screen.openEditor(task)),
    closeEditor: () => change(screen.closeEditor),
    submitTask: (payload: TaskEditorPayload) => edits.save(editedTask, payload),
    submitSeries: (payload: TaskEditorPayload) => edits.saveSeries(editedTask, payload),

    openHelp: (task: Task, runId?: string) => change(screen.openHelp(task, runId)),
    closeHelp: () => change(screen.closeHelp),
    closeRun: () => change(screen.closeRun),
    openAgents: () => change(screen.openAgents()),
    closeAgents: () => change(screen.closeAgents),
  }
}

/** Returns the list's groups and the counts on the tabs. */
function useTaskList(state: screen.TasksScreenState) {
  const storedTasks = useDataSelector(data => data.tasks)
  const workspaces = useDataSelector(data => data.workspaces)
  const isStoreLoading = useDataSelector(data => data.isLoading)
  const error = useDataSelector(data => data.error)
  const refreshTasks = useDataSelector(data => data.refreshTasks)
  const isFirstFrame = useInitialTabLoading()
  useEffect(() => {
    // The store fetches nothing until it is hydrated, so refresh again when `isStoreLoading`
    // changes. The store reports errors itself.
    refreshTasks().catch(ignore)
  }, [refreshTasks, isStoreLoading])

  // Shows the pressed tab or typed letter first, and the updated list after the next paint.
  const shown = useAfterPaint(useListView(state))
  const {tab, sort, searchText, filters} = shown
  const today = useToday()
  // Each step is memoized separately: with thousands of tasks, an edit or another tab should
  // recompute only what it affects. Sorting comes before filtering, so typing doesn't sort again.
  const tasks = useMemo(() => storedTasks.filter(task => !isOnboardingTask(task)), [storedTasks])
  const counts = useMemo(() => countTabs(tasks, today), [tasks, today])
  const workspacesById = useMemo(() => indexWorkspacesById(workspaces, tasks), [workspaces, tasks])
  const sorted = useMemo(() => sortTasks(tasks, sort), [tasks, sort])
  const groups = useMemo(() => {
    const query = {tab, searchText, filters, workspacesById, now: today}
    return groupTasksByDate(filterTasks(sorted, query), today)
  }, [sorted, tab, searchText, filters, workspacesById, today])
  const isNarrowed = screen.countFilters(filters) > 0 || searchText.trim() !== ''
  const first = useStartupCache('tasks') as TasksStartupCache | null
  const isFirstView = first !== null && tab === 'all' && sort === 'date' && !isNarrowed
  return {
    shown,
    storedTasks,
    tasks,
    workspaces: first?.workspaces ?? workspaces,
    error,
    refreshTasks,
    isLoading: !isFirstView && (isFirstFrame || (isStoreLoading && storedTasks.length === 0)),
    counts: first?.counts ?? counts,
    groups: isFirstView ? first.groups : groups,
    isNarrowed,
  }
}

/** Selects the state that the list depends on, so that opening a sheet doesn't rerender it. */
function useListView(state: screen.TasksScreenState) {
  const {tab, searchText, sort, filters, collapsedGroupIds, expandedGroupIds} = state
  return useMemo(
    () => ({tab, searchText, sort, filters, collapsedGroupIds, expandedGroupIds}),
    [tab, searchText, sort, filters, collapsedGroupIds, expandedGroupIds],
  )
}
