/*
 * Checks notifications in the browser and, in the later tests, on a simulated phone. The tests
 * share one signed-in page and run in order. `ask` changes and reads the service's data directly,
 * while the page shows how the app reacts. For the phone, `startPhone` loads the app again with a
 * prepared state for notifications. The last test sets a PIN, so a later start would meet the lock
 * screen.
 */
import {deepEqual, equal} from 'node:assert/strict'
import {after, before, test} from 'node:test'
import type {Page} from 'playwright-core'
import {demoAccount} from '../service/demo'
import {closeAndAssertClean, signIn, startWorld, type World} from './world'

let world: World
let page: Page
before(async () => {
  world = await startWorld()
  page = await world.open('/')
  await signIn(page)
})
after(() => closeAndAssertClean(world))

const account = demoAccount.email
/**
 * `Body` is a bare type assertion: the reply isn't checked. By default it is a list of objects
 * with ids.
 */
const ask = <Body = {id: string}[]>(method: string, path: string, body?: unknown) =>
  world.service.control!.requestAs({account, method, path, body}).body as Body

test('a reminder is shown on both devices and opens its task; reading it on one marks it as read on the other', async () => {
  const other = await world.openElsewhere()
  await signIn(other)
  await world.settled()
  // Due 1.5 seconds from now, which leaves time to store the task before the reminder fires.
  const inAMoment = new Date(Date.now() + 1500).toISOString()
  ask('PUT', '/tasks/33333333-3333-4333-8333-333333333333', {
    title: 'Полить фикус',
    reminders: [{kind: 'absolute', remindAt: inAMoment}],
    updatedAt: null,
  })
  // The service is ticked every 200 ms until the reminder has reached both pages.
  const ticking = setInterval(() => world.service.tick(), 200)
  const arrival = (on: Page) => on.getByTestId('notification-realtime-arrival')
  await Promise.all([page, other].map(on => arrival(on).getByText('Полить фикус').waitFor()))
  clearInterval(ticking)

  // Opening the list on the other device must leave the entry unread. Opening the task itself on
  // the first page is what marks it as read.
  await arrival(other).click()
  await other.getByRole('button', {name: 'Непрочитанное. Открыть: Полить фикус'}).waitFor()
  await arrival(page).click()
  await page.getByRole('button', {name: 'Непрочитанное. Открыть: Полить фикус'}).click()
  const title = page.getByRole('textbox', {name: 'Название задачи'})
  await title.waitFor()
  equal(await title.inputValue(), 'Полить фикус')
  // `exact` is essential: the unread entry's name also contains 'Открыть: Полить фикус' and would
  // match as a substring.
  await other.getByRole('button', {name: 'Открыть: Полить фикус', exact: true}).waitFor()
  await other.close()
})

test('a task is restored from the trash with its subtasks', async () => {
  const tasks = ask<{id: string; title: string; parentId: string | null}[]>('GET', '/tasks')
  // Starts from a subtask and looks up its parent, which guarantees a parent that has at least one
  // child.
  const child = tasks.find(({parentId}) => parentId !== null)!
  const parent = tasks.find(({id}) => id === child.parentId)!

  // Open the trash first: after a delete, the task appears there only when the undo period is over.
  await page.goto(`${world.appOrigin}/activity`)
  await page.getByRole('tab', {name: 'Показать корзину'}).click()
  await page.getByText('Корзина пуста').waitFor()
  // Only the parent is deleted by request. The subtask isn't mentioned, yet it must exist again
  // after the restore.
  ask('DELETE', `/tasks/${parent.id}`)
  await page.getByRole('button', {name: new RegExp(`^Задача: ${parent.title}`)}).click()
  await page.getByRole('button', {name: 'Восстановить'}).click()
  // The trash was empty before the delete, so it must be empty again once this one entry is
  // restored.
  await page.getByText('Корзина пуста').waitFor()
  const ids = ask('GET', '/tasks').map(({id}) => id)
  deepEqual(
    [parent.id, child.id].map(id => ids.includes(id)),
    [true, true],
  )
  await page.reload()
  await page.getByText('Анна Соколова удалил(а) задачу').waitFor()
})

// From here on the browser simulates a phone with push notifications.

