import {ApiError, getUserFacingMessage} from '@/auth/api/errors'
import {sendOnce, type UnansweredWrites} from '@/auth/api/sendOnce'
import type {ApiFetch} from '@/auth/types'
import {noteEditorCopy} from '../copy'
import {sharingCopy} from './copy'
import {
  normalizeShareAccess,
  normalizeShareInvite,
  type ShareAccessInvite,
  type ShareMember,
  type ShareRole,
} from './shareAccess'

export type ShareKind = 'note' | 'workspace'

export type InvitedRole = Extract<ShareRole, 'editor' | 'viewer'>

/** The path segment for people: notes have collaborators, workspaces have members. */
const PEOPLE = {note: 'collaborators', workspace: 'members'}

export const normalizeAccess = (reply: unknown) => normalizeShareAccess(reply, sharingCopy.member)

/** Returns a message for the user. An error without a response means that the connection failed. */
export const getErrorMessage = (error: unknown): string =>
  getUserFacingMessage(
    error,
    error instanceof ApiError ? sharingCopy.tryAgain : noteEditorCopy.checkConnection,
  )

export const isEmail = (text: string): boolean => /^[^\s@]+@[^\s@]+\.[^\s@]+$/.test(text)

/** Creates the requests that manage access to one note or workspace. */
export function createShareApi(apiFetch: ApiFetch, kind: ShareKind, resourceId: string) {
  const access = `/${kind}-sharing/access/${encodeURIComponent(resourceId)}`
  const person = ({userId}: ShareMember) =>
    `${access}/${PEOPLE[kind]}/${encodeURIComponent(userId)}`
  const unansweredWrites: UnansweredWrites = new Map()
  return {
    load: async () =>
      normalizeAccess(await apiFetch(access, {preserveSessionOnUnauthorized: true})),
    /** Without an email, this creates a link that anybody can use. */
    invite: async (role: InvitedRole, email: string): Promise<ShareAccessInvite | null> =>
      normalizeShareInvite(
        await sendOnce(apiFetch, {unansweredWrites})(`${access}/invites`, {
          method: 'POST',
          body: JSON.stringify({role, email: email || undefined}),
        }),
      ),
    setRole: (member: ShareMember, role: InvitedRole) =>
      apiFetch(person(member), {method: 'PATCH', body: JSON.stringify({role})}),
    remove: (member: ShareMember) =>
      sendOnce(apiFetch, {
        async findResult(read) {
          const {members, membersKnown} = normalizeAccess(await read(access))
          if (!membersKnown) throw new TypeError('The reply holds no members')
          return members.every(({userId}) => userId !== member.userId)
        },
      })(person(member), {method: 'DELETE'}),
    revoke({id}: ShareAccessInvite) {
      // Clear the idempotency keys, so that the same person can be invited again.
      unansweredWrites.clear()
      return sendOnce(apiFetch, {
        async findResult(read) {
          const {invites, invitesKnown} = normalizeAccess(await read(access))
          if (!invitesKnown) throw new TypeError('The reply holds no invitations')
          return invites.every(invite => invite.id !== id || invite.status !== 'pending')
        },
      })(`${access}/invites/${encodeURIComponent(id)}`, {method: 'DELETE'})
    },
  }
}

export type ShareApi = ReturnType<typeof createShareApi>
