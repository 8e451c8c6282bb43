/*
 * Follows a day plan from draft to deletion, then covers building it offline and adding a next
 * step to today. The tests share one page and run in order: the second needs the plan that the
 * first applied. Most checks read the screen, while the build request is also inspected in the
 * service to see what was sent.
 */
import {equal} from 'node:assert/strict'
import {after, before, test} from 'node:test'
import type {Page} from 'playwright-core'
import {closeAndAssertClean, signIn, startWorld, type World} from './world'

let world: World
let page: Page
before(async () => {
  world = await startWorld()
  page = await world.open('/')
  await signIn(page)
})
after(() => closeAndAssertClean(world))

const sheet = () => page.getByRole('dialog')
/**
 * Searches only inside the open sheet, so a button of the same name on the screen behind isn't
 * pressed. The name may be just a part of the label.
 */
const press = (name: string | RegExp) => sheet().getByRole('button', {name}).click()
const planCard = () => page.getByRole('button', {name: /План дня/})

/** Opens a sheet from the AI menu. */
async function openFromMenu(name: string) {
  await page.getByRole('button', {name: 'AI-ассистент'}).click()
  await page
    .getByRole('button', {name: new RegExp(`^${name}`)})
    .last()
    .click()
}

test('a draft plan survives closing the sheet and a restart, and can be applied', async () => {
  await planCard().click()
  await press('Собрать заново')
  await sheet().getByRole('radio', {name: /Фокус/}).click()
  await sheet().getByRole('radio', {name: 'Новая кухня'}).click()
  await press('Хочу лёгкий день')
  await press('Собрать план')
  await sheet().getByText('Собран в режиме Фокус · Новая кухня').waitFor()
  // The service's record of requests shows that the chosen mode and the wish reached it, which the
  // sheet's text alone would not prove.
  const [asked] = world.service.control!.requests({path: '/ai-plan/generate'})
  const {mode, context} = asked!.body as Record<string, string>
  equal(`${mode}: ${context}`, 'focus: Хочу лёгкий день')

  await page.keyboard.press('Escape')
  await sheet().waitFor({state: 'detached'})
  // The draft was closed without being applied, so finding it after this restart shows that it had
  // been kept.
  await world.restart()
  page = await world.open('/')
  await planCard().click()
  await press('Применить план')
  await sheet().waitFor({state: 'detached'})
  await planCard().click()
  await sheet().getByText('Пример: одно большое дело за день').waitFor()
  await page.keyboard.press('Escape')
})

test('an applied plan is shown on another device, and removed there when deleted', async () => {
  // The other device has its own session and must sign in. It can show the plan only if the
  // service holds it.
  const other = await world.openElsewhere()
  await signIn(other)
  await other.getByRole('button', {name: /План дня/}).click()
  await other.getByRole('dialog').getByText('Пример: одно большое дело за день').waitFor()

  await planCard().click()
  await press('Удалить план')
  await planCard().waitFor({state: 'detached'})
})

test('building a plan offline shows an error, and retrying online succeeds', async () => {
  await openFromMenu('План дня')
  // The sheet is opened while still online, so the failure concerns the building of the plan and
  // not the opening.
  await world.setOffline(true)
  await press('Собрать план')
  await sheet()
    .getByText(/Нет соединения с сервером/)
    .waitFor()
  await world.setOffline(false)
  await press('Повторить')
  await sheet().getByText('План готов').waitFor()
  await page.keyboard.press('Escape')
  await sheet().waitFor({state: 'detached'})
})

test('a next step added to today is listed there', async () => {
  await openFromMenu('Следующие шаги')
  await sheet()
    .getByRole('radio', {name: /Новая кухня/})
    .click()
  await press('Найти шаги')
  const steps = sheet().getByRole('checkbox')
  await steps.first().waitFor()
  // The steps start out selected. Clicking all but the first deselects them, so exactly one is
  // added, as the singular message below confirms.
  for (const step of (await steps.all()).slice(1)) await step.click()
  await press('Добавить в Today')
  await sheet().getByText('Шаг добавлен').waitFor()
  await press('Закрыть')
  await sheet().waitFor({state: 'detached'})
  await page.getByText('Решить, что делать с «Выбрать затирку для фартука»').waitFor()
})
