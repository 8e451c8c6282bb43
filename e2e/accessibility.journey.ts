import {deepEqual} from 'node:assert/strict'
import {after, before, test} from 'node:test'
import type {Locator, Page} from 'playwright-core'
import {demoAccount} from '../service/demo'
import {closeAndAssertClean, startWorld, type World} from './world'

let world: World
let page: Page
before(async () => {
  world = await startWorld()
  page = await world.open('/')
})
after(() => closeAndAssertClean(world))

/** What a screen reader can't call by a name, of all that the keyboard reaches. */
async function findNameless(): Promise<string[]> {
  const browser = await page.context().newCDPSession(page)
  const {nodes} = await browser.send('Accessibility.getFullAXTree')
  const found: string[] = []
  for (const {ignored, role, name, properties, backendDOMNodeId} of nodes) {
    const isFocusable = properties?.some(({name, value}) => name === 'focusable' && value.value)
    if (ignored || !isFocusable || name?.value || backendDOMNodeId === undefined) continue
    const {node} = await browser.send('DOM.describeNode', {backendNodeId: backendDOMNodeId})
    const html = [node.localName, ...(node.attributes ?? [])].join(' ')
    // Some take the focus only from the app, and others send it round in a window.
    const isPassed = /tabindex -1|role presentation/.test(html)
    if (!isPassed) found.push(`${role?.value} <${html}>`)
  }
  await browser.detach()
  return found
}

const openTab = (name: string) =>
  page.getByTestId('tab-grid').getByRole('tab', {name}).press('Space')
const focused = (control: Locator) => control.and(page.locator(':focus'))
const button = (name: string | RegExp) => page.getByRole('button', {name}).first()

test('somebody without a mouse reads the terms and signs in, at the second try', async () => {
  const terms = page.getByRole('link', {name: 'Условия использования'})
  const [opened] = await Promise.all([page.context().waitForEvent('page'), terms.press('Enter')])
  await opened.close()
  await page.getByRole('switch').press('Space')
  await button('Войти по почте').press('Enter')
  await page.keyboard.press('Tab')
  await focused(page.getByLabel('Email')).waitFor()
  await page.keyboard.type(demoAccount.email)
  await page.keyboard.press('Tab')
  await page.keyboard.type('не тот пароль 1')
  await page.getByRole('button', {name: 'Войти', exact: true}).press('Enter')
  await page.getByText('Не удалось войти. Проверьте почту и пароль.').waitFor()
  // Not at the page's start, though the button rested meanwhile.
  await page.locator('body *:focus').waitFor()
  await page.locator('input[type="password"]').fill(demoAccount.password)
  await page.keyboard.press('Enter')
  await page.getByTestId('tab-grid').waitFor()
})

const places: [tab: string, control: string | RegExp][] = [
  ['Сегодня', /^Уведомления/],
  ['Сегодня', 'Открыть настройки'],
  ['Сегодня', 'План дня'],
  ['Сегодня', 'AI-ассистент'],
  ['Сегодня', 'Создать'],
  ['Задачи', 'Фильтры'],
  ['Задачи', 'Сортировка'],
  ['Задачи', 'Агенты'],
  ['Задачи', /^Открыть задачу/],
  ['Задачи', /^Выбрать дату задачи/],
  ['Задачи', /^Назначить исполнителя/],
  ['Календарь', /^Выбрать дату/],
  ['Календарь', 'Ссылки для записи'],
  ['Календарь', 'Фильтры'],
  ['Заметки', 'Сортировка'],
  ['Заметки', /^Открыть заметку/],
  ['Проекты', 'Создать проект'],
  ['Проекты', 'Новая кухня'],
  ['ИИ', 'Открыть проект Новая кухня'],
  ['ИИ', 'Открыть чат с ассистентом'],
]

for (const [tab, name] of places) {
  test(`${tab}, ${name}: all has its name, and the keyboard finds its way back`, async () => {
    await openTab(tab)
    const opener = button(name)
    await opener.waitFor()
    deepEqual(await findNameless(), [])
    await opener.press('Enter')
    await focused(opener).waitFor({state: 'detached'})
    await page.keyboard.press('Tab')
    await page.locator('body *:focus').waitFor()
    deepEqual(await findNameless(), [])
    await page.keyboard.press('Escape')
    await focused(opener).waitFor()
  })
}

test('one step back from its start leads to a window’s last control', async () => {
  await openTab('Задачи')
  const opener = button(/^Назначить исполнителя/)
  await opener.press('Enter')
  await focused(opener).waitFor({state: 'detached'})
  await page.keyboard.press('Shift+Tab')
  await focused(page.getByRole('dialog').getByRole('button').last()).waitFor()
  await page.keyboard.press('Escape')
})

test('a page gives the keyboard back to the button that opened it', async () => {
  const opener = button('Открыть активность и корзину')
  await opener.press('Enter')
  await page.getByRole('tab', {name: 'Показать корзину'}).press('Space')
  await button('Вернуться назад').press('Enter')
  await focused(opener).waitFor()
})

test('a setting is found again when its row tells of the new choice', async () => {
  await button('Открыть настройки').press('Enter')
  await button(/^Язык приложения/).press('Enter')
  await page.getByRole('radio', {name: 'English'}).press('Space')
  await page.getByRole('radiogroup', {name: 'App language'}).waitFor()
  await page.keyboard.press('Escape')
  await focused(button(/^App language/)).waitFor()
  deepEqual(await findNameless(), [])
})
