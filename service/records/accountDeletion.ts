/** The end of an account. What it shared stays with the others; everything else of it goes for good. */
import type {Context, Family} from '../types'
import {bodyOf} from '../wire'
import {removeMember} from './members'
import {refusal} from './refusals'

/** Whoever has the most say in the project without this account. */
function heirOf({db, userId}: Context, workspaceId: string) {
  const heir = db
    .prepare(
      `SELECT userId FROM workspace_members WHERE workspaceId = ? AND userId <> ?
        ORDER BY CASE role WHEN 'owner' THEN 0 WHEN 'admin' THEN 1 WHEN 'editor' THEN 2 ELSE 3 END,
          joinedAt, userId`,
    )
    .get(workspaceId, userId)
  return heir?.userId as string | undefined
}

function handOver(context: Context, workspaceId: string, heir: string) {
  const {db, userId} = context
  db.prepare('UPDATE records SET ownerId = ? WHERE workspaceId = ? AND ownerId = ?').run(
    heir,
    workspaceId,
    userId,
  )
  db.prepare(
    `UPDATE workspace_members SET role = 'owner' WHERE workspaceId = ? AND userId = ?`,
  ).run(workspaceId, heir)
  removeMember(context, workspaceId, userId)
}

function deleteAccount(context: Context) {
  const {db, userId, endConnections} = context
  if (bodyOf(context.request.body).confirmation !== 'DELETE_ACCOUNT') {
    throw refusal(context, 400, 'invalid', 'confirmation')
  }
  // Records that it left behind in a project that it is no longer in belong to that project, too.
  const projects = db
    .prepare(
      `SELECT workspaceId FROM workspace_members WHERE userId = :userId
        UNION SELECT workspaceId FROM records WHERE ownerId = :userId AND workspaceId IS NOT NULL`,
    )
    .all({userId})
  for (const project of projects) {
    const workspaceId = project.workspaceId as string
    const heir = heirOf(context, workspaceId)
    if (heir !== undefined) {
      handOver(context, workspaceId, heir)
      continue
    }
    for (const table of ['records', 'workspace_invites', 'ai_agent_workspaces']) {
      db.prepare(`DELETE FROM ${table} WHERE workspaceId = ?`).run(workspaceId)
    }
  }
  for (const {id} of db.prepare('SELECT id FROM device_sessions WHERE userId = ?').all(userId)) {
    endConnections(id as string)
  }
  db.prepare('DELETE FROM answered_writes WHERE userId = ?').run(userId)
  db.prepare(
    'DELETE FROM workspace_invites WHERE email = (SELECT email FROM users WHERE id = ?)',
  ).run(userId)
  db.prepare('DELETE FROM users WHERE id = ?').run(userId)
}

export const accountDeletion: Family = {
  routes: [{method: 'DELETE', path: '/account', handle: deleteAccount}],
}
