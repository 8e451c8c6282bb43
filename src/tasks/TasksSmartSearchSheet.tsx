import ListChecks from 'lucide-react-native/icons/list-checks'
import {useDataSelector} from '@/data/context'
import {findTaskInTree} from '@/data/model/taskTree'
import type {Task, Workspace} from '@/data/types'
import {taskSearch} from '@/search/results'
import {SmartSearchSheet} from '@/search/SmartSearchSheet'
import {useSmartSearch} from '@/search/useSmartSearch'

interface TasksSmartSearchSheetProps {
  visible: boolean
  initialQuery?: string
  /** The tasks on the device, which the hits are looked up in, subtasks too. */
  tasks: readonly Task[]
  workspaces: readonly Workspace[]
  onClose: () => void
  /** `task` is the whole record, read from the service where the device lacks it. */
  onOpenTask: (taskId: string, task: Task) => void
}

/** Finds tasks by what they mean, in every project. */
export function TasksSmartSearchSheet({
  tasks,
  workspaces,
  onOpenTask,
  ...sheet
}: TasksSmartSearchSheetProps) {
  const search = useSmartSearch(taskSearch, id => findTaskInTree(tasks, id), workspaces)
  const refreshTask = useDataSelector(data => data.refreshTask)
  return (
    <SmartSearchSheet
      {...sheet}
      kind="tasks"
      icon={ListChecks}
      height="78%"
      bottomSpace={96}
      search={search}
      readRecord={refreshTask}
      onOpen={onOpenTask}
    />
  )
}
