import {deepEqual, equal} from 'node:assert/strict'
import {after, before, test} from 'node:test'
import type {Page} from 'playwright-core'
import {closeAndAssertClean, signIn, startWorld, until, type World} from './world'

let world: World
let page: Page
before(async () => {
  world = await startWorld()
  page = await world.open('/')
  await signIn(page)
  await page.getByRole('tab', {name: 'Задачи', exact: true}).click()
})
after(() => closeAndAssertClean(world))

const press = (name: string | RegExp) => page.getByRole('button', {name}).click()
const dialog = () => page.getByRole('dialog')
const nameField = () => dialog().getByLabel('Название задачи')

/** Searches for the task with this title. */
async function find(title: string) {
  await press('Открыть поиск задач')
  await page.getByTestId('tasks-search-input').fill(title)
  await page.getByRole('button', {name: title}).waitFor()
}

/** Clears the search. Its field may be closed while the list is still filtered. */
async function stopSearching() {
  if (!(await page.getByTestId('tasks-search-input').isVisible()))
    await press('Открыть поиск задач')
  await press('Очистить поиск')
}

async function openNewTask() {
  await page.getByTestId('smart-capture-fab').click()
  await dialog().getByRole('button', {name: 'Задача', exact: true}).click()
}

async function capture(title: string) {
  await openNewTask()
  await nameField().fill(title)
  await dialog().getByRole('button', {name: 'Создать', exact: true}).click()
  await nameField().waitFor({state: 'detached'})
  await page.keyboard.press('Escape')
  await dialog().waitFor({state: 'detached'})
}

test('a task is created and then scheduled in the list', async () => {
  await capture('Купить молоко')
  await find('Купить молоко')
  await page.getByRole('heading', {name: 'Без даты: 1'}).waitFor()

  await press(/^Выбрать дату задачи/)
  await page.getByRole('button', {name: 'Завтра', exact: true}).click()
  await page.getByText('Готово', {exact: true}).last().click()
  await page.getByRole('heading', {name: 'Предстоящее: 1'}).waitFor()
  await page.getByRole('button', {name: /^Выбрать дату задачи: Завтра/}).waitFor()
})

test('the back key discards a typed task only after a confirmation', async () => {
  await openNewTask()
  await nameField().fill('Позвонить маме')
  await page.keyboard.press('Escape')
  await press('Вернуться')
  equal(await nameField().inputValue(), 'Позвонить маме')
  await page.keyboard.press('Escape')
  await press('Не сохранять')
  await page.getByLabel('Название задачи').waitFor({state: 'detached'})
  await page.keyboard.press('Escape')
  // After the confirmation, wait until the closing sheet no longer covers the button.
  await page.getByTestId('smart-capture-fab').click({trial: true})
})

test('a mouse swipe reveals the actions without pressing the control under it', async () => {
  const date = await page.getByRole('button', {name: /^Выбрать дату задачи/}).boundingBox()
  const y = date!.y + date!.height / 2
  await page.mouse.move(date!.x + 10, y)
  await page.mouse.down()
  await page.mouse.move(20, y, {steps: 10})
  await page.mouse.up()
  await press('Подзадачи')
  await page.getByRole('button', {name: 'Создать подзадачу'}).click({trial: true})
  await page.mouse.click(180, 20)
  await dialog().waitFor({state: 'detached'})
  // The focus returns to the pressed action, which must not reveal the actions again.
  await page.getByRole('checkbox', {name: /^Выполнить задачу/}).click({trial: true})
})

test('a completed task moves to the completed section', async () => {
  await page.getByRole('checkbox', {name: /^Выполнить задачу/}).click()
  await press('Выполнено: 1')
  await page.getByRole('checkbox', {name: /^Вернуть задачу/}).waitFor()
  await stopSearching()
})

test('deleting a task and undoing it sends nothing to the service', async () => {
  await find('Купить корм Мурке')
  await press('Купить корм Мурке')
  await dialog().getByRole('button', {name: 'Удалить'}).click()
  // The text also exists in a live region, so take the first match.
  await page.getByText('Ничего не нашлось').first().waitFor()
  await press('Вернуть')
  await page.getByRole('button', {name: 'Купить корм Мурке'}).waitFor()
  await stopSearching()
  deepEqual(world.service.control!.requests({method: 'DELETE', path: '/tasks/*'}), [])
})

test('after completing a task the next one has the focus, and Tab reaches a task before its actions', async () => {
  await page.getByRole('checkbox', {name: /Продлить абонемент/}).press('Space')
  const next = page.getByRole('checkbox', {name: /Выбрать затирку/})
  await next.and(page.locator(':focus')).waitFor()
  for (let control = 0; control < 5; control++) await page.keyboard.press('Tab')
  await page.getByRole('button', {name: 'Удалить', exact: true}).and(page.locator(':focus')).click()
  await next.waitFor({state: 'detached'})
  await press('Вернуть')
  await next.waitFor()
})

test("the browser's back button closes the topmost layer and stays on the screen", async () => {
  await press(/^Открыть задачу: Выбрать затирку/)
  const form = page.getByRole('dialog', {name: 'Изменить задачу'})
  const day = page.getByRole('dialog', {name: /^Дата/})
  await form.getByRole('button', {name: /^Дата/}).click()
  await day.waitFor()
  await page.goBack()
  await day.waitFor({state: 'detached'})
  await form.waitFor()
  await page.goBack()
  await form.waitFor({state: 'detached'})
  await page.waitForURL('**/tasks')
})

test('the list keeps its scroll position while another screen is open', async () => {
  const last = page.getByRole('button', {name: /^Показать ещё/}).last()
  await last.scrollIntoViewIfNeeded()
  const before = await last.boundingBox()
  await press('Открыть активность и корзину')
  await last.waitFor({state: 'hidden'})
  await page.goBack()
  await last.waitFor()
  deepEqual(await last.boundingBox(), before)
})

test('a touch drag on a task scrolls the list', async () => {
  const heading = page.getByRole('heading', {name: /^Без даты/})
  const before = (await heading.boundingBox())!.y
  const screen = await page.context().newCDPSession(page)
  const touch = (
    type: 'touchStart' | 'touchMove' | 'touchEnd',
    ...touchPoints: {x: number; y: number}[]
  ) => screen.send('Input.dispatchTouchEvent', {type, touchPoints})
  await touch('touchStart', {x: 180, y: 300})
  for (const y of [350, 400, 450, 500]) await touch('touchMove', {x: 180, y})
  await touch('touchEnd')
  await until(async () => (await heading.boundingBox())!.y > before + 50)
})
