import type {ReactNode} from 'react'
import type {Task} from '@/data/types'

export interface TaskSubtasksSheetProps {
  visible: boolean
  /** The parent. */
  task: Task
  /** Called when the user closed the sheet. */
  onClose: () => void
  onAdd: () => void
  renderSubtask: (subtask: Task) => ReactNode
}

export const TaskSubtasksSheet = (_props: TaskSubtasksSheetProps) => null
