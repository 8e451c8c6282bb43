import {deepEqual, match} from 'node:assert/strict'
import {after, before, test} from 'node:test'
import {openEmailForm, signIn, startWorld, type World} from './world'

let world: World
before(async () => {
  world = await startWorld()
})
after(async () => {
  deepEqual(world.errors, [])
  await world.close()
})

const newcomer = {email: 'olga@example.com', password: 'пароль-2026'}

test('a newcomer registers, confirms by the mail’s link and is in', async () => {
  const page = await world.open('/')
  await openEmailForm(page)
  await page.getByRole('button', {name: 'Зарегистрироваться'}).click()
  await page.getByLabel('Имя').fill('Ольга')
  await page.getByLabel('Email').fill(newcomer.email)
  await page.locator('input[type="password"]').fill('пароль')
  await page.keyboard.press('Enter')
  await page.getByText('В пароле должно быть не меньше 8 символов.').waitFor()
  await page.locator('input[type="password"]').fill(newcomer.password)
  await page.keyboard.press('Enter')
  await page.getByText('Проверьте почту').waitFor()

  const link = world.mails().find(mail => mail.to === newcomer.email)?.link
  match(link ?? '', /\/verify-email\?token=/)
  await page.goto(link!)
  await page.getByTestId('tab-grid').waitFor()
})

test('the app opens again without a connection, still signed in', async () => {
  // A sign-in whose tokens are still being written when the app ends doesn't count.
  await world.settled()
  await world.restart()
  const page = await world.open('/')
  await page.getByTestId('tab-grid').waitFor()
  await world.setOffline(true)
  await page.getByRole('tab', {name: 'Задачи'}).click()
  await page.waitForURL('**/tasks')
  await world.setOffline(false)
})

test('a mistyped password and an unconfirmed address are told apart', async () => {
  const other = await startWorld()
  const page = await other.open('/')
  await openEmailForm(page)
  await page.getByLabel('Email').fill('demo@tandeo.app')
  await page.locator('input[type="password"]').fill('wrong password 1')
  await page.keyboard.press('Enter')
  await page.getByText('Не удалось войти. Проверьте почту и пароль.').waitFor()

  other.service.handle({
    method: 'POST',
    path: '/auth/register/email',
    query: new URLSearchParams(),
    headers: {},
    body: newcomer,
  })
  await page.getByLabel('Email').fill(newcomer.email)
  await page.locator('input[type="password"]').fill(newcomer.password)
  await page.keyboard.press('Enter')
  await page.getByText('Почта не подтверждена').waitFor()
  await page.getByRole('button', {name: 'Вернуться ко входу'}).click()
  await signIn(page)
  await other.close()
})
