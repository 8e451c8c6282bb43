/** Accounts, the ways into them, and their sessions on devices. */
import type {DatabaseSync} from 'node:sqlite'
import {failure, refusalReply} from './failure'
import {countUse} from './limits'
import {LONGEST_NAME, profileOf} from './profile'
import {refusal} from './records/refusals'
import {deviceNameOf, fingerprintOf} from './surroundings'
import {type AccessClaims, randomToken, tokenDigest} from './tokens'
import type {Context, Family, ServiceLocale} from './types'
import {fieldsOf, textOf} from './wire'

const CONFIRMATION_LIFETIME_MS = 7 * 24 * 60 * 60_000
const CODE_LIFETIME_MS = 5 * 60_000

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
  CREATE TABLE IF NOT EXISTS email_confirmations (
    digest TEXT PRIMARY KEY, userId TEXT NOT NULL REFERENCES users (id) ON DELETE CASCADE,
    createdAt INTEGER NOT NULL, isUsed INTEGER NOT NULL DEFAULT 0
  );
  CREATE TABLE IF NOT EXISTS email_links (
    digest TEXT PRIMARY KEY REFERENCES email_confirmations (digest) ON DELETE CASCADE,
    email TEXT NOT NULL, passwordHash TEXT NOT NULL
  );
  CREATE TABLE IF NOT EXISTS registrations (
    digest TEXT PRIMARY KEY REFERENCES email_confirmations (digest) ON DELETE CASCADE,
    name TEXT NOT NULL, passwordHash TEXT NOT NULL, fingerprint TEXT NOT NULL
  );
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

const confirmationMails: Record<ServiceLocale, {subject: string; text: string}> = {
  ru: {
    subject: 'Подтвердите почту для Tandeo',
    text: 'Откройте ссылку, чтобы подтвердить почту и войти:',
  },
  en: {
    subject: 'Confirm your email for Tandeo',
    text: 'Open this link to confirm your email and sign in:',
  },
  es: {
    subject: 'Confirma tu correo para Tandeo',
    text: 'Abre este enlace para confirmar tu correo e iniciar sesión:',
  },
}

const isoNow = ({now}: Pick<Context, 'now'>) => new Date(now()).toISOString()

const addressOf = (value: unknown) => textOf(value).trim().toLowerCase()

/**
 * Whether the session still stands. The first use of a new pair proves that it arrived, and only then
 * does the pair before it end: a reply lost on the way must not sign the user out.
 */
export function confirmSession(db: DatabaseSync, claims: AccessClaims) {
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
  context: Context,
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
      user: profileOf(context.db, session.userId, fingerprintOf(context.request)),
    },
  }
}

function startSession(context: Context, userId: string) {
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
    fingerprintOf(context.request),
    deviceNameOf(request),
    tokenDigest(deviceSessionToken),
    isoNow(context),
    isoNow(context),
  )
  return sessionReply(context, {userId, sessionId, generation: 1}, deviceSessionToken)
}

/** Both the present token and, until the present one was used, the one before it are good. */
function refreshSession(context: Context) {
  const {db, randomBytes} = context
  const digest = tokenDigest(textOf(fieldsOf(context).deviceSessionToken))
  const session = db
    .prepare('SELECT * FROM device_sessions WHERE digest = ? OR previousDigest = ?')
    .get(digest, digest)
  if (!session || session.fingerprint !== fingerprintOf(context.request)) {
    throw failure(401, 'The device session has ended', 'DEVICE_SESSION_ENDED')
  }
  const deviceSessionToken = randomToken(randomBytes)
  const generation = (session.generation as number) + 1
  db.prepare(
    'UPDATE device_sessions SET generation = ?, digest = ?, previousDigest = ?, lastSeenAt = ? WHERE id = ?',
  ).run(generation, tokenDigest(deviceSessionToken), digest, isoNow(context), session.id as string)
  return sessionReply(
    context,
    {userId: session.userId as string, sessionId: session.id as string, generation},
    deviceSessionToken,
  )
}

/** Returns the digest by which the mail's link is known. */
function sendConfirmation(context: Context, userId: string, email: string): string {
  const {db, now, options, randomBytes, locale} = context
  const token = randomToken(randomBytes)
  const digest = tokenDigest(token)
  db.prepare('INSERT INTO email_confirmations (digest, userId, createdAt) VALUES (?, ?, ?)').run(
    digest,
    userId,
    now(),
  )
  const link = `${options.webOrigin ?? options.origin}/verify-email?token=${token}`
  const {subject, text} = confirmationMails[locale]
  context.mail({to: email, subject, text: `${text}\n${link}`, link})
  return digest
}

/**
 * An address and a password for an account that has other ways in. They count once the mail's link has
 * been followed.
 */
