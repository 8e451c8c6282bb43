import {useDataSelector} from '@/data/context'
import {findTaskInTree} from '@/data/model/taskTree'
import type {Task} from '@/data/types'
import {taskSearch} from '@/search/results'
import {type SearchSheetProps, SmartSearchSheet} from '@/search/SmartSearchSheet'

interface TasksSmartSearchSheetProps extends SearchSheetProps {
  /** The tasks on the device, which the hits are looked up in, subtasks too. */
  tasks: readonly Task[]
  /** `task` is the whole record, read from the service where the device lacks it. */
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
