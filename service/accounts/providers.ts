/**
 * Sign-in with Google and Telegram. The local service can't reach the providers, so one page that asks who
 * signs in replaces them. The rest works as usual: the provider returns a code, the service exchanges it, and
 * the app gets a one-time code.
 *
 * The app opens a provider's URL; tests open /provider-sign-in?url={that URL} instead.
 */
import type {DatabaseSync} from 'node:sqlite'
import {serviceError} from '../serviceError'
import {escapeHtml, renderHtmlPage} from '../renderHtmlPage'
import {MINUTE, toIsoString} from '../records/time'
import {
  getFingerprint,
  isLoopbackHost,
  parseLocale,
  getBrowserLocale,
  getWebOrigin,
} from '../callerInfo'
import type {RequestContext, ServiceModule, ServiceLocale, ServiceOptions} from '../types'
import {objectOrEmpty, stringOrEmpty} from '../payload'
import {getAccountLabel} from './profile'
import {issueSignInCode} from './sessions'
import {randomToken, hashToken} from './tokens'

const START_LIFETIME_MS = 10 * MINUTE
const TELEGRAM_AUTHORIZATION_URL = 'https://oauth.telegram.test/auth'
const GOOGLE_AUTHORIZATION_URL = 'https://accounts.google.test/auth'

const schema = `
  CREATE TABLE IF NOT EXISTS provider_answers (
    digest TEXT PRIMARY KEY, provider TEXT NOT NULL, account TEXT NOT NULL, name TEXT NOT NULL,
    expiresAt INTEGER NOT NULL
  );
  CREATE TABLE IF NOT EXISTS provider_starts (
    digest TEXT PRIMARY KEY, fingerprint TEXT NOT NULL, redirectUri TEXT NOT NULL,
    locale TEXT NOT NULL, linkTo TEXT REFERENCES users (id) ON DELETE CASCADE,
    expiresAt INTEGER NOT NULL
  );
`

const providers = {google: 'Google', telegram: 'Telegram'}
type Provider = keyof typeof providers

const copy = {
  ru: {
    title: (provider: string) => `Вход через ${provider}`,
    note: 'Это страница для проверки: она заменяет настоящий вход и не просит пароля.',
    google: 'Электронная почта',
    telegram: 'Имя пользователя',
    name: 'Имя',
    allow: 'Войти',
    deny: 'Отмена',
    back: 'Вернуться в Tandeo',
    denied: 'вход отменён',
    taken: 'с этой почтой уже есть аккаунт, войдите с паролем',
    linkDenied: 'Подключение отменено',
    linked: 'Этот аккаунт уже подключён к другому пользователю',
    linkTitle: (provider: string) => `Подключить ${provider}?`,
    linkQuestion: (provider: string, account: string) =>
      `Ваш аккаунт ${provider} будет открывать аккаунт Tandeo ${account}. Подключайте, только если он ваш.`,
    link: 'Подключить',
  },
  en: {
    title: (provider: string) => `Sign in with ${provider}`,
    note: 'This page is for trying things out: it stands in for the real sign-in and asks for no password.',
    google: 'Email',
    telegram: 'Username',
    name: 'Name',
    allow: 'Sign in',
    deny: 'Cancel',
    back: 'Back to Tandeo',
    denied: 'sign-in was cancelled',
    taken: 'this email already has an account, sign in with its password',
    linkDenied: 'The connection was cancelled',
    linked: 'This account is already linked to another user',
    linkTitle: (provider: string) => `Connect ${provider}?`,
    linkQuestion: (provider: string, account: string) =>
      `Your ${provider} account will sign in to the Tandeo account ${account}. Connect it only if that account is yours.`,
    link: 'Connect',
  },
  es: {
    title: (provider: string) => `Iniciar sesión con ${provider}`,
    note: 'Esta página es de prueba: sustituye al inicio de sesión real y no pide contraseña.',
    google: 'Correo electrónico',
    telegram: 'Nombre de usuario',
    name: 'Nombre',
    allow: 'Iniciar sesión',
    deny: 'Cancelar',
    back: 'Volver a Tandeo',
    denied: 'se canceló el inicio de sesión',
    taken: 'ya hay una cuenta con este correo, inicia sesión con su contraseña',
    linkDenied: 'Se canceló la conexión',
    linked: 'Esta cuenta ya está vinculada a otro usuario',
    linkTitle: (provider: string) => `¿Conectar ${provider}?`,
    linkQuestion: (provider: string, account: string) =>
      `Tu cuenta de ${provider} abrirá la cuenta de Tandeo ${account}. Conéctala solo si esa cuenta es tuya.`,
    link: 'Conectar',
  },
} satisfies Record<ServiceLocale, unknown>

