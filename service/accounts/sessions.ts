/** Sign-in with email, and device sessions. */
import type {DatabaseSync} from 'node:sqlite'
import {serviceError, toErrorReply} from '../serviceError'
import {localizedError} from '../records/localizedErrors'
import {MINUTE, toIsoString} from '../records/time'
import {getDeviceName, getFingerprint} from '../callerInfo'
import type {RequestContext, ServiceModule} from '../types'
import {requireBodyFields, stringOrEmpty} from '../payload'
import {getProfile} from './profile'
import {type AccessClaims, randomToken, hashToken} from './tokens'

const CODE_LIFETIME_MS = 5 * MINUTE

const schema = `
  CREATE TABLE IF NOT EXISTS wrong_passwords (address TEXT NOT NULL, at INTEGER NOT NULL);
  CREATE TABLE IF NOT EXISTS users (
    id TEXT PRIMARY KEY, email TEXT UNIQUE, name TEXT NOT NULL DEFAULT '', avatarUrl TEXT,
    passwordHash TEXT, confirmedAt TEXT, aiProcessingEnabled INTEGER, createdAt TEXT NOT NULL
  );
  CREATE TABLE IF NOT EXISTS user_providers (
    provider TEXT NOT NULL, providerUserId TEXT NOT NULL,
    userId TEXT NOT NULL REFERENCES users (id) ON DELETE CASCADE,
    PRIMARY KEY (provider, providerUserId)
  ) WITHOUT ROWID;
  CREATE INDEX IF NOT EXISTS user_providers_by_user ON user_providers (userId);
  CREATE TABLE IF NOT EXISTS sign_in_codes (
    digest TEXT PRIMARY KEY, userId TEXT NOT NULL REFERENCES users (id) ON DELETE CASCADE,
    fingerprint TEXT NOT NULL, expiresAt INTEGER NOT NULL
  );
  CREATE TABLE IF NOT EXISTS device_sessions (
    id TEXT PRIMARY KEY, userId TEXT NOT NULL REFERENCES users (id) ON DELETE CASCADE,
    fingerprint TEXT NOT NULL, deviceName TEXT NOT NULL, generation INTEGER NOT NULL,
    digest TEXT NOT NULL UNIQUE, previousDigest TEXT UNIQUE,
    createdAt TEXT NOT NULL, lastSeenAt TEXT NOT NULL
  );
`

export const normalizeEmail = (value: unknown) => stringOrEmpty(value).trim().toLowerCase()

