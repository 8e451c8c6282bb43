/*
 * Drives the project screens in a browser and compares the outcome with what the service has
 * stored. The tests run in order and build on each other: the project "Сад" is created in the
 * second, renamed in the third, reopened in the fourth and deleted in the last. Connection
 * failures, lost replies and remote changes are caused through the world's controls, while a
 * second page plays another device of the same account.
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
  await openTab(page)
})
after(() => closeAndAssertClean(world))

interface Project {
  id: string
  name: string
  phases: {status: string}[]
}

const request = <Body>(path: string) =>
  world.service.control!.requestAs({account: demoAccount.email, method: 'GET', path}).body as Body
/**
 * Returns a list rather than the first match, so that a test can also detect duplicates.
 */
const findProjects = (name: string) =>
  request<Project[]>('/workspaces').filter(project => project.name === name)
/**
 * Goes by the project's ID, so items of other projects or of none are left out.
 */
const titlesIn = (kind: string, projectId: string) =>
  request<{title: string; workspaceId: string | null}[]>(`/${kind}`)
    .filter(({workspaceId}) => workspaceId === projectId)
    .map(({title}) => title)

/** Excludes tabs behind the open one: they stay mounted but are inert. */
const seen = (device: Page) => device.locator(':not([inert] *)')
const openTab = (device: Page) => device.getByRole('tab', {name: 'Проекты', exact: true}).click()
/** Matches the end of the name, because an icon may precede the text. */
const press = (name: string, device = page) =>
  device
    .getByRole('button', {name: new RegExp(`${name}$`)})
    .and(seen(device))
    .last()
    .click()
const see = (text: string | RegExp, device = page) =>
  device.getByText(text).and(seen(device)).last().waitFor()

test('a sentence becomes exactly one project, even if the response to its creation is lost', async () => {
  await press('Создать проект')
  await page.getByLabel('Что вы хотите создать?').fill('построить лодку')
  await press('Создать проект')
  await page.getByRole('radio', {name: 'Месяц', exact: true}).click()
  // Makes the first request for a plan fail, to show that the form comes back with its answers.
  world.service.control!.intercept({
    path: '/ai/workspaces/create',
    status: 502,
    page: 'Bad gateway',
  })
  await press('Продолжить')
  // The answers are kept after a failure.
  await press('Ещё раз')
  // Requiring the radio button to be checked proves that the answer survived, not just that the
  // question is shown again.
  await page.getByRole('radio', {name: 'Месяц', exact: true, checked: true}).waitFor()
  await press('Продолжить')
  await see('Пример плана')
  await press('Удалить событие')
  await see('Событий нет.')
  // The service handles the confirmation but its reply doesn't arrive. If the app then repeated
  // the creation as a new one, `others` below would not be empty.
  world.service.control!.intercept({path: '/ai/workspaces/create/confirm', loses: 'reply'})
  await press('Создать проект')
  await see('Построить лодку')
  await see('Мои проекты')

  const [project, ...others] = findProjects('Построить лодку')
  deepEqual(others, [])
  // The three tasks come from the plan. There are no events, because the one in the preview was
  // deleted before confirming.
  equal(titlesIn('tasks', project!.id).length, 3)
  deepEqual(titlesIn('events', project!.id), [])
})

test('a project created offline stays open while it is sent to the service', async () => {
  await press('Создать проект')
  await press('Создать без ИИ')
  await page.getByLabel('Название проекта').fill('Сад')
  await press('Добавить этап')
  await page.getByLabel('Название этапа').fill('Грядки')
  await press('Сохранить')
  await press('Добавить задачу')
  await page.getByPlaceholder('Название задачи').and(seen(page)).fill('Купить семена')
  await press('Создать')
  await see('Купить семена')
  await world.setOffline(true)
  // The project is saved and opened while offline, so what is shown here can't depend on an answer
  // from the service.
  await press('Создать проект')
  await page.getByRole('button', {name: /^Сад/}).click()
  await see('Грядки')
  await world.setOffline(false)
  // Waits for the project to reach the service and keeps the stored version, whose ID is needed to
  // find its tasks.
  const garden = await until(() => findProjects('Сад')[0])
  await until(() => titlesIn('tasks', garden.id).includes('Купить семена'))
  await see('Грядки')
})

test('a rename on one device and a completed phase on another are both kept', async () => {
  const tablet = await world.openElsewhere('/')
  await signIn(tablet)
  await openTab(tablet)
  await tablet.getByRole('button', {name: /^Сад/}).click()
  // The form is opened before the tablet completes the phase and saved afterwards. It therefore
  // starts from outdated phases, and saving must not write those back over the completed one.
  await press('Действия с проектом')
  await press('Изменить')
  await page.getByLabel('Название проекта').fill('Сад и огород')

  await press('Активный этап: Грядки', tablet)
  await press('Завершить этап', tablet)
  await see('Завершён', tablet)
  await world.settled()

  await press('Сохранить')
  await see('Сад и огород', tablet)
  await see('Завершён')
  // Reads the stored project, because both screens could look right while the service had lost one
  // of the changes.
  equal(findProjects('Сад и огород')[0]?.phases[0]?.status, 'done')
})

test('the back key returns from a project to the project list', async () => {
  // The form handles Escape until it has closed.
  await page.getByRole('dialog').waitFor({state: 'hidden'})
  await page.keyboard.press('Escape')
  await see('Мои проекты')
  await page.getByRole('button', {name: /^Сад и огород/}).waitFor()
})

test('a phase being typed is kept when the project is deleted remotely', async () => {
  await page.getByRole('button', {name: /^Сад и огород/}).click()
  await press('Добавить этап')
  const name = page.getByLabel('Название', {exact: true})
  await name.fill('Теплица')
  // Deleting through the service leaves the page to learn of it remotely, while the phase form is
  // still open.
  const {id} = findProjects('Сад и огород')[0]!
  const path = `/workspaces/${id}`
  world.service.control!.requestAs({account: demoAccount.email, method: 'DELETE', path})
  await see('Проект больше недоступен')
  await press('OK')
  await press('Добавить в план')
  await see('Не удалось добавить этап')
  await press('OK')
  // The failed attempt to add the phase must leave the typed name in the field.
  equal(await name.inputValue(), 'Теплица')

  await press('Закрыть этап')
  await press('Не сохранять')
  await see('Мои проекты')
})