/**
 * Sign-in codes are sent only to the app and to pages of this machine, so that a crafted link can't steal
 * one.
 */
function isAppAddress(address: string, options: ServiceOptions) {
  const url = URL.parse(address)
  if (!url) return false
  if (url.protocol === 'tandeomobile:') return true
  if (url.protocol !== 'http:' && url.protocol !== 'https:') return false
  return (
    isLoopbackHost(url.hostname) ||
    url.origin === URL.parse(options.webOrigin ?? options.origin)?.origin
  )
}

export function setUrlParameter(address: string, name: string, value: string) {
  const url = new URL(address)
  url.searchParams.set(name, value)
  return url.href
}

const toScriptLiteral = (text: string) => JSON.stringify(text).replaceAll('<', '\\u003c')

/**
 * Returns a page that leads back to the app. If the browser version opened it in a popup, the page posts the
 * URL to its opener, restricted to the app's origin: any page could have opened it, with a sign-in started on
 * its own device. It repeats the message until it is closed, since the app may be reloading. Without an
 * opener it navigates to the app itself.
 */
export function redirectToApp(context: RequestContext, address: string, locale: ServiceLocale) {
  const {back} = copy[locale]
  const webOrigin = getWebOrigin(context)
  const inBrowser = address.replace(/^tandeomobile:\/\//, `${webOrigin}/`)
  const script = `
    const url = ${toScriptLiteral(address)}
    const isInBrowser = name === 'tandeo-auth'
    const target = isInBrowser ? ${toScriptLiteral(inBrowser)} : url
    document.querySelector('a').href = target
    const postUrl = () => opener?.postMessage({type: 'tandeo-auth-redirect', url}, ${toScriptLiteral(webOrigin)})
    if (!isInBrowser || !opener) location.replace(target)
    postUrl()
    setInterval(postUrl, 300)`
  return renderHtmlPage(
    locale,
    back,
    `<p><a href="${escapeHtml(address)}">${back}</a></p><script>${script}</script>`,
  )
}

interface OAuthState {
  fingerprint: string
  redirectUri: string
  locale: ServiceLocale
  /** The account to link the provider to. Undefined for a sign-in. */
  linkTo?: string
}

/** Parses the state that the app itself passes to Google. */
function parseOAuthState(state: string): OAuthState {
  try {
    const {fingerprint, redirectUri, locale} = JSON.parse(decodeURIComponent(state)) as Record<
      string,
      unknown
    >
    return {
      fingerprint: stringOrEmpty(fingerprint),
      redirectUri: stringOrEmpty(redirectUri),
      locale: parseLocale(locale),
    }
  } catch {
    throw serviceError(400, 'The sign-in can’t be continued')
  }
}

/** Returns the state stored when the service started the sign-in. */
export function findOAuthState({db, now}: RequestContext, state: string): OAuthState {
  const row = db
    .prepare('SELECT * FROM provider_starts WHERE digest = ? AND expiresAt > ?')
    .get(hashToken(state), now())
  if (!row) throw serviceError(400, 'The sign-in has expired')
  return {
    fingerprint: row.fingerprint as string,
    redirectUri: row.redirectUri as string,
    locale: parseLocale(row.locale),
    linkTo: (row.linkTo as string | null) ?? undefined,
  }
}

/** Returns the stored state and deletes it, so that it works once. */
export function consumeOAuthState(context: RequestContext, state: string): OAuthState {
  const found = findOAuthState(context, state)
  context.db.prepare('DELETE FROM provider_starts WHERE digest = ?').run(hashToken(state))
  return found
}

/** Stores who started the sign-in and where to return to. The provider gets only a random token for it. */
export function persistOAuthState(context: RequestContext, redirectUri: string) {
  const {db, now, locale, options, randomBytes, request, userId} = context
  if (!isAppAddress(redirectUri, options))
    throw serviceError(400, 'The return address is not allowed')
  const state = randomToken(randomBytes)
  db.prepare('DELETE FROM provider_starts WHERE expiresAt < ?').run(now())
  db.prepare('INSERT INTO provider_starts VALUES (?, ?, ?, ?, ?, ?)').run(
    hashToken(state),
    getFingerprint(request),
    redirectUri,
    locale,
    userId || null,
    now() + START_LIFETIME_MS,
  )
  return state
}

function startTelegram(context: RequestContext) {
  const query = new URLSearchParams({
    response_type: 'code',
    client_id: 'tandeo',
    redirect_uri: `${context.options.origin}/auth/login/telegram/oidc/callback`,
    state: persistOAuthState(context, context.request.query.get('redirectUri') ?? ''),
  })
  return {authorizationUrl: `${TELEGRAM_AUTHORIZATION_URL}?${query}`}
}

function startGoogleLink(context: RequestContext) {
  const query = new URLSearchParams({
    response_type: 'code',
    client_id: 'tandeo',
    redirect_uri: `${context.options.origin}/auth/link/google`,
    state: persistOAuthState(
      context,
      stringOrEmpty(objectOrEmpty(context.request.body).redirectUri),
    ),
  })
  return {url: `${GOOGLE_AUTHORIZATION_URL}?${query}`}
}

/** Reads the provider and the callback path from an authorization URL. */
function parseAuthorizationUrl(address: string, options: ServiceOptions) {
  const url = URL.parse(address)
  const redirectUri = url?.searchParams.get('redirect_uri') ?? ''
  const target = URL.parse(redirectUri)
  const provider: Provider | undefined =
    target?.pathname === '/auth/login/google' || target?.pathname === '/auth/link/google'
      ? 'google'
      : target?.pathname === '/auth/login/telegram/oidc/callback'
        ? 'telegram'
        : undefined
  if (!url || !provider || !isAppAddress(redirectUri, options)) {
    throw serviceError(400, 'This is no address of a sign-in')
  }
  return {provider, path: target!.pathname, state: url.searchParams.get('state') ?? ''}
}

function showProviderStubPage({request, options}: RequestContext) {
  const address = request.query.get('url') ?? ''
  const {provider} = parseAuthorizationUrl(address, options)
  const locale = getBrowserLocale(request)
  const texts = copy[locale]
  const title = texts.title(providers[provider])
  return renderHtmlPage(
    locale,
    title,
    `<h1>${title}</h1>
<p>${texts.note}</p>
<form method="post">
  <input type="hidden" name="url" value="${escapeHtml(address)}">
  <label>${texts[provider]}
    <input name="account" required autofocus type="${provider === 'google' ? 'email' : 'text'}"></label>
  <label>${texts.name} <input name="name"></label>
  <button name="choice" value="allow">${texts.allow}</button>
  <button name="choice" value="deny" formnovalidate>${texts.deny}</button>
</form>`,
  )
}

/** Redirects to the callback as the provider would: with a code, or with an error. */
function submitProviderStubPage({db, now, options, randomBytes, request}: RequestContext) {
  const fields = objectOrEmpty(request.body)
  const {provider, path, state} = parseAuthorizationUrl(stringOrEmpty(fields.url), options)
  const account = stringOrEmpty(fields.account).trim().toLowerCase()
  const answer = new URLSearchParams({state})
  if (fields.choice === 'allow' && account) {
    const code = randomToken(randomBytes)
    db.prepare('DELETE FROM provider_answers WHERE expiresAt < ?').run(now())
    db.prepare('INSERT INTO provider_answers VALUES (?, ?, ?, ?, ?)').run(
      hashToken(code),
      provider,
      account,
      stringOrEmpty(fields.name).trim() || account.split('@')[0]!,
      now() + START_LIFETIME_MS,
    )
    answer.set('code', code)
  } else {
    answer.set('error', 'access_denied')
  }
  return {status: 303, headers: {location: `${path}?${answer}`}}
}

const findLinkedUser = (db: DatabaseSync, provider: Provider, providerUserId: string) =>
  db
    .prepare('SELECT userId FROM user_providers WHERE provider = ? AND providerUserId = ?')
    .get(provider, providerUserId)?.userId as string | undefined

const link = (db: DatabaseSync, provider: Provider, providerUserId: string, userId: string) =>
  db.prepare('INSERT INTO user_providers VALUES (?, ?, ?)').run(provider, providerUserId, userId)

/** Signs in or links the account, then returns to the app. Without a valid code the app gets an error. */
function completeProviderSignIn(
  context: RequestContext,
  provider: Provider,
  start: OAuthState,
  code = context.request.query.get('code') ?? '',
) {
  const {db, now, newId, options} = context
  const {fingerprint, linkTo, locale, redirectUri} = start
  if (!isAppAddress(redirectUri, options))
    throw serviceError(400, 'The return address is not allowed')
  const texts = copy[locale]
  const back = (name: 'code' | 'error', value: string) =>
    redirectToApp(context, setUrlParameter(redirectUri, name, value), locale)

  const answer = db
    .prepare(
      'DELETE FROM provider_answers WHERE digest = ? AND provider = ? AND expiresAt > ? RETURNING *',
    )
    .get(hashToken(code), provider, now())
  if (!answer) return back('error', linkTo === undefined ? texts.denied : texts.linkDenied)

  const account = answer.account as string
  const linkedUserId = findLinkedUser(db, provider, account)
  if (linkTo !== undefined) {
    if (linkedUserId !== undefined && linkedUserId !== linkTo) return back('error', texts.linked)
    if (linkedUserId === undefined) link(db, provider, account, linkTo)
    return redirectToApp(context, redirectUri, locale)
  }
  if (linkedUserId !== undefined)
    return back('code', issueSignInCode(context, linkedUserId, fingerprint))

  const email = provider === 'google' ? account : null
  // The stub provider doesn't verify the address, so it must not open an existing account with that email.
  if (email !== null && db.prepare('SELECT 1 FROM users WHERE email = ?').get(email)) {
    return back('error', texts.taken)
  }
  const userId = newId()
  const createdAt = toIsoString(now())
  db.prepare(
    'INSERT INTO users (id, email, name, confirmedAt, createdAt) VALUES (?, ?, ?, ?, ?)',
  ).run(userId, email, answer.name as string, createdAt, createdAt)
  link(db, provider, account, userId)
  return back('code', issueSignInCode(context, userId, fingerprint))
}

/**
 * Handles the provider's callback for a sign-in or link that the service started. Somebody else may have
 * started the link and passed its URL on, so the user first confirms the account. The form posts to the same
 * URL.
 */
function handleProviderCallback(context: RequestContext, provider: Provider) {
  const {db, request} = context
  const {linkTo} = findOAuthState(context, stateOf(context))
  const {choice} = objectOrEmpty(request.body)
  if (linkTo !== undefined && choice === undefined && request.query.has('code')) {
    const locale = getBrowserLocale(request)
    const {linkTitle, linkQuestion, link: connect, deny} = copy[locale]
    const title = linkTitle(providers[provider])
    const question = linkQuestion(providers[provider], getAccountLabel(db, linkTo))
    return renderHtmlPage(
      locale,
      title,
      `<h1>${title}</h1>
<p>${escapeHtml(question)}</p>
<form method="post">
  <button name="choice" value="allow">${connect}</button>
  <button name="choice" value="deny">${deny}</button>
</form>`,
    )
  }
  const state = consumeOAuthState(context, stateOf(context))
  return completeProviderSignIn(context, provider, state, choice === 'deny' ? '' : undefined)
}

const stateOf = ({request}: RequestContext) => request.query.get('state') ?? ''

export const providerSignIn: ServiceModule = {
  schema,
  routes: [
    {
      method: 'GET',
      path: '/auth/login/telegram/oidc/start',
      isPublic: true,
      handle: startTelegram,
    },
    {method: 'GET', path: '/auth/link/telegram/oidc/start', handle: startTelegram},
    {
      method: 'GET',
      path: '/auth/login/telegram/oidc/callback',
      isPublic: true,
      handle: context => handleProviderCallback(context, 'telegram'),
    },
    {
      method: 'POST',
      path: '/auth/login/telegram/oidc/callback',
      isPublic: true,
      handle: context => handleProviderCallback(context, 'telegram'),
    },
    {
      method: 'GET',
      path: '/auth/login/google',
      isPublic: true,
      handle: context =>
        completeProviderSignIn(context, 'google', parseOAuthState(stateOf(context))),
    },
    {method: 'POST', path: '/auth/link/google/start', handle: startGoogleLink},
    {
      method: 'GET',
      path: '/auth/link/google',
      isPublic: true,
      handle: context => handleProviderCallback(context, 'google'),
    },
    {
      method: 'POST',
      path: '/auth/link/google',
      isPublic: true,
      handle: context => handleProviderCallback(context, 'google'),
    },
    {method: 'GET', path: '/provider-sign-in', isPublic: true, handle: showProviderStubPage},
    {method: 'POST', path: '/provider-sign-in', isPublic: true, handle: submitProviderStubPage},
  ],
}
