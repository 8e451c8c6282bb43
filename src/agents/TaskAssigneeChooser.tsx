import type {AiAgent, UserSummary, WorkspaceMember} from '@/data/types'

export interface TaskAssigneePopoverProps {
  members: readonly WorkspaceMember[]
  agents?: readonly AiAgent[]
  currentUserId?: string | null
  selectedAssigneeId?: string | null
  selectedAgentId?: string | null
  /** Null for nobody. */
  onChooseAssignee: (member: WorkspaceMember | null) => void
  onChooseAgent?: (agent: AiAgent) => void
}

export const TaskAssigneePopover = (_props: TaskAssigneePopoverProps) => null

export interface TaskAssigneeAvatarProps {
  user?: Omit<UserSummary, 'id'> | null
  /** Named when the person has no name and no address. */
  fallback?: string
  size?: number
}

export const TaskAssigneeAvatar = (_props: TaskAssigneeAvatarProps) => null

export interface TaskAssigneeAddIconProps {
  members: readonly WorkspaceMember[]
  agents?: readonly AiAgent[]
  currentUserId?: string | null
  color?: string
  size?: number
  strokeWidth?: number
  testID?: string
}

/** What stands where a task has nobody yet. */
export const TaskAssigneeAddIcon = (_props: TaskAssigneeAddIconProps) => null
