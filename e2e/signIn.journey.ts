import {deepEqual, equal, match, ok} from 'node:assert/strict'
import {after, before, test} from 'node:test'
import type {Page} from 'playwright-core'
import {
  closeAndAssertClean,
  openEmailForm,
  signIn,
  skipOnboarding,
  startWorld,
  type World,
} from './world'

let world: World
before(async () => {
  world = await startWorld()
})
after(() => closeAndAssertClean(world))

const newcomer = {email: 'olga@example.com', password: 'пароль-2026'}

test('a new user registers, confirms the email address and is signed in', async () => {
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
  // Onboarding has its own test.
  skipOnboarding(world, newcomer.email)
  await page.goto(link!)
  await page.getByTestId('tab-grid').waitFor()
})

test('the app starts offline and is still signed in', async () => {
  // Wait until the tokens are stored; otherwise the restart would end the session.
  await world.settled()
  await world.restart()
  const page = await world.open('/')
  // Only the service is unreachable. The page still loads, as an installed app would.
  await page.context().route(`${world.serviceOrigin}/**`, route => route.abort())
  await page.reload()
  await page.getByTestId('tab-grid').waitFor()
  await world.settled()
  await world.setOffline(true)
  await page.getByRole('tab', {name: 'Задачи'}).click()
  await page.waitForURL('**/tasks')
  await world.setOffline(false)
  await page.context().unrouteAll()
})

/** Signs out in the settings. */
async function signOut(page: Page) {
  await page.getByTestId('tab-grid').waitFor()
  await world.settled()
  await page.goto(`${world.appOrigin}/settings`)
  await page.getByText('Выйти из аккаунта').click()
  await page.getByRole('button', {name: 'Выйти', exact: true}).click()
  await page.waitForURL('**/auth')
}

/** Presses a provider's button and returns the window that it opens. */
async function openProvider(page: Page, name: string) {
  const opened = page.waitForEvent('popup')
  await page.getByRole('button', {name}).click()
  return opened
}

test('signing out applies to every window, however late the service responds', async () => {
  const page = await world.open('/')
  const other = await page.context().newPage()
  await other.goto(`${world.appOrigin}/notes`)
  await other.getByTestId('tab-grid').waitFor()
  await page.bringToFront()
  world.service.control!.intercept({path: '/auth/logout', delayMs: 2000})
  await signOut(page)
  await page.getByRole('switch').waitFor()
  await other.waitForURL('**/auth')
  await other.close()
  equal(await page.getByText('Сессия истекла').count(), 0)
  await page.goto(`${world.appOrigin}/tasks`)
  await page.waitForURL('**/auth')
  await page.getByRole('switch').waitFor()
})

test('signing in with Google and Telegram works, and canceling returns to the app', async () => {
  const page = await world.open('/')
  await page.getByRole('switch').setChecked(true)
  await (await openProvider(page, 'Войти через Google')).close()
  const refused = await openProvider(page, 'Войти через Google')
  await refused.getByRole('button', {name: 'Отмена'}).click()
  await page.getByText('(вход отменён)').waitFor()

  const google = await openProvider(page, 'Войти через Google')
  await google.getByLabel('Электронная почта').fill('gleb@example.com')
  await google.getByRole('button', {name: 'Войти'}).click()
  await page.getByTestId('tab-grid').waitFor()

  // A malicious link that tries to sign the user in to another account.
  await page.goto(`${world.appOrigin}/auth-callback?access_token=a.b.c`)
  // A new user can also sign out before the first onboarding question.
  await page.getByText('Шаг 1 из 5').waitFor()
  await page.getByRole('button', {name: 'Выйти из аккаунта'}).click()
  await page.getByRole('button', {name: 'Выйти', exact: true}).click()
  await page.waitForURL('**/auth')
  await page.getByRole('switch').setChecked(true)
  const telegram = await openProvider(page, 'Войти через Telegram')
  await telegram.getByLabel('Имя пользователя').fill('gleb')
  // The page that started the sign-in is gone when the provider responds.
  await page.reload()
  await telegram.getByRole('button', {name: 'Войти'}).click()
  await page.getByTestId('tab-grid').waitFor()
})

test('tokens and passwords are stored only in the secret store', async () => {
  const page = await world.open('/')
  await page.getByTestId('tab-grid').waitFor()
  await world.settled()
  const {'tandeo-secrets': secrets = [], ...open} = await page.evaluate(async () => {
    const done = <Result>(request: IDBRequest<Result>) =>
      new Promise<Result>(resolve => (request.onsuccess = () => resolve(request.result)))
    const found: Record<string, unknown[]> = {
      page: [JSON.stringify(localStorage), JSON.stringify(sessionStorage)],
    }
    for (const {name = ''} of await indexedDB.databases()) {
      const database = await done(indexedDB.open(name))
      const stores = [...database.objectStoreNames]
      found[name] = await Promise.all(
        stores.map(store => done(database.transaction(store).objectStore(store).getAll())),
      )
    }
    return found
  })
  const fingerprint = /^[0-9a-f-]{36}$/
  // While renewed tokens are being saved, a JSON record also contains both.
  const tokens = (secrets.flat() as string[])
    .filter(secret => !fingerprint.test(secret))
    .flatMap(secret =>
      secret.startsWith('{') ? Object.values<string>(JSON.parse(secret)) : secret,
    )
  ok(tokens.length >= 2)
  const everything = JSON.stringify([open, world.logged])
  match(everything, /gleb/)
  deepEqual(
    [newcomer.password, ...tokens].filter(secret => everything.includes(secret)),
    [],
  )
})

test('a wrong password and an unconfirmed address show different errors', async () => {
  const other = await startWorld({width: 360, height: 640})
  const page = await other.open('/')
  await openEmailForm(page)
  await page.getByLabel('Email').fill('demo@tandeo.app')
  await page.locator('input[type="password"]').fill('wrong password 1')
  await page.keyboard.press('Enter')
  await page.getByText('Не удалось войти. Проверьте почту и пароль.').waitFor()
  // Even on a low screen the button must be visible above the terms.
  const back = await page.getByRole('button', {name: 'Вернуться ко входу'}).boundingBox()
  const terms = await page.getByTestId('auth-legal-consent').boundingBox()
  ok(back!.y + back!.height <= terms!.y)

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
  await closeAndAssertClean(other)
})
