/**
 * The service responds with the alternative forms that the API allows. `longDayInEnglish` uses them
 * too.
 */
import {equal} from 'node:assert/strict'
import {after, before, test} from 'node:test'
import type {Page} from 'playwright-core'
import {demoAccount} from '../service/demo'
import {closeAndAssertClean, openEmailForm, startWorld, submitEmailForm, type World} from './world'

let world: World
let page: Page
// Nobody is signed in here: the first test does it, and the later ones rely on it.
before(async () => {
  world = await startWorld({hasOtherReplies: true})
  page = await world.open('/')
})
after(() => closeAndAssertClean(world))

/**
 * Matches elements outside any `inert` container, which leaves out screens that are still in the
 * page but can't be used.
 */
const seen = () => page.locator(':not([inert] *)')
/**
 * Several screens may contain the same button, so the last usable match is taken instead of
 * failing on more than one.
 */
const press = (name: string | RegExp) => page.getByRole('button', {name}).and(seen()).last().click()
const see = (text: string | RegExp) => page.getByText(text).and(seen()).last().waitFor()
const openTab = (name: string) =>
  page.getByTestId('tab-grid').getByRole('tab', {name, exact: true}).click()

test('a wrong password shows its own error', async () => {
  await openEmailForm(page)
  await submitEmailForm(page, {...demoAccount, password: 'wrong password'})
  await see('Не удалось войти. Проверьте почту и пароль.')
  // The same form is submitted again, so the error must not prevent a second attempt.
  await submitEmailForm(page, demoAccount)
  await page.getByTestId('tab-grid').waitFor()
})

test('a project renamed offline is still there after reconnecting', async () => {
  await openTab('Проекты')
  await press(/^Курс по интерфейсам/)
  await press('Действия с проектом')
  await press('Изменить')
  await page.getByLabel('Название проекта').fill('Курс по вёрстке')
  await world.setOffline(true)
  await press('Сохранить')
  // The dialog must close while offline, without waiting for the service.
  await page.getByRole('dialog').waitFor({state: 'hidden'})
  await see('Курс по вёрстке')
  // The wait is set up before the connection returns, otherwise a quick reply could be missed.
  const sent = page.waitForResponse(reply => reply.request().method() === 'PATCH')
  await world.setOffline(false)
  await sent
  // Lets the data fetched after reconnecting arrive before the project is checked.
  await world.settled()
  // If the app treated the project as deleted, its page would close.
  await press('Действия с проектом')
  await see('Курс по вёрстке')
})

test('saving one setting keeps the others and the language', async () => {
  await page.goto(`${world.appOrigin}/settings`)
  await press(/^Расписание/)
  const sunday = page.getByRole('radio', {name: 'Вс', exact: true})
  await sunday.click()
  await page.getByRole('radio', {name: '12 часов'}).click()
  await world.settled()
  // Sunday was chosen before the clock format was saved, so a reply to the second change that
  // lacks the first must not reset it.
  equal(await sunday.isChecked(), true)
  // The label is still in Russian, which shows that the language was kept.
  await see('Рабочие дни')
})

test('a booking link is created and disabled', async () => {
  await page.goto(`${world.appOrigin}/calendar`)
  await press('Ссылки для записи')
  await page.getByPlaceholder(/^Например, знакомство/).fill('Знакомство')
  await press('Создать ссылку')
  const link = page.getByTestId('booking-link')
  await link.getByText('Знакомство').waitFor()
  await link.getByRole('button', {name: 'Отключить'}).click()
  await link.getByText('Отключена').waitFor()
  // The link's title must survive the reply to disabling it, not just its new state.
  await link.getByText('Знакомство').waitFor()
})
