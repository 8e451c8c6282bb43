import type {AiAgent, UserSummary, Workspace, WorkspaceMember} from '@/data/types'
import {i18n, type TranslationKey} from '@/i18n/i18n'

export type AssigneePerson = Partial<Omit<UserSummary, 'id'>>

const NOBODY: readonly WorkspaceMember[] = []

/** Whom a task can be given to: everybody of the project, as long as the user isn't alone there. */
export const getTaskAssigneePeopleMembers = (
  members: readonly WorkspaceMember[],
  currentUserId: string | null | undefined,
): readonly WorkspaceMember[] =>
  members.some(({userId}) => userId !== currentUserId) ? members : NOBODY

/** Null for a person whom the project lists no longer; a project without a list may have anybody. */
export const getListedAssigneeId = (
  assigneeId: string | null,
  workspace: Workspace | null,
): string | null =>
  workspace?.members && !workspace.members.some(({userId}) => userId === assigneeId)
    ? null
    : assigneeId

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

/** What a person is called where tasks are given out. */
export function getPersonName(user: AssigneePerson | null | undefined, fallback?: string): string {
  const fullName = [user?.firstName, user?.lastName].filter(Boolean).join(' ')
  return user?.name || fullName || user?.email || fallback || i18n.t('roles.member')
}

/** The first letters of the first two words. */
export const getInitials = (name: string): string =>
  name
    .split(/\s+/)
    .filter(word => word !== '')
    .slice(0, 2)
    // By characters, not by halves of one.
    .map(word => Array.from(word)[0])
    .join('')
    .toUpperCase()

/** A role that the app has no word for is named as it is. */
export function getRoleLabel(role: WorkspaceMember['role']): string | null {
  const key = role ? ROLE_KEYS[role] : undefined
  return key ? i18n.t(key) : role || null
}

const ROLE_KEYS: Readonly<Record<string, TranslationKey>> = {
  owner: 'roles.owner',
  editor: 'roles.editor',
  viewer: 'roles.viewer',
}
