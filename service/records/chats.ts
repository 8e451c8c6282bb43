/** Conversations with the assistant: its answers come piece by piece, as those of a model do. */
import type {RequestContext, ServiceModule, ServiceContext} from '../types'
import {objectOrEmpty, stringOrEmpty} from '../payload'
import {requireReadableRecord, requireAiConsent} from './access'
import {localizedError} from './localizedErrors'
import {ANSWER_BEGINS_AFTER, LETTERS_IN_A_SECOND, sampleAnswer} from './sampleAnswers'
import {isoOf, MINUTE} from './time'

const PAGE_SIZE = 20
const LARGEST_PAGE = 100
const TITLE_LENGTH = 50
/** A device that was away for longer reads the conversation anew. */
const ENDS_TOLD_FOR = 10 * MINUTE

const countFrom = (text: string | null, otherwise: number, largest = LARGEST_PAGE) => {
  const count = Number(text ?? otherwise)
  return Number.isSafeInteger(count) && count >= 0 ? Math.min(count, largest) : otherwise
}

function listSessions(context: RequestContext) {
  requireAiConsent(context)
  const {db, userId, request} = context
  const limit = countFrom(request.query.get('limit'), PAGE_SIZE)
  // The last session of the page before: a place in the list would move with each deleted one.
  const [time = '', last = ''] = request.query.get('cursor')?.split(' ') ?? []
  const query = request.query.get('query')?.trim().toLowerCase() ?? ''
  const found = db
    .prepare(
      `SELECT * FROM chat_sessions
        WHERE userId = ? AND (? = '' OR updatedAt < ? OR (updatedAt = ? AND id > ?))
        ORDER BY updatedAt DESC, id`,
    )
    .all(userId, time, time, time, last)
    .filter(({title}) => String(title).toLowerCase().includes(query))
  const page = found.slice(0, limit)
  const end = page.at(-1)
  return {
    items: page.map(({id, title, workspaceId, createdAt, updatedAt}) => ({
      id,
      title,
      scope: workspaceId === null ? {type: 'all'} : {type: 'workspace', workspaceId},
      createdAt,
      updatedAt,
    })),
    nextCursor: end && limit < found.length ? [end.updatedAt, end.id].join(' ') : null,
  }
}

