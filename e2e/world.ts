/** Test environment of an end-to-end test: its own service, app server and browser. */
import {deepEqual, ok} from 'node:assert/strict'
import {randomBytes} from 'node:crypto'
import {mkdtempSync, rmSync, writeFileSync} from 'node:fs'
import type {Server} from 'node:http'
import type {AddressInfo} from 'node:net'
import {tmpdir} from 'node:os'
import {join} from 'node:path'
import {setTimeout} from 'node:timers/promises'
import {createAdaptorServer} from '@hono/node-server'
import {type Browser, type BrowserContext, chromium, type Page} from 'playwright-core'
import {webFolder} from '../scripts/webBuild'
import {createService} from '../service/createService'
import {createDemoDatabase, demoAccount} from '../service/demo'
import {completeOnboarding} from '../service/demoLife/seedDemoAccount'
import {createHttpApp} from '../service/http'
import {attachSockets} from '../service/sockets'
import {createSpeechServer} from '../service/speech/speechServer'
import {createWebApp} from '../service/web'
import {createWavHeader} from '../src/voice/realtime/wav'
import {createOtherService} from '../testing/otherService'
import {findChromium} from './chromium'

export interface WorldOptions {
  locale?: string
  width?: number
  height?: number
  /** Simulates a microphone with speech and grants access to it. */
  hasMicrophone?: boolean
  /** The service responds with the alternative forms that the API allows. */
  hasOtherReplies?: boolean
}

/** Returns looped audio: one second of a buzzing sound, then two seconds of silence. */
function createSpeech() {
  const samples = Int16Array.from({length: 3 * 24_000}, (_, index) =>
    index < 24_000 ? 9000 * ((((index * 140) / 24_000) % 1) - 0.5) : 0,
  )
  return Buffer.concat([createWavHeader(samples.byteLength), Buffer.from(samples.buffer)])
}

function microphoneFlags(folder: string) {
  const speech = join(folder, 'speech.wav')
  writeFileSync(speech, createSpeech())
  return [
    '--use-fake-ui-for-media-stream',
    '--use-fake-device-for-media-stream',
    `--use-file-for-fake-audio-capture=${speech}`,
    '--allow-loopback-in-peer-connection',
  ]
}

/** Sets `aria-hidden` on inert elements, because Playwright doesn't treat them as hidden yet. */
function hideInert() {
  new MutationObserver(changes => {
    for (const {target} of changes) {
      const element = target as HTMLElement
      if (element.inert) element.setAttribute('aria-hidden', 'true')
      else element.removeAttribute('aria-hidden')
    }
  }).observe(document, {subtree: true, attributeFilter: ['inert']})
}

const listen = (server: Server, port: number) =>
  new Promise<number>((resolve, reject) => {
    server.once('error', reject)
    server.listen(port, '127.0.0.1', () => resolve((server.address() as AddressInfo).port))
  })

/** Used for the demo data and the browser, so that the events are at the expected times. */
const TIME_ZONE = 'Europe/Berlin'

/** Only ends tests that hang, because the machine may be busy. Speed is measured by the benchmark. */
const TIMEOUT_MS = 180_000

/** Waits until the function returns something other than false or undefined, and returns that. */
export async function until<Result>(
  read: () => Result | Promise<Result>,
): Promise<NonNullable<Exclude<Result, false>>> {
  const end = Date.now() + TIMEOUT_MS
  for (;;) {
    const result = await read()
    if (result) return result as NonNullable<Exclude<Result, false>>
    ok(Date.now() < end, `This never came true: ${String(read)}`)
    await setTimeout(100)
  }
}

