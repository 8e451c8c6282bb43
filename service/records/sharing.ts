/** Sharing of workspaces and notes: members, roles, and invitations by link or mail. */
import {getAccountRegion} from '../accounts/profile'
import {normalizeEmail, requireValidEmail} from '../accounts/sessions'
import {randomToken, hashToken} from '../accounts/tokens'
import {enforceRateLimit} from '../rateLimits'
import type {RequestContext, ServiceModule, ServiceLocale, ServiceContext} from '../types'
import {objectOrEmpty, stringOrEmpty} from '../payload'
import {hasPermission, requirePermission, type Role, getRecordRole} from './access'
import {localizedError} from './localizedErrors'
import {findRecord, type StoredRecord} from './table'
import {DAY, toIsoString} from './time'
import {findPerson} from './recordSerializers'

const INVITE_LIFETIME_MS = 14 * DAY

/** What differs between shared workspaces and shared notes. */
export interface SharedResource {
  kind: 'workspace' | 'note'
  /** "/workspace-sharing", "/note-sharing" */
  base: string
  /** The name for members in paths and replies. */
  people: 'members' | 'collaborators'
  notFound: 'projectNotFound' | 'notFound'
  list: (context: Pick<ServiceContext, 'db'>, record: StoredRecord) => readonly string[]
  add: (context: ServiceContext, record: StoredRecord, userId: string, role: Role) => void
  remove: (context: ServiceContext, record: StoredRecord, userId: string) => void
  changeRole: (context: ServiceContext, record: StoredRecord, userId: string, role: Role) => void
  mails: Record<ServiceLocale, (name: string) => {subject: string; text: string}>
}

const getResourceName = ({fields}: StoredRecord) => stringOrEmpty(fields.name ?? fields.title)

const parseRole = (value: unknown) => (value === 'editor' ? 'editor' : 'viewer')

const serializeInvite = (row: Record<string, unknown>, now: number) => ({
  id: row.id,
  email: row.email,
  role: row.role,
  status:
    row.status === 'pending' && (row.expiresAt as string) < toIsoString(now)
      ? 'expired'
      : row.status,
  expiresAt: row.expiresAt,
})

