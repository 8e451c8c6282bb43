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

/** An invitation that nobody has accepted yet; one by link has no e-mail. */
export interface ShareAccessInvite {
  id: string
  email: string | null
  role: ShareRole
  status: string
  inviteUrl: string | null
  expiresAt: string | null
}

/** Who may use a shared note or project. */
export interface ShareAccess {
  members: readonly ShareMember[]
  /** The reply had a list of members, and all of it could be read. */
  membersKnown: boolean
  invites: readonly ShareAccessInvite[]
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
