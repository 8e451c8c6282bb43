/*
 * Checks that offline changes are kept on the device and sent exactly once. The test signs in,
 * cuts off the service, creates one task and renames another, then restarts the app while still
 * cut off. After the service returns, its request log must hold one write for each change, in the
 * order they were made.
 */
import {deepEqual} from 'node:assert/strict'
import {after, before, test} from 'node:test'
import type {Page} from 'playwright-core'
import {closeAndAssertClean, signIn, startWorld, type World} from './world'

let world: World
before(async () => {
  world = await startWorld()
})
after(() => closeAndAssertClean(world))

/** Makes only the service unreachable. The app still loads, as on a phone. */
function loseService() {
  // Ordinary requests and the handshakes of the live connection are blocked separately, both
  // without limit until `reset`.
  const {control} = world.service
  control!.intercept({path: '/**', loses: 'request', times: Infinity})
  control!.refuseHandshakes({times: Infinity})
}

async function find(page: Page, title: string) {
  const search = page.getByTestId('tasks-search-input')
  // The search field may still be open from an earlier call, and then there is no button to press.
  if (!(await search.isVisible())) {
    await page.getByRole('button', {name: 'Открыть поиск задач'}).click()
  }
  await search.fill(title)
  const row = page.getByRole('button', {name: title})
  await row.waitFor()
  return row
}

test('changes made offline survive a restart, and each is sent once', async () => {
  let page = await world.open('/')
  await signIn(page)
  await page.getByRole('tab', {name: 'Задачи', exact: true}).click()
  await world.settled()
  loseService()

  await page.getByTestId('smart-capture-fab').click()
  const dialog = page.getByRole('dialog')
  await dialog.getByRole('button', {name: 'Задача', exact: true}).click()
  const title = dialog.getByLabel('Название задачи')
  await title.fill('Заказать столик')
  await dialog.getByRole('button', {name: 'Создать', exact: true}).click()
  await title.waitFor({state: 'detached'})
  // Creating the task closes its form but not the dialog around it, which Escape dismisses.
  await page.keyboard.press('Escape')
  await dialog.waitFor({state: 'detached'})
  await (await find(page, 'Забрать посылку')).click()
  await dialog.getByLabel('Название задачи').fill('Забрать две посылки')
  await dialog.getByRole('button', {name: 'Сохранить'}).click()
  await dialog.waitFor({state: 'detached'})

  await world.restart()
  page = await world.open('/tasks')
  await find(page, 'Заказать столик')
  await find(page, 'Забрать две посылки')

  const {control} = world.service
  // Clears the attempts logged so far, so that the list below holds just what is sent after the
  // service returns.
  control!.forgetRequests()
  control!.reset()
  await page.reload()
  // The PATCH is the second of the two expected writes. Settling afterwards gives a repeated write
  // the time to show up in the log.
  await page.waitForResponse(reply => reply.request().method() === 'PATCH')
  await world.settled()
  const writes = control!
    .requests()
    .filter(({method, path}) => method !== 'GET' && path.startsWith('/tasks'))
    .map(({method, body}) => [method, (body as {title?: string}).title])
  deepEqual(writes, [
    ['PUT', 'Заказать столик'],
    ['PATCH', 'Забрать две посылки'],
  ])
})
