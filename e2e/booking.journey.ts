/*
 * Books appointments through a public link, with the owner on one page and the guests on separate
 * devices. The first test stores the link's path, which the later ones open, and the last test
 * disables the link, so the order is fixed. Bookings also add up across tests, so a count includes
 * those made earlier. Lost replies, refusals and held requests provoke the duplicates and races
 * that the booking page has to handle.
 */
import {deepEqual, equal, match} from 'node:assert/strict'
import {after, before, test} from 'node:test'
import type {Page, Route} from 'playwright-core'
import {demoAccount} from '../service/demo'
import {closeAndAssertClean, signIn, startWorld, type World} from './world'

let world: World
let page: Page
/** Path of the booking page. */
let path = ''
before(async () => {
  world = await startWorld()
  page = await world.open('/')
  await page.context().grantPermissions(['clipboard-read', 'clipboard-write'])
  await signIn(page)
  await page.getByRole('tab', {name: 'Календарь', exact: true}).click()
  await page.getByRole('button', {name: 'Ссылки для записи'}).click()
})
after(() => closeAndAssertClean(world))

const press = (name: string, on = page) => on.getByRole('button', {name, exact: true}).click()

/**
 * Reads the owner's events from the service. The title of a booking is the link's title followed
 * by the guest's name.
 */
const bookings = () =>
  (
    world.service.control!.requestAs({account: demoAccount.email, method: 'GET', path: '/events'})
      .body as {title: string; start: string}[]
  ).filter(({title}) => title.startsWith('Знакомство: '))

const timeButtons = (guest: Page) => guest.getByRole('button', {name: /^\d\d:\d\d$/})

/** Selects the last free time on the first working day after today. */
async function chooseTime(guest: Page) {
  // Tries places 1 to 6, which leaves out today at place 0.
  for (let place = 1; place < 7; place++) {
    await guest.getByRole('radio').nth(place).click()
    // While the times of a newly selected day load, the old ones stay as disabled buttons and must
    // not be picked.
    const last = timeButtons(guest).and(guest.locator(':not([aria-disabled=true])')).last()
    // Waits for either a free time or the message that there is none, so a day off moves on to the
    // next day instead of timing out.
    await last.or(guest.getByText('В этот день свободного времени нет.')).waitFor()
    if (await last.isVisible()) {
      const time = await last.textContent()
      await last.click()
      return time!
    }
  }
  throw new Error('Nobody works this week')
}

async function introduce(guest: Page, name: string) {
  await guest.getByLabel('Имя').fill(name)
  await guest.getByLabel('Email').fill('guest@example.com')
}

/** Holds back the next request to this path until the returned function is called. */
async function holdNext(guest: Page, path: string) {
  const {promise, resolve} = Promise.withResolvers<void>()
  const hold = async (route: Route) => {
    await promise
    await route.continue()
  }
  // Only one request is held, so a later one to the same path can overtake it and be answered
  // first.
  await guest.route(`**/booking-links/*/${path}*`, hold, {times: 1})
  return resolve
}

test('a booking link is created and copied', async () => {
  await press('Создать ссылку')
  await page.getByText('Добавьте название, чтобы создать ссылку.').waitFor()
  await page.getByPlaceholder(/^Например, знакомство/).fill('Знакомство')
  // The link is created but the reply gets lost, so the app can't tell success from failure.
  world.service.control!.intercept({method: 'POST', path: '/booking-links', loses: 'reply'})
  await press('Создать ссылку')
  const title = page.getByPlaceholder(/^Например, знакомство/)
  // The browser may have retried by itself.
  await page
    .getByText(/^(Ссылка создана|Не удалось создать|Нет связи)/)
    .first()
    .waitFor()
  // A title still in the field means that the creation wasn't confirmed, so it is tried again. The
  // count below shows that this adds no second link.
  if (await title.inputValue()) await press('Создать ссылку')
  await page.getByText(/^Ссылка создана/).waitFor()
  await press('Обновить ссылки')
  await world.settled()
  equal(await page.getByTestId('booking-link').count(), 1)
  await press('Скопировать')
  await page.getByText('Ссылка скопирована.').waitFor()
  const url = new URL(await page.evaluate(() => navigator.clipboard.readText()))
  equal(url.origin, world.appOrigin)
  path = url.pathname
})

