/*
 * Plays one continuous story through the calendar in a browser and checks the results both on
 * screen and in the service. The tests share `world` and `page` and depend on their order: the
 * rehearsal created first is later lengthened, renamed and found by search, and the event made
 * offline is later opened by its link. Helpers find controls by their accessible names, so a
 * changed label breaks them. `asAnna` bypasses the page and asks the service directly, which shows
 * whether a change was really sent.
 */
import {equal} from 'node:assert/strict'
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
  await openTab('Календарь')
  await goAhead()
})
after(() => closeAndAssertClean(world))

/** Excludes tabs behind the open one: they stay mounted but are inert. */
const button = (name: string | RegExp, seenOn = page) =>
  seenOn.getByRole('button', {name, exact: true}).and(seenOn.locator(':not([inert] *)')).first()
/**
 * The default `seenOn = page` is evaluated at each call, so these helpers follow `page` when a
 * test assigns a new one after a restart.
 */
const press = (name: string | RegExp) => button(name).click()
const openTab = (name: string) => page.getByRole('tab', {name, exact: true}).click()
const dialog = () => page.getByRole('dialog')
const titleField = () => dialog().getByLabel('Название')
/**
 * A string name matches here as a part of the label, unlike in `button`. The same time range is
 * spelled differently by place: `11:00–11:15` while dragging, `11:00 – 12:00` on a chip and `11:00
 * - 12:00` in an event's name.
 */
const chip = (name: string | RegExp) => dialog().getByRole('button', {name}).first()

interface StoredEvent {
  id: string
  title: string
  type: string
  attendees: string[]
}

/**
 * The answer is cast to a list of events without a check, so read the result only for requests
 * that return such a list.
 */
const asAnna = (method: string, path: string, body?: unknown) =>
  world.service.control!.requestAs({
    account: demoAccount.email,
    method,
    path,
    body,
    headers: {'x-timezone': 'Europe/Berlin'},
  }).body as StoredEvent[]

/** Returns the events with this title once the app's outbox has sent them. */
const stored = (title: string) =>
  until(() => {
    // An empty array is truthy, so the length test is what turns "not there yet" into `false`.
    const found = asAnna('GET', '/events').filter(event => event.title === title)
    return found.length > 0 && found
  })

/** Opens the day two weeks later, which is free around noon. */
async function goAhead() {
  // "Вперед" moves by the period of the open view, so two presses in the week view make 14 days.
  // In the day view they would make only two.
  await openTab('Неделя')
  await press('Вперед')
  await press('Вперед')
  await openTab('День')
}

/**
 * Height of one hour in pixels. It must match the layout, because `pointAt` and the drag distances
 * are calculated from it: 20 px are a quarter of an hour.
 */
const HOUR = 80

/** Scrolls to an hour of the day view and returns its position. The first visible hour is 8. */
async function pointAt(hour: number) {
  const hours = page.getByTestId('calendar-timeline-grid')
  // Measured anew at each call, because scrolling moves the grid. Hour 11 lies (11 - 8) * 80 = 240
  // px below its top edge.
  const top = async () => (await hours.boundingBox())!.y + (hour - 8) * HOUR
  // The wheel scrolls whatever is under the mouse, so the pointer has to be over the timeline
  // first.
  await page.mouse.move(300, 600)
  // Aims to bring the hour to y = 560: from y = 900 it scrolls down by 340, and from y = 400 up by
  // 160.
  await page.mouse.wheel(0, (await top()) - 560)
  // Scrolling continues briefly after the wheel event.
  for (let before = Number.NaN; before !== (await top());) {
    // `NaN` equals nothing, so the loop runs at least once. It ends when two readings 150 ms apart
    // agree.
    before = await top()
    await page.waitForTimeout(150)
  }
  // The day may reach the end of its scroll range before y = 560, so the measured position is
  // returned instead of the intended one.
  return {x: 300, y: await top()}
}

/**
 * One helper serves new and existing events, whose buttons differ. Waiting for the dialog to go
 * keeps the next step from acting on the old one.
 */
