import {getHttpStatus} from '@/auth/api/errors'
import type {ApiFetch} from '@/auth/types'
import {type Fields, objectOrEmpty, findFirstText} from '@/data/replyFields'
import {safeDate} from '@/i18n/dates'
import type {ShareKind} from './shareApi'

/** An invitation that was opened by its link. */
export interface ShareInvite {
  token: string
  status: 'pending' | 'accepted' | 'revoked' | 'expired' | 'unknown'
  role: 'editor' | 'viewer' | 'commenter' | null
  resource: {id: string | null; kind: ShareKind | null; title: string | null}
}

const oneOf = <Value extends string>(value: unknown, known: readonly Value[]): Value | null =>
  known.find(one => one === value) ?? null

function statusOf({status, expiresAt}: Fields, now: number): ShareInvite['status'] {
  const end = oneOf(status, ['accepted', 'revoked', 'expired'])
  if (end) return end
  const expiry = typeof expiresAt === 'string' ? safeDate(expiresAt) : null
  if (expiry && expiry.getTime() < now) return 'expired'
  return status === 'pending' ? 'pending' : 'unknown'
}

/** Parses an invitation, which replies nest at different levels. */
export function normalizeShareInvite(
  value: unknown,
  token: string,
  kind: ShareKind,
  now = Date.now(),
): ShareInvite {
  const reply = objectOrEmpty(value)
  const data = objectOrEmpty(reply.data)
  const inner = [data.invite, reply.invite]
    .map(objectOrEmpty)
    .find(one => Object.keys(one).length > 0)
  const invite: Fields = {...reply, ...data, ...inner}
  const resource = objectOrEmpty(invite.resource)
  const named = objectOrEmpty(invite[kind])
  return {
    token,
    status: statusOf(invite, now),
    role: oneOf(invite.role, ['editor', 'viewer', 'commenter']),
    resource: {
      id: findFirstText(resource.id, named.id, invite[`${kind}Id`], invite.resourceId),
      kind,
      title: findFirstText(
        resource.title,
        resource.name,
        named.title,
        named.name,
        invite.resourceTitle,
      ),
    },
  }
}

const invitePath = (kind: ShareKind, token: string) =>
  `/${kind}-sharing/invites/${encodeURIComponent(token)}`

/**
 * Loads the invitation of a link. The link doesn't say whether it is for a workspace or a note, so this requests both
 * in this order.
 */
export async function getShareInvite(apiFetch: ApiFetch, token: string): Promise<ShareInvite> {
  const read = async (kind: ShareKind) => {
    const reply = await apiFetch(invitePath(kind, token), {preserveSessionOnUnauthorized: true})
    return normalizeShareInvite(reply, token, kind)
  }
  try {
    return await read('workspace')
  } catch (error) {
    // Without a response there is no connection, so the second request would fail as well.
    if (getHttpStatus(error) === undefined) throw error
    return read('note')
  }
}

export async function acceptShareInvite(
  apiFetch: ApiFetch,
  {token, resource: {kind}}: ShareInvite,
): Promise<ShareInvite> {
  if (!kind) throw new Error('Invitation resource type is missing')
  const reply = await apiFetch(`${invitePath(kind, token)}/accept`, {
    method: 'POST',
    preserveSessionOnUnauthorized: true,
  })
  return normalizeShareInvite(reply, token, kind)
}

/**
 * Returns the route of an invite link. The router decodes the token, which may contain "/", so this encodes it again.
 */
export const getInviteRoute = (path: string, token: string) =>
  `/${path.split('/')[1] || 'invite'}/${encodeURIComponent(token)}`

export const resourceRoute = ({resource}: ShareInvite) =>
  resource.kind === 'note' ? '/notes' : '/workspaces'