export async function startWorld(options: WorldOptions = {}) {
  const folder = mkdtempSync(join(tmpdir(), 'tandeo-journey-'))
  const webServer = createAdaptorServer({
    fetch: request => createWebApp(webFolder, origins).fetch(request),
  }) as Server
  const origins = {api: '', speech: ''}
  const webPort = await listen(webServer, 0)
  const appOrigin = `http://localhost:${webPort}`

  const environment = {
    databasePath: join(folder, 'service.db'),
    now: Date.now,
    randomBytes,
    origin: 'http://localhost',
    webOrigin: appOrigin,
  }
  createDemoDatabase({...environment, timeZone: TIME_ZONE})
  const service = createService({...environment, control: true})
  const apiServer = createAdaptorServer({
    fetch: createHttpApp(options.hasOtherReplies ? createOtherService(service) : service).fetch,
  }) as Server
  const sockets = attachSockets(service, apiServer)
  origins.api = `http://localhost:${await listen(apiServer, 0)}`
  const speech = createSpeechServer(service)
  const speechServer = createAdaptorServer({fetch: speech.fetch}) as Server
  speech.attach(speechServer)
  origins.speech = `http://localhost:${await listen(speechServer, 0)}`

  const errors: string[] = []
  const logged: string[] = []
  const launchOptions = {
    executablePath: findChromium(),
    headless: true,
    args: [
      '--disable-background-networking',
      '--disable-component-update',
      '--disable-sync',
      ...(options.hasMicrophone ? microphoneFlags(folder) : []),
    ],
  }
  const screenOptions = {
    locale: options.locale ?? 'ru-RU',
    timezoneId: TIME_ZONE,
    viewport: {width: options.width ?? 390, height: options.height ?? 844},
    deviceScaleFactor: 2,
  }

  async function prepare(opened: BrowserContext): Promise<BrowserContext> {
    // The compiler wraps functions in calls to `__name`, which doesn't exist in the page.
    await opened.addInitScript('globalThis.__name = value => value')
    await opened.addInitScript(hideInert)
    opened.setDefaultTimeout(TIMEOUT_MS)
    opened.on('weberror', error => {
      const {stack, message} = error.error()
      errors.push(stack ?? message)
    })
    opened.on('console', message => logged.push(message.text()))
    return opened
  }

  /** Starts the browser with the same profile each time, so that stored data survives a restart. */
  async function launch(): Promise<BrowserContext> {
    const profile = join(folder, 'profile')
    return prepare(
      await chromium.launchPersistentContext(profile, {...launchOptions, ...screenOptions}),
    )
  }

  let context = await launch()
  let otherBrowser: Browser | undefined

  return {
    service,
    mails: () => service.control!.mails(),
    speech,
    appOrigin,
    serviceOrigin: origins.api,
    /** Uncaught errors of the app. */
    errors,
    /** Everything written to the browser's console. */
    logged,
    async open(path = '/'): Promise<Page> {
      const page = context.pages()[0] ?? (await context.newPage())
      await page.goto(appOrigin + path)
      return page
    },
    /** Opens the app on another device, in a separate browser. */
    async openElsewhere(path = '/', options: {timezoneId?: string} = {}): Promise<Page> {
      otherBrowser ??= await chromium.launch(launchOptions)
      const device = await prepare(await otherBrowser.newContext({...screenOptions, ...options}))
      const page = await device.newPage()
      await page.goto(appOrigin + path)
      return page
    },
    /** Terminates and restarts the browser; stored data remains. */
    async restart(): Promise<void> {
      await context.close()
      context = await launch()
    },
    /** Waits until the app has sent no request for half a second. */
    async settled(): Promise<void> {
      const count = () => service.control!.requests().length
      for (let before = -1; before !== count();) {
        before = count()
        await setTimeout(500)
      }
    },
    setOffline: (offline: boolean) => context.setOffline(offline),
    async close() {
      await context.close()
      await otherBrowser?.close()
      await sockets.close()
      speech.endSessions()
      for (const server of [apiServer, speechServer, webServer]) {
        server.closeAllConnections()
        server.close()
      }
      service.close()
      rmSync(folder, {recursive: true, force: true})
    },
  }
}

export type World = Awaited<ReturnType<typeof startWorld>>

const privateFields = new Set(['password', 'email', 'title', 'text', 'content', 'refreshToken'])

/** Returns credentials and user content that the app has sent to the service. */
function privateTexts(world: World): Set<string> {
  const texts = new Set<string>()
  const collect = (value: unknown, isPrivate: boolean) => {
    if (typeof value === 'string') {
      // Short texts may occur in log messages by chance.
      if (isPrivate && value.length >= 8) texts.add(value)
    } else if (typeof value === 'object' && value !== null)
      for (const [name, inner] of Object.entries(value))
        collect(inner, isPrivate || privateFields.has(name))
  }
  for (const {headers, body} of world.service.control!.requests()) {
    collect(body, false)
    collect(headers.authorization?.replace('Bearer ', ''), true)
  }
  return texts
}

/**
 * Closes the test environment and asserts that there were no uncaught errors and no private data in
 * the console.
 */
export async function closeAndAssertClean(world: World): Promise<void> {
  // Content Security Policy errors are logged by the browser and contain the blocked code.
  const logged = world.logged.filter(line => !line.includes('Content Security Policy')).join('\n')
  const leakedTexts = [...privateTexts(world)].filter(text => logged.includes(text))
  await world.close()
  deepEqual(world.errors, [])
  deepEqual(leakedTexts, [])
}

/** Signs in through the user interface. */
export async function signIn(page: Page, account = demoAccount): Promise<void> {
  await openEmailForm(page)
  await submitEmailForm(page, account)
  await page.getByTestId('tab-grid').waitFor()
}

/** Fills in and submits the email form, to sign in or to register. */
export async function submitEmailForm(page: Page, account: {email: string; password: string}) {
  await page.getByLabel('Email').fill(account.email)
  await page.locator('input[type="password"]').fill(account.password)
  await page.keyboard.press('Enter')
}

/** Accepts the terms and opens the email form. */
export async function openEmailForm(page: Page): Promise<void> {
  await page.getByRole('switch').setChecked(true)
  await page
    .getByRole('button', {
      name: /^(Войти по почте|Sign in with email|Iniciar sesión con el correo)$/,
    })
    .click()
}

export interface Person {
  email: string
  password: string
  name: string
}

/** Creates a confirmed account with completed onboarding, without signing in. */
export function signUp(world: World, person: Person, locale = 'ru'): void {
  const post = (path: string, body: object) =>
    world.service.handle({
      method: 'POST',
      path,
      query: new URLSearchParams(),
      headers: {'x-locale': locale},
      body,
    })
  post('/auth/register/email', person)
  const {link} = world.mails().find(({to}) => to === person.email)!
  post('/auth/confirm/email', Object.fromEntries(new URL(link!).searchParams))
  skipOnboarding(world, person.email)
}

/** Completes the onboarding questions and the tutorial, as if on another device. */
export const skipOnboarding = (world: World, account: string) =>
  completeOnboarding(
    <Body>(method: string, path: string, body?: unknown) =>
      world.service.control!.requestAs({account, method, path, body}).body as Body,
  )
