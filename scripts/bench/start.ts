/** Measures the time from opening the app to the first painted task, with data cached on the device. */
import {createServer} from 'node:http'
import type {AddressInfo} from 'node:net'
import {build} from 'esbuild'
import type {BrowserContext, Page} from 'playwright-core'
import {signIn, startWorld, type World} from '../../e2e/world'
import {demoAccount} from '../../service/demo'
import {root} from '../command'
import {CPU_THROTTLING_RATE} from './cpuThrottlingRate'
import {median} from './median'

const ROUNDS = 9
const FEW = 500
const MANY = 5000

/** Minimal React Native Web app for comparison. */
const EMPTY_APP = `
  import {createElement} from 'react'
  import {AppRegistry, Text} from 'react-native-web'
  AppRegistry.registerComponent('app', () => () => createElement(Text, {role: 'checkbox'}, 'Nothing'))
  AppRegistry.runApplication('app', {rootTag: document.getElementById('root')})`

function fill(world: World, count: number) {
  const soon = (days: number) => new Date(Date.now() + days * 86_400_000).toISOString()
  for (let at = 0; at < count; at++)
    world.service.control!.requestAs({
      account: demoAccount.email,
      method: 'PUT',
      path: `/tasks/00000000-0000-4000-8000-${String(at).padStart(12, '0')}`,
      body: {title: `Задача ${at}`, scheduledAt: soon(1 + (at % 60)), updatedAt: null},
    })
}

/** Returns the ms from the navigation to the painted frame that shows the first task. */
export async function measureStartupTime(
  context: BrowserContext,
  address: string,
  blocked: string[],
) {
  const page = await context.newPage()
  const client = await context.newCDPSession(page)
  // The first task must appear from the cache, without any response of the service.
  await client.send('Network.enable')
  await client.send('Network.setBlockedURLs', {urls: blocked})
  await client.send('Emulation.setCPUThrottlingRate', {rate: CPU_THROTTLING_RATE})
  await page.addInitScript(() => {
    const painted = new Promise<number>(resolve => {
      const checkPage = () => {
        if (!document.querySelector('[role="checkbox"]'))
          return void requestAnimationFrame(checkPage)
        const channel = new MessageChannel()
        channel.port1.onmessage = () => resolve(performance.now())
        channel.port2.postMessage(null)
      }
      requestAnimationFrame(checkPage)
    })
    Object.assign(globalThis, {painted})
  })
  await page.goto(address, {waitUntil: 'commit'})
  const time = await page.evaluate(
    () => (globalThis as unknown as {painted: Promise<number>}).painted,
  )
  await page.close()
  return time
}

/**
 * Fills the browser's code cache. Chromium caches compiled scripts only after several visits of some
 * seconds, so without these visits the results would vary.
 */
async function warmUpCodeCache(context: BrowserContext, address: string) {
  for (let visit = 0; visit < 3; visit++) {
    const page = await context.newPage()
    await page.goto(address)
    await page.waitForTimeout(5000)
    await page.close()
  }
}

/** Returns a signed-in browser that has cached an account with `count` tasks. */
async function openAccount(count: number) {
  const world = await startWorld()
  fill(world, count)
  const page: Page = await world.open('/')
  await signIn(page)
  await page.getByRole('tab', {name: 'Задачи'}).click()
  await page.getByRole('checkbox').first().waitFor()
  await world.settled()
  // The account cache is written only when the app is idle.
  await page.waitForTimeout(15_000)
  const context = page.context()
  // Keeps one page open, as the browser closes with its last one.
  await page.goto('about:blank')
  const address = `${world.appOrigin}/tasks`
  await warmUpCodeCache(context, address)
  return {
    world,
    start: () => measureStartupTime(context, address, [`${world.serviceOrigin}/*`]),
    startEmpty: (address: string) => measureStartupTime(context, address, []),
  }
}

/** Serves the minimal app from its own server, like the real one. */
async function serveEmptyApp() {
  const {outputFiles} = await build({
    stdin: {contents: EMPTY_APP, resolveDir: root},
    bundle: true,
    minify: true,
    define: {'process.env.NODE_ENV': '"production"'},
    write: false,
  })
  const server = createServer(({url}, response) => {
    const isScript = url === '/app.js'
    response.setHeader('content-type', isScript ? 'text/javascript' : 'text/html')
    response.end(
      isScript ? outputFiles[0]!.text : '<div id="root"></div><script src="/app.js"></script>',
    )
  })
  await new Promise<void>(resolve => server.listen(0, '127.0.0.1', resolve))
  const {port} = server.address() as AddressInfo
  return {address: `http://127.0.0.1:${port}`, close: () => server.close()}
}

export async function bench() {
  const emptyApp = await serveEmptyApp()
  const few = await openAccount(FEW)
  const many = await openAccount(MANY)
  try {
    const rounds: {empty: number; few: number; many: number}[] = []
    for (let round = 0; round < ROUNDS; round++)
      rounds.push({
        empty: await few.startEmpty(emptyApp.address),
        few: await few.start(),
        many: await many.start(),
      })
    const medianOf = (of: (round: (typeof rounds)[number]) => number) => median(rounds.map(of))
    console.log(
      `A start with ${FEW} tasks: ${medianOf(round => round.few).toFixed(0)} ms to the first painted task, ${medianOf(round => round.few / round.empty).toFixed(1)} times an empty app (goal 3.3; ${medianOf(round => round.empty).toFixed(0)} ms)`,
    )
    console.log(
      `A start with ${MANY} tasks: ${medianOf(round => round.many).toFixed(0)} ms, ${medianOf(round => round.many / round.few).toFixed(2)} times that with ${FEW} (goal 1.1)`,
    )
  } finally {
    emptyApp.close()
    await few.world.close()
    await many.world.close()
  }
}
