/*
 * Takes a newly registered user through onboarding and the tutorial, with a failed request, a
 * restart and a second device on the way. Progress carries over between the tests, so they must
 * run in order. Answers are checked in the service's record of requests, and the tutorial by its
 * checklist on screen.
 */
import {deepEqual, ok} from 'node:assert/strict'
import {after, before, test} from 'node:test'
import type {Page} from 'playwright-core'
import {closeAndAssertClean, signIn, startWorld, type World} from './world'

const newcomer = {email: 'olga@example.com', password: 'пароль-2026', name: 'Ольга'}

let world: World
before(async () => {
  world = await startWorld()
  // Registers directly in the service, without the form. The first test takes the confirmation
  // link from the resulting mail.
  world.service.handle({
    method: 'POST',
    path: '/auth/register/email',
    query: new URLSearchParams(),
    headers: {'x-locale': 'ru'},
    body: newcomer,
  })
})
after(() => closeAndAssertClean(world))

const press = (page: Page, name: string) => page.getByRole('button', {name, exact: true}).click()
const step = (page: Page, number: number) => page.getByText(`Шаг ${number} из 5`).waitFor()
const steps = (page: Page) => page.getByTestId('onboarding-checklist')

/** Returns the saved answers to the onboarding questions, in order. */
const choices = () =>
  world.service
    .control!.requests({method: 'PATCH', path: '/onboarding/first-entry'})
    .map(({body}) =>
      Object.values(body as object)
        .slice(1)
        .join(' '),
    )

test('an answer that could not be saved shows an error and can be given again', async () => {
  const {link} = world.mails().find(mail => mail.to === newcomer.email)!
  // Only the path and query are passed on, since `world.open` is given paths within the app.
  const page = await world.open(new URL(link!).pathname + new URL(link!).search)
  await step(page, 1)
  // The failure must leave the user on step 1 with the button still usable, so the same press is
  // repeated and then leads to step 2.
  world.service.control!.intercept({path: '/users/me', method: 'PATCH', status: 502})
  await press(page, 'Включить AI')
  await page.getByText('Не удалось сохранить ваш выбор. Попробуйте ещё раз.').waitFor()
  await press(page, 'Включить AI')
  await step(page, 2)
})

test("onboarding resumes after a restart and skips steps that the device doesn't support", async () => {
  // Lets the app finish its requests first, so that the restart doesn't interrupt the saving of
  // step 1.
  await world.settled()
  await world.restart()
  const page = await world.open('/')
  await step(page, 2)
  await press(page, 'Не сейчас')
  // Step 3 is about biometrics, which this device lacks, so step 4 follows step 2 directly.
  await step(page, 4)
  await press(page, 'Назад')
  await page.getByText('Этот шаг уже завершён. Настройки можно изменить позже.').first().waitFor()
  await press(page, 'Продолжить')
  await page.getByTestId('pin-setup-form').waitFor()
  await press(page, 'Не сейчас')
  await step(page, 5)
  // The skipped step is recorded as `unavailable` although the user wasn't asked. Going back to a
  // completed step and continuing adds no further answer.
  deepEqual(choices(), ['notifications skipped', 'biometrics unavailable', 'pin skipped'])
})

test('the tutorial highlights how to create a task, and its steps are checked off', async () => {
  const page = await world.open('/')
  await press(page, 'Показать основы')
  await page.getByTestId('onboarding-smart-capture-coachmark').waitFor()
  await steps(page).getByRole('button', {name: 'Начать: Создать задачу вручную'}).click()
  await page.getByPlaceholder('Название задачи').fill('Полить цветы')
  await page
    .getByRole('dialog', {name: 'Новая задача'})
    .getByRole('button', {name: 'Создать', exact: true})
    .click()
  await page.goto(`${world.appOrigin}/tasks`)
  await page.getByText('Полить цветы').waitFor()

  const done = (title: string) =>
    steps(page)
      .getByRole('checkbox', {name: `Задача «${title}» выполнена`})
      .waitFor()
  await done('Создать задачу вручную')
  // The first item was checked off by really creating a task. This one is marked by hand, without
  // creating a note.
  await steps(page)
    .getByRole('checkbox', {name: /Создать заметку/})
    .click()
  await done('Создать заметку')
})

test("on another device only its own steps are asked, and the tutorial's progress is shared", async () => {
  const page = await world.openElsewhere('/')
  await signIn(page, newcomer)
  // Step 1 was answered on the first device and isn't repeated, while notifications and the PIN
  // are asked again here.
  await step(page, 2)
  await press(page, 'Не сейчас')
  await page.getByTestId('pin-setup-form').waitFor()
  await press(page, 'Не сейчас')
  // The two are the task and the note from the previous test, which shows that progress belongs to
  // the account.
  await steps(page).getByText('2/6').waitFor()

  await page.goto(`${world.appOrigin}/settings`)
  await page
    .getByText('Познакомьтесь')
    .or(page.getByText(/Пройдено шагов/))
    .click()
  await press(page, 'Начать заново')
  // The confirmation has a button with the same name as the one that opened it, so the last match
  // is pressed.
  await page.getByRole('button', {name: 'Начать заново'}).last().click()
  await steps(page).waitFor()
  ok(page.url().startsWith(`${world.appOrigin}/`) && !page.url().includes('settings'))
  await steps(page).getByText('0/6').waitFor()
})
