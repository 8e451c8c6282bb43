/** Who belongs to a project. */
import type {ServiceModule, ServiceContext} from '../types'
import {memberIds, type Role} from './access'
import {pushAccessChanges} from './changes'
import {createSharing, type SharedResource} from './sharing'
import {findRecord, recordsInWorkspace} from './table'
import {cancelUnauthorizedHelpRuns} from './taskHelp'
import {cancelUnauthorizedTaskRuns} from './taskRuns'
import {isoOf} from './time'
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

/** The project and its notes name their members, so everybody in it hears of the change. */
function touchWorkspace(tools: ServiceContext, workspaceId: string) {
  updateRecord(tools, findRecord(tools.db, 'workspace', workspaceId)!, {})
  const notes = recordsInWorkspace(tools.db, workspaceId).filter(({kind}) => kind === 'note')
  if (notes.length === 0) return
  for (const userId of memberIds(tools.db, workspaceId)) pushAccessChanges(tools, userId, notes)
}

function addMember(tools: ServiceContext, workspaceId: string, userId: string, role: Role) {
  tools.db
    .prepare(
      'INSERT OR IGNORE INTO workspace_members (workspaceId, userId, role, joinedAt) VALUES (?, ?, ?, ?)',
    )
    .run(workspaceId, userId, role, isoOf(tools.now()))
  touchWorkspace(tools, workspaceId)
  pushAccessChanges(tools, userId, recordsInWorkspace(tools.db, workspaceId))
}

export function removeMember(tools: ServiceContext, workspaceId: string, userId: string) {
  tools.db
    .prepare('DELETE FROM workspace_members WHERE workspaceId = ? AND userId = ?')
    .run(workspaceId, userId)
  cancelUnauthorizedRuns(tools, userId)
  touchWorkspace(tools, workspaceId)
  pushAccessChanges(tools, userId, recordsInWorkspace(tools.db, workspaceId))
}

function cancelUnauthorizedRuns(tools: ServiceContext, userId: string) {
  cancelUnauthorizedTaskRuns(tools, userId)
  cancelUnauthorizedHelpRuns(tools, userId)
}

/** The owner stays what they are. */
export function changeRole(
  tools: ServiceContext,
  workspaceId: string,
  memberId: string,
  role: Role,
) {
  tools.db
    .prepare(
      `UPDATE workspace_members SET role = ?
        WHERE workspaceId = ? AND userId = ? AND role <> 'owner'`,
    )
    .run(role, workspaceId, memberId)
  cancelUnauthorizedRuns(tools, memberId)
  touchWorkspace(tools, workspaceId)
}

export const members: ServiceModule = {
  // Both serve shared notes as well, whose id then stands as `workspaceId`.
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
    const columns = db.prepare("SELECT name FROM pragma_table_info('workspace_invites')").all()
    if (columns.some(({name}) => name === 'kind')) return
    db.exec(`
      ALTER TABLE workspace_invites ADD COLUMN kind TEXT;
      UPDATE workspace_invites SET kind = CASE
        WHEN workspaceId IN (SELECT id FROM records WHERE kind = 'note') THEN 'note'
        ELSE 'workspace' END;
    `)
  },
  ...createSharing({
    kind: 'workspace',
    base: '/workspace-sharing',
    people: 'members',
    notFound: 'projectNotFound',
    list: ({db}, {id}) => memberIds(db, id),
    add: (tools, {id}, userId, role) => addMember(tools, id, userId, role),
    remove: (tools, {id}, userId) => removeMember(tools, id, userId),
    changeRole: (tools, {id}, userId, role) => changeRole(tools, id, userId, role),
    mails: inviteMails,
  }),
}