/** Creates the routes for sharing workspaces or notes. */
export function createSharingRoutes(resource: SharedResource): ServiceModule {
  function requireMember(context: RequestContext) {
    const record = findRecord(context.db, resource.kind, context.params.resourceId!)
    if (!record || !hasPermission(context, 'see', record) || record.deletedAt !== null) {
      throw localizedError(context, 404, resource.notFound)
    }
    return record
  }

  function requireManager(context: RequestContext) {
    const record = requireMember(context)
    requirePermission(context, 'share', record)
    return record
  }

  function getAccess(context: RequestContext) {
    const {db, now} = context
    const record = requireMember(context)
    const canEdit = hasPermission(context, 'edit', record)
    return {
      [resource.people]: resource.list(context, record).map(userId => {
        const user = findPerson(db, userId)
        return {
          id: userId,
          userId,
          role: getRecordRole(db, record, userId),
          name: user?.name,
          email: user?.email,
          avatarUrl: user?.avatarUrl,
          isActive: true,
          removedAt: null,
          user,
        }
      }),
      invites: db
        .prepare('SELECT * FROM workspace_invites WHERE workspaceId = ? ORDER BY expiresAt, id')
        .all(record.id)
        .map(row => serializeInvite(row, now())),
      role: getRecordRole(db, record, context.userId),
      capabilities: {
        canManageMembers: hasPermission(context, 'share', record),
        canCreateTask: canEdit,
        canEditTasks: canEdit,
        canDeleteTasks: canEdit,
        canCreateNote: canEdit,
        canEditNotes: canEdit,
      },
    }
  }

  function invite(context: RequestContext) {
    const {db, newId, randomBytes, now, options} = context
    const record = requireManager(context)
    const body = objectOrEmpty(context.request.body)
    const email = normalizeEmail(body.email)
    if (email) requireValidEmail(context, email)
    const token = randomToken(randomBytes)
    const row = {
      id: newId(),
      workspaceId: record.id,
      email: email || null,
      role: parseRole(body.role),
      status: 'pending',
      expiresAt: toIsoString(now() + INVITE_LIFETIME_MS),
    }
    db.prepare(
      `INSERT INTO workspace_invites
        (id, kind, workspaceId, digest, email, role, status, expiresAt)
        VALUES (?, ?, ?, ?, ?, ?, ?, ?)`,
    ).run(
      row.id,
      resource.kind,
      record.id,
      hashToken(token),
      row.email,
      row.role,
      row.status,
      row.expiresAt,
    )
    const inviteUrl = `${options.webOrigin ?? options.origin}/invite/${token}`
    if (email) {
      enforceRateLimit(context, 'mail', email)
      const invited = db.prepare('SELECT id FROM users WHERE email = ?').get(email)
      const locale = invited ? getAccountRegion(db, invited.id as string).locale : context.locale
      const {subject, text} = resource.mails[locale](getResourceName(record))
      context.mail({to: email, subject, text: `${text}\n${inviteUrl}`, link: inviteUrl})
    }
    return {status: 201, body: {invite: serializeInvite(row, now()), inviteUrl}}
  }

  function findInvite(context: RequestContext) {
    const {db, params, now} = context
    const row = db
      .prepare('SELECT * FROM workspace_invites WHERE digest = ? AND kind = ?')
      .get(hashToken(params.token!), resource.kind)
    const record = row && findRecord(db, resource.kind, row.workspaceId as string)
    if (!row || !record || record.deletedAt !== null) {
      throw localizedError(context, 404, 'inviteNotFound')
    }
    return {
      record,
      reply: {
        ...serializeInvite(row, now()),
        [`${resource.kind}Id`]: record.id,
        [resource.kind]: {id: record.id, name: getResourceName(record)},
      } as ReturnType<typeof serializeInvite>,
    }
  }

  /**
   * Returns whether the user was removed after the invitation was created. The link still works for others.
   */
  function wasRemovedSince({db, userId}: RequestContext, resourceId: string, expiresAt: unknown) {
    const issuedAt = toIsoString(Date.parse(stringOrEmpty(expiresAt)) - INVITE_LIFETIME_MS)
    const later =
      'SELECT 1 FROM removed_people WHERE workspaceId = ? AND userId = ? AND removedAt > ?'
    return db.prepare(later).get(resourceId, userId, issuedAt) !== undefined
  }

  function acceptInvite(context: RequestContext) {
    const {db, userId} = context
    const {record, reply} = findInvite(context)
    if (hasPermission(context, 'see', record)) throw localizedError(context, 409, 'alreadyMember')
    if (reply.status !== 'pending' || wasRemovedSince(context, record.id, reply.expiresAt)) {
      throw localizedError(context, 410, 'inviteNotFound')
    }
    // An invitation by mail is for one person, a link for everybody who has it.
    if (reply.email !== null) {
      db.prepare(`UPDATE workspace_invites SET status = 'accepted' WHERE id = ?`).run(
        reply.id as string,
      )
    }
    resource.add(context, record, userId, reply.role as Role)
    return {...reply, status: 'accepted'}
  }

  const access = `${resource.base}/access/:resourceId`
  const person = `${access}/${resource.people}/:memberId`
  return {
    routes: [
      {method: 'GET', path: access, handle: getAccess},
      {method: 'POST', path: `${access}/invites`, handle: invite},
      {
        method: 'DELETE',
        path: `${access}/invites/:inviteId`,
        handle(context) {
          const {id} = requireManager(context)
          context.db
            .prepare(
              `UPDATE workspace_invites SET status = 'revoked' WHERE id = ? AND workspaceId = ?`,
            )
            .run(context.params.inviteId!, id)
        },
      },
      {
        method: 'PATCH',
        path: person,
        handle(context) {
          const record = requireManager(context)
          const role = parseRole(objectOrEmpty(context.request.body).role)
          resource.changeRole(context, record, context.params.memberId!, role)
        },
      },
      {
        method: 'DELETE',
        path: person,
        handle(context) {
          const record = requireManager(context)
          const memberId = context.params.memberId!
          const role = getRecordRole(context.db, record, memberId)
          if (role === 'owner') throw localizedError(context, 403, 'ownerOnly')
          if (!role) return
          resource.remove(context, record, memberId)
          context.db
            .prepare('INSERT OR REPLACE INTO removed_people VALUES (?, ?, ?)')
            .run(record.id, memberId, toIsoString(context.now()))
        },
      },
      {
        method: 'GET',
        path: `${resource.base}/invites/:token`,
        isPublic: true,
        handle: context => findInvite(context).reply,
      },
      {method: 'POST', path: `${resource.base}/invites/:token/accept`, handle: acceptInvite},
    ],
  }
}
