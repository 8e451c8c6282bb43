import type {Task, Workspace} from '@/data/types'
import type {TaskEditorDraft, TaskEditorPayload} from '../types'

export interface TaskEditorSheetProps {
  /** The form is filled each time this becomes true. */
  visible: boolean
  /** A saved task is edited; a draft only fills a new one. */
  task: Task | TaskEditorDraft | null
  /** If set, the new task becomes a subtask of this task. */
  parentTask?: Task | null
  defaultScheduledAt?: Date | null
  defaultScheduledHasTime?: boolean
  workspaces: readonly Workspace[]
  onClose: () => void
  onSubmit: (payload: TaskEditorPayload) => Promise<unknown>
  /** Saves the whole series of an occurrence. */
  onSubmitSeries?: (payload: TaskEditorPayload) => Promise<unknown>
  /** If undefined, the task editor has no delete button. */
  onDelete?: (task: Task) => unknown
  /** If undefined, pressing the completion circle does nothing. */
  onComplete?: (task: Task) => unknown
  /** For a parent that doesn't save the result yet, such as a list of drafts. */
  saveLabel?: string
  /** Renders inside the parent's view instead of a modal sheet. */
  inline?: boolean
}
