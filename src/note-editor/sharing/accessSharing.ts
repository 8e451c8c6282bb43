import {ApiError} from '@/auth/api/errors'
import {createStore} from '@/platform/createStore'
import {sharingCopy} from './copy'
import type {ShareAccess, ShareAccessInvite, ShareMember} from './shareAccess'
import {getErrorMessage, type InvitedRole, isEmail, type ShareApi} from './shareApi'

interface AccessSharingState {
  role: InvitedRole
  email: string
  access: ShareAccess | null
  /** The last invitation created in this sheet. Its link is shown. */
  invite: ShareAccessInvite | null
  isLoading: boolean
  isCreating: boolean
  /** ID of the member or invitation that is being changed. */
  busyId: string | null
  notice: string | null
  error: string | null
}

/** The current user, and what is known about their permissions before the service has answered. */
export interface SharingUser {
  userId?: string
  ownerId?: string
  canManage?: boolean
  onAccessLoaded?: (access: ShareAccess) => void
  onAccessChanged?: (access: ShareAccess) => void
  onAccessFailed?: (error: unknown) => void
}

/** Returns whether the user can manage access. The service's answer has priority over the local record. */
export function canManageSharing(access: ShareAccess | null, owner: SharingUser): boolean {
  const {userId, ownerId, canManage} = owner
  const canManageMembers = access?.capabilities.canManageMembers
  if (canManageMembers !== undefined) return canManageMembers
  if (canManage) return true
  if (!userId) return false
  return (
    ownerId === userId ||
    access?.members.some(member => member.userId === userId && member.role === 'owner') === true
  )
}

const emptyForm = {role: 'editor', email: '', invite: null, notice: null, error: null} as const

/**
 * Manages access to one note or workspace. There are no optimistic updates: each change is sent first, and then the
 * access list is loaded again.
 */
export function createAccessSharing(
  api: ShareApi,
  getOwner: () => SharingUser,
  /** Resolves with a notice for the user. */
  shareInviteUrl: (url: string) => Promise<string>,
) {
  const {get, change, subscribe} = createStore<AccessSharingState>({
    ...emptyForm,
    access: null,
    isLoading: false,
    isCreating: false,
    busyId: null,
  })
  const canManage = () => canManageSharing(get().access, getOwner())

  let isOpen = false
  /** Incremented whenever the sheet opens. Results of actions from an earlier opening are ignored. */
  let opening = 0
  let latestLoad = 0
  let latestRefresh = 0

  async function load(): Promise<ShareAccess | null> {
    if (!isOpen) return null
    const number = ++latestLoad
    const isLatest = () => isOpen && number === latestLoad
    change({isLoading: true, error: null})
    try {
      const access = await api.load()
      if (!isLatest()) return null
      change({access, isLoading: false})
      getOwner().onAccessLoaded?.(access)
      return access
    } catch (error) {
      if (!isLatest()) return null
      change({isLoading: false, error: getErrorMessage(error)})
      getOwner().onAccessFailed?.(error)
      return null
    }
  }

  /**
   * Reloads the access list in the background, because somebody may have accepted an invitation. Stale responses and
   * errors are ignored.
   */
  async function refresh() {
    if (!isOpen || !get().access) return
    const number = ++latestRefresh
    const loadBefore = latestLoad
    const access = await api.load().catch(() => null)
    if (!access || !isOpen || number !== latestRefresh || loadBefore !== latestLoad) return
    change({access})
    getOwner().onAccessLoaded?.(access)
  }

  /** Runs `step` and shows the notice that it returns, or an error if it fails. */
  async function attempt(step: (isCurrent: () => boolean) => Promise<string>) {
    const begunIn = opening
    const isCurrent = () => isOpen && begunIn === opening
    change({error: null})
    try {
      const notice = await step(isCurrent)
      if (isCurrent()) change({notice})
    } catch (error) {
      if (!isCurrent()) return
      if (error instanceof ApiError && error.status === 403) {
        void load()
        // Show the error after `load` has started, because `load` clears it.
        change({error: sharingCopy.accessChanged})
      } else {
        change({error: getErrorMessage(error)})
      }
    }
  }

  async function reloadAfterChange() {
    const access = await load()
    if (access) getOwner().onAccessChanged?.(access)
  }

  async function changeAccess(
    id: string,
    request: () => Promise<unknown>,
    getNotice: () => string,
  ) {
    change({busyId: id})
    await attempt(async () => {
      await request()
      await reloadAfterChange()
      return getNotice()
    })
    change({busyId: null})
  }

  async function invite() {
    if (!canManage() || get().isCreating) return
    const {role, email: typed} = get()
    const email = typed.trim()
    if (email && !isEmail(email)) return change({error: sharingCopy.checkEmail})
    change({isCreating: true, notice: null})
    await attempt(async isCurrent => {
      const created = await api.invite(role, email)
      if (isCurrent()) {
        // An email typed in the meantime is for the next invitation.
        change({invite: created, ...(get().email === typed && {email: ''})})
      }
      await reloadAfterChange()
      return email ? sharingCopy.inviteSent : sharingCopy.linkCreated
    })
    change({isCreating: false})
  }

  return {
    get,
    subscribe,
    open() {
      isOpen = true
      opening += 1
      change(emptyForm)
      void load()
    },
    refresh,
    close() {
      isOpen = false
    },
    setRole: (role: InvitedRole) => change({role}),
    typeEmail: (email: string) => change({email}),
    invite,
    async shareLink() {
      const url = get().invite?.inviteUrl
      if (url) await attempt(() => shareInviteUrl(url))
    },
    /** Makes an editor a viewer, and anybody else an editor. */
    async switchRole(member: ShareMember) {
      if (!canManage() || member.role === 'owner') return
      const role = member.role === 'editor' ? 'viewer' : 'editor'
      await changeAccess(
        member.id,
        () => api.setRole(member, role),
        () => sharingCopy.roleUpdated,
      )
    },
    async remove(member: ShareMember) {
      if (!canManage() || member.role === 'owner') return
      await changeAccess(
        member.id,
        () => api.remove(member),
        () => sharingCopy.accessRevoked,
      )
    },
    async revoke(pending: ShareAccessInvite) {
      if (!canManage()) return
      await changeAccess(
        pending.id,
        () => api.revoke(pending),
        () => sharingCopy.inviteRevoked,
      )
    },
  }
}
