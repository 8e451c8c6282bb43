/*
 * Checks the app as a whole: a complete translation after a change of language, a deep link that
 * survives a restart, a start without fonts, and a crash that shows its cause. Each test opens its
 * own page in one shared world, but the order matters: the first signs in and switches to English,
 * and the last looks for a tab by its English name.
 */
import {deepEqual, equal} from 'node:assert/strict'
import {after, before, test} from 'node:test'
import type {Page} from 'playwright-core'
import {closeAndAssertClean, signIn, startWorld, type World} from './world'

let world: World
before(async () => {
  world = await startWorld()
})
after(() => closeAndAssertClean(world))

const tabs = (page: Page) => page.getByTestId('tab-grid').getByRole('tab')

/** Returns all visible and accessible texts, including those of inactive tabs. */
const allTexts = (page: Page): Promise<string[]> =>
  page.evaluate(() =>
    [...document.querySelectorAll('#root, #root *, body > div *')].flatMap(element => [
      ...['aria-label', 'placeholder'].map(name => element.getAttribute(name) ?? ''),
      ...[...element.childNodes].map(node => (node.nodeType === 3 ? (node.textContent ?? '') : '')),
    ]),
  )

/**
 * Russian names of days and months in every form. They follow the device's locale, not the app's
 * language.
 */
const calendarWords = new Set(
  Array.from({length: 12}, (_, month) => new Date(2024, month, 1 + month))
    .flatMap(date =>
      (['long', 'short'] as const).flatMap(form => [
        date.toLocaleDateString('ru', {month: form}),
        date.toLocaleDateString('ru', {month: form, day: 'numeric', weekday: form}),
      ]),
    )
    .flatMap(text => text.toLowerCase().match(/[а-яё]+/g) ?? []),
)

/**
 * Ignores runs shorter than three letters and calendar words: «6 июня» yields only `июня`, which
 * is in the set, so it doesn't count, while «Задачи: 6 июня» does because of `задачи`.
 */
const isRussian = (text: string) =>
  (text.toLowerCase().match(/[а-яё]{3,}/g) ?? []).some(word => !calendarWords.has(word))

test('changing the language translates every text on every tab', async () => {
  const page = await world.open('/')
  const replies: Promise<string>[] = []
  page.on('response', response => {
    // A body that can't be read counts as empty, because one rejected promise would fail the
    // `Promise.all` below.
    if (response.url().startsWith(world.serviceOrigin))
      replies.push(response.text().catch(() => ''))
  })
  await signIn(page)
  // Opening each tab mounts it, so its texts are in the document when they are compared.
  for (const tab of await tabs(page).all()) {
    await tab.click()
    await page.waitForTimeout(300)
  }
  await page.getByRole('button', {name: 'Открыть настройки'}).click()
  await page.getByText('Язык приложения').first().click()
  await page.getByText('English', {exact: true}).waitFor()
  const before = new Set(await allTexts(page))

  await page.getByText('English', {exact: true}).click()
  await tabs(page).filter({hasText: 'Tasks'}).waitFor({state: 'attached'})
  // Ignore user content, which comes from the service, and dates, which follow the device's locale.
  const data = (await Promise.all(replies)).join()
  // Looks for whole JSON strings, quotes included, so a text that is merely part of a longer user
  // text isn't excused. For a label with several parts it is enough if the part before the first
  // comma is such a string.
  const isOwn = (text: string) =>
    data.includes(`"${text}"`) || data.includes(`"${text.split(', ')[0]}"`)
  const today = new Intl.DateTimeFormat('ru', {weekday: 'long', timeZone: 'Europe/Berlin'}).format()
  // A text is left over only if it was there before the change and still is, word for word.
  const left = (await allTexts(page)).filter(
    text =>
      before.has(text) &&
      isRussian(text) &&
      text !== 'Русский' &&
      !isOwn(text) &&
      !text.toLowerCase().startsWith(today),
  )
  deepEqual(left, [])
})

test('a deep link is kept while the session and the store are restored', async () => {
  await world.settled()
  await world.restart()
  const page = await world.open('/calendar')
  await tabs(page).first().waitFor()
  // Gives a late redirect time to happen; without the pause the check could pass too early.
  await page.waitForTimeout(500)
  equal(new URL(page.url()).pathname, '/calendar')
  equal(await tabs(page).nth(3).getAttribute('aria-selected'), 'true')
})

test('the app starts without its fonts, and a crash shows its cause', async () => {
  const page = await world.open('/')
  await page.route(/Rubik|Caveat|Plush/, route => route.abort())
  await page.reload()
  await tabs(page).first().waitFor()
  await world.settled()

  // Breaks the calendar on the press itself, because an earlier rerender would crash too soon.
  await page.evaluate(() => {
    const breakCalendar = () => {
      // `format` is a getter on the prototype, so with this replacement even reading it throws,
      // also on formatters that already exist.
      Object.defineProperty(Intl.DateTimeFormat.prototype, 'format', {
        get() {
          throw new Error('No calendar here')
        },
      })
    }
    // Capturing on the window runs this before the handlers of the pressed element.
    addEventListener('pointerdown', breakCalendar, {capture: true, once: true})
  })
  await tabs(page).filter({hasText: 'Tasks'}).click()
  await page.getByRole('heading', {name: 'Tandeo failed to start'}).waitFor()
  await page.getByText('No calendar here', {exact: true}).waitFor()
})
