import {useDataSelector} from '@/data/context'
import {findTaskInTree} from '@/data/model/taskTree'
import type {Task} from '@/data/types'
import {taskSearch} from '@/search/results'
import {type SearchSheetProps, SmartSearchSheet} from '@/search/SmartSearchSheet'

interface TasksSmartSearchSheetProps extends SearchSheetProps {
  /** Stored tasks. Search results are looked up among them and their subtasks. */
  tasks: readonly Task[]
  /** `task` is the complete record, fetched from the service if it isn't stored on the device. */
  onOpenTask: (taskId: string, task: Task) => void
}

export function TasksSmartSearchSheet({tasks, onOpenTask, ...sheet}: TasksSmartSearchSheetProps) {
  const refreshTask = useDataSelector(data => data.refreshTask)
  return (
    <SmartSearchSheet
      {...sheet}
      kind={taskSearch}
      findStored={id => findTaskInTree(tasks, id)}
      readRecord={refreshTask}
      onOpen={onOpenTask}
    />
  )
}
