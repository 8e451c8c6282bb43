/*
 * Sets a PIN, checks that the locked app reveals nothing, and replaces a forgotten PIN. The tests
 * run in order and share the stored PIN: `1234` from the first is used by the second and replaced
 * in the third. `reopen` restarts the app and returns a new page showing the lock, so pages from
 * before it must not be used again.
 */
import {deepEqual, notDeepEqual} from 'node:assert/strict'
import {after, before, test} from 'node:test'
import type {Page} from 'playwright-core'
import {demoAccount} from '../service/demo'
import {closeAndAssertClean, signIn, startWorld, type World} from './world'

let world: World
before(async () => {
  world = await startWorld()
})
after(() => closeAndAssertClean(world))

const lock = (page: Page) => page.getByRole('heading', {name: 'Введите PIN-код'})

/** Restarts the app with a deep link. */
async function reopen(): Promise<Page> {
  // Pending requests are finished first, so that the restart doesn't lose a change the test relies
  // on.
  await world.settled()
  await world.restart()
  const page = await world.open('/activity')
  await lock(page).waitFor()
  return page
}

test('a PIN survives a restart, and only the correct one unlocks the app', async () => {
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
  // Six digits are checked at once, while the four-digit PIN has to be confirmed with Enter or the
  // button.
  await page.keyboard.type('654321')
  await page.getByText('Неверный PIN-код. Попробуйте ещё раз.').waitFor()
  await page.keyboard.press('Escape')
  for (const digit of '1234') await page.getByRole('button', {name: digit, exact: true}).click()
  await page.getByRole('button', {name: 'Подтвердить PIN-код'}).click()
  await lock(page).waitFor({state: 'detached'})
})

test('a locked app contains no account data, whatever deep link opens it and whatever changes remotely', async () => {
  const ask = <Body>(method: string, path: string, body?: unknown) =>
    world.service.control!.requestAs({account: demoAccount.email, method, path, body}).body as Body
  // The order matters: the first three kinds supply the ids for the deep links below. Workspaces
  // contribute only their names.
  const records = (['tasks', 'notes', 'events', 'workspaces'] as const).map(kind =>
    ask<{id: string; title?: string; name?: string}[]>('GET', `/${kind}`),
  )
  const [task, note, event] = records.map(([first]) => first!.id)
  const names = records.flat().map(({title, name}) => title ?? name ?? '')
  const renamed = 'Переименовано на другом устройстве'
  // Short texts may occur in the page by chance.
  const secrets = [demoAccount.email, demoAccount.name, renamed, ...names].filter(
    text => text.length > 7,
  )

  const page = await reopen()
  /** Includes hidden text, input values and accessible names. */
  async function found() {
    const held = (await page.content()) + (await page.title()) + (await page.ariaSnapshot())
    return secrets.filter(text => held.includes(text))
  }
  for (const path of [
    '/auth-callback?code=one',
    '/verify-email?token=one',
    '/settings/security',
    `/notes?openNoteId=${note}`,
    `/calendar?openEventId=${event}`,
    `/tasks?openTaskId=${task}`,
  ]) {
    // `pushState` doesn't fire `popstate` by itself, so the event is dispatched by hand to tell
    // the app's router about the new address without reloading the page.
    await page.evaluate(link => {
      history.pushState(null, '', link)
      dispatchEvent(new PopStateEvent('popstate'))
    }, path)
    // Changes the task from outside while the app is locked, so that an incoming update is covered
    // too. The new title is among the texts searched for.
    ask('PUT', `/tasks/${task}`, {title: renamed, updatedAt: null})
    await world.settled()
    await lock(page).waitFor()
    // The path stands on both sides so that a failure names the link that revealed something.
    deepEqual([path, ...(await found())], [path])
  }
  await page.keyboard.type('1234')
  await page.keyboard.press('Enter')
  await page.getByRole('textbox', {name: 'Название задачи'}).waitFor()
  // Once unlocked, the same search must find something. This proves that the empty results above
  // weren't due to a search that can't find anything.
  notDeepEqual(await found(), [])
})

test('a forgotten PIN is replaced after signing in, and nothing opens before that', async () => {
  await world.settled()
  await world.restart()
  let page = await world.open('/')
  await page.getByRole('button', {name: 'Забыли PIN-код?'}).click()
  await page.waitForURL('**/auth')
  // Tries to leave the sign-in page by navigating within the app. The address must return to
  // `/auth`.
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

  // The restart shows that the new PIN was saved and not just accepted for the current session.
  page = await reopen()
  await page.keyboard.type('246810')
  await lock(page).waitFor({state: 'detached'})
})
