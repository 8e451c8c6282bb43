/**
 * Google Calendar. The local service can't reach Google, so a page of its own asks for access, and the
 * imported events are samples.
 */
import {
  persistOAuthState,
  consumeOAuthState,
  findOAuthState,
  redirectToApp,
  setUrlParameter,
} from '../accounts/providers'
import {getAccountLabel} from '../accounts/profile'
import {serviceError} from '../serviceError'
import {escapeHtml, renderHtmlPage} from '../renderHtmlPage'
import {getBrowserLocale, getServiceOrigin} from '../callerInfo'
import type {RequestContext, ServiceModule, ServiceLocale, ServiceContext} from '../types'
import {objectOrEmpty, stringOrEmpty} from '../payload'
import {addEvent} from './events'
import {listDeleted, listRecords} from './table'
import {addDays, toIsoString, instantToLocalDate} from './time'

const copy = {
  ru: {
    title: 'Доступ к Google Календарю',
    note: 'Это страница для проверки: она заменяет настоящий Google и не просит пароля.',
    question: (account: string) =>
      `Ваш календарь увидят в аккаунте Tandeo ${account}. Разрешайте, только если он ваш.`,
    email: 'Электронная почта',
    allow: 'Разрешить',
    deny: 'Отмена',
    denied: 'Доступ к Google Календарю не разрешён',
    samples: ['Пример из Google: обед с коллегами', 'Пример из Google: встреча с командой'],
  },
  en: {
    title: 'Access to Google Calendar',
    note: 'This page is for trying things out: it stands in for the real Google and asks for no password.',
    question: (account: string) =>
      `The Tandeo account ${account} will see your calendar. Allow it only if that account is yours.`,
    email: 'Email',
    allow: 'Allow',
    deny: 'Cancel',
    denied: 'Access to Google Calendar was not allowed',
    samples: ['Sample from Google: lunch with colleagues', 'Sample from Google: team meeting'],
  },
  es: {
    title: 'Acceso a Google Calendar',
    note: 'Esta página es de prueba: sustituye al Google real y no pide contraseña.',
    question: (account: string) =>
      `La cuenta de Tandeo ${account} verá tu calendario. Permítelo solo si esa cuenta es tuya.`,
    email: 'Correo electrónico',
    allow: 'Permitir',
    deny: 'Cancelar',
    denied: 'No se permitió el acceso a Google Calendar',
    samples: ['Ejemplo de Google: comida con colegas', 'Ejemplo de Google: reunión del equipo'],
  },
} satisfies Record<ServiceLocale, unknown>

const HOURS = [
  ['13:00', '14:00'],
  ['16:00', '16:45'],
]

const externalIdOf = (index: number) => `sample-${index}`

/** Returns the fields that mark an event as imported. */
export const importedFields = (index: number, accountEmail: string) => ({
  source: 'google',
  externalId: externalIdOf(index),
  externalCalendarId: 'primary',
  externalSource: {provider: 'google', accountEmail},
})

const connectionOf = ({db, userId}: ServiceContext) =>
  db.prepare('SELECT * FROM google_calendars WHERE userId = ?').get(userId)

function statusOf(context: RequestContext) {
  const connection = connectionOf(context)
  if (!connection) return {connected: false, needsReconnect: false}
  const {googleEmail, connectedAt, lastSyncedAt} = connection
  return {
    connected: true,
    needsReconnect: false,
    googleEmail,
    connectedAt: toIsoString(connectedAt as number),
    ...(lastSyncedAt !== null && {lastSyncedAt: toIsoString(lastSyncedAt as number)}),
  }
}

/** Imports each event once, so that the user's changes and deletions are kept. */
function importGoogleEvents(context: RequestContext) {
  const {db, locale, now, timeZone, userId} = context
  const connection = connectionOf(context)
  if (!connection) return
  const importedIds = new Set(
    [...listRecords(db, userId, 'event'), ...listDeleted(db, userId, 'event')].map(
      ({fields}) => fields.externalId,
    ),
  )
  const tomorrow = addDays(instantToLocalDate(timeZone, now()), 1)
  for (const [index, title] of copy[locale].samples.entries()) {
    if (importedIds.has(externalIdOf(index))) continue
    const [start, end] = HOURS[index]!
    addEvent(context, {
      title,
      date: addDays(tomorrow, index),
      start,
      end,
      ...importedFields(index, connection.googleEmail as string),
    })
  }
  db.prepare('UPDATE google_calendars SET lastSyncedAt = ? WHERE userId = ?').run(now(), userId)
}

export function connectCalendar({db, now}: ServiceContext, userId: string, googleEmail: string) {
  db.prepare('INSERT OR REPLACE INTO google_calendars VALUES (?, ?, ?, NULL)').run(
    userId,
    googleEmail,
    now(),
  )
}

/**
 * Shows which Tandeo account gets access, because somebody else may have started the connection and passed
 * its URL on.
 */
function showAccessPage(context: RequestContext) {
  const {db, request} = context
  const locale = getBrowserLocale(request)
  const {title, note, question, email, allow, deny} = copy[locale]
  const state = request.query.get('state') ?? ''
  const account = getAccountLabel(db, findOAuthState(context, state).linkTo ?? '')
  return renderHtmlPage(
    locale,
    title,
    `<h1>${title}</h1>
<p>${note}</p>
<p>${escapeHtml(question(account))}</p>
<form method="post">
  <input type="hidden" name="state" value="${escapeHtml(state)}">
  <label>${email} <input name="email" type="email" required autofocus></label>
  <button name="choice" value="allow">${allow}</button>
  <button name="choice" value="deny" formnovalidate>${deny}</button>
</form>`,
  )
}

function submitAccessPage(context: RequestContext) {
  const {choice, email, state} = objectOrEmpty(context.request.body)
  const {linkTo, locale, redirectUri} = consumeOAuthState(context, stringOrEmpty(state))
  if (linkTo === undefined) throw serviceError(400, 'The connection can’t be continued')
  const googleEmail = stringOrEmpty(email).trim()
  const isAllowed = choice === 'allow' && googleEmail !== ''
  if (isAllowed) connectCalendar(context, linkTo, googleEmail)
  return redirectToApp(
    context,
    isAllowed ? redirectUri : setUrlParameter(redirectUri, 'error', copy[locale].denied),
    locale,
  )
}

export const googleCalendar: ServiceModule = {
  schema: `
    CREATE TABLE IF NOT EXISTS google_calendars (
      userId TEXT PRIMARY KEY REFERENCES users (id) ON DELETE CASCADE,
      googleEmail TEXT NOT NULL, connectedAt INTEGER NOT NULL, lastSyncedAt INTEGER
    );
  `,
  routes: [
    {method: 'GET', path: '/google-calendar/status', handle: statusOf},
    {
      method: 'GET',
      path: '/google-calendar/auth-url',
      handle: context => ({
        url: `${getServiceOrigin(context)}/google-calendar/access?state=${persistOAuthState(context, context.request.query.get('redirectUri') ?? '')}`,
      }),
    },
    {method: 'GET', path: '/google-calendar/access', isPublic: true, handle: showAccessPage},
    {method: 'POST', path: '/google-calendar/access', isPublic: true, handle: submitAccessPage},
    {method: 'POST', path: '/google-calendar/sync', handle: importGoogleEvents},
    {
      method: 'DELETE',
      path: '/google-calendar/disconnect',
      handle: ({db, userId}) =>
        void db.prepare('DELETE FROM google_calendars WHERE userId = ?').run(userId),
    },
  ],
}