async function save() {
  await dialog()
    .getByRole('button', {name: /^(Добавить|Сохранить)$/})
    .click()
  await dialog().waitFor({state: 'detached'})
}

test('pressing and dragging in the day view creates an event of that length', async () => {
  const {x, y} = await pointAt(11)
  await page.mouse.move(x, y + 5)
  await page.mouse.down()
  // The preview shows that the press has begun a selection. Moving earlier could be taken for
  // something else.
  await page.getByText('11:00–11:15').waitFor()
  // 70 px are 52.5 minutes, which falls in the last quarter of the hour, so the event ends at
  // 12:00. The steps produce intermediate moves, as a real drag does.
  await page.mouse.move(x, y + 70, {steps: 5})
  await page.mouse.up()
  await titleField().fill('Репетиция')
  await save()
  await button('Репетиция, 11:00 - 12:00').waitFor()
})

test('dragging by touch also sets the length, without scrolling the day', async () => {
  const {x, y} = await pointAt(14)
  // Playwright's mouse sends no touch events, so the drag goes through the DevTools protocol.
  const screen = await page.context().newCDPSession(page)
  const touch = (
    type: 'touchStart' | 'touchMove' | 'touchEnd',
    ...touchPoints: {x: number; y: number}[]
  ) => screen.send('Input.dispatchTouchEvent', {type, touchPoints})
  await touch('touchStart', {x, y: y + 5})
  await page.getByText('14:00–14:15').waitFor()
  // The last move, 65 px, is 48.75 minutes and again completes the hour.
  for (const further of [25, 45, 65]) await touch('touchMove', {x, y: y + further})
  await page.getByText('14:00–15:00').waitFor()
  await touch('touchEnd')
  await chip('14:00 – 15:00').waitFor()
  // Nothing was typed, so the draft closes without the confirmation that a later test expects.
  await page.keyboard.press('Escape')
  await dialog().waitFor({state: 'detached'})
})

test('an event gets a longer duration, a reminder and participants, and becomes a call', async () => {
  await press(/^Репетиция/)
  await dialog().getByRole('switch', {name: 'Тип события: Событие'}).click()
  await chip('11:00 – 12:00').click()
  await press('2 часа')
  await press('Готово')
  await chip('Напомнить').click()
  await press('Напомнить заранее')
  await chip('Проект').click()
  await press('Курс по интерфейсам')
  await chip('Участники').click()
  await press(/^Участник: Марина/)
  await press('Закрыть выбор участников')
  await save()
  await button('Репетиция, 11:00 - 13:00, Участники: 1').waitFor()
  // The title has been stored since the first test, so `stored` alone could return the event as it
  // was before these edits.
  await world.settled()
  const [event] = await stored('Репетиция')
  equal(event!.type, 'call')
  equal(event!.attendees.length, 1)
})

test('typed changes are discarded only after a confirmation', async () => {
  await press(/^Репетиция/)
  await titleField().fill('Генеральная репетиция')
  await page.keyboard.press('Escape')
  // Goes back from the confirmation to the form, which must still hold the typed title.
  await press('Вернуться')
  equal(await titleField().inputValue(), 'Генеральная репетиция')
  await save()
  await button(/^Генеральная репетиция/).waitFor()
})

test('a recurring event is shown in the next week and changed there for the whole series', async () => {
  await openTab('Неделя')
  await press('Вперед')
  const {x, y} = await pointAt(11)
  // 15 px are about 11 minutes, so the click falls in the quarter that starts at 11:00.
  await page.mouse.click(x, y + 15)
  await titleField().fill('Хор')
  await chip('Повтор').click()
  await page.getByRole('tab', {name: 'Год', exact: true}).waitFor()
  // The calendar behind has a tab of the same name, so the last match is the one in the repeat
  // settings. The wait for "Год" ensures that they are open.
  await page.getByRole('tab', {name: 'Неделя', exact: true}).last().click()
  // With every weekday selected, the series appears next week whichever column the click hit.
  // `check` leaves a day that is already selected as it is.
  for (const day of ['пн', 'вт', 'ср', 'чт', 'пт', 'сб', 'вс'])
    await page.getByRole('checkbox', {name: day, exact: true}).check()
  await press('Закрыть выбор повтора')
  await save()
  await press('Вперед')
  await press(/^Хор, 11:00/)
  await dialog().getByRole('button', {name: 'Вся серия'}).click()
  await titleField().fill('Хор у Софии')
  await save()
  // The edit was made a week later, so the new title on this earlier occurrence proves that the
  // whole series changed.
  await press('Назад')
  await button(/^Хор у Софии, 11:00/).waitFor()
})