function linkEmail(context: Context) {
  const {db, passwords, userId} = context
  const fields = fieldsOf(context)
  const email = addressOf(fields.email)
  const password = textOf(fields.password)
  requireSignInFields(context, email, password)
  requireFreeAddress(context, email, userId)
  countUse(context, 'mail', email)
  db.prepare('INSERT INTO email_links VALUES (?, ?, ?)').run(
    sendConfirmation(context, userId, email),
    email,
    passwords.hash(password),
  )
}

const LONGEST_ADDRESS = 254

export function requirePassword(context: Context, password: string) {
  if (password.length < 8 || password.length > 200) throw refusal(context, 400, 'passwordLength')
}

function requireSignInFields(context: Context, email: string, password: string) {
  if (email.length > LONGEST_ADDRESS || !/^[^\s@]+@[^\s@]+$/.test(email))
    throw refusal(context, 400, 'addressInvalid')
  requirePassword(context, password)
}

function requireFreeAddress(context: Context, email: string, userId = '') {
  const taken = context.db
    .prepare('SELECT 1 FROM users WHERE email = ? AND id <> ? AND confirmedAt IS NOT NULL')
    .get(email, userId)
  if (taken) throw refusal(context, 409, 'addressTaken')
}

/**
 * Anybody can register an address that waits for its confirmation. Nobody's registration touches another's:
 * each has its own password, and the mail's link brings it along.
 */
function register(context: Context) {
  const {db, newId, passwords, request} = context
  const fields = fieldsOf(context)
  const email = addressOf(fields.email)
  const password = textOf(fields.password)
  const name = textOf(fields.name).trim().slice(0, LONGEST_NAME)
  requireSignInFields(context, email, password)
  requireFreeAddress(context, email)
  countUse(context, 'mail', email)
  const passwordHash = passwords.hash(password)
  const {id} = db
    .prepare(
      `INSERT INTO users (id, email, name, passwordHash, createdAt) VALUES (?, ?, ?, ?, ?)
        ON CONFLICT (email) DO UPDATE SET passwordHash = excluded.passwordHash RETURNING id`,
    )
    .get(newId(), email, name, passwordHash, isoNow(context))!
  // Links from before registrations were kept would bring in whoever came last.
  db.prepare(
    'DELETE FROM email_confirmations WHERE userId = ? AND digest NOT IN (SELECT digest FROM registrations)',
  ).run(id as string)
  db.prepare('INSERT INTO registrations VALUES (?, ?, ?, ?)').run(
    sendConfirmation(context, id as string, email),
    name,
    passwordHash,
    fingerprintOf(request),
  )
  return {status: 201, body: {email}}
}

/** The one made on the device that asks, whoever else has registered the address, or else the link's. */
function findRegistration({db, request}: Context, userId: string, digest = '') {
  return db
    .prepare(
      `SELECT registrations.* FROM registrations JOIN email_confirmations USING (digest)
        WHERE userId = :userId
        ORDER BY fingerprint <> '' AND fingerprint = :fingerprint DESC, digest = :digest DESC,
          createdAt DESC`,
    )
    .get({userId, fingerprint: fingerprintOf(request), digest})
}

function resendConfirmation(context: Context) {
  const email = addressOf(fieldsOf(context).email)
  countUse(context, 'mail', email)
  const user = context.db
    .prepare('SELECT id FROM users WHERE email = ? AND confirmedAt IS NULL')
    .get(email)
  // The reply is the same for an unknown address, so that it tells nobody who has an account.
  if (user) {
    const registration = findRegistration(context, user.id as string)
    const digest = sendConfirmation(context, user.id as string, email)
    context.db
      .prepare(
        'INSERT INTO registrations SELECT ?, name, passwordHash, fingerprint FROM registrations WHERE digest = ?',
      )
      .run(digest, (registration?.digest as string | undefined) ?? null)
  }
  return {email}
}

function confirmEmail(context: Context) {
  const {db, now} = context
  const digest = tokenDigest(textOf(fieldsOf(context).token))
  const confirmation = db.prepare('SELECT * FROM email_confirmations WHERE digest = ?').get(digest)
  if (!confirmation) throw failure(404, 'The link is not valid')
  if (confirmation.isUsed) throw failure(409, 'The e-mail address is already confirmed')
  if ((confirmation.createdAt as number) + CONFIRMATION_LIFETIME_MS < now()) {
    throw failure(400, 'The link has expired')
  }
  const userId = confirmation.userId as string
  const linked = db.prepare('DELETE FROM email_links WHERE digest = ? RETURNING *').get(digest)
  if (linked) {
    const {email, passwordHash} = linked as {email: string; passwordHash: string}
    requireFreeAddress(context, email, userId)
    // Whoever registered the address meanwhile never showed that it is theirs.
    db.prepare('DELETE FROM users WHERE email = ? AND id <> ?').run(email, userId)
    db.prepare("DELETE FROM user_providers WHERE provider = 'email' AND userId = ?").run(userId)
    db.prepare('UPDATE users SET email = ?, passwordHash = ? WHERE id = ?').run(
      email,
      passwordHash,
      userId,
    )
  }
  const registration = linked ? undefined : findRegistration(context, userId, digest)
  if (registration) {
    const {name, passwordHash} = registration as {name: string; passwordHash: string}
    db.prepare('UPDATE users SET name = ?, passwordHash = ? WHERE id = ?').run(
      name,
      passwordHash,
      userId,
    )
  }
  const user = db.prepare('SELECT email FROM users WHERE id = ?').get(userId)!
  db.prepare('UPDATE email_confirmations SET isUsed = 1 WHERE userId = ?').run(userId)
  db.prepare('UPDATE users SET confirmedAt = ? WHERE id = ?').run(isoNow(context), userId)
  db.prepare('INSERT OR IGNORE INTO user_providers VALUES (?, ?, ?)').run(
    'email',
    user.email as string,
    userId,
  )
  // An address can be mistyped: whoever reads its mail then gets into no account that is in use.
  if (linked && !isKnownDevice(db, user.email as string, fingerprintOf(context.request)))
    return refusalReply(failure(409, 'The e-mail address is already confirmed'))
  return startSession(context, userId)
}

