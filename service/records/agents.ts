/*
 * Stores the AI agents of each user and serves the routes that list, read, create, change and
 * delete them, and that attach them to workspaces. Creating and changing share one upsert, which
 * trusts its caller to have checked the id. Rows pass through one mapping on their way out, which
 * derives a short description from the instructions. Agents are private to their owner until they
 * are attached; then each member of that workspace can read them.
 */
import type {RequestContext, ServiceModule} from '../types'
import {objectOrEmpty, stringOrEmpty} from '../payload'
import {requireEditableWorkspace, getWorkspaceRole} from './access'
import {parseFields, text} from './fieldParsers'
import {localizedError} from './localizedErrors'
import {failRunsOfDeletedAgents} from './taskRuns'
import {toIsoString} from './time'

const agentParsers = {name: text(200), instructions: text(50_000), avatar: text(2000)}

/**
 * Counts the characters before the ellipsis, so a shortened text can have 141.
 */
const MAX_DESCRIPTION_LENGTH = 140

/** Returns the first sentence, shortened if necessary, for the list of agents. */
function summarizeInstructions(instructions: string) {
  // Splits at whitespace after a closing mark, or at a line break. The lookbehind keeps the mark:
  // "Be brief. Use lists." gives "Be brief.", while "v1.2" stays whole.
  const [sentence = ''] = instructions.trim().split(/(?<=[.!?…])\s|\n/)
  // Cuts at 140 characters, then drops the last, possibly broken word with the space before it. A
  // text without spaces is cut at exactly 140.
  return sentence.length > MAX_DESCRIPTION_LENGTH
    ? `${sentence.slice(0, MAX_DESCRIPTION_LENGTH).replace(/\s+\S*$/, '')}…`
    : sentence
}

/**
 * The description is computed on each read and never stored; empty instructions give null. The
 * workspace route overrides workspaceId.
 */
const toAgent = ({id, name, instructions, avatar, createdAt}: Record<string, unknown>) => ({
  id,
  name,
  instructions,
  description: summarizeInstructions(stringOrEmpty(instructions)) || null,
  avatar,
  avatarUrl: null,
  workspaceId: null,
  createdAt,
})

/**
 * An agent of another user gives the same 404 as one that doesn't exist.
 */
function requireOwnAgent({db, userId, params, locale}: RequestContext) {
  const row = db
    .prepare('SELECT * FROM ai_agents WHERE id = ? AND ownerId = ?')
    .get(params.id!, userId)
  if (!row) throw localizedError({locale}, 404, 'notFound')
  return row
}

/**
 * Parsed request fields override the stored ones. For a new agent `stored` is empty, so the name
 * has to come from the request.
 */
function saveAgent(context: RequestContext, id: string, stored: Record<string, unknown>) {
  const {db, userId, now} = context
  const {name, instructions, avatar} = {
    ...stored,
    ...parseFields(context, objectOrEmpty(context.request.body), agentParsers),
  } as Record<string, unknown>
  if (typeof name !== 'string' || !name.trim()) throw localizedError(context, 400, 'titleMissing')
  // On conflict only name, instructions and avatar change, so ownerId and createdAt keep their
  // first values. The update doesn't check the owner: pass a new id or one that requireOwnAgent
  // has accepted.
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
    toIsoString(now()),
  )
  // Read back, because after a change the stored createdAt differs from the time passed above.
  return toAgent(db.prepare('SELECT * FROM ai_agents WHERE id = ?').get(id)!)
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
          .map(toAgent),
    },
    {method: 'GET', path: '/ai-agents/:id', handle: context => toAgent(requireOwnAgent(context))},
    {
      method: 'POST',
      path: '/ai-agents',
      handle: context => ({status: 201, body: saveAgent(context, context.newId(), {})}),
    },
    {
      method: 'PATCH',
      path: '/ai-agents/:id',
      // The ownership check is an argument, so it runs before saveAgent writes.
      handle: context => saveAgent(context, context.params.id!, requireOwnAgent(context)),
    },
    {
      method: 'DELETE',
      path: '/ai-agents/:id',
      handle(context) {
        const {db, userId, params} = context
        // An unknown or foreign id deletes nothing and raises no error, so a repeated request
        // succeeds. Attachments go with the agent by cascade.
        db.prepare('DELETE FROM ai_agents WHERE id = ? AND ownerId = ?').run(params.id!, userId)
        failRunsOfDeletedAgents(context)
      },
    },
    {
      method: 'GET',
      path: '/ai-agents/workspaces/:workspaceId',
      // Any role is enough to read, and agents attached by other members are included.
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
          .map(agent => ({...toAgent(agent), workspaceId: params.workspaceId}))
      },
    },
    {
      method: 'POST',
      path: '/ai-agents/:id/workspaces/:workspaceId',
      // The caller must own the agent and be allowed to edit the workspace. Attaching twice leaves
      // one row, thanks to the primary key and OR IGNORE.
      handle(context) {
        requireOwnAgent(context)
        requireEditableWorkspace(context, context.params.workspaceId!)
        context.db
          .prepare('INSERT OR IGNORE INTO ai_agent_workspaces (agentId, workspaceId) VALUES (?, ?)')
          .run(context.params.id!, context.params.workspaceId!)
      },
    },
  ],
}
