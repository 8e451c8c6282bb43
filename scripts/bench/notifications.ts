/** Measures dropped frames while scrolling a thousand notifications and activity entries, in Chromium. */
import type {Page} from 'playwright-core'
import {signIn, startWorld, type World} from '../../e2e/world'
import {demoAccount} from '../../service/demo'
import {reportScrolling} from './longestFrame'

const ENTRIES = 1000
const account = demoAccount.email
const types = ['reminder', 'overdue', 'ai', 'upcoming', 'conflict', 'system']

function fill({service}: World) {
  for (let i = 0; i < ENTRIES; i++) {
    service.control!.notify({
      account,
      type: types[i % types.length]!,
      title: `Уведомление ${i}`,
      message: 'Отправить смету на монтаж и договориться о дне, когда приедет мастер',
    })
    service.control!.requestAs({
      account,
      method: 'PUT',
      path: `/tasks/00000000-0000-4000-8000-${String(i).padStart(12, '0')}`,
      body: {title: `Задача ${i}`, updatedAt: null},
    })
  }
}

/** Scrolls down until no more pages are loaded, then back to the top. */
async function loadAll(page: Page, path: string, world: World) {
  const {width, height} = page.viewportSize()!
  await page.mouse.move(width / 2, height / 2)
  const countRequests = () => world.service.control!.requests({method: 'GET', path}).length
  for (let before = -1; before !== countRequests();) {
    before = countRequests()
    for (let turn = 0; turn < 5; turn++) {
      await page.mouse.wheel(0, 100_000)
      await page.waitForTimeout(150)
    }
  }
  await page.mouse.wheel(0, -10_000_000)
  await page.waitForTimeout(500)
}

export async function bench() {
  const world = await startWorld()
  try {
    fill(world)
    const page = await world.open('/')
    await signIn(page)
    await page.getByRole('button', {name: /^Уведомления/}).click()
    await page.getByRole('button', {name: /^Открыть центр уведомлений/}).click()
    await page.getByRole('tab', {name: 'Все', exact: true}).waitFor()
    await world.settled()
    await loadAll(page, '/notifications', world)
    await reportScrolling(page, `Notifications with ${ENTRIES} entries`)

    await page.goto(`${world.appOrigin}/activity`)
    await page.getByText('Задача 999').waitFor()
    await loadAll(page, '/activity', world)
    await reportScrolling(page, `Activity with ${ENTRIES} entries`)
  } finally {
    await world.close()
  }
}
