/*
 * Checks in a real browser what the app reveals or leaves behind: how the password field is set
 * up, what is sent when AI is declined, and what stays in storage after an account's data is
 * deleted. The tests share one world and one page and depend on their order. The first needs a
 * signed-out page, the second signs in, and the third continues that session. Outgoing traffic is
 * collected from setup onwards.
 */
import {deepEqual, equal} from 'node:assert/strict'
import {after, before, test} from 'node:test'
import type {Page} from 'playwright-core'
import {demoAccount} from '../service/demo'
import {closeAndAssertClean, openEmailForm, signIn, startWorld, until, type World} from './world'

let world: World
let page: Page
const sent: string[] = []
const ask = (method: string, path: string, body?: object) =>
  world.service.control!.requestAs({account: demoAccount.email, method, path, body})

before(async () => {
  world = await startWorld()
  // AI is declined through the service before the app is opened, so no screen is loaded while it
  // is still enabled.
  ask('PATCH', '/users/me', {aiProcessingEnabled: false})
  page = await world.open('/')
  page.on('websocket', socket =>
    socket.on('framesent', ({payload}) => void sent.push(String(payload))),
  )
  // Until its WebSocket is open, Socket.IO sends events as HTTP requests.
  page.on('request', request => void sent.push(request.postData() ?? ''))
})
after(() => closeAndAssertClean(world))

test('a password is masked, and neither suggested nor corrected', async () => {
  await openEmailForm(page)
  const field = page.locator('input[type="password"]')
  equal(await field.count(), 1)
  equal(await field.getAttribute('autocomplete'), 'current-password')
  equal(await field.getAttribute('spellcheck'), 'false')
  equal(await field.getAttribute('autocorrect'), 'off')
})

test('with AI declined, no screen sends AI requests', async () => {
  await page.goto(world.appOrigin)
  await signIn(page)
  // Seeing the join event proves that socket traffic is being captured. Without it, the empty
  // lists below could just mean that nothing was recorded.
  await until(() => sent.join().includes('app:join'))
  const screens = ['', 'tasks', 'calendar', 'notes', 'workspaces', 'agents', 'ai', 'activity']
  for (const screen of screens) {
    await page.goto(`${world.appOrigin}/${screen}`)
    await world.settled()
  }
  // This covers HTTP: a POST to a path beginning with `/ai` would count, a GET of the same path
  // would not. Socket events are checked separately in `sent`.
  const asked = world.service
    .control!.requests()
    .filter(({method, path}) => method !== 'GET' && /^\/(ai|speech|voice|realtime)/.test(path))
  deepEqual(asked, [])
  deepEqual(
    sent.filter(text => text.includes('"ai:')),
    [],
  )
})

/** Returns everything that the page has stored, as text. */
const readStorage = () =>
  page.evaluate(async () => {
    const done = <Result>(request: IDBRequest<Result>) =>
      new Promise<Result>(resolve => (request.onsuccess = () => resolve(request.result)))
    const found: unknown[] = [Object.entries(localStorage), Object.entries(sessionStorage)]
    for (const {name = ''} of await indexedDB.databases()) {
      const database = await done(indexedDB.open(name))
      for (const store of database.objectStoreNames) {
        // Opens a new transaction for each read, because an IndexedDB transaction finishes by
        // itself once it has no pending requests.
        const open = () => database.transaction(store).objectStore(store)
        found.push(await done(open().getAllKeys()), await done(open().getAll()))
      }
      // An open connection would hold up a later deletion or upgrade of this database.
      database.close()
    }
    return JSON.stringify(found)
  })

test('after "delete all data" nothing of it remains on the device', async () => {
  const title = 'Шёпот старой сосны'
  const id = '00000000-0000-4000-8000-000000000077'
  const content = {type: 'doc', content: []}
  equal(ask('PUT', `/notes/${id}`, {title, text: '', content, updatedAt: null}).status, 200)
  await page.goto(`${world.appOrigin}/notes`)
  // The title must first be found on the device; otherwise its absence at the end would prove
  // nothing.
  await until(async () => (await readStorage()).includes(title))

  await page.goto(`${world.appOrigin}/settings`)
  const press = (name: string) =>
    page.getByRole('dialog').getByRole('button', {name}).last().click()
  await press('Данные и AI')
  await press('Удалить все данные аккаунта')
  await page.getByRole('alertdialog').getByRole('button', {name: 'Удалить', exact: true}).click()
  await page.getByRole('alertdialog').getByRole('button', {name: 'OK'}).click()
  await world.settled()
  equal((await readStorage()).includes(title), false)
  equal(ask('GET', `/notes/${id}`).status, 404)
})
