/**
 * Rate limits for actions without an account. They count per recipient or booking link, since the sender is
 * unknown.
 */
import {hashToken} from './accounts/tokens'
import {localizedError} from './records/localizedErrors'
import {HOUR} from './records/time'
import type {ServiceModule, ServiceContext} from './types'

const MAX_USES_PER_HOUR = {
  /** Lets a user who got no mail request it again a few times. */
  mail: 6,
  /** A booking link can be sent to many customers at once. */
  bookingOfLink: 30,
  bookingOfGuest: 5,
}

/** Throws if the limit for this recipient or link is reached, otherwise counts the action. */
export function enforceRateLimit(
  context: ServiceContext,
  action: keyof typeof MAX_USES_PER_HOUR,
  recipientOrLink: string,
) {
  const {db, now} = context
  // Mail to "anna+any@example.com" reaches the mailbox of "anna@example.com".
  const recipient = recipientOrLink.replace(/\+[^@]*@/, '@')
  // Stored as a digest, because the address may belong to somebody without an account.
  const subject = hashToken(`${action} ${recipient}`)
  db.prepare('DELETE FROM recent_uses WHERE at < ?').run(now() - HOUR)
  const {count} = db
    .prepare('SELECT COUNT(*) AS count FROM recent_uses WHERE subject = ?')
    .get(subject)!
  if (Number(count) >= MAX_USES_PER_HOUR[action]) throw localizedError(context, 429, 'tooOften')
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
