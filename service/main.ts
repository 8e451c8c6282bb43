/**
 * Starts the local service and the speech service, and serves the app's browser build from TANDEO_WEB_DIR.
 * README.md lists the settings.
 */
import {randomBytes} from 'node:crypto'
import {accessSync, constants, existsSync, mkdirSync} from 'node:fs'
import {createServer, type Server} from 'node:http'
import {join, resolve} from 'node:path'
import {getRequestListener} from '@hono/node-server'
import {createService} from './createService'
import {createDemoDatabase, demoAccount, demoAccounts, findDemoLocales} from './demo'
import {createHttpApp} from './http'
import {listen} from './listen'
import {createAccountThrottle} from './accountThrottle'
import {attachSockets} from './sockets'
import {createSpeechServer} from './speech/speechServer'
import {isOwnHost, isLoopbackHost} from './callerInfo'
import {createWebApp} from './web'

const {env} = process
const port = Number(env.TANDEO_SERVICE_PORT || 4010)
const host = env.TANDEO_SERVICE_HOST || '127.0.0.1'
const speechPort = Number(env.TANDEO_SPEECH_PORT || 4012)
const webPort = Number(env.TANDEO_WEB_PORT || 4011)
const dataFolder = resolve(env.TANDEO_DATA_DIR || '.data')
const webFolder = env.TANDEO_WEB_DIR
const origin = `http://localhost:${port}`
const webOrigin = env.TANDEO_WEB_ORIGIN || `http://localhost:${webPort}`

const hasDemo = env.TANDEO_DEMO !== '0'
const demoPassword = env.TANDEO_DEMO_PASSWORD || demoAccount.password
if (demoPassword.length < 8) {
  console.error('TANDEO_DEMO_PASSWORD needs at least 8 characters.')
  process.exit(1)
}

// The app waits up to 15 minutes for an upload; Node.js would end it after 5.
const server = createServer({requestTimeout: 15 * 60_000})
const speechServer = createServer()
const webServer = createServer()
const servers = [server, speechServer, webServer]
// A second start ends here, before it opens the database of the one that is running.
await listen(server, port, host, 'TANDEO_SERVICE_PORT')
await listen(speechServer, speechPort, host, 'TANDEO_SPEECH_PORT')
if (webFolder) await listen(webServer, webPort, host, 'TANDEO_WEB_PORT')

// Nothing below awaits, so requests that arrive from here on wait until the servers can answer.
try {
  mkdirSync(dataFolder, {recursive: true, mode: 0o700})
  accessSync(dataFolder, constants.W_OK)
} catch {
  console.error(
    `The data folder ${dataFolder} can’t be written. Check its owner, or choose another one with TANDEO_DATA_DIR.`,
  )
  process.exit(1)
}
const options = {databasePath: join(dataFolder, 'service.db'), now: Date.now, randomBytes, origin}
if (hasDemo && !existsSync(options.databasePath))
  createDemoDatabase({...options, locales: ['en', 'ru', 'es'], password: demoPassword})
const service = createService({
  ...options,
  webOrigin,
  control: env.TANDEO_SERVICE_CONTROL === '1',
  onMail: ({to, subject, text}) => console.log(`\nMail to ${to}: ${subject}\n${text}\n`),
})

const throttle = createAccountThrottle()
handleRequests(server, createHttpApp(service, throttle).fetch)
const sockets = attachSockets(service, server, throttle)
const speech = createSpeechServer(service, address => !isLoopbackHost(host) || isOwnHost(address))
handleRequests(speechServer, speech.fetch)
speech.attach(speechServer)
if (webFolder) {
  const services = {api: origin, speech: `http://localhost:${speechPort}`}
  const webApp = createWebApp(resolve(webFolder), services)
  handleRequests(webServer, webApp.fetch)
}

console.log(webFolder ? `Tandeo is ready: ${webOrigin}` : `The service is ready: ${origin}`)
if (hasDemo) printDemoAccounts()
console.log('Mails, such as the one that confirms a registration, appear here. Ctrl-C ends it.')

/** Frequent enough to stream an answer word by word. */
const tickTimer = setInterval(() => service.tick(), 200)

function end() {
  clearInterval(tickTimer)
  void sockets.close()
  for (const httpServer of servers) httpServer.closeAllConnections()
  service.close()
  process.exit(0)
}
process.once('SIGINT', end)
process.once('SIGTERM', end)

function handleRequests(server: Server, fetch: Parameters<typeof getRequestListener>[0]) {
  // Connections accepted before this have no listener and would never get an answer.
  server.closeAllConnections()
  const listener = getRequestListener(fetch)
  server.on('request', (incoming, outgoing) => void listener(incoming, outgoing))
}

/** Lists the account in the machine's language first. */
function printDemoAccounts() {
  const languages = new Intl.DisplayNames('en', {type: 'language'})
  const machineLanguage = Intl.DateTimeFormat().resolvedOptions().locale.slice(0, 2)
  const lines = findDemoLocales(options, demoPassword)
    .toSorted((a, b) => Number(b === machineLanguage) - Number(a === machineLanguage))
    .map(locale => `\n  ${demoAccounts[locale].email} (${languages.of(locale)})`)
  console.log(
    lines.length > 0
      ? `Sign in with the password ${demoPassword} as${lines.join('')}`
      : `No demo account has the password ${demoPassword}. They are created only in a new data folder.`,
  )
}
