/**
 * Unlinks sign-in methods and connects the Telegram bot. The local service can't reach Telegram, so a page
 * replaces the chat with the bot.
 */
import {serviceError} from '../serviceError'
import {escapeHtml, renderHtmlPage} from '../renderHtmlPage'
import {HOUR} from '../records/time'
import {getFingerprint, getBrowserLocale} from '../callerInfo'
import type {RequestContext, ServiceModule, ServiceLocale} from '../types'
import {objectOrEmpty, stringOrEmpty} from '../payload'
import {getProfile, saveSettings} from './profile'
import {randomToken, hashToken} from './tokens'

const BOT = 'telegram-bot'
const SIGN_IN_METHODS = ['google', 'apple', 'telegram', 'email']
const START_LIFETIME_MS = HOUR

const copy = {
  ru: {
    title: 'Чат с ботом Tandeo',
    note: 'Это страница для проверки: она заменяет чат в Telegram.',
    start: 'Начать',
    done: 'Бот подключён. Вернитесь в Tandeo.',
    last: 'Нельзя отключить последний способ входа',
  },
  en: {
    title: 'Chat with the Tandeo bot',
    note: 'This page is for trying things out: it stands in for the chat in Telegram.',
    start: 'Start',
    done: 'The bot is connected. Go back to Tandeo.',
    last: 'You cannot disconnect your last sign-in method',
  },
  es: {
    title: 'Chat con el bot de Tandeo',
    note: 'Esta página es de prueba: sustituye al chat de Telegram.',
    start: 'Iniciar',
    done: 'El bot está conectado. Vuelve a Tandeo.',
    last: 'No puedes desconectar tu último método de inicio de sesión',
  },
} satisfies Record<ServiceLocale, unknown>

const removeProvider = ({db, userId}: RequestContext, provider: string) =>
  db.prepare('DELETE FROM user_providers WHERE provider = ? AND userId = ?').run(provider, userId)

export function disconnectBot(context: RequestContext) {
  removeProvider(context, BOT)
  saveSettings(context, context.userId, {botStatus: 'none', telegramNotificationsEnabled: false})
}

function unlinkProvider(context: RequestContext) {
  const {db, locale, params, request, userId} = context
  const provider = params.provider!
  const {authProviders} = getProfile(db, userId, getFingerprint(request))
  const signInMethods = authProviders.filter(entry =>
    SIGN_IN_METHODS.includes(entry.provider as string),
  )
  if (signInMethods.every(entry => entry.provider === provider)) {
    throw serviceError(409, copy[locale].last, 'LAST_SIGN_IN_METHOD')
  }
  removeProvider(context, provider)
  if (provider === 'email') {
    db.prepare('UPDATE users SET passwordHash = NULL WHERE id = ?').run(userId)
  }
}

function createBotLink({db, now, randomBytes, userId}: RequestContext) {
  const token = randomToken(randomBytes)
  db.prepare('INSERT INTO bot_starts VALUES (?, ?, ?)').run(
    hashToken(token),
    userId,
    now() + START_LIFETIME_MS,
  )
  return {url: `https://t.me/tandeo_local_bot?start=${token}`}
}

function showBotChatPage({request}: RequestContext) {
  const locale = getBrowserLocale(request)
  const {title, note, start} = copy[locale]
  const token = URL.parse(request.query.get('url') ?? '')?.searchParams.get('start') ?? ''
  return renderHtmlPage(
    locale,
    title,
    `<h1>${title}</h1>
<p>${note}</p>
<form method="post">
  <input type="hidden" name="start" value="${escapeHtml(token)}">
  <button value="allow">${start}</button>
</form>`,
  )
}

function connectBot(context: RequestContext) {
  const {db, now, request} = context
  const start = db
    .prepare('DELETE FROM bot_starts WHERE digest = ? AND expiresAt > ? RETURNING userId')
    .get(hashToken(stringOrEmpty(objectOrEmpty(request.body).start)), now())
  if (!start) throw serviceError(400, 'The link has expired')
  const userId = start.userId as string
  db.prepare('INSERT OR IGNORE INTO user_providers VALUES (?, ?, ?)').run(BOT, userId, userId)
  saveSettings(context, userId, {botStatus: 'linked'})
  const locale = getBrowserLocale(request)
  const {title, done} = copy[locale]
  return renderHtmlPage(locale, title, `<h1>${title}</h1><p>${done}</p>`)
}

export const accountLinking: ServiceModule = {
  schema: `
    CREATE TABLE IF NOT EXISTS bot_starts (
      digest TEXT PRIMARY KEY, userId TEXT NOT NULL REFERENCES users (id) ON DELETE CASCADE,
      expiresAt INTEGER NOT NULL
    );
  `,
  routes: [
    {method: 'DELETE', path: '/auth/link/:provider', handle: unlinkProvider},
    {method: 'DELETE', path: `/auth/link/${BOT}`, handle: disconnectBot},
    {method: 'POST', path: '/telegram/link', handle: createBotLink},
    {method: 'GET', path: '/telegram-bot', isPublic: true, handle: showBotChatPage},
    {method: 'POST', path: '/telegram-bot', isPublic: true, handle: connectBot},
  ],
}
