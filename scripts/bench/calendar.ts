/**
 * Measures how long switching months takes in a full calendar, compared with FullCalendar and the same
 * events.
 */
import {join} from 'node:path'
import type {Page} from 'playwright-core'
import {signIn, startWorld, type World} from '../../e2e/world'
import {demoAccount} from '../../service/demo'
import {root} from '../command'
import {CPU_THROTTLING_RATE} from './cpuThrottlingRate'
import {measureInteractionLatency} from './measureInteractionLatency'
import {median} from './median'

const EVENTS = 1500
/** One occurrence a day, half a year back and ahead: 7,000 occurrences. */
const DAILY_SERIES = 19
const STEPS = 25

const DAY_MS = 86_400_000
const dayText = (date: Date) => date.toLocaleDateString('sv')
const hour = (at: number) => `${String(8 + (at % 12)).padStart(2, '0')}:00`

interface StoredEvent {
  id: string
  title: string
  start: string
  end: string
}

/** Creates the events and returns those in the range that the app loads. */
function fill(world: World): StoredEvent[] {
  const request = <Body>(method: string, path: string, body?: unknown) =>
    world.service.control!.requestAs({account: demoAccount.email, method, path, body}).body as Body
  const workspaces = request<{id: string}[]>('GET', '/workspaces')
  const shared = (at: number) => ({
    title: `Встреча ${at}`,
    start: hour(at),
    end: hour(at + 1),
    workspaceId: workspaces[at % workspaces.length]!.id,
  })
  const first = new Date(Date.now() - 180 * DAY_MS)
  for (let at = 0; at < EVENTS; at++) {
    const date = dayText(new Date(first.getTime() + (at % 360) * DAY_MS))
    request('POST', '/events', {...shared(at), date})
  }
  for (let at = 0; at < DAILY_SERIES; at++) {
    const recurrence = {
      rrule: 'FREQ=DAILY',
      dtstart: `${dayText(first)}T${hour(at)}:00`,
      timezone: 'Europe/Berlin',
    }
    request('POST', '/events/series', {...shared(at), recurrence})
  }
  const range = `from=${first.toISOString()}&to=${new Date(first.getTime() + 366 * DAY_MS).toISOString()}`
  return [
    ...request<StoredEvent[]>('GET', `/events?${range}`),
    ...request<StoredEvent[]>('GET', `/events/series/occurrences?${range}`),
  ]
}

/** The 15th appears only in its own month's grid; the first and last days also appear in the neighbours'. */
const middleOf = (monthsAhead: number) => {
  const today = new Date()
  return new Date(today.getFullYear(), today.getMonth() + monthsAhead, 15)
}

interface Arrows {
  back: string
  forward: string
  /** Selector of a day's cell. */
  cell: (day: Date) => string
}

/** Switches between months that contain events and returns each latency. */
async function stepThrough(page: Page, {back, forward, cell}: Arrows): Promise<number[]> {
  const client = await page.context().newCDPSession(page)
  await client.send('Emulation.setCPUThrottlingRate', {rate: CPU_THROTTLING_RATE})
  const times: number[] = []
  for (let [step, month, direction] = [0, 0, 1]; step < STEPS; step++) {
    if (Math.abs(month + direction) > 3) direction *= -1
    month += direction
    const arrow = page.locator(direction > 0 ? forward : back)
    times.push(await measureInteractionLatency(page, arrow, {selector: cell(middleOf(month))}))
    // The shortest time that a user looks at a month.
    await page.waitForTimeout(500)
  }
  await client.send('Emulation.setCPUThrottlingRate', {rate: 1})
  await client.detach()
  return times
}

async function openAppCalendar(world: World): Promise<Page> {
  const page = await world.open('/')
  await signIn(page)
  await page.getByRole('tab', {name: 'Календарь'}).click()
  await page.getByRole('tab', {name: 'Месяц'}).click()
  await world.settled()
  return page
}

async function openFullCalendar(world: World, events: StoredEvent[]): Promise<Page> {
  const page = await (await world.open('/')).context().newPage()
  await page.setContent('<div id="calendar"></div>')
  const scripts = join(root, 'node_modules/@fullcalendar')
  for (const name of ['core', 'daygrid'])
    await page.addScriptTag({path: join(scripts, name, 'index.global.min.js')})
  await page.evaluate(given => {
    const {FullCalendar} = globalThis as unknown as {
      FullCalendar: {Calendar: new (element: Element, options: object) => {render: () => void}}
    }
    const element = document.querySelector('#calendar')!
    new FullCalendar.Calendar(element, {initialView: 'dayGridMonth', events: given}).render()
  }, events)
  return page
}

export async function bench() {
  const world = await startWorld()
  try {
    const events = fill(world)
    const longDay = new Intl.DateTimeFormat('ru', {weekday: 'long', day: 'numeric', month: 'long'})
    const appTimes = await stepThrough(await openAppCalendar(world), {
      back: '[aria-label="Назад"]',
      forward: '[aria-label="Вперед"]',
      cell: day => `[role="button"][aria-label="${longDay.format(day)}"]`,
    })
    const fullCalendarTimes = await stepThrough(await openFullCalendar(world, events), {
      back: '.fc-prev-button',
      forward: '.fc-next-button',
      cell: day => `[data-date="${dayText(day)}"]`,
    })
    const [appMs, fullCalendarMs] = [median(appTimes), median(fullCalendarTimes)]
    console.log(
      `Calendar with ${events.length} events: next month painted in ${appMs.toFixed(0)} ms, processor slowed ${CPU_THROTTLING_RATE} times (goal 100; worst ${Math.max(...appTimes).toFixed(0)})`,
    )
    console.log(
      `@fullcalendar with the same events: ${fullCalendarMs.toFixed(0)} ms, ${(fullCalendarMs / appMs).toFixed(1)} times as long (goal 20)`,
    )
  } finally {
    await world.close()
  }
}
