import type {Task, Workspace} from '@/data/types'

export interface NextStepsSheetProps {
  visible: boolean
  workspaces: readonly Workspace[]
  onClose: () => void
  /** The store's `createTask`. */
  onCreateTask: (task: Partial<Task>) => Promise<unknown>
}
