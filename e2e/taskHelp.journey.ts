import {deepEqual, equal} from 'node:assert/strict'
import {after, before, test} from 'node:test'
import type {Page} from 'playwright-core'
import {demoAccount} from '../service/demo'
import {closeAndAssertClean, signIn, startWorld, type World} from './world'

let world: World
let page: Page
before(async () => {
  world = await startWorld()
  request('PUT', `/tasks/${taskId}`, {title: TITLE, scheduledAt: new Date().toISOString()})
  page = await world.open('/')
  await signIn(page)
})
after(() => closeAndAssertClean(world))

const TITLE = 'Подготовить тост'
const taskId = crypto.randomUUID()

const request = (method: string, path: string, body?: object) =>
  world.service.control!.requestAs({account: demoAccount.email, method, path, body}).body

/** Waits for a status. The service continues only when its clock ticks. */
async function waitFor(device: Page, status: string) {
  const shown = device.getByTestId('task-help-status').getByText(status)
  const ticking = setInterval(() => world.service.tick(), 300)
  await shown.waitFor().finally(() => clearInterval(ticking))
}

/** Swipes the task's row and presses the help action. */
async function askForHelp(title: string) {
  await page.getByRole('tab', {name: 'Задачи', exact: true}).click()
  await page.getByRole('button', {name: 'Открыть поиск задач'}).click()
  await page.getByTestId('tasks-search-input').fill(title)
  // The inactive Today tab may contain the same task.
  const rows = (name: string | RegExp) =>
    page.getByRole('button', {name}).and(page.locator(':not([inert] *)'))
  await rows(/^Открыть задачу/)
    .nth(1)
    .waitFor({state: 'detached'})
  const row = await rows(`Открыть задачу: ${title}`).boundingBox()
  const y = row!.y + row!.height / 2
  await page.mouse.move(340, y)
  await page.mouse.down()
  await page.mouse.move(40, y, {steps: 10})
  await page.mouse.up()
  await page.getByRole('button', {name: 'AI', exact: true}).click()
}

const answer = (device: Page, text: string) =>
  device.getByTestId('task-help-free-response').pressSequentially(text)
const send = (device: Page) => device.getByTestId('task-help-submit').click()

test('the AI help asks a question, which can be reopened from its notification', async () => {
  await askForHelp(TITLE)
  await waitFor(page, 'Нужно ваше уточнение')

  page = await world.open('/')
  await page.getByRole('button', {name: /^Уведомления/}).click()
  const news = 'Нужно уточнение, чтобы помочь с задачей'
  await page.getByText(news).click()
  await page.getByRole('button', {name: `Непрочитанное. Открыть: ${news}`}).click()
  await page.getByTestId('task-help-hitl').waitFor()
})

test('two devices answer while a response and a connection are lost, and both show the same plan', async () => {
  const tablet = await world.openElsewhere('/')
  await signIn(tablet)
  await tablet.getByRole('tab', {name: 'Задачи', exact: true}).click()
  await tablet
    .getByRole('button', {name: /^Нужно ваше уточнение/})
    .last()
    .click()

  await answer(page, 'Говорю первым')
  await answer(tablet, 'Говорю последним')
  const {control} = world.service
  control!.withholdEvents({event: 'TASK_HELP_RUN_UPDATED', times: 2})
  control!.intercept({path: '/task-help-runs/*/input', loses: 'reply'})
  await send(page)
  await waitFor(page, 'Готовим план')
  await send(tablet)
  await world.setOffline(true)
  await waitFor(tablet, 'Рекомендации готовы')
  await world.setOffline(false)
  for (const device of [page, tablet]) {
    await waitFor(device, 'Рекомендации готовы')
    await device.getByText('Учтено: Говорю первым').waitFor()
  }
})

test('three of the suggested subtasks are created', async () => {
  await page.getByTestId('task-help-subtask-check').click()
  await page.getByTestId('task-help-subtask-summary').click()
  await page.getByRole('button', {name: 'Создать подзадачи (3)'}).click()
  await page.getByTestId('task-help-completed').getByText('Создано подзадач: 3').waitFor()
  await page.getByTestId('task-help-sheet').waitFor({state: 'detached'})
  await world.settled()
  const tasks = request('GET', '/tasks') as {parentId: string | null; title: string}[]
  deepEqual(
    tasks.filter(({parentId}) => parentId === taskId).map(({title}) => title),
    ['Собрать всё, что уже известно', 'Сделать первый вариант', 'Записать, что получилось'],
  )
})

test('offline the help shows an error, and retrying online starts it', async () => {
  const {control} = world.service
  control!.intercept({path: '/tasks/*/help-execute', loses: 'request', times: 9})
  await askForHelp('Забрать посылку')
  await page.getByText('Сервис помощи сейчас недоступен').waitFor()
  control!.reset()
  await page.getByTestId('task-help-retry').click()
  await page.getByTestId('task-help-cancel').click()
  await page.getByTestId('task-help-cancelled').waitFor()
  equal(await page.getByTestId('task-help-status').innerText(), 'Помощь отменена')
})
