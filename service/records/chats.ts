/** Conversations with the assistant. Answers are streamed in parts, as from a language model. */
import type {RequestContext, ServiceModule, ServiceContext} from '../types'
import {objectOrEmpty, parseCount, stringOrEmpty} from '../payload'
import {requireReadableRecord, requireAiConsent} from './access'
import {localizedError} from './localizedErrors'
import {ANSWER_DELAY_MS, CHARACTERS_PER_SECOND, createSampleAnswer} from './sampleAnswers'
import {toIsoString, MINUTE} from './time'

const PAGE_SIZE = 20
const TITLE_LENGTH = 50
/**
 * Completed answers are sent again to devices that reconnect within this time. Later ones load the
 * conversation.
 */
const RESEND_COMPLETED_MS = 10 * MINUTE

function listSessions(context: RequestContext) {
  requireAiConsent(context)
  const {db, userId, request} = context
  const limit = parseCount(request.query.get('limit'), PAGE_SIZE)
  // The cursor is the last session of the previous page. An offset would shift when a session is deleted.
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
  // The newest messages, in chronological order.
  return db
    .prepare(
      `SELECT id, sessionId, role, text, text AS content, createdAt FROM chat_messages
        WHERE sessionId = ? ORDER BY position DESC LIMIT ? OFFSET ?`,
    )
    .all(
      params.sessionId!,
      parseCount(request.query.get('limit'), 50),
      parseCount(request.query.get('offset'), 0, Infinity),
    )
    .reverse()
    .map(message => ({...message, suggestedReplies: []}))
}

export interface NewChat {
  title: string
  workspaceId: string | null
  /** Messages of the user and the assistant, alternating. */
  messages: readonly string[]
}

export function addChat(
  {db, newId, now, userId}: ServiceContext,
  {title, workspaceId, messages}: NewChat,
) {
  const sessionId = newId()
  const timeOf = (index: number) => toIsoString(now() + index * MINUTE)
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

/** An answer being streamed. `sequence` counts the parts of all answers in a session. */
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
  createdAt: toIsoString(startedAt),
  suggestedReplies: [],
})

const toCompletedEvent = (answer: Answer) => ({
  sessionId: answer.sessionId,
  message: messageOf(answer),
  eventId: `${answer.messageId}:completed`,
})

const findAnswers = (
  {db}: Pick<ServiceContext, 'db'>,
  condition: string,
  ...values: (string | number)[]
) =>
  db.prepare(`SELECT * FROM chat_answers WHERE ${condition}`).all(...values) as unknown as Answer[]

/**
 * Returns where the text to send ends: after a whole word, and before the Markdown markers of a line that
 * hasn't started.
 */
