/*
 * Walks through the app with the keyboard and checks two rules: focusable controls have an
 * accessible name, and closing something puts the focus back in a sensible place. The tests share
 * one page and must run in order: the first signs in, and the later ones start from the screen
 * that the previous one left, so a dialog left open would disturb them. The last test switches the
 * language to English, after which the Russian names used above it no longer match.
 */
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

/** Returns the focusable elements that have no accessible name. */
async function findUnnamedControls(): Promise<string[]> {
  // The browser computes the names itself, so aria-label, a linked label and plain text content
  // all count. Only Chromium-based browsers offer such a session.
  const browser = await page.context().newCDPSession(page)
  const {nodes} = await browser.send('Accessibility.getFullAXTree')
  const found: string[] = []
  for (const {ignored, role, name, properties, backendDOMNodeId} of nodes) {
    // Inside this callback `name` and `value` belong to the property, not to the node, and `value`
    // is itself an object that holds the actual value.
    const isFocusable = properties?.some(({name, value}) => name === 'focusable' && value.value)
    if (ignored || !isFocusable || name?.value || backendDOMNodeId === undefined) continue
    const {node} = await browser.send('DOM.describeNode', {backendNodeId: backendDOMNodeId})
    // The protocol returns attributes as one flat list of names and values, so a div with
    // tabindex="-1" becomes `div tabindex -1`. The pattern below therefore has a space where HTML
    // has an equals sign.
    const html = [node.localName, ...(node.attributes ?? [])].join(' ')
    // Skip elements that can only be focused by the app, and the focus traps of dialogs.
    const isIgnored = /tabindex -1|role presentation/.test(html)
    if (!isIgnored) found.push(`${role?.value} <${html}>`)
  }
  await browser.detach()
  return found
}

/**
 * Limited to the tab bar because pages contain tabs of their own, such as the one that shows the
 * trash.
 */
const openTab = (name: string) =>
  page.getByTestId('tab-grid').getByRole('tab', {name}).press('Space')
/**
 * Matches only while the control itself has the focus, so waiting for it waits for the focus to
 * arrive, and waiting for `detached` waits for it to leave.
 */
const focused = (control: Locator) => control.and(page.locator(':focus'))
const button = (name: string | RegExp) => page.getByRole('button', {name}).first()

test('with only the keyboard the user opens the terms, fails to sign in and succeeds on the second try', async () => {
  const terms = page.getByRole('link', {name: 'Условия использования'})
  // Starts listening before the key press; otherwise the new page could open unnoticed.
  const [opened] = await Promise.all([page.context().waitForEvent('page'), terms.press('Enter')])
  await opened.close()
  await page.getByRole('switch').press('Space')
  await button('Войти по почте').press('Enter')
  await page.keyboard.press('Tab')
  await focused(page.getByLabel('Email')).waitFor()
  await page.keyboard.type(demoAccount.email)
  await page.keyboard.press('Tab')
  await page.keyboard.type('не тот пароль 1')
  // Without `exact` the name would also match «Войти по почте».
  await page.getByRole('button', {name: 'Войти', exact: true}).press('Enter')
  await page.getByText('Не удалось войти. Проверьте почту и пароль.').waitFor()
  // The focus stays on a control, although the button was disabled meanwhile.
  await page.locator('body *:focus').waitFor()
  await page.locator('input[type="password"]').fill(demoAccount.password)
  await page.keyboard.press('Enter')
  await page.getByTestId('tab-grid').waitFor()
})

const openers: [tab: string, control: string | RegExp][] = [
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

for (const [tab, name] of openers) {
  test(`${tab}, ${name}: every control has an accessible name, and closing restores the focus`, async () => {
    await openTab(tab)
    const opener = button(name)
    await opener.waitFor()
    deepEqual(await findUnnamedControls(), [])
    await opener.press('Enter')
    // Tab must not be pressed while the opener still has the focus, or it would just move on
    // within the page behind.
    await focused(opener).waitFor({state: 'detached'})
    await page.keyboard.press('Tab')
    await page.locator('body *:focus').waitFor()
    deepEqual(await findUnnamedControls(), [])
    await page.keyboard.press('Escape')
    await focused(opener).waitFor()
  })
}

test("Shift+Tab on a dialog's first element moves to its last", async () => {
  await openTab('Задачи')
  const opener = button(/^Назначить исполнителя/)
  await opener.press('Enter')
  await focused(opener).waitFor({state: 'detached'})
  await page.keyboard.press('Shift+Tab')
  await focused(page.getByRole('dialog').getByRole('button').last()).waitFor()
  await page.keyboard.press('Escape')
})

test('closing a page restores the focus to the button that opened it', async () => {
  const opener = button('Открыть активность и корзину')
  await opener.press('Enter')
  await page.getByRole('tab', {name: 'Показать корзину'}).press('Space')
  await button('Вернуться назад').press('Enter')
  await focused(opener).waitFor()
})

test('closing a note that was opened from another tab moves the focus to the title of the notes', async () => {
  await openTab('Задачи')
  await button(/^Готово\. Открыть ход/).press('Enter')
  await button('Открыть результат').press('Enter')
  await page.getByRole('dialog', {name: /^Результат: /}).waitFor()
  // The button that opened the note is on another tab, so the focus can't simply return to it.
  await page.keyboard.press('Escape')
  await focused(page.getByRole('heading', {name: 'Заметки'})).waitFor()
})

test('a settings row receives the focus again after its label has changed', async () => {
  await button('Открыть настройки').press('Enter')
  await button(/^Язык приложения/).press('Enter')
  await page.getByRole('radio', {name: 'English'}).press('Space')
  // Once the group has its English name the language has changed, so the row is then looked up by
  // its new label.
  await page.getByRole('radiogroup', {name: 'App language'}).waitFor()
  await page.keyboard.press('Escape')
  await focused(button(/^App language/)).waitFor()
  deepEqual(await findUnnamedControls(), [])
})