test('search filters the days, and AI search finds an event by meaning', async () => {
  await press('Поиск')
  await page.getByTestId('events-search-input').fill('софии')
  // Matches an event with a time whose name doesn't begin with "Хор". Its absence shows that the
  // filter has been applied.
  await button(/^(?!Хор).* \d\d:\d\d - /).waitFor({state: 'detached'})
  await button(/^Хор у Софии/).waitFor()
  await press('Открыть AI-поиск по событиям')
  await dialog().getByTestId('events-smart-search-input').fill('Генеральная репетиция')
  await dialog().getByTestId('events-smart-search-submit').click()
  await dialog()
    .getByRole('button', {name: /Генеральная репетиция/})
    .first()
    .click()
  await page.getByRole('dialog', {name: 'Изменить событие'}).waitFor()
  equal(await titleField().inputValue(), 'Генеральная репетиция')
  await page.keyboard.press('Escape')
  await dialog().waitFor({state: 'detached'})
  // Clears the filter, which could otherwise hide the event that the next test creates.
  await press('Поиск')
  await press('Очистить поиск')
})

test('an event created offline survives a restart and is sent later', async () => {
  await world.setOffline(true)
  const {x, y} = await pointAt(13)
  await page.mouse.click(x, y + 15)
  await titleField().fill('Урок без сети')
  await save()
  await button(/^Урок без сети/).waitFor()
  await world.setOffline(false)
  await world.restart()
  page = await world.open('/calendar')
  // Whether the event was sent before or after the restart, the service must hold it once.
  equal((await stored('Урок без сети')).length, 1)
})

test('opening the same notification link twice opens its event each time', async () => {
  const [event] = await stored('Урок без сети')
  for (const _ of ['first', 'second']) {
    page = await world.open(`/calendar?openEventId=${encodeURIComponent(event!.id)}`)
    await page.getByRole('dialog', {name: 'Изменить событие'}).waitFor()
    await page.keyboard.press('Escape')
    await dialog().waitFor({state: 'detached'})
  }
})

test('an all-day event has the same date in every time zone', async () => {
  const day = new Date(Date.now() + 86_400_000)
  // The Swedish locale formats dates as `2026-03-09`, the form the service receives here.
  const date = new Intl.DateTimeFormat('sv-SE', {timeZone: 'Europe/Berlin'}).format(day)
  asAnna('POST', '/events', {
    title: 'День города',
    date,
    start: '--:--',
    end: '--:--',
    allDay: true,
  })
  // A date without a time is parsed as midnight UTC. Formatted in a zone west of it, the label
  // would name the previous day.
  const label = new Intl.DateTimeFormat('ru-RU', {
    timeZone: 'UTC',
    weekday: 'long',
    day: 'numeric',
    month: 'long',
  }).format(new Date(date))
  const browser = page.context().browser()!
  // One zone is behind Berlin and the other ahead, so a date wrongly converted as a moment could
  // shift in either direction. The zone is fixed per browser context, hence a new context and
  // sign-in for each.
  for (const timezoneId of ['America/New_York', 'Asia/Tokyo']) {
    const context = await browser.newContext({
      timezoneId,
      locale: 'ru-RU',
      viewport: {width: 390, height: 844},
    })
    const elsewhere = await context.newPage()
    await elsewhere.goto(world.appOrigin)
    await signIn(elsewhere)
    await elsewhere.getByRole('tab', {name: 'Календарь', exact: true}).click()
    await elsewhere.getByRole('tab', {name: 'Месяц', exact: true}).click()
    await button(label, elsewhere).click()
    await button('День города, весь день', elsewhere).waitFor()
    await context.close()
  }
})