const findStreamEnd = (text: string, due: number) =>
  due >= text.length
    ? text.length
    : text.slice(0, text.lastIndexOf(' ', due) + 1).replace(/\n[-#*\s]*$/, '').length

/** Streams an AI answer: sends the part of its text that is due by now. */
function streamDueText({db, now, push}: ServiceContext, answer: Answer, isAll = false) {
  const {sessionId, userId, messageId, text} = answer
  const elapsedMs = now() - answer.startedAt - ANSWER_DELAY_MS
  const due = isAll ? text.length : Math.floor((elapsedMs / 1000) * CHARACTERS_PER_SECOND)
  const end = findStreamEnd(text, due)
  const isComplete = end === text.length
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
  if (!isComplete) return
  db.prepare('UPDATE chat_answers SET endedAt = ? WHERE sessionId = ?').run(now(), sessionId)
  db.prepare(
    'INSERT INTO chat_messages (id, sessionId, role, text, createdAt) VALUES (?, ?, ?, ?, ?)',
  ).run(messageId, sessionId, 'assistant', text, toIsoString(answer.startedAt))
  push([userId], 'ai:chat:assistant:completed', toCompletedEvent(answer))
}

/**
 * Returns the session's ID. If another device has deleted the session, a new one is created, so that the
 * question isn't lost.
 */
function findOrCreateSession(
  context: ServiceContext,
  sessionId: string,
  workspaceId: string | null,
  title: string,
) {
  const {db, userId, newId, now} = context
  const {changes} = db
    .prepare('UPDATE chat_sessions SET workspaceId = ?, updatedAt = ? WHERE id = ? AND userId = ?')
    .run(workspaceId, toIsoString(now()), sessionId, userId)
  if (changes === 1) return sessionId
  const id = newId()
  db.prepare(
    `INSERT INTO chat_sessions (id, userId, title, workspaceId, createdAt, updatedAt)
      VALUES (?, ?, ?, ?, ?, ?)`,
  ).run(id, userId, title, workspaceId, toIsoString(now()), toIsoString(now()))
  return id
}

function sendMessage(context: ServiceContext, payload: unknown) {
  requireAiConsent(context)
  const {db, userId, newId, now, push} = context
  const question = objectOrEmpty(payload)
  const requestId = stringOrEmpty(question.requestId)
  const text = stringOrEmpty(question.text).trim()
  if (!requestId || !text) throw localizedError(context, 400, 'invalid', 'text')
  // A retry after a lost reply.
  const earlier = db
    .prepare('SELECT sessionId FROM chat_requests WHERE userId = ? AND requestId = ?')
    .get(userId, requestId)
  if (earlier) return {ok: true, sessionId: earlier.sessionId}

  const scope = objectOrEmpty(question.scope)
  const workspaceId =
    scope.type === 'workspace'
      ? requireReadableRecord(context, 'workspace', stringOrEmpty(scope.workspaceId)).id
      : null
  const sessionId = findOrCreateSession(
    context,
    stringOrEmpty(question.sessionId),
    workspaceId,
    text.slice(0, TITLE_LENGTH),
  )
  const [previous] = findAnswers(context, 'sessionId = ?', sessionId)
  if (previous?.endedAt === null) streamDueText(context, previous, true)
  db.prepare('INSERT INTO chat_requests VALUES (?, ?, ?)').run(userId, requestId, sessionId)

  const message = {id: newId(), role: 'user', text, createdAt: toIsoString(now())}
  db.prepare(
    'INSERT INTO chat_messages (id, sessionId, role, text, createdAt) VALUES (?, ?, ?, ?, ?)',
  ).run(message.id, sessionId, message.role, text, message.createdAt)
  db.prepare(
    `INSERT INTO chat_answers VALUES (?, ?, ?, ?, ?, NULL, 0, 0)
      ON CONFLICT (sessionId) DO UPDATE SET messageId = excluded.messageId, text = excluded.text,
        startedAt = excluded.startedAt, endedAt = NULL, sent = 0`,
  ).run(sessionId, userId, newId(), createSampleAnswer(context, workspaceId), now())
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
    'ai:chat:send': sendMessage,
    'ai:chat:delete'({db, userId}, payload) {
      db.prepare('DELETE FROM chat_sessions WHERE id = ? AND userId = ?').run(
        stringOrEmpty(objectOrEmpty(payload).sessionId),
        userId,
      )
      return {ok: true}
    },
    'ai:subscribe'({connection, ...context}) {
      const streaming = findAnswers(
        context,
        'userId = ? AND endedAt IS NULL AND sent > 0',
        context.userId,
      )
      connection.send('ai:snapshot', {
        streamingMessages: streaming.map(answer => ({
          sessionId: answer.sessionId,
          sequence: answer.sequence,
          message: messageOf(answer, answer.sent),
        })),
      })
      const ended = findAnswers(
        context,
        'userId = ? AND endedAt > ?',
        context.userId,
        context.now() - RESEND_COMPLETED_MS,
      )
      for (const answer of ended)
        connection.send('ai:chat:assistant:completed', toCompletedEvent(answer))
    },
  },
  tick(context) {
    return findAnswers(context, 'endedAt IS NULL').map(
      answer => later => streamDueText(later, answer),
    )
  },
}
