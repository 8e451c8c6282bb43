/** Who belongs to a project: members, their roles, and invitations by link or mail. */
import {randomToken, tokenDigest} from '../tokens'
import type {Context, Family, ServiceLocale, Tools} from '../types'
import {bodyOf} from '../wire'
import {memberIds, type Role, roleIn} from './access'
import {catchUp} from './changes'
import {refusal} from './refusals'
import {findRecord, recordsInWorkspace} from './table'
import {DAY, isoOf} from './time'
import {personOf} from './views'
import {updateRecord} from './write'

const INVITE_LIFETIME_MS = 14 * DAY

const inviteMails: Record<ServiceLocale, (name: string) => {subject: string; text: string}> = {
  ru: name => ({
    subject: `Вас пригласили в проект «${name}»`,
    text: 'Откройте ссылку, чтобы присоединиться:',
  }),
  en: name => ({
    subject: `You are invited to the project “${name}”`,
    text: 'Open this link to join:',
  }),
  es: name => ({
    subject: `Te han invitado al proyecto «${name}»`,
    text: 'Abre este enlace para unirte:',
  }),
}

/** The project shows its members, so everybody in it hears of the change. */
const touchWorkspace = (tools: Tools, workspaceId: string) =>
  updateRecord(tools, findRecord(tools.db, 'workspace', workspaceId)!, {})

function addMember(tools: Tools, workspaceId: string, userId: string, role: Role) {
  tools.db
    .prepare(
      'INSERT OR IGNORE INTO workspace_members (workspaceId, userId, role, joinedAt) VALUES (?, ?, ?, ?)',
    )
    .run(workspaceId, userId, role, isoOf(tools.now()))
  touchWorkspace(tools, workspaceId)
  catchUp(tools, userId, recordsInWorkspace(tools.db, workspaceId))
}

export function removeMember(tools: Tools, workspaceId: string, userId: string) {
  tools.db
    .prepare('DELETE FROM workspace_members WHERE workspaceId = ? AND userId = ?')
    .run(workspaceId, userId)
  touchWorkspace(tools, workspaceId)
  catchUp(tools, userId, recordsInWorkspace(tools.db, workspaceId))
}

/** The owner stays what they are. */
export function changeRole(tools: Tools, workspaceId: string, memberId: string, role: Role) {
  tools.db
    .prepare(
      `UPDATE workspace_members SET role = ?
        WHERE workspaceId = ? AND userId = ? AND role <> 'owner'`,
    )
    .run(role, workspaceId, memberId)
  touchWorkspace(tools, workspaceId)
}

const managers: readonly (Role | undefined)[] = ['owner', 'admin']

function requireMember(context: Context) {
  const id = context.params.workspaceId!
  const role = roleIn(context.db, id, context.userId)
  if (!role || findRecord(context.db, 'workspace', id)?.deletedAt !== null) {
    throw refusal(context, 404, 'projectNotFound')
  }
  return {id, role}
}

function requireManager(context: Context) {
  const member = requireMember(context)
  if (!managers.includes(member.role)) throw refusal(context, 403, 'ownerOnly')
  return member.id
}

const invitedRole = (value: unknown) => (value === 'editor' ? 'editor' : 'viewer')

const inviteOf = (row: Record<string, unknown>, now: number) => ({
  id: row.id,
  email: row.email,
  role: row.role,
  status:
    row.status === 'pending' && (row.expiresAt as string) < isoOf(now) ? 'expired' : row.status,
  expiresAt: row.expiresAt,
})

