/** A client that got no answer sends its request again under the same key, and gets the same answer. */
import type {DatabaseSync} from 'node:sqlite'
import type {ServiceReply, ServiceRequest} from './types'

const MEMORY_MS = 30 * 24 * 60 * 60_000

const schema = `
  CREATE TABLE IF NOT EXISTS idempotent_replies (
    userId TEXT NOT NULL, key TEXT NOT NULL, call TEXT NOT NULL,
    status INTEGER NOT NULL, body TEXT, createdAt INTEGER NOT NULL,
    PRIMARY KEY (userId, key, call)
  ) WITHOUT ROWID;
`

export function createIdempotency(db: DatabaseSync, now: () => number) {
  db.exec(schema)
  db.prepare('DELETE FROM idempotent_replies WHERE createdAt < ?').run(now() - MEMORY_MS)

  /** Carries the request out unless it was already; to be called within its transaction. */
  return (userId: string, request: ServiceRequest, carryOut: () => ServiceReply): ServiceReply => {
    const key = request.headers['idempotency-key'] ?? request.headers['x-mutation-id']
    if (!userId || !key || request.method === 'GET') return carryOut()
    const call = `${request.method} ${request.path}`
    const known = db
      .prepare(
        'SELECT status, body FROM idempotent_replies WHERE userId = ? AND key = ? AND call = ?',
      )
      .get(userId, key, call)
    if (known) {
      const body = known.body === null ? undefined : JSON.parse(known.body as string)
      return {status: known.status as number, body}
    }
    const reply = carryOut()
    if (reply.status < 300) {
      db.prepare('INSERT INTO idempotent_replies VALUES (?, ?, ?, ?, ?, ?)').run(
        userId,
        key,
        call,
        reply.status,
        JSON.stringify(reply.body) ?? null,
        now(),
      )
    }
    return reply
  }
}
