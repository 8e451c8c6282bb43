/*
 * Follows one agent and one task: the agent is created, its question is answered, its result
 * becomes a note, and a later run is canceled. The browser acts as the user, while direct requests
 * to the service play another device and the progress of the agent. The tests depend on each
 * other: the second assigns the agent made by the first, and the third reuses the second's task
 * and its assignee.
 */
import {equal, notEqual} from 'node:assert/strict'
import {after, before, test} from 'node:test'
import type {Page} from 'playwright-core'
import {demoAccount} from '../service/demo'
import {closeAndAssertClean, signIn, startWorld, type World} from './world'

let world: World
let page: Page
before(async () => {
  world = await startWorld({hasMicrophone: true})
  page = await world.open('/')
  await signIn(page)
})
after(() => closeAndAssertClean(world))

const AGENT = 'Помощник по поездкам'
const TITLE = 'Найти билеты в Батуми'
/**
 * The task is created by a PUT to an id chosen here, so the id is known before the task exists.
 */
const taskId = crypto.randomUUID()
const account = demoAccount.email

/**
 * Talks to the service synchronously, without going through the app. `Body` is only a cast, so a
 * response of another shape goes unnoticed here.
 */
const request = <Body = Record<string, unknown>>(method: string, path: string, body?: object) =>
  world.service.control!.requestAs({account, method, path, body}).body as Body
/**
 * Read anew on each call, because starting another run gives the task another run id.
 */
const runId = () => request<{agentRunId: string}>('GET', `/tasks/${taskId}`).agentRunId
const putRun = (status: string) =>
  world.service.control!.setTaskRun({account, runId: runId(), status})

/** Excludes tabs behind the open one: they stay mounted but are inert. */
const seen = (device: Page) => device.locator(':not([inert] *)')
/**
 * The default is evaluated on each call, so these helpers follow `page` when the last test assigns
 * a new one.
 */
const press = (name: string | RegExp, device = page) =>
  device.getByRole('button', {name}).and(seen(device)).click()
const see = (text: string | RegExp, device = page) =>
  device.getByText(text).and(seen(device)).first().waitFor()

async function findTask(device = page) {
  await device.getByRole('tab', {name: 'Задачи', exact: true}).click()
  await press('Открыть поиск задач', device)
  await device.getByTestId('tasks-search-input').fill(TITLE)
  // With a single hit left, a button such as «Назначить исполнителя» is no longer ambiguous.
  await device.getByRole('heading', {name: 'Сегодня: 1'}).and(seen(device)).waitFor()
}

test('an agent is created with an avatar and dictated instructions, and closing its form asks first', async () => {
  await page.getByRole('tab', {name: 'Задачи', exact: true}).click()
  await press('Агенты')
  await press('Создать агента')
  await press('Изменить')
  await press('Аватар 7 из 21')
  await page.getByLabel('Название').fill(AGENT)
  const instructions = page.getByLabel('Что делает этот агент?')
  await instructions.fill('Сначала самый удобный вариант.')

  // Leaving with unsaved input asks first. «Вернуться» stays in the form, and the check after the
  // dictation shows that the typed text was kept.
  await page.goBack()
  await press('Вернуться')

  world.service.control!.setSpeechScript({transcripts: ['Цены в лари'], answers: [[]]})
  await press('Добавить голосом')
  await press('Разрешить и начать запись')
  // Waits until the timer shows 00:02 to 00:09, so that the recording isn't finished right at its
  // start.
  await see(/00:0[2-9]/)
  await press('Завершить')
  await page.getByRole('button', {name: 'Добавить голосом'}).waitFor()
  equal(await instructions.inputValue(), 'Сначала самый удобный вариант.\nЦены в лари')

  await press('Создать агента')
  await see(AGENT)
  const agents = request<{id: string; name: string}[]>('GET', '/ai-agents')
  const agent = agents.find(({name}) => name === AGENT)
  request('PATCH', `/ai-agents/${agent!.id}`, {instructions: 'Написано на другом устройстве'})
  await press(`Открыть агента ${AGENT}`)
  await page.getByLabel('Название').waitFor()
  // The form first shows the listed agent, then the service's response.
  await world.settled()
  equal(await instructions.inputValue(), 'Написано на другом устройстве')

  // Saving sends all fields, so without the latest version it would undo this change.
  request('PATCH', `/ai-agents/${agent!.id}`, {instructions: 'Изменено ещё раз'})
  // Makes fetching the latest version fail. The app must then send nothing, which the instructions
  // read from the service below confirm.
  world.service.control!.intercept({method: 'GET', path: '/ai-agents', status: 503})
  await press('Сохранить изменения')
  await see('Не удалось сохранить изменения')
  equal(request('GET', `/ai-agents/${agent!.id}`).instructions, 'Изменено ещё раз')
  await page.goBack()
})

test("an agent's question is answered once although the response is lost, and the result is a note", async () => {
  request('PUT', `/tasks/${taskId}`, {title: TITLE, scheduledAt: new Date().toISOString()})
  await findTask()
  await press('Назначить исполнителя')
  await press(`Поручить агенту ${AGENT}`)
  await see('Агент поставлен в очередь')
  putRun('NEEDS_INPUT')
  await press(/^Нужно ваше уточнение/)
  await page.getByRole('radio', {name: 'Список шагов'}).click()

  const tablet = await world.openElsewhere('/')
  await signIn(tablet)
  await findTask(tablet)
  await press(/^Нужно ваше уточнение/, tablet)
  await tablet.getByLabel('Общий ответ', {exact: true}).fill('Только прямые рейсы')

  const {control} = world.service
  // Both devices now show the same question. With these events delivered, the tablet could learn
  // of the first answer and withdraw its form before sending its own, outdated one.
  control!.withholdEvents({event: 'TASK_RUN_UPDATED', times: 2})
  control!.intercept({path: '/task-runs/*/input', loses: 'reply'})
  await press('Отправить ответ')
  await page.getByRole('dialog').waitFor({state: 'detached'})
  await press('Отправить ответ', tablet)
  await see('Агент уже не ждёт этот ответ', tablet)
  await press('OK', tablet)
  await see('Задача взята в работу', tablet)

  putRun('COMPLETED')
  await press(/^Готово\. Открыть/)
  for (const device of [page, tablet]) await see('Задача выполнена', device)
  await press('Открыть результат')
  await see(`Результат: ${TITLE}`)
  const notes = request<{title: string}[]>('GET', '/notes')
  equal(notes.filter(({title}) => title === `Результат: ${TITLE}`).length, 1)
})

test('a run is canceled and another one started', async () => {
  const {assigneeAgentId} = request('GET', `/tasks/${taskId}`)
  // The previous run is completed, so the same agent is assigned again to get a run that can still
  // be canceled.
  request('PATCH', `/tasks/${taskId}`, {assigneeType: 'AGENT', assigneeId: assigneeAgentId})
  const firstRun = runId()
  page = await world.open(`/tasks?openTaskRunId=${firstRun}`)
  await press('Отменить выполнение')
  // «Отменить» is also part of «Отменить выполнение», so the search is limited to the
  // confirmation.
  await page.getByRole('alertdialog').getByRole('button', {name: 'Отменить'}).click()
  await see('Агент остановился.')
  await press('Запустить ещё раз')
  await page.getByRole('dialog').waitFor({state: 'detached'})
  await world.settled()
  notEqual(runId(), firstRun)
})
