import {deepEqual, equal, ok} from 'node:assert/strict'
import {randomUUID} from 'node:crypto'
import {after, before, test} from 'node:test'
import type {Page} from 'playwright-core'
import {closeAndAssertClean, signIn, signUp, startWorld, type World} from './world'

const newcomer = {email: 'olga@example.com', password: 'пароль-2026', name: 'Ольга'}

let world: World
let page: Page
before(async () => {
  world = await startWorld()
  // The test moves the browser's clock by hours, so tokens must not expire.
  world.service.control!.setAccessTokenLifetime({ms: 2 * 86_400_000})
  signUp(world, newcomer)
  page = await world.open('/')
  await signIn(page, newcomer)
  await page.clock.install({time: await instant('09:15')})
  await page.reload()
})
after(() => closeAndAssertClean(world))

const press = (name: string | RegExp) => page.getByRole('button', {name}).first().click()
const dialog = () => page.getByRole('dialog')
const heading = (name: string) => page.getByRole('heading', {name})

/** Returns a time in the browser's time zone, today or `days` later. */
const instant = (time: string, days = 0) =>
  page.evaluate(
    ([clock, later]) => {
      const [hours, minutes] = clock.split(':').map(Number)
      const day = new Date()
      day.setDate(day.getDate() + later)
      day.setHours(hours!, minutes, 0, 0)
      return day.toISOString()
    },
    [time, days] as const,
  )

/** Creates a record as another device would. */
function add(method: 'PUT' | 'POST', path: string, body: Record<string, unknown>) {
  const headers = {'x-timezone': 'Europe/Berlin'}
  const account = newcomer.email
  const {status} = world.service.control!.requestAs({account, method, path, body, headers})
  ok(status < 300)
}
const addTask = (task: Record<string, unknown>) =>
  add('PUT', `/tasks/${randomUUID()}`, {...task, updatedAt: null})
const addTimed = async (title: string, time: string, durationMinutes: number) =>
  addTask({title, scheduledAt: await instant(time), scheduledHasTime: true, durationMinutes})

/** Asserts that these texts are listed from top to bottom. */
async function order(...texts: string[]) {
  const places: number[] = []
  for (const text of texts) {
    const box = await page.getByText(text, {exact: true}).last().boundingBox()
    places.push(box!.y)
  }
  deepEqual(
    places,
    places.toSorted((a, b) => a - b),
  )
}

test('an empty day offers to add a task', async () => {
  await page.getByText('На сегодня ничего не запланировано').waitFor()
  await press('Добавить задачу')
  await dialog().getByLabel('Название задачи').fill('Полить цветы')
  await dialog().getByRole('button', {name: 'Создать', exact: true}).click()
  await dialog().waitFor({state: 'detached'})
  await heading('Без времени: 1').waitFor()
  await page.getByText('Сегодня пока нет задач и событий с точным временем.').waitFor()
})

test('items are sorted by time, and past ones are collapsed', async () => {
  await addTimed('Зарядка', '07:00', 15)
  await addTimed('Отчёт', '09:00', 60)
  await addTimed('Обед', '12:30', 30)
  addTask({title: 'Вернуть книги', deadline: await instant('12:00', -2)})
  await heading('Просрочено: 1').waitFor()
  await heading('По времени: 3').waitFor()
  await order('Сейчас', 'Отчёт', 'Обед', 'Без времени', 'Полить цветы', 'Вернуть книги')
  await page.getByText(/2 ч 30 мин$/).waitFor()
  await press('Показать прошедшие 1 пункт')
  await order('Ранее', 'Зарядка', 'Сейчас')

  await page.clock.fastForward('01:00:00')
  await order('Отчёт', 'Далее', 'Обед')
})

test('offline the day is shown and can be changed', async () => {
  await world.settled()
  await page.context().route(`${world.serviceOrigin}/**`, route => route.abort())
  await page.reload()
  await heading('Просрочено: 1').waitFor()
  await page.getByRole('checkbox', {name: /Вернуть книги/}).click()
  await heading('Просрочено: 1').waitFor({state: 'detached'})
  await page.context().unrouteAll()
  await page.reload()
  await heading('По времени: 3').waitFor()
  await world.settled()
  equal(await heading('Просрочено: 1').count(), 0)
})

test('an event gets only one note, even with a double click', async () => {
  add('POST', '/events', {
    title: 'Созвон с Мариной',
    type: 'event',
    date: await instant('00:00'),
    start: await instant('16:00'),
    end: await instant('17:00'),
  })
  const card = await page.getByRole('button', {name: /^Созвон с Мариной/}).boundingBox()
  const y = card!.y + card!.height / 2
  await page.mouse.move(card!.x + card!.width - 20, y)
  await page.mouse.down()
  await page.mouse.move(20, y, {steps: 10})
  await page.mouse.up()
  await page.getByRole('button', {name: 'Заметка'}).dblclick()
  await page.waitForURL('**/notes**')
  await world.settled()
  const saved = world.service.control!.requests({method: 'PUT', path: '/notes/*'})
  equal(new Set(saved.map(({path}) => path)).size, 1)
  await page.goto(world.appOrigin)
  await heading('По времени: 4').waitFor()
})

test('a plan that could not be deleted is kept, with an error', async () => {
  const date = (await instant('12:00')).slice(0, 10)
  add('POST', '/ai-plan', {date, headline: 'Спокойный день', tasks: {primaryTasks: []}})
  await page.reload()
  const card = page.getByRole('button', {name: /^План дня/})
  const remove = dialog().getByRole('button', {name: 'Удалить план'})
  world.service.control!.intercept({method: 'DELETE', path: '/ai-plan/*', status: 503})
  await card.click()
  await remove.click()
  await page.getByText('Не удалось удалить план').waitFor()
  await page.getByRole('button', {name: 'OK'}).click()
  await page.keyboard.press('Escape')
  await dialog().waitFor({state: 'detached'})
  await card.click()
  await remove.click()
  await card.waitFor({state: 'detached'})
})

test('at midnight an open app switches to the new day', async () => {
  addTask({title: 'Завтрашнее', scheduledAt: await instant('00:00', 1)})
  await press('Предстоящее')
  await page.getByText('Завтрашнее').waitFor()
  await press('Сегодня')
  await heading('По времени: 4').waitFor()
  const asked = world.service.control!.requests({path: '/workspaces/overview/today'}).length
  await page.clock.fastForward('14:00:00')
  await heading('Просрочено: 4').waitFor()
  await heading('Без времени: 1').waitFor()
  await page.getByText('Завтрашнее').waitFor()
  await world.settled()
  ok(world.service.control!.requests({path: '/workspaces/overview/today'}).length > asked)
})
