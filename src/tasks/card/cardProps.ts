import type {Task, TaskPriority, Workspace, WorkspaceMember} from '@/data/types'

export interface TaskListCardProps {
  task: Task
  /** Where the task's project is looked up, and what its popover offers. */
  workspaces: readonly Workspace[]
  /** Nothing can be edited; the swipe offers only to delete. */
  deleteOnly?: boolean
  readOnly?: boolean
  /** Lets a read-only card still change its date. */
  allowDateEditing?: boolean
  showWorkspace?: boolean
  showSubtasksSwipeAction?: boolean
  /** "aiSuggestion" shows a draft that can be ticked before it is created. */
  variant?: 'default' | 'aiSuggestion'
  aiSuggestionSelected?: boolean
  onToggleAiSuggestion?: () => void
  onToggleTask: (task: Task) => void
  onDeleteTask: (taskId: string) => void
  /** The owner decides which of the task's dates it becomes. */
  onUpdateTaskDate: (task: Task, date: Date, hasTime: boolean) => void
  /** Null for no project. */
  onUpdateTaskWorkspace: (task: Task, workspace: Workspace | null) => void
  onUpdateTaskPriority: (task: Task, priority: TaskPriority) => void
  /** Null for nobody. Without it the assignee is only shown. */
  onUpdateTaskAssignee?: (task: Task, member: WorkspaceMember | null) => void
  /** Without it the title is no button. */
  onOpenTask?: (task: Task) => void
  /** Without it the swipe offers no AI help. */
  onHelpTask?: (task: Task) => void
  onOpenHelpRun?: (task: Task, helpRunId: string) => void
}
