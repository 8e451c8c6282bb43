import {
  type Fields,
  findListField,
  findFirstText,
  objectOrEmpty,
  readEach,
} from '@/data/replyFields'

export type ShareRole = 'owner' | 'admin' | 'editor' | 'viewer'

export interface ShareMember {
  id: string
  userId: string
  role: ShareRole
  name: string
  email: string | null
  avatarUrl: string | null
  color: string | null
}

/** An invitation to a note or workspace. One by link has no email. */
export interface ShareAccessInvite {
  id: string
  email: string | null
  role: ShareRole
  status: string
  inviteUrl: string | null
  expiresAt: string | null
}

/** Who has access to a shared note or workspace. */
export interface ShareAccess {
  members: readonly ShareMember[]
  /** Whether the reply had a list of members without invalid entries. */
  membersKnown: boolean
  invites: readonly ShareAccessInvite[]
  /** Whether the reply had a list of invitations. */
  invitesKnown: boolean
  /** The signed-in user's own role. */
  role: ShareRole | null
  capabilities: Partial<
    Record<
      | 'canManageMembers'
      | 'canCreateTask'
      | 'canEditTasks'
      | 'canDeleteTasks'
      | 'canCreateNote'
      | 'canEditNotes',
      boolean
    >
  >
}

// Parsing the service's replies, whose format varies

const ROLES: readonly unknown[] = ['owner', 'admin', 'editor', 'viewer'] satisfies ShareRole[]
const CAPABILITIES = [
  'canManageMembers',
  'canCreateTask',
  'canEditTasks',
  'canDeleteTasks',
  'canCreateNote',
  'canEditNotes',
] as const

export const normalizeShareRole = (value: unknown): ShareRole | null =>
  ROLES.includes(value) ? (value as ShareRole) : null

const hasLeft = ({isActive, removedAt}: Fields) => isActive === false || Boolean(removedAt)

/** Returns null for a member who has left, and for an entry without a user ID. */
export function normalizeShareMember(value: unknown, fallbackName = 'Member'): ShareMember | null {
  const entry = objectOrEmpty(value)
  const user = objectOrEmpty(entry.user)
  const userId = findFirstText(entry.userId, user.id)
  if (userId === null || hasLeft(entry)) return null
  return {
    id: findFirstText(entry.id) ?? userId,
    userId,
    role: normalizeShareRole(entry.role) ?? 'viewer',
    name: findFirstText(entry.name, user.name, entry.email, user.email) ?? fallbackName,
    email: findFirstText(entry.email, user.email),
    avatarUrl: findFirstText(entry.avatarUrl, user.avatarUrl),
    color: findFirstText(entry.color),
  }
}

/** Accepts an invitation, or `{invite, inviteUrl}` with the invitation inside. */
export function normalizeShareInvite(value: unknown): ShareAccessInvite | null {
  const reply = objectOrEmpty(value)
  const nested = objectOrEmpty(reply.invite)
  const invite = Object.keys(nested).length > 0 ? nested : reply
  const id = findFirstText(invite.id)
  if (id === null) return null
  return {
    id,
    email: findFirstText(invite.email),
    role: normalizeShareRole(invite.role) ?? 'viewer',
    status: findFirstText(invite.status) ?? 'pending',
    inviteUrl: findFirstText(reply.inviteUrl, invite.inviteUrl),
    expiresAt: findFirstText(invite.expiresAt),
  }
}

function normalizeMembers(entries: readonly unknown[], fallbackName: string) {
  const members = new Map<string, ShareMember>()
  let membersKnown = true
  for (const entry of entries) {
    if (hasLeft(objectOrEmpty(entry))) continue
    const member = normalizeShareMember(entry, fallbackName)
    if (member) members.set(member.userId, member)
    if (!member || !normalizeShareRole(objectOrEmpty(entry).role)) membersKnown = false
  }
  return {members: [...members.values()], membersKnown}
}

export function normalizeShareAccess(value: unknown, fallbackName = 'Member'): ShareAccess {
  const reply = objectOrEmpty(value)
  const data = objectOrEmpty(reply.data)
  const access: Fields = {
    ...reply,
    ...data,
    ...objectOrEmpty(data.access),
    ...objectOrEmpty(reply.access),
  }
  const entries = findListField(access, ['collaborators', 'members'])
  const capabilities = objectOrEmpty(access.capabilities)
  return {
    ...(entries ? normalizeMembers(entries, fallbackName) : {members: [], membersKnown: false}),
    invites: readEach(access.invites, normalizeShareInvite),
    invitesKnown: Array.isArray(access.invites),
    role: normalizeShareRole(access.role),
    capabilities: Object.fromEntries(
      CAPABILITIES.filter(name => typeof capabilities[name] === 'boolean').map(name => [
        name,
        capabilities[name],
      ]),
    ),
  }
}
