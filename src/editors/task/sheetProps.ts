import type {Task, Workspace} from '@/data/types'
import type {TaskEditorDraft, TaskEditorPayload} from '../types'

export interface TaskEditorSheetProps {
  /** Each time it turns true, the form is filled afresh. */
  visible: boolean
  /** A saved task is edited; a draft only fills a new one. */
  task: Task | TaskEditorDraft | null
  /** Makes the new task its subtask. */
  parentTask?: Task | null
  defaultScheduledAt?: Date | null
  defaultScheduledHasTime?: boolean
  workspaces: readonly Workspace[]
  onClose: () => void
  onSubmit: (payload: TaskEditorPayload) => Promise<unknown>
  /** Saves the whole series of an occurrence. */
  onSubmitSeries?: (payload: TaskEditorPayload) => Promise<unknown>
  /** Without it there is no delete button. */
  onDelete?: (task: Task) => unknown
  /** Without it the completion circle does nothing. */
  onComplete?: (task: Task) => unknown
  /** For a host that doesn't store what it gets yet. */
  saveLabel?: string
  /** Draws over the host's view, where a modal sheet can't stand. */
  inline?: boolean
}
