import type {Task, Workspace} from '@/data/types'

export interface TaskSmartSearchSheetProps {
  visible: boolean
  initialQuery?: string
  /** The tasks on the device, which the hits are looked up in. */
  tasks: readonly Task[]
  workspaces: readonly Workspace[]
  onClose: () => void
  /** `task` may be a hit that lacks most fields: look the id up before editing it. */
  onOpenTask: (taskId: string, task: Task) => void
}

export const TaskSmartSearchSheet = (_props: TaskSmartSearchSheetProps) => null
