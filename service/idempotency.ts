/**
 * Replies to retried writes. A client that got no reply repeats its write with the same idempotency key. It
 * gets the first reply, and the change isn't applied again: somebody else may have edited the record since.
 */
import type {DatabaseSync} from 'node:sqlite'
import type {ServiceReply, ServiceRequest} from './types'

/**
 * Per session, method and path. A device sends its next write only after the reply to the last, so it never
 * retries older ones.
 */
const KEPT_REPLIES = 20

const schema = `
  DROP TABLE IF EXISTS idempotent_replies;
  CREATE TABLE IF NOT EXISTS answered_writes (
    position INTEGER PRIMARY KEY, userId TEXT NOT NULL, sessionId TEXT NOT NULL,
    key TEXT NOT NULL, call TEXT NOT NULL, status INTEGER NOT NULL, body TEXT,
    UNIQUE (userId, key, call)
  );
  CREATE INDEX IF NOT EXISTS answered_writes_by_call ON answered_writes (sessionId, call);
`

export function createIdempotency(db: DatabaseSync) {
  db.exec(schema)

  function deleteOldReplies(sessionId: string, call: string) {
    db.prepare(
      `DELETE FROM answered_writes WHERE position IN (
        SELECT position FROM answered_writes WHERE sessionId = ? AND call = ?
          ORDER BY position DESC LIMIT -1 OFFSET ?)`,
    ).run(sessionId, call, KEPT_REPLIES)
  }

  /**
   * Runs the request unless a reply is stored for its key. Must be called within the request's transaction.
   */
  return (
    {userId, sessionId}: {userId: string; sessionId: string},
    request: ServiceRequest,
    runRequest: () => ServiceReply,
  ): ServiceReply => {
    const key = request.headers['idempotency-key'] ?? request.headers['x-mutation-id']
    if (!userId || !key || request.method === 'GET') return runRequest()
    const call = `${request.method} ${request.path}`
    const stored = db
      .prepare('SELECT status, body FROM answered_writes WHERE userId = ? AND key = ? AND call = ?')
      .get(userId, key, call)
    if (stored) {
      const body = stored.body === null ? undefined : JSON.parse(stored.body as string)
      return {status: stored.status as number, body}
    }
    const reply = runRequest()
    // A refused request changed nothing, and a retry may be accepted.
    if (reply.status >= 300) return reply
    db.prepare(
      `INSERT INTO answered_writes (userId, sessionId, key, call, status, body)
        VALUES (?, ?, ?, ?, ?, ?)`,
    ).run(userId, sessionId, key, call, reply.status, JSON.stringify(reply.body) ?? null)
    // All POSTs of a kind share one path, so their number says nothing about retries of one record.
    if (request.method !== 'POST') deleteOldReplies(sessionId, call)
    return reply
  }
}
