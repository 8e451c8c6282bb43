/**
 * A client that got no answer sends its write again under the same key. It gets the first answer, and
 * nothing is changed again: somebody else may have gone on from there.
 */
import type {DatabaseSync} from 'node:sqlite'
import type {ServiceReply, ServiceRequest} from './types'

/** A device writes on only when it has heard, so that its older answers to the same call have arrived. */
const ANSWERS_KEPT = 20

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

  function forgetOldAnswers(sessionId: string, call: string) {
    db.prepare(
      `DELETE FROM answered_writes WHERE position IN (
        SELECT position FROM answered_writes WHERE sessionId = ? AND call = ?
          ORDER BY position DESC LIMIT -1 OFFSET ?)`,
    ).run(sessionId, call, ANSWERS_KEPT)
  }

  /** Carries the request out unless it was already; to be called within its transaction. */
  return (
    {userId, sessionId}: {userId: string; sessionId: string},
    request: ServiceRequest,
    carryOut: () => ServiceReply,
  ): ServiceReply => {
    const key = request.headers['idempotency-key'] ?? request.headers['x-mutation-id']
    if (!userId || !key || request.method === 'GET') return carryOut()
    const call = `${request.method} ${request.path}`
    const known = db
      .prepare('SELECT status, body FROM answered_writes WHERE userId = ? AND key = ? AND call = ?')
      .get(userId, key, call)
    if (known) {
      const body = known.body === null ? undefined : JSON.parse(known.body as string)
      return {status: known.status as number, body}
    }
    const reply = carryOut()
    // What was refused changed nothing, and may be allowed by now.
    if (reply.status >= 300) return reply
    db.prepare(
      `INSERT INTO answered_writes (userId, sessionId, key, call, status, body)
        VALUES (?, ?, ?, ?, ?, ?)`,
    ).run(userId, sessionId, key, call, reply.status, JSON.stringify(reply.body) ?? null)
    // Every create of a kind goes to one address, whichever record it makes.
    if (request.method !== 'POST') forgetOldAnswers(sessionId, call)
    return reply
  }
}
