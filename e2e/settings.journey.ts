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

const press = (name: string, on = page) =>
  on.getByRole('dialog').getByRole('button', {name}).last().click()
/** Answers a question or a message of the app. */
const answer = (name: string) =>
  page.getByRole('alertdialog').getByRole('button', {name, exact: true}).click()
const says = (text: string, on = page) => on.getByText(text).last().waitFor()

interface Stored {
  title?: string
  authProviders?: {provider: string}[]
}
const stored = <Body = Stored>(path: string) =>
  world.service.control!.requestAs({account: demoAccount.email, method: 'GET', path}).body as Body
const ways = () => stored('/users/me').authProviders!.map(({provider}) => provider)

/** Opens the settings on one of their panels. */
async function openPanel(title: string, on = page) {
  await on.goto(`${world.appOrigin}/settings`)
  await press(title, on)
}

/** The page of somebody else's that the next press opens. */
async function outside(label: string) {
  const [opened] = await Promise.all([page.context().waitForEvent('page'), press(label)])
  return opened
}

const picture = Buffer.from(
  'iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mP8z8BQDwAEhQGAhKmMIQAAAABJRU5ErkJggg==',
  'base64',
)

test('a new name, picture and language are there on the account’s other device', async () => {
  const other = await world.openElsewhere('/')
  await signIn(other)

  await openPanel('Профиль')
  await press('Имя')
  await page.getByPlaceholder('Как к вам обращаться').fill('Анна Белова')
  await press('Сохранить')
  const [chooser] = await Promise.all([page.waitForEvent('filechooser'), press('Аватар')])
  await chooser.setFiles({name: 'anna.png', mimeType: 'image/png', buffer: picture})
  await says('Добавлен')
  await openPanel('Язык приложения')
  await page.getByRole('radio', {name: 'English'}).click()
  await says('App language')
  await world.settled()

  await other.goto(`${world.appOrigin}/settings`)
  await press('Profile', other)
  await says('Анна Белова', other)
  await says('Added', other)

  await page.getByRole('radio', {name: 'Русский'}).click()
  await says('Язык приложения')
})

test('a deletion without a connection leaves everything, also what was never sent', async () => {
  await page.goto(world.appOrigin)
  await page.getByTestId('smart-capture-fab').click()
  await press('Задача')
  const nameField = page.getByLabel('Название задачи')
  await nameField.waitFor()
  await world.setOffline(true)
  await nameField.fill('Полить фикус')
  await press('Создать')
  await nameField.waitFor({state: 'detached'})
  await page.keyboard.press('Escape')
  await page.getByRole('button', {name: 'Открыть настройки'}).click()
  await press('Данные и AI')
  await press('Удалить все данные аккаунта')
  await answer('Удалить')
  await says('Не удалось завершить удаление.')
  await answer('OK')
  await world.setOffline(false)
  const isThere = () => stored<Stored[]>('/tasks').some(({title}) => title === 'Полить фикус')
  while (!isThere()) await page.waitForTimeout(200)
})

test('a Google Calendar is let go of, connected anew and read', async () => {
  await openPanel('Интеграции')
  await press('Google Calendar')
  await press('Отключить')
  const google = await outside('Подключить')
  await google.getByLabel('Электронная почта').fill('anna@gmail.com')
  const before = world.service.control!.requests({path: '/google-calendar/sync'}).length
  await google.getByRole('button', {name: 'Разрешить'}).click()
  await says('Google Calendar подключён')
  await says('anna@gmail.com')
  equal(world.service.control!.requests({path: '/google-calendar/sync'}).length, before + 1)
})

test('access to a Google Calendar counts, though the app was loaded anew meanwhile', async () => {
  await openPanel('Интеграции')
  await press('Google Calendar')
  await press('Отключить')
  const google = await outside('Подключить')
  await google.getByLabel('Электронная почта').fill('anna@gmail.com')
  await page.reload()
  await google.getByRole('button', {name: 'Разрешить'}).click()
  await says('Google Calendar подключён')
})

test('a Telegram bot is connected and lets go of again', async () => {
  await openPanel('Интеграции')
  await press('Telegram-бот')
  const chat = await outside('Открыть чат в Telegram')
  await chat.getByRole('button', {name: 'Начать'}).click()
  await says('Telegram-бот подключён.')
  // In front of the app it would slow it down.
  await chat.close()
  await press('Отключить')
  await answer('Отключить')
  await says('Открыть чат в Telegram')
})

test('Escape leads one level up, and the keyboard’s focus back to the row that was opened', async () => {
  const focused = (name: string) => page.locator('button:focus', {hasText: name}).waitFor()
  await openPanel('Профиль')
  await press('Имя')
  await page.locator('input:focus').waitFor()
  await page.keyboard.press('Escape')
  await focused('Имя')
  await page.keyboard.press('Escape')
  await focused('Профиль')
  await press('Способы входа')
  await press('Google')
  // The way back to the list, which stands only above what a row has opened.
  await page.getByRole('dialog').getByRole('button', {name: 'Способы входа', exact: true}).waitFor()
  await page.keyboard.press('Escape')
  await focused('Google')
  await page.keyboard.press('Escape')
  await focused('Способы входа')
})

test('a further way to sign in can be taken away again, the last one can’t', async () => {
  await openPanel('Способы входа')
  await press('Google')
  const google = await outside('Подключить')
  await google.getByLabel('Электронная почта').fill('anna@gmail.com')
  await google.getByRole('button', {name: 'Войти'}).click()
  await google.getByText(demoAccount.email).waitFor()
  await google.getByRole('button', {name: 'Подключить'}).click()
  await says('Google: подключено')
  deepEqual(ways().sort(), ['email', 'google'])

  await press('Отключить')
  await answer('Отключить')
  await press('Email и пароль')
  await says('Нельзя отключить последний способ входа.')
  deepEqual(ways(), ['email'])
})