const phone = {permission: 'undetermined', answer: 'granted', pushToken: 'ExponentPushToken[1]'}
const question = () => page.getByRole('heading', {name: 'Включить уведомления?'})

/** Restarts the app, optionally by a tap on a notification. */
async function startPhone(lastTap: object | null = null, permission = 'granted') {
  // Leaving the app first makes the later `goto` a full start. The init script applies to pages
  // loaded after it was added and runs before their own scripts, so the app finds the state as
  // soon as it starts.
  await page.goto('about:blank')
  await page.addInitScript(
    state => Object.assign(globalThis, {tandeoTestStubs: {notifications: state}}),
    {
      ...phone,
      permission,
      lastTap,
    },
  )
  await page.goto(world.appOrigin)
}

/**
 * The id distinguishes one tap from another, while `noteId` names the note to open.
 */
const tapOn = (notificationId: string, noteId: string) => ({
  notificationId,
  actionId: 'default',
  data: {taskId: 'task', runId: 'run', status: 'COMPLETED', noteId},
})

const notes = () => ask<{id: string; title: string}[]>('GET', '/notes')

/** Returns the title of the open note. */
async function opened(): Promise<string> {
  const title = page.getByRole('dialog').getByLabel('Без названия')
  await title.waitFor()
  return title.inputValue()
}

test('the user is asked only once to allow notifications', async () => {
  await startPhone(null, 'undetermined')
  await question().waitFor()
  await page.getByRole('button', {name: 'Включить', exact: true}).click()
  await question().waitFor({state: 'detached'})
  await world.settled()
  const {pwaSettings} = ask<{pwaSettings: {mobile: {token: string}}}>('GET', '/user-settings')
  equal(pwaSettings.mobile.token, phone.pushToken)

  // Another phone has disabled the entry, but the question must not be repeated.
  ask('PATCH', '/user-settings', {pwaSettings: {mobile: {enabled: false}}})
  // The permission is 'undetermined' again, so the system's state alone would justify asking. What
  // prevents it must be the record in the account's settings.
  await startPhone(null, 'undetermined')
  await page.getByTestId('tab-grid').waitFor()
  // Counting doesn't wait. Without letting the app settle first, zero could just mean that the
  // question hasn't appeared yet.
  await world.settled()
  equal(await question().count(), 0)
})

test('a tapped push notification opens its note once, in a closed and in a running app', async () => {
  const [first, second] = notes()
  await startPhone(tapOn('one', first!.id))
  equal(await opened(), first!.title)
  await page.getByRole('button', {name: 'Назад'}).click()
  await page.getByRole('dialog').waitFor({state: 'detached'})

  // Reports a tap to the running app by an event, whereas `startPhone` hands over the tap that
  // started it.
  const tap = (detail: object) =>
    page.evaluate(
      given => void dispatchEvent(new CustomEvent('notification-tap', {detail: given})),
      detail,
    )
  // The system may report the first tap again.
  await tap(tapOn('one', first!.id))
  // The repeated tap 'one' must be ignored and the new id 'two' obeyed, so the second note is the
  // one that ends up open.
  await tap(tapOn('two', second!.id))
  equal(await opened(), second!.title)
})

test('in a locked app, the note opens after the PIN was entered', async () => {
  // Starts without a tap, so that no note from the previous test opens over the settings.
  await startPhone()
  await page.goto(`${world.appOrigin}/settings/security`)
  await page.getByText('Задать PIN-код').click()
  // Waiting for each heading keeps the digits of the second entry from going into the first step.
  for (const heading of ['Создайте PIN-код', 'Повторите PIN-код']) {
    await page.getByText(heading).waitFor()
    await page.keyboard.type('1234')
    await page.keyboard.press('Enter')
  }
  await page.getByText('PIN-код включён.').waitFor()
  await world.settled()

  const [, , third] = notes()
  await startPhone(tapOn('three', third!.id))
  const lock = page.getByRole('heading', {name: 'Введите PIN-код'})
  await lock.waitFor()
  await page.keyboard.type('1234')
  await page.keyboard.press('Enter')
  // The note is checked only after the lock has disappeared: the tap arrives at the start and must
  // be remembered until then.
  await lock.waitFor({state: 'detached'})
  equal(await opened(), third!.title)
})