function listMessages(context: RequestContext) {
  requireAiConsent(context)
  const {db, userId, params, request} = context
  const session = db
    .prepare('SELECT id FROM chat_sessions WHERE id = ? AND userId = ?')
    .get(params.sessionId!, userId)
  if (!session) throw localizedError(context, 404, 'notFound')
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

export function addChat(
  {db, newId, now, userId}: ServiceContext,
  {title, workspaceId, messages}: NewChat,
) {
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

/** An answer on its way. `sequence` counts the pieces of all answers of a session. */
interface Answer {
  sessionId: string
  userId: string
  messageId: string
  text: string
  startedAt: number
  endedAt: number | null
  sent: number
  sequence: number
}

const messageOf = ({messageId, text, startedAt}: Answer, length = text.length) => ({
  id: messageId,
  role: 'assistant',
  text: text.slice(0, length),
  createdAt: isoOf(startedAt),
  suggestedReplies: [],
})

const endOf = (answer: Answer) => ({
  sessionId: answer.sessionId,
  message: messageOf(answer),
  eventId: `${answer.messageId}:completed`,
})

const answersWhere = (
  {db}: Pick<ServiceContext, 'db'>,
  condition: string,
  ...values: (string | number)[]
) =>
  db.prepare(`SELECT * FROM chat_answers WHERE ${condition}`).all(...values) as unknown as Answer[]

/** Whole words only, and no mark before the first word of its line. */
const endOfSpoken = (text: string, due: number) =>
  due >= text.length
    ? text.length
    : text.slice(0, text.lastIndexOf(' ', due) + 1).replace(/\n[-#*\s]*$/, '').length

/** Sends what is due by now. */
function streamDueText({db, now, push}: ServiceContext, answer: Answer, isAll = false) {
  const {sessionId, userId, messageId, text} = answer
  const spoken = now() - answer.startedAt - ANSWER_BEGINS_AFTER
  const due = isAll ? text.length : Math.floor((spoken / 1000) * LETTERS_IN_A_SECOND)
  const end = endOfSpoken(text, due)
  const isOver = end === text.length
  if (end > answer.sent) {
    const sequence = answer.sequence + 1
    const piece = {sessionId, messageId, sequence, text: text.slice(answer.sent, end)}
    push([userId], 'ai:chat:assistant:delta', {...piece, eventId: `${messageId}:${sequence}`})
    db.prepare('UPDATE chat_answers SET sent = ?, sequence = ? WHERE sessionId = ?').run(
      end,
      sequence,
      sessionId,
    )
  }
  if (!isOver) return
  db.prepare('UPDATE chat_answers SET endedAt = ? WHERE sessionId = ?').run(now(), sessionId)
  db.prepare(
    'INSERT INTO chat_messages (id, sessionId, role, text, createdAt) VALUES (?, ?, ?, ?, ?)',
  ).run(messageId, sessionId, 'assistant', text, isoOf(answer.startedAt))
  push([userId], 'ai:chat:assistant:completed', endOf(answer))
}

/** A conversation that another device has deleted meanwhile begins anew: its question is not lost. */
function openSession(
  tools: ServiceContext,
  sessionId: string,
  workspaceId: string | null,
  title: string,
) {
  const {db, userId, newId, now} = tools
  const {changes} = db
    .prepare('UPDATE chat_sessions SET workspaceId = ?, updatedAt = ? WHERE id = ? AND userId = ?')
    .run(workspaceId, isoOf(now()), sessionId, userId)
  if (changes === 1) return sessionId
  const id = newId()
  db.prepare(
    `INSERT INTO chat_sessions (id, userId, title, workspaceId, createdAt, updatedAt)
      VALUES (?, ?, ?, ?, ?, ?)`,
  ).run(id, userId, title, workspaceId, isoOf(now()), isoOf(now()))
  return id
}

function takeQuestion(tools: ServiceContext, payload: unknown) {
  requireAiConsent(tools)
  const {db, userId, newId, now, push} = tools
  const question = objectOrEmpty(payload)
  const requestId = stringOrEmpty(question.requestId)
  const text = stringOrEmpty(question.text).trim()
  if (!requestId || !text) throw localizedError(tools, 400, 'invalid', 'text')
  // The same question again: its first answer got lost.
  const known = db
    .prepare('SELECT sessionId FROM chat_requests WHERE userId = ? AND requestId = ?')
    .get(userId, requestId)
  if (known) return {ok: true, sessionId: known.sessionId}

  const scope = objectOrEmpty(question.scope)
  const workspaceId =
    scope.type === 'workspace'
      ? requireReadableRecord(tools, 'workspace', stringOrEmpty(scope.workspaceId)).id
      : null
  const sessionId = openSession(
    tools,
    stringOrEmpty(question.sessionId),
    workspaceId,
    text.slice(0, TITLE_LENGTH),
  )
  const [former] = answersWhere(tools, 'sessionId = ?', sessionId)
  if (former?.endedAt === null) streamDueText(tools, former, true)
  db.prepare('INSERT INTO chat_requests VALUES (?, ?, ?)').run(userId, requestId, sessionId)

  const message = {id: newId(), role: 'user', text, createdAt: isoOf(now())}
  db.prepare(
    'INSERT INTO chat_messages (id, sessionId, role, text, createdAt) VALUES (?, ?, ?, ?, ?)',
  ).run(message.id, sessionId, message.role, text, message.createdAt)
  db.prepare(
    `INSERT INTO chat_answers VALUES (?, ?, ?, ?, ?, NULL, 0, 0)
      ON CONFLICT (sessionId) DO UPDATE SET messageId = excluded.messageId, text = excluded.text,
        startedAt = excluded.startedAt, endedAt = NULL, sent = 0`,
  ).run(sessionId, userId, newId(), sampleAnswer(tools, workspaceId), now())
  push([userId], 'ai:chat:user:created', {sessionId, message, eventId: message.id})
  return {ok: true, sessionId}
}

export const chats: ServiceModule = {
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
    CREATE TABLE IF NOT EXISTS chat_answers (
      sessionId TEXT PRIMARY KEY REFERENCES chat_sessions (id) ON DELETE CASCADE,
      userId TEXT NOT NULL, messageId TEXT NOT NULL, text TEXT NOT NULL,
      startedAt INTEGER NOT NULL, endedAt INTEGER, sent INTEGER NOT NULL, sequence INTEGER NOT NULL
    );
    CREATE INDEX IF NOT EXISTS chat_answers_under_way ON chat_answers (userId) WHERE endedAt IS NULL;
    CREATE TABLE IF NOT EXISTS chat_requests (
      userId TEXT NOT NULL REFERENCES users (id) ON DELETE CASCADE, requestId TEXT NOT NULL,
      sessionId TEXT NOT NULL REFERENCES chat_sessions (id) ON DELETE CASCADE,
      PRIMARY KEY (userId, requestId)
    ) WITHOUT ROWID;
  `,
  routes: [
    {method: 'GET', path: '/ai-chat', handle: listSessions},
    {method: 'GET', path: '/ai-chat/:sessionId/messages', handle: listMessages},
  ],
  socket: {
    'ai:chat:send': takeQuestion,
    'ai:chat:delete'({db, userId}, payload) {
      db.prepare('DELETE FROM chat_sessions WHERE id = ? AND userId = ?').run(
        stringOrEmpty(objectOrEmpty(payload).sessionId),
        userId,
      )
      return {ok: true}
    },
    'ai:subscribe'({connection, ...tools}) {
      const streaming = answersWhere(
        tools,
        'userId = ? AND endedAt IS NULL AND sent > 0',
        tools.userId,
      )
      connection.send('ai:snapshot', {
        streamingMessages: streaming.map(answer => ({
          sessionId: answer.sessionId,
          sequence: answer.sequence,
          message: messageOf(answer, answer.sent),
        })),
      })
      const ended = answersWhere(
        tools,
        'userId = ? AND endedAt > ?',
        tools.userId,
        tools.now() - ENDS_TOLD_FOR,
      )
      for (const answer of ended) connection.send('ai:chat:assistant:completed', endOf(answer))
    },
  },
  tick(tools) {
    return answersWhere(tools, 'endedAt IS NULL').map(
      answer => later => streamDueText(later, answer),
    )
  },
}
