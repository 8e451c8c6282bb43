/**
 * Registers and links email addresses. An address and its password work only after the mail's link was
 * followed.
 */
import {serviceError, toErrorReply} from '../serviceError'
import {enforceRateLimit} from '../rateLimits'
import {localizedError} from '../records/localizedErrors'
import {DAY, toIsoString} from '../records/time'
import {getFingerprint} from '../callerInfo'
import type {RequestContext, ServiceModule, ServiceLocale} from '../types'
import {requireBodyFields, stringOrEmpty} from '../payload'
import {MAX_NAME_LENGTH} from './profile'
import {normalizeEmail, isKnownDevice, requireValidEmail, startSession} from './sessions'
import {randomToken, hashToken} from './tokens'

const CONFIRMATION_LIFETIME_MS = 7 * DAY

const schema = `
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

/** Sends the confirmation mail and returns the digest of its token. */
function sendConfirmation(context: RequestContext, userId: string, email: string): string {
  const {db, now, options, randomBytes, locale} = context
  const token = randomToken(randomBytes)
  const digest = hashToken(token)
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
 * Adds an email and a password to an account that has other sign-in methods. They work once the mail's link
 * was followed.
 */
function linkEmail(context: RequestContext) {
  const {db, passwords, userId} = context
  const fields = requireBodyFields(context)
  const email = normalizeEmail(fields.email)
  const password = stringOrEmpty(fields.password)
  requireValidCredentials(context, email, password)
  requireUnusedEmail(context, email, userId)
  enforceRateLimit(context, 'mail', email)
  db.prepare('INSERT INTO email_links VALUES (?, ?, ?)').run(
    sendConfirmation(context, userId, email),
    email,
    passwords.hash(password),
  )
}

export function requireValidPassword(context: RequestContext, password: string) {
  if (password.length < 8 || password.length > 200)
    throw localizedError(context, 400, 'passwordLength')
}

function requireValidCredentials(context: RequestContext, email: string, password: string) {
  requireValidEmail(context, email)
  requireValidPassword(context, password)
}

function requireUnusedEmail(context: RequestContext, email: string, userId = '') {
  const taken = context.db
    .prepare('SELECT 1 FROM users WHERE email = ? AND id <> ? AND confirmedAt IS NOT NULL')
    .get(email, userId)
  if (taken) throw localizedError(context, 409, 'addressTaken')
}

/**
 * Anybody can register an unconfirmed address, several people even the same one. Each registration keeps its
 * own password, which is applied when its link is followed.
 */
function register(context: RequestContext) {
  const {db, newId, passwords, request} = context
  const fields = requireBodyFields(context)
  const email = normalizeEmail(fields.email)
  const password = stringOrEmpty(fields.password)
  const name = stringOrEmpty(fields.name).trim().slice(0, MAX_NAME_LENGTH)
  requireValidCredentials(context, email, password)
  requireUnusedEmail(context, email)
  enforceRateLimit(context, 'mail', email)
  const passwordHash = passwords.hash(password)
  const {id} = db
    .prepare(
      `INSERT INTO users (id, email, name, passwordHash, createdAt) VALUES (?, ?, ?, ?, ?)
        ON CONFLICT (email) DO UPDATE SET passwordHash = excluded.passwordHash RETURNING id`,
    )
    .get(newId(), email, name, passwordHash, toIsoString(context.now()))!
  // Older databases have confirmations without a registration. They would confirm the password that was
  // registered last, so they are deleted.
  db.prepare(
    'DELETE FROM email_confirmations WHERE userId = ? AND digest NOT IN (SELECT digest FROM registrations)',
  ).run(id as string)
  db.prepare('INSERT INTO registrations VALUES (?, ?, ?, ?)').run(
    sendConfirmation(context, id as string, email),
    name,
    passwordHash,
    getFingerprint(request),
  )
  return {status: 201, body: {email}}
}

/** Returns the user's registration from this device, otherwise the one whose confirmation token has this digest. */
function findRegistration({db, request}: RequestContext, userId: string, digest = '') {
  return db
    .prepare(
      `SELECT registrations.* FROM registrations JOIN email_confirmations USING (digest)
        WHERE userId = :userId
        ORDER BY fingerprint <> '' AND fingerprint = :fingerprint DESC, digest = :digest DESC,
          createdAt DESC`,
    )
    .get({userId, fingerprint: getFingerprint(request), digest})
}

function resendConfirmation(context: RequestContext) {
  const email = normalizeEmail(requireBodyFields(context).email)
  enforceRateLimit(context, 'mail', email)
  const user = context.db
    .prepare('SELECT id FROM users WHERE email = ? AND confirmedAt IS NULL')
    .get(email)
  // The reply is the same for an unknown address, so that it doesn't reveal who has an account.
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

function confirmEmail(context: RequestContext) {
  const {db, now} = context
  const digest = hashToken(stringOrEmpty(requireBodyFields(context).token))
  const confirmation = db.prepare('SELECT * FROM email_confirmations WHERE digest = ?').get(digest)
  if (!confirmation) throw serviceError(404, 'The link is not valid')
  if (confirmation.isUsed) throw serviceError(409, 'The e-mail address is already confirmed')
  if ((confirmation.createdAt as number) + CONFIRMATION_LIFETIME_MS < now()) {
    throw serviceError(400, 'The link has expired')
  }
  const userId = confirmation.userId as string
  const linked = db.prepare('DELETE FROM email_links WHERE digest = ? RETURNING *').get(digest)
  if (linked) {
    const {email, passwordHash} = linked as {email: string; passwordHash: string}
    requireUnusedEmail(context, email, userId)
    // Other registrations of this address were never confirmed.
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
  db.prepare('UPDATE users SET confirmedAt = ? WHERE id = ?').run(
    toIsoString(context.now()),
    userId,
  )
  db.prepare('INSERT OR IGNORE INTO user_providers VALUES (?, ?, ?)').run(
    'email',
    user.email as string,
    userId,
  )
  // The address may have been mistyped. Whoever receives the mail must not get into an existing account, so
  // only known devices are signed in.
  if (linked && !isKnownDevice(db, user.email as string, getFingerprint(context.request)))
    return toErrorReply(serviceError(409, 'The e-mail address is already confirmed'))
  return startSession(context, userId)
}

export const registration: ServiceModule = {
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
  ],
}
