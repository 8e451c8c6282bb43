import {EmptyState} from '@/ui/kit/EmptyState'
import {EmptyStateActions} from '@/ui/small/EmptyStateActions'
import type {TaskTab} from './constants'
import {tasksScreenCopy} from './copy'

interface TasksEmptyStateProps {
  currentTab: TaskTab
  hasActiveSearchOrFilters: boolean
  onCreateTask: () => void
  onResetFilters: () => void
  onShowAll: () => void
}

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
  const create = {label: tasksScreenCopy.createTask, onPress: onCreateTask}
  return hasActiveSearchOrFilters ? (
    <EmptyState
      icon="magnify"
      title={tasksScreenCopy.emptyFiltered}
      text={tasksScreenCopy.emptyFilteredHint}
      action={
        <EmptyStateActions
          primary={{
            label: tasksScreenCopy.resetFilters,
            icon: 'refresh-outline',
            onPress: onResetFilters,
          }}
          secondary={[{...create, icon: 'add-circle-outline'}]}
        />
      }
    />
  ) : (
    <EmptyState
      icon="checkbox-marked-circle-outline"
      title={tasksScreenCopy[TITLES[currentTab]]}
      text={tasksScreenCopy.emptyAllHint}
      action={
        <EmptyStateActions
          primary={{...create, icon: 'add'}}
          secondary={
            currentTab === 'all'
              ? []
              : [{label: tasksScreenCopy.allTasks, icon: 'list-outline', onPress: onShowAll}]
          }
        />
      }
    />
  )
}
