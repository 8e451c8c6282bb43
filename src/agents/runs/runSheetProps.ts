/*
 * Declares what a sheet for one agent run receives: the data to show, and the callbacks for
 * answering, cancelling, restarting, opening the result and closing.
 */
import type {TaskRun, TaskRunInputPayload} from '@/data/model/aiTypes'
import type {AiAgent, Task} from '@/data/types'

export interface AgentTaskRunSheetProps {
  visible: boolean
  task: Task
  run: TaskRun
  agent: AiAgent | null
  onClose: () => void
  onSubmitInput: (payload: TaskRunInputPayload) => Promise<TaskRun | null | undefined>
  onCancel: () => Promise<unknown>
  onOpenResult: (result: {noteId: string | null; url: string | null}) => void
  /** Starts the run again. */
  onRetry: () => Promise<unknown>
}
