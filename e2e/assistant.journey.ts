/*
 * Exercises the assistant's chat, the project reviews and the AI switch on one page shared by all
 * tests. Chat responses advance while a test ticks the service's clock, so a test can stop one
 * midway, cut the connection and inspect what the service has stored. The order matters: the
 * second test continues the chat started by the first, and a later one expects the title of an
 * earlier question to disappear from the chat list.
 */
import {deepEqual, equal} from 'node:assert/strict'
import {after, before, test} from 'node:test'
import type {Page} from 'playwright-core'
import {demoAccount} from '../service/demo'
import {closeAndAssertClean, signIn, startWorld, until, type World} from './world'

let world: World
let page: Page
before(async () => {
  world = await startWorld()
  page = await world.open('/')
  await signIn(page)
  await page.getByRole('tab', {name: 'ИИ', exact: true}).click()
})
after(() => closeAndAssertClean(world))

const control = () => world.service.control!
/** Excludes tabs behind the open one, which are inert, and live regions. */
const seen = (text: string | RegExp) =>
  page.getByText(text).and(page.locator(':not([inert] *, body > [aria-live])'))
const see = (text: string | RegExp) => seen(text).last().waitFor()
const press = (name: string | RegExp) => page.getByRole('button', {name}).last().click()
const field = () => page.getByLabel('Спроси о своей работе…')

async function send(text: string) {
  await field().fill(text)
  await press('Отправить')
}
async function startNew() {
  await press('Меню чата')
  await press('Новый чат')
}

/** The assistant's response continues only when the service's clock ticks. */
const tickUntil = (isReached: () => boolean | Promise<boolean>) =>
  until(() => {
    // Each poll ticks once before it checks, so the response moves on only until the condition is
    // met.
    world.service.tick()
    return isReached()
  })
/** The last line of every response. */
const SAMPLE = /^Это пример ответа/
/**
 * `answers` is the number of finished responses in the whole open chat, not of new ones: after the
 * third question it must be 3.
 */
const waitForResponses = (answers = 1) =>
  tickUntil(
    async () =>
      (await seen(SAMPLE).count()) === answers && (await seen('Ассистент отвечает').count()) === 0,
  )

interface Session {
  id: string
  title: string
}
const read = <Body>(path: string) =>
  control().requestAs({account: demoAccount.email, method: 'GET', path}).body as Body
const titles = () => read<{items: Session[]}>('/ai-chat').items.map(({title}) => title)
/** Returns the roles of the newest chat's messages as stored by the service. */
function storedRoles() {
  const [newest] = read<{items: Session[]}>('/ai-chat').items
  return read<{role: string}[]>(`/ai-chat/${newest!.id}/messages`).map(({role}) => role)
}

test("a question about a project is answered with that project's data", async () => {
  await press('Открыть чат с ассистентом')
  await startNew()
  await press('Область: Вся работа')
  await page.getByRole('radio', {name: 'Новая кухня'}).click()
  await send('Что дальше?')
  await waitForResponses()
  await see('Выбрать затирку для фартука')
  // This task lies outside the chosen project, so the answer must not name it.
  equal(await seen('Продлить абонемент в бассейн').count(), 0)
  equal(await field().inputValue(), '')
})

test('a response interrupted by a lost connection is completed, and the next question is sent', async () => {
  const begun = /^Сейчас идёт этап/
  await send('А ещё?')
  // The first answer already contains this line, so a second match means that the new response has
  // begun.
  await tickUntil(async () => (await seen(begun).count()) === 2)
  // Going offline first keeps the app from reconnecting as soon as its connection is dropped.
  await world.setOffline(true)
  control().dropConnections()
  // The response ends while the device is offline.
  await tickUntil(() => storedRoles().length === 4)
  equal(await seen(SAMPLE).count(), 1)
  await world.setOffline(false)
  await waitForResponses(2)
  // Still two, so the partial response was completed and not shown a second time.
  equal(await seen(begun).count(), 2)

  await send('И это всё?')
  await waitForResponses(3)
  deepEqual(storedRoles(), ['user', 'assistant', 'user', 'assistant', 'user', 'assistant'])
})

test('a question without a confirmation stays in the field, and retrying it asks only once', async () => {
  const question = 'Что просрочено?'
  await startNew()
  // Only the confirmation is withheld: the service still stores the question, as the title of the
  // new chat shows.
  control().interceptEmits({event: 'ai:chat:send', isWithheld: true})
  await send(question)
  await tickUntil(() => titles()[0] === question)
  control().dropConnections()
  await see('Подключение к серверу прервалось. Повторите запрос.')
  equal(await field().inputValue(), question)
  await tickUntil(async () => {
    // Fails until the connection is restored.
    const again = page.getByRole('button', {name: 'Отправить', disabled: false})
    // A click that doesn't succeed within 500 ms is ignored, and the next poll tries again until
    // the field is empty.
    await again.click({timeout: 500}).catch(() => {})
    return (await field().inputValue()) === ''
  })
  await waitForResponses()
  deepEqual(storedRoles(), ['user', 'assistant'])
})

test('an old chat is found and continued, and a deleted one is gone', async () => {
  await press('История чатов')
  await page.getByLabel('Найти чат').fill('среду')
  // Once this chat has left the list, the search has taken effect.
  await page.getByRole('button', {name: 'Что просрочено?'}).waitFor({state: 'detached'})
  await press(/^Разгрузить среду/)
  await see('В среду слишком много всего. Что можно сдвинуть?')
  await send('А сегодня?')
  await waitForResponses()
  equal(titles()[0], 'Разгрузить среду')

  await press('Меню чата')
  await press('Удалить чат')
  await see(/^Ассистент видит задачи/)
  equal(titles().includes('Разгрузить среду'), false)
})

test('the summary of all projects and the review of one are generated', async () => {
  await press('Назад')
  await press('Собрать')
  await see(/Это пример сводки/)
  await press('Открыть проект Новая кухня')
  await press('Обновить разбор проекта')
  await see(/^Открытых задач: .* Это пример/)
  await press('Все проекты')
  await see('AI Project Manager')
})

test('a project review that failed to load is loaded after reconnecting', async () => {
  control().intercept({path: '/pm/portfolio/state', status: 503, times: 9})
  await page.reload()
  await see('Не удалось получить разбор')
  control().reset()
  // Dropping the connections makes the app reconnect, which must load the review without any
  // click.
  control().dropConnections()
  await see('Фаза 2 из 3 · Стены и проводка')
})

test('with AI turned off, no AI requests are sent', async () => {
  await press('Открыть настройки')
  await press(/^Данные и AI/)
  await page.getByRole('switch', {name: 'AI-функции'}).click()
  await page.keyboard.press('Escape')
  await see('AI-функции выключены')
  // Forgets what was sent while AI was still on, so that only requests from here on count.
  control().forgetRequests()
  await page.reload()
  await see('AI-функции выключены')
  await world.settled()
  // Keeps paths that start with `/ai` or `/pm` as a whole word, such as `/ai-chat`, and those with
  // `/pm/` further inside.
  const asked = control()
    .requests()
    .map(({path}) => path)
    // The applied day plan is loaded with the tasks if a slow connection delays the snapshot.
    .filter(path => path !== '/ai-plan' && /^\/(ai|pm)\b|\/pm\//.test(path))
  deepEqual(asked, [])

  await press('Включить AI')
  // The button in the confirmation has the same name as the one that opened it, hence the limit to
  // the dialog.
  await page.getByRole('dialog').getByRole('button', {name: 'Включить AI'}).click()
  await see('AI Project Manager')
})