/** Nobody mistypes a password that often. */
const MOST_TRIES = 30
const TRIES_FORGOTTEN_AFTER_MS = 15 * 60_000

/** Whether somebody was signed in there before: nobody else knows what such a device calls itself. */
function isKnownDevice(db: DatabaseSync, email: string, fingerprint: string) {
  const found = db
    .prepare(
      `SELECT 1 FROM users WHERE email = :email AND id IN
        (SELECT userId FROM first_entry_choices WHERE device = :fingerprint
          UNION ALL SELECT userId FROM device_sessions WHERE fingerprint = :fingerprint)`,
    )
    .get({email, fingerprint})
  return fingerprint !== '' && found !== undefined
}

function logIn(context: Context) {
  const {db, now, passwords} = context
  const fields = fieldsOf(context)
  const email = addressOf(fields.email)
  const fingerprint = fingerprintOf(context.request)
  const isKnown = isKnownDevice(db, email, fingerprint)
  // Kept as a digest: the address may be nobody's here. Strangers who guess don't keep its own devices out.
  const address = tokenDigest(isKnown ? email + fingerprint : email)
  db.prepare('DELETE FROM wrong_passwords WHERE at < ?').run(now() - TRIES_FORGOTTEN_AFTER_MS)
  const tries = db
    .prepare('SELECT COUNT(*) AS count FROM wrong_passwords WHERE address = ?')
    .get(address)
  if ((tries!.count as number) >= MOST_TRIES)
    throw failure(429, 'Too many tries. Wait a quarter of an hour.', 'TOO_MANY_TRIES')
  const user = db
    .prepare('SELECT id, passwordHash, confirmedAt FROM users WHERE email = ?')
    .get(email)
  const hash = (user?.passwordHash as string | null | undefined) ?? null
  const isRight = passwords.fits(textOf(fields.password), hash, {goesFirst: isKnown})
  if (!user || !isRight) {
    db.prepare('INSERT INTO wrong_passwords VALUES (?, ?)').run(address, now())
    // Thrown, it would take the count back.
    return refusalReply(failure(401, 'The e-mail address or the password is wrong'))
  }
  if (!user.confirmedAt) throw failure(401, 'The e-mail address is not verified')
  db.prepare('DELETE FROM wrong_passwords WHERE address = ?').run(address)
  return startSession(context, user.id as string)
}

/** A code that brings the device that asked for it, and no other, into the account. */
export function issueSignInCode(context: Context, userId: string, fingerprint: string) {
  const code = randomToken(context.randomBytes)
  context.db
    .prepare('INSERT INTO sign_in_codes VALUES (?, ?, ?, ?)')
    .run(tokenDigest(code), userId, fingerprint, context.now() + CODE_LIFETIME_MS)
  return code
}

function exchangeCode(context: Context) {
  const digest = tokenDigest(textOf(fieldsOf(context).code))
  const code = context.db
    .prepare('SELECT * FROM sign_in_codes WHERE digest = ? AND expiresAt > ? AND fingerprint = ?')
    .get(digest, context.now(), fingerprintOf(context.request))
  if (!code) throw failure(400, 'The sign-in code is not valid')
  context.db.prepare('DELETE FROM sign_in_codes WHERE digest = ?').run(digest)
  return startSession(context, code.userId as string)
}

export const accounts: Family = {
  schema,
  routes: [
    {method: 'POST', path: '/auth/register/email', isPublic: true, handle: register},
    {
      method: 'POST',
      path: '/auth/resend-email-verification',
      isPublic: true,
      handle: resendConfirmation,
    },
    {method: 'POST', path: '/auth/link/email', handle: linkEmail},
    {method: 'POST', path: '/auth/confirm/email', isPublic: true, handle: confirmEmail},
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
