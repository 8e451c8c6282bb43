/** Tests the browser's implementations of device APIs on real pages. */
import {deepEqual} from 'node:assert/strict'
import {existsSync, readFileSync} from 'node:fs'
import {stripTypeScriptTypes} from 'node:module'
import {join} from 'node:path'
import {after, before, test} from 'node:test'
import {type Browser, chromium, type Page} from 'playwright-core'
import type {AuthBrowserResult} from '../src/platform/types'
import {deviceChecks, type TestedDevice} from '../testing/deviceChecks'
import {findChromium} from './chromium'

let browser: Browser
before(async () => {
  browser = await chromium.launch({executablePath: findChromium()})
})
after(() => browser.close())

/** Serves source files as modules, with only their types removed. */
async function serveSources(page: Page, origin: string) {
  // The URL path plus `.ts` is the file name, so `/src/platform/crypto.web` is read from
  // `src/platform/crypto.web.ts`. The bare origin maps to no file and gets an empty HTML page, so
  // the page loads although no server runs at that origin.
  const root = join(import.meta.dirname, '..')
  await page.route(`${origin}/**`, route => {
    const file = join(root, `${new URL(route.request().url()).pathname}.ts`)
    return existsSync(file)
      ? route.fulfill({
          contentType: 'text/javascript',
          body: stripTypeScriptTypes(readFileSync(file, 'utf8')),
        })
      : route.fulfill({contentType: 'text/html', body: ''})
  })
  await page.goto(origin)
}

/** Runs in the page. */
async function runChecks() {
  // These imports resolve against the page's origin, so they go through the route that serves the
  // sources. The function is sent to the page as text and can't use values of the test's module;
  // the outer `deviceChecks` appears here just as a type.
  const load = <Module>(path: string) => import(path) as Promise<Module>
  const [{deviceChecks: checks}, ...facilities] = await Promise.all([
    load<{deviceChecks: typeof deviceChecks}>('/testing/deviceChecks'),
    ...['keyValue', 'secureStore', 'crypto', 'biometrics', 'authBrowser', 'links'].map(name =>
      load<Partial<TestedDevice>>(`/src/platform/${name}.web`),
    ),
  ])
  // The global refers to this same object, so a stub that a check sets later is visible at once.
  const stubs: Record<string, unknown> = {}
  Object.assign(globalThis, {tandeoTestStubs: stubs})
  const device = Object.assign({}, ...facilities, {
    hasReader: reader => void (stubs.biometrics = {...reader, hardware: true}),
    signInEndsAt(url) {
      const result: AuthBrowserResult =
        url === undefined ? {type: 'cancel'} : {type: 'success', url}
      stubs.authBrowser = async () => result
    },
    openApp: url => void window.dispatchEvent(new CustomEvent('tandeo-url', {detail: url})),
  } satisfies Partial<TestedDevice>) as TestedDevice
  const results: [name: string, result: unknown][] = []
  // The checks run one after another because they share the device and its stubs. A rejection
  // becomes its text, so it shows up in the comparison and the remaining checks still run.
  for (const {name, run} of checks) {
    results.push([name, await run(device).catch((error: unknown) => String(error))])
  }
  return results
}

for (const [kind, origin] of [
  ['on localhost', 'http://localhost:1'],
  // Without HTTPS browsers provide neither `crypto.subtle` nor `crypto.randomUUID`.
  ['on an insecure origin', 'http://tandeo.test'],
] as const) {
  test(`device APIs of a page ${kind}`, async () => {
    const page = await browser.newPage()
    await page.addInitScript('globalThis.__name = value => value')
    await serveSources(page, origin)
    deepEqual(
      await page.evaluate(runChecks),
      deviceChecks.map(({name, expected}) => [name, expected]),
    )
    await page.close()
  })
}