test("a guest in Tokyo books a time in the owner's time zone, and a lost response doesn't book twice", async () => {
  // 15:00 in Berlin is 22:00 or 23:00 in Tokyo, so a time shown in the guest's own zone would not
  // match the start that is formatted for Berlin below.
  const guest = await world.openElsewhere(path, {timezoneId: 'Asia/Tokyo'})
  const time = await chooseTime(guest)
  await introduce(guest, 'Кэндзи')
  // The browser also retries by itself.
  world.service.control!.intercept({
    path: '/booking-links/*/bookings',
    loses: 'reply',
    times: Infinity,
  })
  await press('Подтвердить запись', guest)
  await guest.getByText('Не удалось подтвердить запись. Попробуйте ещё раз.').waitFor()
  // Up to here each retry lost its reply too. Now one gets through, and there must still be a
  // single booking.
  world.service.control!.reset()
  await press('Подтвердить запись', guest)
  await guest.getByText('Запись подтверждена').waitFor()

  const clock = new Intl.DateTimeFormat('ru', {timeStyle: 'short', timeZone: 'Europe/Berlin'})
  deepEqual(
    bookings().map(({title, start}) => [title, clock.format(new Date(start))]),
    [['Знакомство: Кэндзи', time]],
  )
})

test('a guest whose time was taken meanwhile is told, and the time is no longer offered', async () => {
  const [slow, quick] = [await world.openElsewhere(path), await world.openElsewhere(path)]
  const time = await chooseTime(slow)
  equal(await chooseTime(quick), time)
  await introduce(slow, 'Пётр')
  await introduce(quick, 'Ольга')
  await quick.getByLabel('Email').fill('olga@example.com')
  await press('Подтвердить запись', quick)
  await quick.getByText('Запись подтверждена').waitFor()
  await press('Подтвердить запись', slow)
  await slow.getByText(/^Пока вы выбирали, это время заняли/).waitFor()
  await slow.getByRole('button', {name: time, exact: true}).waitFor({state: 'detached'})
  equal(await slow.getByLabel('Имя').inputValue(), 'Пётр')
  // One booking is from the guest in Tokyo and one from the quick guest; the refused attempt adds
  // none.
  equal(bookings().length, 2)
})

test("the times of a previously selected day can't be booked", async () => {
  const guest = await world.openElsewhere(path)
  await chooseTime(guest)
  // Set up after the first choice, so that it holds the request for the day selected next.
  const release = await holdNext(guest, 'availability')
  await guest.getByRole('radio').nth(0).click()
  equal(await timeButtons(guest).last().isDisabled(), true)
  const chosen = await chooseTime(guest)
  const before = await timeButtons(guest).allTextContents()
  // Listens before releasing, as the response could otherwise arrive unnoticed.
  const response = guest.waitForResponse(/availability/)
  release()
  await response
  await world.settled()
  // The late response for the other day must not replace the times now on screen.
  deepEqual(await timeButtons(guest).allTextContents(), before)
  await guest.getByText(`${chosen} · 30 минут`).waitFor()
})

test('a taken time is reported even after selecting another day, whose times can be booked', async () => {
  const guest = await world.openElsewhere(path)
  await chooseTime(guest)
  await introduce(guest, 'Ирина')
  world.service.control!.intercept({path: '/booking-links/*/bookings', status: 409})
  const release = await holdNext(guest, 'bookings')
  await press('Подтвердить запись', guest)
  // The day changes while the booking is still pending, so the refusal concerns a time of a day
  // that is no longer selected.
  await guest.getByRole('radio').nth(0).click()
  release()
  await guest.getByText(/^Пока вы выбирали, это время заняли/).waitFor()
  await world.settled()
  const times = guest.getByRole('button', {name: /^\d\d:\d\d$/, disabled: false})
  // Today may have no free time left, so the message is accepted as well.
  await times.first().or(guest.getByText('В этот день свободного времени нет.')).waitFor()
})

test('a disabled link accepts no bookings', async () => {
  await press('Отключить')
  await page.getByText('Ссылка отключена. Записаться по ней больше нельзя.').waitFor()
  equal(await page.getByRole('button', {name: 'Скопировать', exact: true}).isDisabled(), true)
  const guest = await world.openElsewhere(path)
  // `textContent` can return null, while `match` needs a string.
  match(await guest.getByRole('heading').last().textContent().then(String), /больше не работает/)
})
