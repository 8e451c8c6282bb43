/** What strangers may do to one person, address or link. They have no name, so it counts for whom it is done to. */
import {tokenDigest} from './accounts/tokens'
import {localizedError} from './records/localizedErrors'
import {HOUR} from './records/time'
import type {ServiceModule, ServiceContext} from './types'

/** How often within an hour. */
const MAX_USES_PER_HOUR = {
  /** Somebody who found nothing in the mailbox asks again, and again. */
  mail: 6,
  /** A link in a letter to many customers. */
  bookingOfLink: 30,
  bookingOfGuest: 5,
}

/** Refuses what has been done too often, and counts what hasn't. */
export function enforceRateLimit(
  tools: ServiceContext,
  what: keyof typeof MAX_USES_PER_HOUR,
  whom: string,
) {
  const {db, now} = tools
  // Mail to "anna+any@example.com" reaches the mailbox of "anna@example.com".
  const recipient = whom.replace(/\+[^@]*@/, '@')
  // Stored as a digest, because the address may belong to somebody without an account.
  const subject = tokenDigest(`${what} ${recipient}`)
  db.prepare('DELETE FROM recent_uses WHERE at < ?').run(now() - HOUR)
  const {count} = db
    .prepare('SELECT COUNT(*) AS count FROM recent_uses WHERE subject = ?')
    .get(subject)!
  if (Number(count) >= MAX_USES_PER_HOUR[what]) throw localizedError(tools, 429, 'tooOften')
  db.prepare('INSERT INTO recent_uses VALUES (?, ?)').run(subject, now())
}

export const rateLimits: ServiceModule = {
  schema: `
    CREATE TABLE IF NOT EXISTS recent_uses (subject TEXT NOT NULL, at INTEGER NOT NULL);
    CREATE INDEX IF NOT EXISTS recent_uses_by_subject ON recent_uses (subject);
    CREATE INDEX IF NOT EXISTS recent_uses_by_time ON recent_uses (at);
  `,
  routes: [],
}
