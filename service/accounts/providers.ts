/**
 * Sign-in with Google and Telegram. The providers themselves are out of reach on this machine: their
 * place is taken by one page that asks who signs in. From there on all goes the usual way, from the
 * provider's answer over a one-time code back into the app.
 *
 * The app opens a provider's address; a stand-in for its browser opens
 * /provider-sign-in?url={that address} instead.
 */
import type {DatabaseSync} from 'node:sqlite'
import {serviceError} from '../serviceError'
import {escapeHtml, renderHtmlPage} from '../renderHtmlPage'
import {MINUTE} from '../records/time'
import {fingerprintOf, isLoopbackHost, localeOf, localeOfBrowser, webOriginFor} from '../callerInfo'
import type {RequestContext, ServiceModule, ServiceLocale, ServiceOptions} from '../types'
import {objectOrEmpty, stringOrEmpty} from '../payload'
import {accountLabelOf} from './profile'
import {issueSignInCode} from './sessions'
import {randomToken, tokenDigest} from './tokens'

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
 * Only the app and pages of this machine get a code: an address out of a link must not lead one away.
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

export function withParameter(address: string, name: string, value: string) {
  const url = new URL(address)
  url.searchParams.set(name, value)
  return url.href
}

const inScript = (text: string) => JSON.stringify(text).replaceAll('<', '\\u003c')

/**
 * Leaves for the app. A page that the browser version opened hands the address to its opener, as long as
 * that is the app: any page could have opened it, with a sign-in begun on its own device. It goes on doing
 * so until it is closed, since the app may just be loading anew; where no app is left, it becomes the app.
 */
