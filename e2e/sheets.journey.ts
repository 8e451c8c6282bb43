import {equal, ok} from 'node:assert/strict'
import {after, before, test} from 'node:test'
import type {Locator, Page} from 'playwright-core'
import {closeAndAssertClean, signIn, startWorld, type World} from './world'

let world: World
let page: Page
before(async () => {
  world = await startWorld()
  page = await world.open('/')
  await signIn(page)
})
after(() => closeAndAssertClean(world))

const sheets = () => page.locator('[aria-modal="true"]')
const focused = (control: Locator) => control.and(page.locator(':focus')).waitFor()

test('Tab cycles through the notification center until Escape closes it', async () => {
  await page.getByRole('button', {name: /^Уведомления/}).press('Space')
  await page.getByRole('button', {name: /^Открыть центр уведомлений/}).press('Enter')
  const center = page.getByRole('dialog', {name: 'Уведомления', exact: true})
  await focused(center)

  const first = page.getByRole('button', {name: 'Прочитать все уведомления'})
  await page.keyboard.press('Tab')
  await focused(first)
  await page.keyboard.press('Shift+Tab')
  await focused(center.getByRole('button', {name: /^Открыть: /}))
  await page.keyboard.press('Tab')
  await focused(first)
  await page.keyboard.press('Escape')
  await center.waitFor({state: 'detached'})
})

test('Escape closes the topmost layer: alert, picker, editor, then sheet', async () => {
  await page.getByTestId('smart-capture-fab').press('Enter')
  const newTask = page.getByRole('button', {name: 'Задача', exact: true})
  await newTask.press('Enter')
  await page.getByRole('button', {name: 'Повтор'}).press('Enter')
  const day = page.getByRole('tab', {name: 'День'})
  await day.press('Space')
  await page.getByRole('button', {name: 'Убрать повтор'}).waitFor()
  await page.keyboard.press('Escape')
  await day.waitFor({state: 'detached'})

  const reminder = page.getByRole('button', {name: 'Напомнить'})
  await reminder.press('Enter')
  const alert = page.getByRole('alertdialog', {name: 'Сначала укажите время'})
  await focused(alert.getByRole('button'))
  await page.keyboard.press('Escape')
  await alert.waitFor({state: 'detached'})
  await focused(reminder)
  await page.keyboard.press('Escape')
  await reminder.waitFor({state: 'detached'})
  await newTask.waitFor()
  await page.keyboard.press('Escape')
  await sheets().waitFor({state: 'detached'})
})

test('Escape closes a sheet that has not begun to move yet', async () => {
  // Frames carry the time of this moment, so animations stand still, as with late frames on a busy machine.
  const stoppedFrames = await page.evaluateHandle(() => {
    const requestAnimationFrame = window.requestAnimationFrame.bind(window)
    const now = performance.now()
    window.requestAnimationFrame = callback => requestAnimationFrame(() => callback(now))
    return {resume: () => (window.requestAnimationFrame = requestAnimationFrame)}
  })
  const settings = page.getByRole('button', {name: 'Открыть настройки'})
  await settings.press('Enter')
  await focused(page.getByRole('dialog', {name: 'Настройки'}))
  await page.keyboard.press('Escape')
  await stoppedFrames.evaluate(({resume}) => void resume())
  await sheets().waitFor({state: 'detached'})
  await focused(settings)
})

test('a field that is focused with Tab scrolls fully into view', async () => {
  await page.getByTestId('smart-capture-fab').press('Enter')
  await page.getByRole('button', {name: 'Задача', exact: true}).press('Enter')
  await page.getByRole('button', {name: 'Приоритет', exact: true}).focus()
  await page.keyboard.press('Tab')
  const reminder = page.getByRole('button', {name: 'Напомнить'})
  await focused(reminder)
  const {x, width} = (await reminder.boundingBox())!
  ok(x >= 0 && x + width <= page.viewportSize()!.width)
  await page.keyboard.press('Escape')
  await reminder.waitFor({state: 'detached'})
  await page.keyboard.press('Escape')
  await sheets().waitFor({state: 'detached'})
})

test('the second tap of a double tap on an alert presses nothing behind it', async () => {
  await page.getByTestId('smart-capture-fab').click()
  await page.getByRole('button', {name: 'Задача', exact: true}).click()
  const title = page.getByLabel('Название задачи')
  await title.fill('Полить кактус')
  await page.keyboard.press('Escape')
  await page.getByRole('alertdialog').getByRole('button', {name: 'Вернуться'}).dblclick()
  // If the second tap had hit the backdrop, another question would cover the form.
  await page.getByRole('dialog').getByRole('button', {name: 'Создать', exact: true}).click()
  await title.waitFor({state: 'detached'})
  await page.keyboard.press('Escape')
  await sheets().waitFor({state: 'detached'})
})

test('reloading the page with unsaved input asks first', async () => {
  await page.getByTestId('smart-capture-fab').click()
  await page.getByRole('button', {name: 'Задача', exact: true}).click()
  const title = page.getByLabel('Название задачи')
  await title.fill('Полить фикус')
  const reload = () => page.evaluate(() => void setTimeout(() => location.reload()))
  const [question] = await Promise.all([page.waitForEvent('dialog'), reload()])
  equal(question.type(), 'beforeunload')
  await question.dismiss()
  equal(await title.inputValue(), 'Полить фикус')
  await page.getByRole('dialog').getByRole('button', {name: 'Создать', exact: true}).click()
  await title.waitFor({state: 'detached'})
  await page.keyboard.press('Escape')
  await sheets().waitFor({state: 'detached'})
})

test('the space bar selects a tab', async () => {
  const tab = page.getByTestId('tab-grid').getByRole('tab', {name: 'Заметки'})
  await tab.press('Space')
  equal(await tab.getAttribute('aria-selected'), 'true')
})

test('a sheet that closes while the window is resized is removed completely', async () => {
  await page.getByRole('tab', {name: 'Календарь', exact: true}).click()
  // The bug needs a resize at the moment of closing, so try several times.
  for (let round = 0; round < 5; round++) {
    await page.getByRole('button', {name: 'Ссылки для записи'}).click()
    await page.getByPlaceholder(/^Например, знакомство/).waitFor()
    await page.waitForTimeout(400)
    await page.keyboard.press('Escape')
    for (let step = 0; step < 40; step++)
      await page.setViewportSize({width: 1240 + 40 * (step % 2), height: 844})
    await sheets().waitFor({state: 'detached'})
  }
  await page.setViewportSize({width: 390, height: 844})
})
