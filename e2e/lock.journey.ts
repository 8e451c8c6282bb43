import {after, before, test} from 'node:test'
import type {Page} from 'playwright-core'
import {finish, signIn, startWorld, type World} from './world'

let world: World
before(async () => {
  world = await startWorld()
})
after(() => finish(world))

const lock = (page: Page) => page.getByRole('heading', {name: 'Введите PIN-код'})

/** Ends the app and opens it by a link to a page of the account. */
async function reopen(): Promise<Page> {
  await world.settled()
  await world.restart()
  const page = await world.open('/activity')
  await lock(page).waitFor()
  return page
}

test('a PIN survives a restart; only the right one opens the app', async () => {
  let page = await world.open('/')
  await signIn(page)
  await page.goto(`${world.appOrigin}/settings/security`)
  await page.getByText('Задать PIN-код').click()
  await page.getByText('Создайте PIN-код').waitFor()
  await page.keyboard.type('1234')
  await page.keyboard.press('Enter')
  await page.getByText('Повторите PIN-код').waitFor()
  await page.keyboard.type('1234')
  await page.keyboard.press('Enter')
  await page.getByText('PIN-код включён.').waitFor()

  page = await reopen()
  await page.keyboard.type('654321')
  await page.getByText('Неверный PIN-код. Попробуйте ещё раз.').waitFor()
  await page.keyboard.press('Escape')
  for (const digit of '1234') await page.getByRole('button', {name: digit, exact: true}).click()
  await page.getByRole('button', {name: 'Подтвердить PIN-код'}).click()
  await lock(page).waitFor({state: 'detached'})
})

test('a forgotten PIN is set anew after a sign-in, and nothing opens before', async () => {
  await world.settled()
  await world.restart()
  let page = await world.open('/')
  await page.getByRole('button', {name: 'Забыли PIN-код?'}).click()
  await page.waitForURL('**/auth')
  await page.evaluate(() => {
    history.pushState(null, '', '/activity')
    dispatchEvent(new PopStateEvent('popstate'))
  })
  await page.waitForURL('**/auth')
  await signIn(page)
  await page.getByRole('dialog', {name: 'Создайте PIN-код'}).waitFor()
  await page.keyboard.type('246810')
  await page.getByText('Повторите PIN-код').waitFor()
  await page.keyboard.type('246810')
  await page.getByText('Повторите PIN-код').waitFor({state: 'detached'})

  page = await reopen()
  await page.keyboard.type('246810')
  await lock(page).waitFor({state: 'detached'})
})
