import type {AiAgent, UserSummary, Workspace, WorkspaceMember} from '@/data/types'
import {i18n, type TranslationKey} from '@/i18n/i18n'

export type AssigneePerson = Partial<Omit<UserSummary, 'id'>>

const NO_MEMBERS: readonly WorkspaceMember[] = []

/** Returns the people whom a task can be assigned to: all members, or none if the user is the only one. */
export const getTaskAssigneePeopleMembers = (
  members: readonly WorkspaceMember[],
  currentUserId: string | null | undefined,
): readonly WorkspaceMember[] =>
  members.some(({userId}) => userId !== currentUserId) ? members : NO_MEMBERS

/**
 * Returns null for an assignee who has left the workspace. If its members are unknown, any assignee is
 * kept.
 */
export const getListedAssigneeId = (
  assigneeId: string | null,
  workspace: Workspace | null,
): string | null =>
  workspace?.members && !workspace.members.some(({userId}) => userId === assigneeId)
    ? null
    : assigneeId

/** Returns whether an unassigned task shows the agent icon: when it can only be assigned to agents. */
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

/** Returns a person's display name: the name, else the email address, else `fallback`. */
export function getPersonName(user: AssigneePerson | null | undefined, fallback?: string): string {
  const fullName = [user?.firstName, user?.lastName].filter(Boolean).join(' ')
  return user?.name || fullName || user?.email || fallback || i18n.t('roles.member')
}

/** Returns the initials of the first two words. */
export const getInitials = (name: string): string =>
  name
    .split(/\s+/)
    .filter(word => word !== '')
    .slice(0, 2)
    // `Array.from` keeps emoji and other surrogate pairs whole.
    .map(word => Array.from(word)[0])
    .join('')
    .toUpperCase()

/** Returns the translated role; an unknown role is returned unchanged. */
export function getRoleLabel(role: WorkspaceMember['role']): string | null {
  const key = role ? ROLE_KEYS[role] : undefined
  return key ? i18n.t(key) : role || null
}

const ROLE_KEYS: Readonly<Record<string, TranslationKey>> = {
  owner: 'roles.owner',
  editor: 'roles.editor',
  viewer: 'roles.viewer',
}