const MAX_EMAIL_LENGTH = 254
/** Excludes quotes, commas, comments and brackets, which allow several spellings of one mailbox. */
const EMAIL = /^[\p{L}\p{N}.!#$%&'*+/=?^_`{|}~-]+@[\p{L}\p{N}-]+(\.[\p{L}\p{N}-]+)*$/u

export function requireValidEmail(context: RequestContext, email: string) {
  if (email.length > MAX_EMAIL_LENGTH || !EMAIL.test(email))
    throw localizedError(context, 400, 'addressInvalid')
}

/**
 * Returns whether the session still exists. The first use of a new token pair proves that it arrived, so only
 * then is the previous pair revoked: a lost reply must not sign the user out.
 */
export function validateSession(db: DatabaseSync, claims: AccessClaims) {
  const session = db
    .prepare('SELECT generation, previousDigest FROM device_sessions WHERE id = ?')
    .get(claims.sid)
  if (!session) return false
  if (session.previousDigest !== null && session.generation === claims.gen) {
    db.prepare('UPDATE device_sessions SET previousDigest = NULL WHERE id = ?').run(claims.sid)
  }
  return true
}

function sessionReply(
  context: RequestContext,
  session: {userId: string; sessionId: string; generation: number},
  deviceSessionToken: string,
) {
  const accessToken = context.issueAccessToken(session)
  return {
    status: 200,
    headers: {'x-access-token': accessToken},
    body: {
      accessToken,
      deviceSessionToken,
      user: getProfile(context.db, session.userId, getFingerprint(context.request)),
    },
  }
}

export function startSession(context: RequestContext, userId: string) {
  const {db, newId, randomBytes, request} = context
  const sessionId = newId()
  const deviceSessionToken = randomToken(randomBytes)
  db.prepare(
    `INSERT INTO device_sessions
      (id, userId, fingerprint, deviceName, generation, digest, createdAt, lastSeenAt)
      VALUES (?, ?, ?, ?, 1, ?, ?, ?)`,
  ).run(
    sessionId,
    userId,
    getFingerprint(context.request),
    getDeviceName(request),
    hashToken(deviceSessionToken),
    toIsoString(context.now()),
    toIsoString(context.now()),
  )
  return sessionReply(context, {userId, sessionId, generation: 1}, deviceSessionToken)
}

/** Accepts the current device session token, and the previous one until the current one was used. */
function refreshSession(context: RequestContext) {
  const {db, randomBytes} = context
  const digest = hashToken(stringOrEmpty(requireBodyFields(context).deviceSessionToken))
  const session = db
    .prepare('SELECT * FROM device_sessions WHERE digest = ? OR previousDigest = ?')
    .get(digest, digest)
  if (!session || session.fingerprint !== getFingerprint(context.request)) {
    throw serviceError(401, 'The device session has ended', 'DEVICE_SESSION_ENDED')
  }
  const deviceSessionToken = randomToken(randomBytes)
  const generation = (session.generation as number) + 1
  db.prepare(
    'UPDATE device_sessions SET generation = ?, digest = ?, previousDigest = ?, lastSeenAt = ? WHERE id = ?',
  ).run(
    generation,
    hashToken(deviceSessionToken),
    digest,
    toIsoString(context.now()),
    session.id as string,
  )
  return sessionReply(
    context,
    {userId: session.userId as string, sessionId: session.id as string, generation},
    deviceSessionToken,
  )
}

/** Users mistype a password less often than this. */
const MAX_FAILED_LOGINS = 30
const FAILED_LOGIN_WINDOW_MS = 15 * MINUTE

/**
 * Returns whether the account was used on this device before. Only the device itself knows its fingerprint.
 */
export function isKnownDevice(db: DatabaseSync, email: string, fingerprint: string) {
  const found = db
    .prepare(
      `SELECT 1 FROM users WHERE email = :email AND id IN
        (SELECT userId FROM first_entry_choices WHERE device = :fingerprint
          UNION ALL SELECT userId FROM device_sessions WHERE fingerprint = :fingerprint)`,
    )
    .get({email, fingerprint})
  return fingerprint !== '' && found !== undefined
}

function logIn(context: RequestContext) {
  const {db, now, passwords} = context
  const fields = requireBodyFields(context)
  const email = normalizeEmail(fields.email)
  const fingerprint = getFingerprint(context.request)
  const isKnown = isKnownDevice(db, email, fingerprint)
  // Failed logins are counted per address, and separately for known devices, so that a stranger's guesses
  // don't block them. Stored as a digest, since the address may have no account here.
  const address = hashToken(isKnown ? email + fingerprint : email)
  db.prepare('DELETE FROM wrong_passwords WHERE at < ?').run(now() - FAILED_LOGIN_WINDOW_MS)
  const failedLogins = db
    .prepare('SELECT COUNT(*) AS count FROM wrong_passwords WHERE address = ?')
    .get(address)
  if ((failedLogins!.count as number) >= MAX_FAILED_LOGINS)
    throw serviceError(429, 'Too many tries. Wait a quarter of an hour.', 'TOO_MANY_TRIES')
  const user = db
    .prepare('SELECT id, passwordHash, confirmedAt FROM users WHERE email = ?')
    .get(email)
  const hash = (user?.passwordHash as string | null | undefined) ?? null
  const isRight = passwords.verify(stringOrEmpty(fields.password), hash, {hasPriority: isKnown})
  if (!user || !isRight) {
    db.prepare('INSERT INTO wrong_passwords VALUES (?, ?)').run(address, now())
    // Returned, not thrown: an error would roll back the count of failed logins.
    return toErrorReply(serviceError(401, 'The e-mail address or the password is wrong'))
  }
  if (!user.confirmedAt) throw serviceError(401, 'The e-mail address is not verified')
  db.prepare('DELETE FROM wrong_passwords WHERE address = ?').run(address)
  return startSession(context, user.id as string)
}

/** Returns a one-time code that signs in only the device with this fingerprint. */
export function issueSignInCode(context: RequestContext, userId: string, fingerprint: string) {
  const code = randomToken(context.randomBytes)
  context.db
    .prepare('INSERT INTO sign_in_codes VALUES (?, ?, ?, ?)')
    .run(hashToken(code), userId, fingerprint, context.now() + CODE_LIFETIME_MS)
  return code
}

function exchangeCode(context: RequestContext) {
  const digest = hashToken(stringOrEmpty(requireBodyFields(context).code))
  const code = context.db
    .prepare('SELECT * FROM sign_in_codes WHERE digest = ? AND expiresAt > ? AND fingerprint = ?')
    .get(digest, context.now(), getFingerprint(context.request))
  if (!code) throw serviceError(400, 'The sign-in code is not valid')
  context.db.prepare('DELETE FROM sign_in_codes WHERE digest = ?').run(digest)
  return startSession(context, code.userId as string)
}

export const accounts: ServiceModule = {
  schema,
  routes: [
    {method: 'POST', path: '/auth/login/email', isPublic: true, handle: logIn},
    {method: 'POST', path: '/auth/exchange', isPublic: true, handle: exchangeCode},
    {method: 'POST', path: '/auth/session/refresh', isPublic: true, handle: refreshSession},
    {
      method: 'POST',
      path: '/auth/logout',
      handle({db, sessionId, endConnections}) {
        db.prepare('DELETE FROM device_sessions WHERE id = ?').run(sessionId)
        endConnections(sessionId)
      },
    },
  ],
}
