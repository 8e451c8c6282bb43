/*
 * Walks through the settings as a user does and checks the effect on a second device, in the
 * service or on the connected external pages. The tests share one signed-in page, and changes stay
 * in place between them. That is why the language is switched back at the end of the first test,
 * and why the second calendar test begins by disconnecting what the first connected. Focus,
 * offline deletion and the limits on removing sign-in methods are covered as well.
 */
import {deepEqual, equal} from 'node:assert/strict'
import {after, before, test} from 'node:test'
import type {Page} from 'playwright-core'
import {demoAccount} from '../service/demo'
import {closeAndAssertClean, signIn, startWorld, until, type World} from './world'

let world: World
let page: Page
before(async () => {
  world = await startWorld()
  page = await world.open('/')
  await signIn(page)
})
after(() => closeAndAssertClean(world))

/**
 * The name may match part of a label, so several buttons can qualify; the last one in the document
 * is pressed. A short name such as "Google" would also match "Google Calendar" if both were shown.
 */
const press = (name: string, on = page) =>
  on.getByRole('dialog').getByRole('button', {name}).last().click()
/** Presses a button of an alert. */
const answer = (name: string) =>
  page.getByRole('alertdialog').getByRole('button', {name, exact: true}).click()
const waitForText = (text: string, on = page) => on.getByText(text).last().waitFor()

interface Stored {
  title?: string
  authProviders?: {provider: string}[]
}
const stored = <Body = Stored>(path: string) =>
  world.service.control!.requestAs({account: demoAccount.email, method: 'GET', path}).body as Body
const listSignInMethods = () => stored('/users/me').authProviders!.map(({provider}) => provider)

/** Opens a panel of the settings. */
async function openPanel(title: string, on = page) {
  // Loads the settings afresh, so a panel left open by an earlier step doesn't matter.
  await on.goto(`${world.appOrigin}/settings`)
  await press(title, on)
}

/** Presses a button and returns the external page that it opens. */
async function openExternalPage(label: string) {
  // The wait starts before the press. Otherwise the new page could open before anyone listens for
  // it.
  const [opened] = await Promise.all([page.context().waitForEvent('page'), press(label)])
  return opened
}

const picture = Buffer.from(
  'iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mP8z8BQDwAEhQGAhKmMIQAAAABJRU5ErkJggg==',
  'base64',
)

test('a new name, avatar and language appear on another device', async () => {
  const other = await world.openElsewhere('/')
  await signIn(other)

  await openPanel('Профиль')
  await press('Имя')
  await page.getByPlaceholder('Как к вам обращаться').fill('Анна Белова')
  await press('Сохранить')
  // As with external pages, the file chooser must be awaited before the press that opens it.
  const [chooser] = await Promise.all([page.waitForEvent('filechooser'), press('Аватар')])
  await chooser.setFiles({name: 'anna.png', mimeType: 'image/png', buffer: picture})
  await waitForText('Добавлен')
  await openPanel('Язык приложения')
  await page.getByRole('radio', {name: 'English'}).click()
  await waitForText('App language')
  // The changes must have reached the service before the other device loads its settings.
  await world.settled()

  await other.goto(`${world.appOrigin}/settings`)
  // The English label is itself a check: this device was never switched by hand, so the language
  // must have come from the account.
  await press('Profile', other)
  await waitForText('Анна Белова', other)
  await waitForText('Added', other)

  // Later tests find their buttons by Russian labels.
  await page.getByRole('radio', {name: 'Русский'}).click()
  await waitForText('Язык приложения')
})

test('a deletion that fails offline keeps all data, including unsent changes', async () => {
  await page.goto(world.appOrigin)
  await page.getByTestId('smart-capture-fab').click()
  await press('Задача')
  const nameField = page.getByLabel('Название задачи')
  await nameField.waitFor()
  // The connection is cut while the form is open, so the new task exists just on this device when
  // the deletion is tried.
  await world.setOffline(true)
  await nameField.fill('Полить фикус')
  await press('Создать')
  await nameField.waitFor({state: 'detached'})
  await page.keyboard.press('Escape')
  await page.getByRole('button', {name: 'Открыть настройки'}).click()
  await press('Данные и AI')
  await press('Удалить все данные аккаунта')
  await answer('Удалить')
  await waitForText('Не удалось завершить удаление.')
  await answer('OK')
  await world.setOffline(false)
  // The task arrives after reconnecting, which shows that the failed deletion did not discard the
  // queue of unsent changes.
  await until(() => stored<Stored[]>('/tasks').some(({title}) => title === 'Полить фикус'))
})

