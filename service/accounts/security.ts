/** Lists and ends sessions, and resets passwords. */
import {serviceError} from '../serviceError'
import {enforceRateLimit} from '../rateLimits'
import {escapeHtml, renderHtmlPage} from '../renderHtmlPage'
import {HOUR} from '../records/time'
import {getBrowserLocale} from '../callerInfo'
import type {RequestContext, ServiceModule, ServiceLocale} from '../types'
import {objectOrEmpty, stringOrEmpty} from '../payload'
import {requireValidPassword} from './registration'
import {normalizeEmail} from './sessions'
import {randomToken, hashToken} from './tokens'

const RESET_LIFETIME_MS = HOUR

const schema = `
  CREATE TABLE IF NOT EXISTS password_resets (
    digest TEXT PRIMARY KEY, userId TEXT NOT NULL REFERENCES users (id) ON DELETE CASCADE,
    expiresAt INTEGER NOT NULL
  );
`

const copy = {
  ru: {
    subject: 'Новый пароль для Tandeo',
    text: 'Откройте ссылку, чтобы задать новый пароль:',
    title: 'Новый пароль',
    password: 'Пароль, не короче 8 символов',
    save: 'Сохранить',
    done: 'Пароль изменён. Теперь с ним можно войти в Tandeo.',
  },
  en: {
    subject: 'A new password for Tandeo',
    text: 'Open this link to set a new password:',
    title: 'New password',
    password: 'Password, at least 8 characters',
    save: 'Save',
    done: 'Your password has been changed. You can now sign in to Tandeo with it.',
  },
  es: {
    subject: 'Una nueva contraseña para Tandeo',
    text: 'Abre este enlace para crear una nueva contraseña:',
    title: 'Nueva contraseña',
    password: 'Contraseña, de al menos 8 caracteres',
    save: 'Guardar',
    done: 'Tu contraseña ha cambiado. Ya puedes iniciar sesión en Tandeo con ella.',
  },
} satisfies Record<ServiceLocale, unknown>

const fieldOf = ({request}: RequestContext, name: string) =>
  stringOrEmpty(objectOrEmpty(request.body)[name])

/** Lists the sessions. Equal device names get a number. */
const listSessions = ({db, userId, sessionId}: RequestContext) =>
  db
    .prepare(
      `SELECT id, deviceName, lastSeenAt,
          row_number() OVER (PARTITION BY deviceName ORDER BY createdAt, id) AS ordinal
        FROM device_sessions WHERE userId = ? ORDER BY lastSeenAt DESC`,
    )
    .all(userId)
    .map(({deviceName, ordinal, ...session}) => ({
      ...session,
      deviceName: ordinal === 1 ? deviceName : `${String(deviceName)} (${String(ordinal)})`,
      isCurrent: session.id === sessionId,
    }))

function endSession({db, userId, params, endConnections}: RequestContext) {
  const {changes} = db
    .prepare('DELETE FROM device_sessions WHERE id = ? AND userId = ?')
    .run(params.id!, userId)
  if (changes === 0) throw serviceError(404, 'The session has ended already')
  endConnections(params.id!)
}

function sendResetLink(context: RequestContext) {
  const {db, locale, now, options, randomBytes} = context
  const email = normalizeEmail(fieldOf(context, 'email'))
  enforceRateLimit(context, 'mail', email)
  const user = db
    .prepare(
      'SELECT id FROM users WHERE email = ? AND passwordHash IS NOT NULL AND confirmedAt IS NOT NULL',
    )
    .get(email)
  // The reply is the same for an unknown address, so that it doesn't reveal who has an account.
  if (!user) return
  const token = randomToken(randomBytes)
  db.prepare('INSERT INTO password_resets VALUES (?, ?, ?)').run(
    hashToken(token),
    user.id as string,
    now() + RESET_LIFETIME_MS,
  )
  const link = `${options.origin}/auth/password-reset?token=${token}`
  const {subject, text} = copy[locale]
  context.mail({to: email, subject, text: `${text}\n${link}`, link})
}

function showPasswordResetPage(context: RequestContext) {
  const locale = getBrowserLocale(context.request)
  const {title, password, save} = copy[locale]
  const token = escapeHtml(context.request.query.get('token') ?? '')
  return renderHtmlPage(
    locale,
    title,
    `<h1>${title}</h1>
<form method="post">
  <input type="hidden" name="token" value="${token}">
  <label>${password}
    <input name="password" type="password" autocomplete="new-password" minlength="8" required autofocus></label>
  <button value="allow">${save}</button>
</form>`,
  )
}

/**
 * Ends all sessions and cancels pending sign-ins and links: the old password may have been stolen, and the
 * thief may have started to add sign-in methods.
 */
function revokeAllAccess({db, endConnections}: RequestContext, userId: string) {
  const sessions = db
    .prepare('DELETE FROM device_sessions WHERE userId = ? RETURNING id')
    .all(userId)
  for (const {id} of sessions) endConnections(id as string)
  for (const pending of [
    'email_confirmations WHERE isUsed = 0 AND userId = ?',
    'password_resets WHERE userId = ?',
    'sign_in_codes WHERE userId = ?',
    'provider_starts WHERE linkTo = ?',
    'bot_starts WHERE userId = ?',
  ])
    db.prepare(`DELETE FROM ${pending}`).run(userId)
}

function changePassword(context: RequestContext) {
  const {db, now, passwords} = context
  const password = fieldOf(context, 'password')
  requireValidPassword(context, password)
  const reset = db
    .prepare('DELETE FROM password_resets WHERE digest = ? AND expiresAt > ? RETURNING userId')
    .get(hashToken(fieldOf(context, 'token')), now())
  if (!reset) throw serviceError(400, 'The link has expired')
  db.prepare('UPDATE users SET passwordHash = ? WHERE id = ?').run(
    passwords.hash(password),
    reset.userId as string,
  )
  revokeAllAccess(context, reset.userId as string)
  const locale = getBrowserLocale(context.request)
  const {title, done} = copy[locale]
  return renderHtmlPage(locale, title, `<h1>${title}</h1><p>${done}</p>`)
}

export const security: ServiceModule = {
  schema,
  routes: [
    {method: 'GET', path: '/auth/sessions', handle: listSessions},
    {method: 'DELETE', path: '/auth/sessions/:id', handle: endSession},
    {
      method: 'POST',
      path: '/auth/password-reset/request',
      isPublic: true,
      handle: sendResetLink,
    },
    {method: 'GET', path: '/auth/password-reset', isPublic: true, handle: showPasswordResetPage},
    {method: 'POST', path: '/auth/password-reset', isPublic: true, handle: changePassword},
  ],
}
