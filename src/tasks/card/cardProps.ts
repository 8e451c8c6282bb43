import type {Task, TaskPriority, Workspace, WorkspaceMember} from '@/data/types'

export interface TaskListCardProps {
  task: Task
  /** Used to find the task's project, and as the options of the project popover. */
  workspaces: readonly Workspace[]
  /** Turns off editing. Delete is the only swipe action. */
  deleteOnly?: boolean
  readOnly?: boolean
  /** Lets a read-only card still change its date. */
  allowDateEditing?: boolean
  showWorkspace?: boolean
  showSubtasksSwipeAction?: boolean
  /** "aiSuggestion" shows a suggested task, which the user can select before it is created. */
  variant?: 'default' | 'aiSuggestion'
  aiSuggestionSelected?: boolean
  onToggleAiSuggestion?: () => void
  /** A promise keeps the task checked until it settles. */
  onToggleTask: (task: Task) => void | Promise<unknown>
  onDeleteTask: (taskId: string) => void
  /** The handler decides whether this changes the scheduled date or the deadline. */
  onUpdateTaskDate: (task: Task, date: Date, hasTime: boolean) => void
  /** `workspace` is null for “no project”. */
  onUpdateTaskWorkspace: (task: Task, workspace: Workspace | null) => void
  onUpdateTaskPriority: (task: Task, priority: TaskPriority) => void
  /** `member` is null for nobody. If not set, the assignee can't be changed. */
  onUpdateTaskAssignee?: (task: Task, member: WorkspaceMember | null) => void
  /** If not set, the title isn't a button. */
  onOpenTask?: (task: Task) => void
  /** If not set, the row has no AI action. */
  onHelpTask?: (task: Task) => void
  onOpenHelpRun?: (task: Task, helpRunId: string) => void
}
