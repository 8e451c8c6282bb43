/**
 * Starts the local service and, where asked to, the app's browser build beside it.
 *
 * TANDEO_SERVICE_PORT     4010
 * TANDEO_SERVICE_HOST     127.0.0.1: only this machine reaches the service
 * TANDEO_SPEECH_PORT      4012: the speech service, which hears but doesn't understand
 * TANDEO_DATA_DIR         .data: where the records stand
 * TANDEO_SERVICE_CONTROL  1 switches the control path on, which obeys anybody; for tests only
 * TANDEO_WEB              1 serves the browser build
 * TANDEO_WEB_DIR          dist/web: where that build stands
 * TANDEO_WEB_PORT         4011
 * TANDEO_WEB_ORIGIN       where the app's pages are when they are served elsewhere, for links in mails
 * TANDEO_DEMO             1 makes accounts to try things out with
 * TANDEO_DEMO_PASSWORD    their password
 */
import {randomBytes} from 'node:crypto'
import {mkdirSync} from 'node:fs'
import type {Server} from 'node:http'
import {join, resolve} from 'node:path'
import {createAdaptorServer} from '@hono/node-server'
import {createService} from './createService'
import {demoAccount, demoAccounts, ensureDemoAccount} from './demo'
import {createHttpApp} from './http'
import {listen} from './listen'
import {createAccountThrottle} from './accountThrottle'
import {attachSockets} from './sockets'
import {createSpeechServer} from './speech/speechServer'
import {isOwnHost, isLoopbackHost} from './callerInfo'
import type {ServiceLocale} from './types'
import {createWebApp} from './web'

const {env} = process
const port = Number(env.TANDEO_SERVICE_PORT || 4010)
const host = env.TANDEO_SERVICE_HOST || '127.0.0.1'
const speechPort = Number(env.TANDEO_SPEECH_PORT || 4012)
const webPort = Number(env.TANDEO_WEB_PORT || 4011)
const dataFolder = resolve(env.TANDEO_DATA_DIR || '.data')
const hasWeb = env.TANDEO_WEB === '1' || Boolean(env.TANDEO_WEB_DIR)
const origin = `http://localhost:${port}`
const webOrigin = env.TANDEO_WEB_ORIGIN || `http://localhost:${webPort}`

const demoPassword = env.TANDEO_DEMO_PASSWORD || demoAccount.password
if (demoPassword.length < 8) {
  console.error('TANDEO_DEMO_PASSWORD needs at least 8 characters.')
  process.exit(1)
}

mkdirSync(dataFolder, {recursive: true, mode: 0o700})
const surroundings = {
  databasePath: join(dataFolder, 'service.db'),
  now: Date.now,
  randomBytes,
  origin,
}
/** The machine's language first; English where that is none of ours. */
const machineLocale = Intl.DateTimeFormat().resolvedOptions().locale.slice(0, 2)
const demoLocales = [...new Set([machineLocale, 'en', 'ru', 'es'])].filter(
  (locale): locale is ServiceLocale => Object.hasOwn(demoAccounts, locale),
)
if (env.TANDEO_DEMO === '1')
  ensureDemoAccount({...surroundings, locales: demoLocales, password: demoPassword})
const service = createService({
  ...surroundings,
  webOrigin,
  control: env.TANDEO_SERVICE_CONTROL === '1',
  onMail: ({to, subject, text}) => console.log(`\nMail to ${to}: ${subject}\n${text}\n`),
})

const shares = createAccountThrottle()
const server = createAdaptorServer({fetch: createHttpApp(service, shares).fetch}) as Server
const sockets = attachSockets(service, server, shares)
const speech = createSpeechServer(service, address => !isLoopbackHost(host) || isOwnHost(address))
const speechServer = createAdaptorServer({fetch: speech.fetch}) as Server
speech.attach(speechServer)
const servers = [server, speechServer]
await listen(server, port, host, 'TANDEO_SERVICE_PORT')
await listen(speechServer, speechPort, host, 'TANDEO_SPEECH_PORT')
if (hasWeb) {
  const folder = resolve(env.TANDEO_WEB_DIR || 'dist/web')
  const services = {api: origin, speech: `http://localhost:${speechPort}`}
  const webServer = createAdaptorServer({fetch: createWebApp(folder, services).fetch}) as Server
  servers.push(webServer)
  await listen(webServer, webPort, host, 'TANDEO_WEB_PORT')
}

console.log(hasWeb ? `Tandeo is ready: ${webOrigin}` : `The service is ready: ${origin}`)
if (env.TANDEO_DEMO === '1') {
  const languages = new Intl.DisplayNames('en', {type: 'language'})
  const ways = demoLocales.map(locale => `${demoAccounts[locale].email} (${languages.of(locale)})`)
  console.log(`Sign in with the password ${demoPassword} as\n  ${ways.join('\n  ')}`)
}
console.log('Mails, such as the one that confirms a registration, appear here. Ctrl-C ends it.')

/** Often enough for an answer to come in words, not in paragraphs. */
const ticking = setInterval(() => service.tick(), 200)

function end() {
  clearInterval(ticking)
  void sockets.close()
  for (const each of servers) each.closeAllConnections()
  service.close()
  process.exit(0)
}
process.once('SIGINT', end)
process.once('SIGTERM', end)
