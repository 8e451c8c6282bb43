import type {AiAgent, WorkspaceMember} from '@/data/types'

const NOBODY: readonly WorkspaceMember[] = []

/** Whom a task can be given to: everybody of the project, as long as the user isn't alone there. */
export const getTaskAssigneePeopleMembers = (
  members: readonly WorkspaceMember[],
  currentUserId: string | null | undefined,
): readonly WorkspaceMember[] =>
  members.some(({userId}) => userId !== currentUserId) ? members : NOBODY

/** An unassigned task shows agents instead of a person when only agents can take it. */
export const shouldUseAgentAssigneeAddIcon = ({
  agents,
  currentUserId,
  members,
}: {
  agents?: readonly AiAgent[]
  currentUserId?: string | null
  members: readonly WorkspaceMember[]
}): boolean =>
  agents !== undefined &&
  agents.length > 0 &&
  getTaskAssigneePeopleMembers(members, currentUserId).length === 0
