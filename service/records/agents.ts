import type {RequestContext, ServiceModule} from '../types'
import {objectOrEmpty, stringOrEmpty} from '../payload'
import {requireEditableWorkspace, getWorkspaceRole} from './access'
import {parseFields, text} from './fieldParsers'
import {localizedError} from './localizedErrors'
import {endRunsWithoutAgent} from './taskRuns'

const agentReaders = {name: text(200), instructions: text(50_000), avatar: text(2000)}

const LONGEST_DESCRIPTION = 140

/** What a list says of the agent: its first sentence, or as much of it as fits. */
function describe(instructions: string) {
  const [sentence = ''] = instructions.trim().split(/(?<=[.!?…])\s|\n/)
  return sentence.length > LONGEST_DESCRIPTION
    ? `${sentence.slice(0, LONGEST_DESCRIPTION).replace(/\s+\S*$/, '')}…`
    : sentence
}

const agentOf = ({id, name, instructions, avatar, createdAt}: Record<string, unknown>) => ({
  id,
  name,
  instructions,
  description: describe(stringOrEmpty(instructions)) || null,
  avatar,
  avatarUrl: null,
  workspaceId: null,
  createdAt,
})

function ownAgent({db, userId, params, locale}: RequestContext) {
  const row = db
    .prepare('SELECT * FROM ai_agents WHERE id = ? AND ownerId = ?')
    .get(params.id!, userId)
  if (!row) throw localizedError({locale}, 404, 'notFound')
  return row
}

function saveAgent(context: RequestContext, id: string, known: Record<string, unknown>) {
  const {db, userId, now} = context
  const {name, instructions, avatar} = {
    ...known,
    ...parseFields(context, objectOrEmpty(context.request.body), agentReaders),
  } as Record<string, unknown>
  if (typeof name !== 'string' || !name.trim()) throw localizedError(context, 400, 'titleMissing')
  db.prepare(
    `INSERT INTO ai_agents (id, ownerId, name, instructions, avatar, createdAt)
      VALUES (?, ?, ?, ?, ?, ?)
      ON CONFLICT (id) DO UPDATE SET
        name = excluded.name, instructions = excluded.instructions, avatar = excluded.avatar`,
  ).run(
    id,
    userId,
    name.trim(),
    stringOrEmpty(instructions),
    typeof avatar === 'string' ? avatar : null,
    new Date(now()).toISOString(),
  )
  return agentOf(db.prepare('SELECT * FROM ai_agents WHERE id = ?').get(id)!)
}

export const agents: ServiceModule = {
  schema: `
    CREATE TABLE IF NOT EXISTS ai_agents (
      id TEXT PRIMARY KEY, ownerId TEXT NOT NULL REFERENCES users (id) ON DELETE CASCADE,
      name TEXT NOT NULL, instructions TEXT NOT NULL, avatar TEXT, createdAt TEXT NOT NULL
    );
    CREATE INDEX IF NOT EXISTS ai_agents_by_owner ON ai_agents (ownerId);
    CREATE TABLE IF NOT EXISTS ai_agent_workspaces (
      agentId TEXT NOT NULL REFERENCES ai_agents (id) ON DELETE CASCADE,
      workspaceId TEXT NOT NULL,
      PRIMARY KEY (workspaceId, agentId)
    ) WITHOUT ROWID;
  `,
  routes: [
    {
      method: 'GET',
      path: '/ai-agents',
      handle: ({db, userId}) =>
        db
          .prepare('SELECT * FROM ai_agents WHERE ownerId = ? ORDER BY createdAt DESC, id')
          .all(userId)
          .map(agentOf),
    },
    {method: 'GET', path: '/ai-agents/:id', handle: context => agentOf(ownAgent(context))},
    {
      method: 'POST',
      path: '/ai-agents',
      handle: context => ({status: 201, body: saveAgent(context, context.newId(), {})}),
    },
    {
      method: 'PATCH',
      path: '/ai-agents/:id',
      handle: context => saveAgent(context, context.params.id!, ownAgent(context)),
    },
    {
      method: 'DELETE',
      path: '/ai-agents/:id',
      handle(context) {
        const {db, userId, params} = context
        db.prepare('DELETE FROM ai_agents WHERE id = ? AND ownerId = ?').run(params.id!, userId)
        endRunsWithoutAgent(context)
      },
    },
    {
      method: 'GET',
      path: '/ai-agents/workspaces/:workspaceId',
      handle(context) {
        const {db, userId, params} = context
        if (!getWorkspaceRole(db, params.workspaceId!, userId))
          throw localizedError(context, 404, 'projectNotFound')
        return db
          .prepare(
            `SELECT ai_agents.* FROM ai_agents JOIN ai_agent_workspaces ON agentId = id
              WHERE workspaceId = ? ORDER BY createdAt, id`,
          )
          .all(params.workspaceId!)
          .map(agent => ({...agentOf(agent), workspaceId: params.workspaceId}))
      },
    },
    {
      method: 'POST',
      path: '/ai-agents/:id/workspaces/:workspaceId',
      handle(context) {
        ownAgent(context)
        requireEditableWorkspace(context, context.params.workspaceId!)
        context.db
          .prepare('INSERT OR IGNORE INTO ai_agent_workspaces (agentId, workspaceId) VALUES (?, ?)')
          .run(context.params.id!, context.params.workspaceId!)
      },
    },
  ],
}
