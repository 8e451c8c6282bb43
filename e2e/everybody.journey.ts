/*
 * Checks that the app can be used by keyboard and screen reader. For each place in the table it
 * generates a test that opens a tab, activates a control, looks for unnamed focusable elements
 * before and after, and expects Escape to return the focus. The tests share one page, so each must
 * leave its window closed for the next.
 */
import {deepEqual} from 'node:assert/strict'
import {after, before, test} from 'node:test'
import type {Locator, Page} from 'playwright-core'
import {finish, signIn, startWorld, type World} from './world'

let world: World
let page: Page
before(async () => {
  world = await startWorld()
  page = await world.open('/')
  await signIn(page)
})
after(() => finish(world))

/** What a screen reader can't call by a name, of all that the keyboard reaches. */
async function findNameless(): Promise<string[]> {
  const browser = await page.context().newCDPSession(page)
  const {nodes} = await browser.send('Accessibility.getFullAXTree')
  const found: string[] = []
  for (const {ignored, role, name, properties, backendDOMNodeId} of nodes) {
    const isFocusable = properties?.some(({name, value}) => name === 'focusable' && value.value)
    // A node is reported only if it is exposed, focusable, unnamed and backed by a DOM node, which
    // the next call needs for its description.
    if (ignored || !isFocusable || name?.value || backendDOMNodeId === undefined) continue
    const {node} = await browser.send('DOM.describeNode', {backendNodeId: backendDOMNodeId})
    // The protocol returns attributes as a flat list of names and values. Joined with spaces,
    // `tabindex="-1"` becomes `tabindex -1`, the form that the pattern below expects.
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
    const opener = page.getByRole('button', {name}).first()
    await opener.waitFor()
    deepEqual(await findNameless(), [])
    await opener.press('Enter')
    // Waits for the focus to leave the opener, not for the opener to disappear. Otherwise the
    // final check could pass without anything having opened.
    await focused(opener).waitFor({state: 'detached'})
    await page.keyboard.press('Tab')
    // The selector leaves out `body` itself, which holds the focus when nothing else does.
    await page.locator('body *:focus').waitFor()
    deepEqual(await findNameless(), [])
    await page.keyboard.press('Escape')
    await focused(opener).waitFor()
  })
}
