/** Routes for inviting, changing and removing the members of workspaces. */
import type {DatabaseSync} from 'node:sqlite'
import type {ServiceModule, ServiceContext} from '../types'
import {getMemberIds, type Role} from './access'
import {pushAccessChanges} from './changes'
import {createSharingRoutes, type SharedResource} from './sharing'
import {findRecord, listWorkspaceRecords} from './table'
import {cancelUnauthorizedHelpRuns} from './taskHelp'
import {cancelUnauthorizedTaskRuns} from './taskRuns'
import {toIsoString} from './time'
import {updateRecord} from './write'

const inviteMails: SharedResource['mails'] = {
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

/** Sends the workspace and its notes to all members, since these records contain the list of members. */
function touchWorkspace(context: ServiceContext, workspaceId: string) {
  updateRecord(context, findRecord(context.db, 'workspace', workspaceId)!, {})
  const notes = listWorkspaceRecords(context.db, workspaceId).filter(({kind}) => kind === 'note')
  if (notes.length === 0) return
  for (const userId of getMemberIds(context.db, workspaceId))
    pushAccessChanges(context, userId, notes)
}

function addMember(context: ServiceContext, workspaceId: string, userId: string, role: Role) {
  context.db
    .prepare(
      'INSERT OR IGNORE INTO workspace_members (workspaceId, userId, role, joinedAt) VALUES (?, ?, ?, ?)',
    )
    .run(workspaceId, userId, role, toIsoString(context.now()))
  touchWorkspace(context, workspaceId)
  pushAccessChanges(context, userId, listWorkspaceRecords(context.db, workspaceId))
}

/**
 * Gives what former members created to the workspace's owner. Otherwise it would move to their own records when
 * somebody takes it out of the workspace.
 */
const transferRecordsOfFormerMembers = (db: DatabaseSync) =>
  db.exec(`
    UPDATE records SET ownerId = owners.userId FROM workspace_members AS owners
      WHERE owners.workspaceId = records.workspaceId AND owners.role = 'owner'
        AND ownerId NOT IN
          (SELECT userId FROM workspace_members WHERE workspaceId = records.workspaceId);
  `)

export function removeMember(context: ServiceContext, workspaceId: string, userId: string) {
  context.db
    .prepare('DELETE FROM workspace_members WHERE workspaceId = ? AND userId = ?')
    .run(workspaceId, userId)
  transferRecordsOfFormerMembers(context.db)
  cancelUnauthorizedRuns(context, userId)
  touchWorkspace(context, workspaceId)
  pushAccessChanges(context, userId, listWorkspaceRecords(context.db, workspaceId))
}

function cancelUnauthorizedRuns(context: ServiceContext, userId: string) {
  cancelUnauthorizedTaskRuns(context, userId)
  cancelUnauthorizedHelpRuns(context, userId)
}

/** Changes a member's role. The owner's role can't be changed. */
export function changeRole(
  context: ServiceContext,
  workspaceId: string,
  memberId: string,
  role: Role,
) {
  context.db
    .prepare(
      `UPDATE workspace_members SET role = ?
        WHERE workspaceId = ? AND userId = ? AND role <> 'owner'`,
    )
    .run(role, workspaceId, memberId)
  cancelUnauthorizedRuns(context, memberId)
  touchWorkspace(context, workspaceId)
}

export const members: ServiceModule = {
  // Both tables also serve shared notes. `workspaceId` then contains the note's ID.
  schema: `
    CREATE TABLE IF NOT EXISTS workspace_invites (
      id TEXT PRIMARY KEY, workspaceId TEXT NOT NULL, digest TEXT NOT NULL UNIQUE,
      email TEXT, role TEXT NOT NULL, status TEXT NOT NULL, expiresAt TEXT NOT NULL
    );
    CREATE INDEX IF NOT EXISTS workspace_invites_by_workspace ON workspace_invites (workspaceId);
    CREATE TABLE IF NOT EXISTS removed_people (
      workspaceId TEXT NOT NULL, userId TEXT NOT NULL REFERENCES users (id) ON DELETE CASCADE,
      removedAt TEXT NOT NULL, PRIMARY KEY (workspaceId, userId)
    );
  `,
  upgrade(db) {
    transferRecordsOfFormerMembers(db)
    const columns = db.prepare("SELECT name FROM pragma_table_info('workspace_invites')").all()
    if (columns.some(({name}) => name === 'kind')) return
    db.exec(`
      ALTER TABLE workspace_invites ADD COLUMN kind TEXT;
      UPDATE workspace_invites SET kind = CASE
        WHEN workspaceId IN (SELECT id FROM records WHERE kind = 'note') THEN 'note'
        ELSE 'workspace' END;
    `)
  },
  ...createSharingRoutes({
    kind: 'workspace',
    base: '/workspace-sharing',
    people: 'members',
    notFound: 'projectNotFound',
    list: ({db}, {id}) => getMemberIds(db, id),
    add: (context, {id}, userId, role) => addMember(context, id, userId, role),
    remove: (context, {id}, userId) => removeMember(context, id, userId),
    changeRole: (context, {id}, userId, role) => changeRole(context, id, userId, role),
    mails: inviteMails,
  }),
}
