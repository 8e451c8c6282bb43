/*
 * Builds the placeholder for an empty task list: a title for the current tab, a button that
 * creates a task and, on tabs other than `all`, one that leads to all tasks. ListEmptyState does
 * the drawing and also gets the filtered flag and the reset handler.
 */
import {ListEmptyState} from '@/ui/listTools/ListEmptyState'
import type {TaskTab} from './constants'
import {tasksScreenCopy} from './copy'

interface TasksEmptyStateProps {
  currentTab: TaskTab
  hasActiveSearchOrFilters: boolean
  onCreateTask: () => void
  onResetFilters: () => void
  onShowAll: () => void
}

/**
 * The values are keys of `tasksScreenCopy`, not texts. `as const` keeps them literal, so the
 * lookup by tab below stays type-checked.
 */
const TITLES = {
  all: 'emptyAll',
  today: 'emptyToday',
  upcoming: 'emptyUpcoming',
  completed: 'emptyCompleted',
} as const

export function TasksEmptyState({
  currentTab,
  hasActiveSearchOrFilters,
  onCreateTask,
  onResetFilters,
  onShowAll,
}: TasksEmptyStateProps) {
  return (
    <ListEmptyState
      isFiltered={hasActiveSearchOrFilters}
      copy={tasksScreenCopy}
      icon="checkbox-marked-circle-outline"
      title={tasksScreenCopy[TITLES[currentTab]]}
      create={{
        label: tasksScreenCopy.createTask,
        filteredIcon: 'add-circle-outline',
        onPress: onCreateTask,
      }}
      showAll={
        currentTab === 'all'
          ? undefined
          : {label: tasksScreenCopy.allTasks, icon: 'list-outline', onPress: onShowAll}
      }
      onResetFilters={onResetFilters}
    />
  )
}