function accessOf(context: Context) {
  const {db, now} = context
  const {id, role} = requireMember(context)
  const canEdit = role !== 'viewer'
  return {
    members: memberIds(db, id).map(userId => {
      const user = personOf(db, userId)
      return {
        id: userId,
        userId,
        role: roleIn(db, id, userId),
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
      .all(id)
      .map(row => inviteOf(row, now())),
    role,
    capabilities: {
      canManageMembers: managers.includes(role),
      canCreateTask: canEdit,
      canEditTasks: canEdit,
      canDeleteTasks: canEdit,
      canCreateNote: canEdit,
      canEditNotes: canEdit,
    },
  }
}

function invite(context: Context) {
  const {db, newId, randomBytes, now, options} = context
  const workspaceId = requireManager(context)
  const body = bodyOf(context.request.body)
  const email = typeof body.email === 'string' ? body.email.trim().toLowerCase() : ''
  const token = randomToken(randomBytes)
  const row = {
    id: newId(),
    workspaceId,
    email: email || null,
    role: invitedRole(body.role),
    status: 'pending',
    expiresAt: isoOf(now() + INVITE_LIFETIME_MS),
  }
  db.prepare(
    `INSERT INTO workspace_invites (id, workspaceId, digest, email, role, status, expiresAt)
      VALUES (?, ?, ?, ?, ?, ?, ?)`,
  ).run(row.id, workspaceId, tokenDigest(token), row.email, row.role, row.status, row.expiresAt)
  const inviteUrl = `${options.webOrigin ?? options.origin}/invite/${token}`
  if (email) {
    const name = String(findRecord(db, 'workspace', workspaceId)!.fields.name)
    const {subject, text} = inviteMails[context.locale](name)
    context.mail({to: email, subject, text: `${text}\n${inviteUrl}`, link: inviteUrl})
  }
  return {status: 201, body: {invite: inviteOf(row, now()), inviteUrl}}
}

function findInvite(context: Context) {
  const {db, params, now} = context
  const row = db
    .prepare('SELECT * FROM workspace_invites WHERE digest = ?')
    .get(tokenDigest(params.token!))
  const workspace = row && findRecord(db, 'workspace', row.workspaceId as string)
  if (!row || !workspace || workspace.deletedAt !== null) {
    throw refusal(context, 404, 'inviteNotFound')
  }
  return {
    workspaceId: workspace.id,
    reply: {
      ...inviteOf(row, now()),
      workspaceId: workspace.id,
      workspace: {id: workspace.id, name: workspace.fields.name},
    },
  }
}

function acceptInvite(context: Context) {
  const {db, userId} = context
  const {workspaceId, reply} = findInvite(context)
  if (roleIn(db, workspaceId, userId)) throw refusal(context, 409, 'alreadyMember')
  if (reply.status !== 'pending') throw refusal(context, 410, 'inviteNotFound')
  // A link is for whoever holds it, an invitation by mail for one person.
  if (reply.email !== null) {
    db.prepare(`UPDATE workspace_invites SET status = 'accepted' WHERE id = ?`).run(
      reply.id as string,
    )
  }
  addMember(context, workspaceId, userId, reply.role as Role)
  return {...reply, status: 'accepted'}
}

const access = '/workspace-sharing/access/:workspaceId'

export const members: Family = {
  schema: `
    CREATE TABLE IF NOT EXISTS workspace_invites (
      id TEXT PRIMARY KEY, workspaceId TEXT NOT NULL, digest TEXT NOT NULL UNIQUE,
      email TEXT, role TEXT NOT NULL, status TEXT NOT NULL, expiresAt TEXT NOT NULL
    );
    CREATE INDEX IF NOT EXISTS workspace_invites_by_workspace ON workspace_invites (workspaceId);
  `,
  routes: [
    {method: 'GET', path: access, handle: accessOf},
    {method: 'POST', path: `${access}/invites`, handle: invite},
    {
      method: 'DELETE',
      path: `${access}/invites/:inviteId`,
      handle(context) {
        const workspaceId = requireManager(context)
        context.db
          .prepare(
            `UPDATE workspace_invites SET status = 'revoked' WHERE id = ? AND workspaceId = ?`,
          )
          .run(context.params.inviteId!, workspaceId)
      },
    },
    {
      method: 'PATCH',
      path: `${access}/members/:memberId`,
      handle(context) {
        const workspaceId = requireManager(context)
        const role = invitedRole(bodyOf(context.request.body).role)
        changeRole(context, workspaceId, context.params.memberId!, role)
      },
    },
    {
      method: 'DELETE',
      path: `${access}/members/:memberId`,
      handle(context) {
        const workspaceId = requireManager(context)
        const memberId = context.params.memberId!
        const role = roleIn(context.db, workspaceId, memberId)
        if (role === 'owner') throw refusal(context, 403, 'ownerOnly')
        if (role) removeMember(context, workspaceId, memberId)
      },
    },
    {
      method: 'GET',
      path: '/workspace-sharing/invites/:token',
      isPublic: true,
      handle: context => findInvite(context).reply,
    },
    {method: 'POST', path: '/workspace-sharing/invites/:token/accept', handle: acceptInvite},
  ],
}