export function redirectToApp(context: RequestContext, address: string, locale: ServiceLocale) {
  const {back} = copy[locale]
  const webOrigin = webOriginFor(context)
  const inBrowser = address.replace(/^tandeomobile:\/\//, `${webOrigin}/`)
  const script = `
    const url = ${inScript(address)}
    const isInBrowser = name === 'tandeo-auth'
    const way = isInBrowser ? ${inScript(inBrowser)} : url
    document.querySelector('a').href = way
    const tell = () => opener?.postMessage({type: 'tandeo-auth-redirect', url}, ${inScript(webOrigin)})
    if (!isInBrowser || !opener) location.replace(way)
    tell()
    setInterval(tell, 300)`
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
  /** The account that the provider's is to be linked to; a sign-in has none. */
  linkTo?: string
}

/** The record that the app itself sends along to Google. */
function parseOAuthState(state: string): OAuthState {
  try {
    const {fingerprint, redirectUri, locale} = JSON.parse(decodeURIComponent(state)) as Record<
      string,
      unknown
    >
    return {
      fingerprint: stringOrEmpty(fingerprint),
      redirectUri: stringOrEmpty(redirectUri),
      locale: localeOf(locale),
    }
  } catch {
    throw serviceError(400, 'The sign-in can’t be continued')
  }
}

/** Returns what was stored when the service itself started the sign-in. */
export function findOAuthState({db, now}: RequestContext, state: string): OAuthState {
  const row = db
    .prepare('SELECT * FROM provider_starts WHERE digest = ? AND expiresAt > ?')
    .get(tokenDigest(state), now())
  if (!row) throw serviceError(400, 'The sign-in has expired')
  return {
    fingerprint: row.fingerprint as string,
    redirectUri: row.redirectUri as string,
    locale: localeOf(row.locale),
    linkTo: (row.linkTo as string | null) ?? undefined,
  }
}

/** The same, for the one time that it can be used. */
export function consumeOAuthState(context: RequestContext, state: string): OAuthState {
  const found = findOAuthState(context, state)
  context.db.prepare('DELETE FROM provider_starts WHERE digest = ?').run(tokenDigest(state))
  return found
}

/** Remembers who begins, and where the answer is to go; the provider only gets the name of it. */
export function persistOAuthState(context: RequestContext, redirectUri: string) {
  const {db, now, locale, options, randomBytes, request, userId} = context
  if (!isAppAddress(redirectUri, options))
    throw serviceError(400, 'The return address is not allowed')
  const state = randomToken(randomBytes)
  db.prepare('DELETE FROM provider_starts WHERE expiresAt < ?').run(now())
  db.prepare('INSERT INTO provider_starts VALUES (?, ?, ?, ?, ?, ?)').run(
    tokenDigest(state),
    fingerprintOf(request),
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

/** The provider's address tells which one is asked, and where it is to send its answer. */
function readAuthorization(address: string, options: ServiceOptions) {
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
  const {provider} = readAuthorization(address, options)
  const locale = localeOfBrowser(request)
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

/** Sends the browser on as the provider would: with a code for the service, or an error. */
function submitProviderStubPage({db, now, options, randomBytes, request}: RequestContext) {
  const fields = objectOrEmpty(request.body)
  const {provider, path, state} = readAuthorization(stringOrEmpty(fields.url), options)
  const account = stringOrEmpty(fields.account).trim().toLowerCase()
  const answer = new URLSearchParams({state})
  if (fields.choice === 'allow' && account) {
    const code = randomToken(randomBytes)
    db.prepare('DELETE FROM provider_answers WHERE expiresAt < ?').run(now())
    db.prepare('INSERT INTO provider_answers VALUES (?, ?, ?, ?, ?)').run(
      tokenDigest(code),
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

const accountWith = (db: DatabaseSync, provider: Provider, providerUserId: string) =>
  db
    .prepare('SELECT userId FROM user_providers WHERE provider = ? AND providerUserId = ?')
    .get(provider, providerUserId)?.userId as string | undefined

const link = (db: DatabaseSync, provider: Provider, providerUserId: string, userId: string) =>
  db.prepare('INSERT INTO user_providers VALUES (?, ?, ?)').run(provider, providerUserId, userId)

/** Signs in or links, and sends the browser back into the app. Without a valid code the app gets an error. */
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
    redirectToApp(context, withParameter(redirectUri, name, value), locale)

  const answer = db
    .prepare(
      'DELETE FROM provider_answers WHERE digest = ? AND provider = ? AND expiresAt > ? RETURNING *',
    )
    .get(tokenDigest(code), provider, now())
  if (!answer) return back('error', linkTo === undefined ? texts.denied : texts.linkDenied)

  const account = answer.account as string
  const known = accountWith(db, provider, account)
  if (linkTo !== undefined) {
    if (known !== undefined && known !== linkTo) return back('error', texts.linked)
    if (known === undefined) link(db, provider, account, linkTo)
    return redirectToApp(context, redirectUri, locale)
  }
  if (known !== undefined) return back('code', issueSignInCode(context, known, fingerprint))

  const email = provider === 'google' ? account : null
  // Nobody has checked that the address is theirs, so it opens no account that is there already.
  if (email !== null && db.prepare('SELECT 1 FROM users WHERE email = ?').get(email)) {
    return back('error', texts.taken)
  }
  const userId = newId()
  const createdAt = new Date(now()).toISOString()
  db.prepare(
    'INSERT INTO users (id, email, name, confirmedAt, createdAt) VALUES (?, ?, ?, ?, ?)',
  ).run(userId, email, answer.name as string, createdAt, createdAt)
  link(db, provider, account, userId)
  return back('code', issueSignInCode(context, userId, fingerprint))
}

/**
 * The provider's answer to a sign-in or a link that the service has started. Somebody else may have started the link
 * and passed its address on, so the person in front of the browser confirms the account first. The form is sent to
 * the same address.
 */
function handleProviderCallback(context: RequestContext, provider: Provider) {
  const {db, request} = context
  const {linkTo} = findOAuthState(context, stateOf(context))
  const {choice} = objectOrEmpty(request.body)
  if (linkTo !== undefined && choice === undefined && request.query.has('code')) {
    const locale = localeOfBrowser(request)
    const {linkTitle, linkQuestion, link: connect, deny} = copy[locale]
    const title = linkTitle(providers[provider])
    const question = linkQuestion(providers[provider], accountLabelOf(db, linkTo))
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