test('Google Calendar is disconnected, reconnected and synced', async () => {
  await openPanel('Интеграции')
  await press('Google Calendar')
  await press('Отключить')
  const google = await openExternalPage('Подключить')
  await google.getByLabel('Электронная почта').fill('anna@gmail.com')
  // Taken before permission is granted, so the check below finds exactly one sync caused by the
  // connection.
  const before = world.service.control!.requests({path: '/google-calendar/sync'}).length
  await google.getByRole('button', {name: 'Разрешить'}).click()
  await waitForText('Google Calendar подключён')
  await waitForText('anna@gmail.com')
  equal(world.service.control!.requests({path: '/google-calendar/sync'}).length, before + 1)
})

test('Google Calendar is connected even if the app was reloaded during the authorization', async () => {
  await openPanel('Интеграции')
  await press('Google Calendar')
  await press('Отключить')
  const google = await openExternalPage('Подключить')
  await google.getByLabel('Электронная почта').fill('anna@gmail.com')
  // The reload discards whatever the app held in memory about the authorization. Approval in the
  // other tab must still complete it.
  await page.reload()
  await google.getByRole('button', {name: 'Разрешить'}).click()
  await waitForText('Google Calendar подключён')
})

test('a Telegram bot is connected and disconnected', async () => {
  await openPanel('Интеграции')
  await press('Telegram-бот')
  const chat = await openExternalPage('Открыть чат в Telegram')
  await chat.getByRole('button', {name: 'Начать'}).click()
  await waitForText('Telegram-бот подключён.')
  // Close the chat, because an inactive browser tab throttles the app.
  await chat.close()
  await press('Отключить')
  // The first press asks for confirmation in an alert; this one gives it.
  await answer('Отключить')
  await waitForText('Открыть чат в Telegram')
})

test('Escape goes back one level and restores the focus to the row that was opened', async () => {
  // Waits for a focused button with this text, so it tolerates focus that moves a little later
  // than the view.
  const focused = (name: string) => page.locator('button:focus', {hasText: name}).waitFor()
  await openPanel('Профиль')
  await press('Имя')
  // Escape is pressed once the field has the focus, which shows that it also works while the user
  // is in an input.
  await page.locator('input:focus').waitFor()
  await page.keyboard.press('Escape')
  await focused('Имя')
  await page.keyboard.press('Escape')
  await focused('Профиль')
  await press('Способы входа')
  await press('Google')
  // The back button is shown only in a detail view, so it signals that the view has opened.
  await page.getByRole('dialog').getByRole('button', {name: 'Способы входа', exact: true}).waitFor()
  await page.keyboard.press('Escape')
  await focused('Google')
  await page.keyboard.press('Escape')
  await focused('Способы входа')
})

test("an additional sign-in method can be disconnected, the last one can't", async () => {
  await openPanel('Способы входа')
  await press('Google')
  const google = await openExternalPage('Подключить')
  await google.getByLabel('Электронная почта').fill('anna@gmail.com')
  await google.getByRole('button', {name: 'Войти'}).click()
  // The external page must name the account that the method is being added to before the user
  // confirms.
  await google.getByText(demoAccount.email).waitFor()
  await google.getByRole('button', {name: 'Подключить'}).click()
  await waitForText('Google: подключено')
  // Sorted, because the order in which the service lists the methods doesn't matter.
  deepEqual(listSignInMethods().sort(), ['email', 'google'])

  await press('Отключить')
  await answer('Отключить')
  // Google has just been removed, so email is the sole method left and its view must refuse to
  // disconnect it.
  await press('Email и пароль')
  await waitForText('Нельзя отключить последний способ входа.')
  deepEqual(listSignInMethods(), ['email'])
})
