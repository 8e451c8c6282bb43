/** Conversations with the assistant, as far as they can be read again. */
import type {Context, Family, Tools} from '../types'
import {refusal} from './refusals'
import {isoOf, MINUTE} from './time'

const PAGE_SIZE = 20
const LARGEST_PAGE = 100

const countFrom = (text: string | null, otherwise: number, largest = LARGEST_PAGE) => {
  const count = Number(text ?? otherwise)
  return Number.isSafeInteger(count) && count >= 0 ? Math.min(count, largest) : otherwise
}

function listSessions({db, userId, request}: Context) {
  const limit = countFrom(request.query.get('limit'), PAGE_SIZE)
  const start = countFrom(request.query.get('cursor'), 0, Infinity)
  const query = request.query.get('query')?.trim().toLowerCase() ?? ''
  const found = db
    .prepare('SELECT * FROM chat_sessions WHERE userId = ? ORDER BY updatedAt DESC, id')
    .all(userId)
    .filter(({title}) => String(title).toLowerCase().includes(query))
  return {
    items: found
      .slice(start, start + limit)
      .map(({id, title, workspaceId, createdAt, updatedAt}) => ({
        id,
        title,
        scope: workspaceId === null ? {type: 'all'} : {type: 'workspace', workspaceId},
        createdAt,
        updatedAt,
      })),
    nextCursor: start + limit < found.length ? String(start + limit) : null,
  }
}

function listMessages(context: Context) {
  const {db, userId, params, request} = context
  const session = db
    .prepare('SELECT id FROM chat_sessions WHERE id = ? AND userId = ?')
    .get(params.sessionId!, userId)
  if (!session) throw refusal(context, 404, 'notFound')
  // The newest, in the order in which they were written.
  return db
    .prepare(
      `SELECT id, sessionId, role, text, text AS content, createdAt FROM chat_messages
        WHERE sessionId = ? ORDER BY position DESC LIMIT ? OFFSET ?`,
    )
    .all(
      params.sessionId!,
      countFrom(request.query.get('limit'), 50),
      countFrom(request.query.get('offset'), 0, Infinity),
    )
    .reverse()
    .map(message => ({...message, suggestedReplies: []}))
}

export interface NewChat {
  title: string
  workspaceId: string | null
  /** The user's and the assistant's in turn. */
  messages: readonly string[]
}

export function addChat({db, newId, now, userId}: Tools, {title, workspaceId, messages}: NewChat) {
  const sessionId = newId()
  const timeOf = (index: number) => isoOf(now() + index * MINUTE)
  db.prepare(
    `INSERT INTO chat_sessions (id, userId, title, workspaceId, createdAt, updatedAt)
      VALUES (?, ?, ?, ?, ?, ?)`,
  ).run(sessionId, userId, title, workspaceId, timeOf(0), timeOf(messages.length - 1))
  for (const [index, text] of messages.entries()) {
    db.prepare(
      'INSERT INTO chat_messages (id, sessionId, role, text, createdAt) VALUES (?, ?, ?, ?, ?)',
    ).run(newId(), sessionId, index % 2 === 0 ? 'user' : 'assistant', text, timeOf(index))
  }
}

export const chats: Family = {
  schema: `
    CREATE TABLE IF NOT EXISTS chat_sessions (
      id TEXT PRIMARY KEY, userId TEXT NOT NULL REFERENCES users (id) ON DELETE CASCADE,
      title TEXT NOT NULL, workspaceId TEXT, createdAt TEXT NOT NULL, updatedAt TEXT NOT NULL
    );
    CREATE INDEX IF NOT EXISTS chat_sessions_by_user ON chat_sessions (userId, updatedAt);
    CREATE TABLE IF NOT EXISTS chat_messages (
      position INTEGER PRIMARY KEY, id TEXT NOT NULL UNIQUE,
      sessionId TEXT NOT NULL REFERENCES chat_sessions (id) ON DELETE CASCADE,
      role TEXT NOT NULL, text TEXT NOT NULL, createdAt TEXT NOT NULL
    );
    CREATE INDEX IF NOT EXISTS chat_messages_by_session ON chat_messages (sessionId, position);
  `,
  routes: [
    {method: 'GET', path: '/ai-chat', handle: listSessions},
    {method: 'GET', path: '/ai-chat/:sessionId/messages', handle: listMessages},
  ],
}
