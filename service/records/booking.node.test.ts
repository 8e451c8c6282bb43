/*
 * Checks booking links from creation to the owner's calendar through requests to a test service,
 * and also the preparation for a call and the Google Calendar import. Each test builds its own
 * service with setUp, where Anna owns the links and guests call without her authorization. The
 * clock stands still at NOW, so the free times can be compared with fixed lists.
 */
import {createTestService} from '../testing'

/** A Tuesday, 10:00 in Berlin. */
const NOW = Date.parse('2026-03-10T09:00:00.000Z')
/**
 * Midnight to midnight in Berlin: in March, before the clocks change, 23:00 UTC is 0:00 there.
 */
const WEDNESDAY = 'from=2026-03-10T23%3A00%3A00.000Z&to=2026-03-11T23%3A00%3A00.000Z'
const AT_ELEVEN = '2026-03-11T10:00:00.000Z'
const ivan = {name: 'Иван', email: 'ivan@example.com'}

interface Link {
  id: string
  slug: string
  status: string
}

/**
 * The given settings override the time zone and language set here; the rest keep the service's
 * defaults.
 */
function setUp(settings: object = {}) {
  const anna = createTestService({now: () => NOW})
  anna.request('PATCH', '/user-settings', {timezone: 'Europe/Berlin', lang: 'ru', ...settings})
  const newLink = (fields: object = {}) =>
    anna.request<Link>('POST', '/booking-links', {
      mode: 'reusable',
      type: 'event',
      durationMinutes: 60,
      title: 'Знакомство',
      ...fields,
    })
  // Guests send no credentials and a Tokyo time zone, so a result in Tokyo hours would show that
  // the wrong zone was used.
  const asGuest = (method: string, path: string, body?: unknown) =>
    anna.call(method, `/booking-links/${path}`, body, {
      authorization: '',
      'x-timezone': 'Asia/Tokyo',
    })
  const book = ({slug}: Link, guest: object = ivan, startsAt = AT_ELEVEN) =>
    asGuest('POST', `${slug}/bookings`, {startsAt, guest})
  /** Returns the free times in Berlin, which is an hour ahead of UTC. */
  const freeTimes = ({slug}: Link, range = WEDNESDAY) => {
    const {slots} = asGuest('GET', `${slug}/availability?${range}`).body as {
      slots: {startAt: string}[]
    }
    // "2026-03-11T09:30:00.000Z" gives 9 + 1 and ":30", so "10:30". The fixed hour holds only
    // while Berlin is on winter time, and for hours that don't pass midnight.
    return slots.map(({startAt}) => Number(startAt.slice(11, 13)) + 1 + startAt.slice(13, 16))
  }
  return {...anna, newLink, asGuest, book, freeTimes}
}

test('free times are working hours without the break and without events', () => {
  const anna = setUp({workTimeEnd: '16:00', breakEnabled: true})
  const link = anna.newLink()
  // A start of "--:--" makes this an all-day event, which must not block any time.
  anna.request('POST', '/events', {title: 'День рождения', date: '2026-03-11', start: '--:--'})
  anna.request(
    'POST',
    '/events',
    {title: 'Планёрка', date: '2026-03-11', start: '10:00', end: '10:30'},
    {'x-timezone': 'Europe/Berlin'},
  )
  // Begins a week earlier, so only its weekly repetition falls on the tested Wednesday.
  anna.request('POST', '/events/series', {
    title: 'Бассейн',
    start: '15:00',
    end: '15:20',
    recurrence: {
      rrule: 'FREQ=WEEKLY',
      dtstart: '2026-03-04T15:00:00',
      timezone: 'Europe/Berlin',
    },
  })
  // Bookings last 60 minutes and start every 30. Those at 9:30 and 10:00 would overlap the 10:00
  // to 10:30 event, 12:30 would run into the break, and 14:30 and 15:00 would overlap the series
  // at 15:00. The one at 14:00 ends just as the series begins, which is allowed.
  expect(anna.freeTimes(link)).toEqual(['9:00', '10:30', '11:00', '11:30', '12:00', '14:00'])
  // Saturdays have no working hours, and past times can't be booked.
  expect(anna.freeTimes(link, 'from=2026-03-13T23:00:00Z&to=2026-03-14T23:00:00Z')).toEqual([])
  // It is exactly 10:00 now, and a start must be later than now, so 10:30 comes first.
  expect(anna.freeTimes(link, 'from=2026-03-09T23:00:00Z&to=2026-03-10T23:00:00Z')[0]).toBe('10:30')
})

test('without any working day, the default working days apply', () => {
  const anna = setUp({workingDays: []})
  expect(anna.freeTimes(anna.newLink())[0]).toBe('9:00')
})

test('a booking adds an event for the owner, and only one guest gets the time', () => {
  const anna = setUp()
  const link = anna.newLink({type: 'call'})
  const confirmed = anna.book(link, {...ivan, comment: 'О проекте'})
  expect(confirmed).toMatchObject({
    status: 201,
    body: {event: {startAt: AT_ELEVEN, joinUrl: expect.stringContaining('http')}},
  })
  expect(anna.request('GET', '/events')).toMatchObject([
    {
      title: 'Знакомство: Иван',
      type: 'call',
      start: AT_ELEVEN,
      end: '2026-03-11T11:00:00.000Z',
      description: 'Иван, ivan@example.com\nКомментарий: О проекте',
    },
  ])
  // A retry after a lost reply returns the same booking.
  expect(anna.book(link, {...ivan, email: 'Ivan@example.com'}).body).toEqual(confirmed.body)
  // The retry wrote the email with a capital letter and still matched, so no second event was
  // added.
  expect(anna.request('GET', '/events')).toHaveLength(1)
  // Another guest gets a conflict for the taken hour. The next line tries 3:00 in Berlin, which is
  // outside the working hours and gives the same status.
  expect(anna.book(link, {name: 'Ольга', email: 'olga@example.com'}).status).toBe(409)
  expect(anna.book(link, ivan, '2026-03-11T02:00:00.000Z').status).toBe(409)
})

test('a one-time link works once, a disabled one not at all', () => {
  const anna = setUp()
  const once = anna.newLink({mode: 'one_time'})
  expect(anna.book(once).status).toBe(201)
  // A used link can still be read, so its page can show that it is booked.
  expect(anna.asGuest('GET', once.slug).body).toMatchObject({status: 'booked'})
  // The same guest and time count as a retry, answered with 200 instead of 201 although the link
  // is used up. A different guest gets 404.
  expect(anna.book(once).status).toBe(200)
  expect(anna.book(once, {name: 'Ольга', email: 'olga@example.com'}).status).toBe(404)

  const link = anna.newLink()
  const stranger = anna.signIn('stranger@example.com')
  const disable = {status: 'inactive'}
  // The link exists, but for anyone except its owner the answer is the same as for an unknown id.
  expect(stranger.call('PATCH', `/booking-links/${link.id}`, disable).status).toBe(404)
  expect(stranger.request('GET', '/booking-links')).toEqual([])
  expect(anna.request('PATCH', `/booking-links/${link.id}`, disable)).toMatchObject(disable)
  expect(anna.book(link).status).toBe(404)
})

test('the preparation for a call uses its event and says that it is a sample', () => {
  const anna = setUp()
  const {id} = anna.request<{id: string}>('POST', '/events', {
    title: 'Бюджет',
    type: 'call',
    description: 'Решить, на чём экономим',
  })
  const prepare = () => anna.call('POST', `/calendar/events/${id}/prepare`)
  // Without consent to AI processing the request is refused; the same request works after the
  // setting changes.
  expect(prepare()).toMatchObject({status: 403, body: {code: 'AI_CONSENT_REQUIRED'}})
  anna.request('PATCH', '/users/me', {aiProcessingEnabled: true})
  // The line that calls the brief a sample must be followed directly by the event's own
  // description.
  expect(prepare().body).toMatchObject({brief: expect.stringMatching(/пример.*\nРешить/)})
})

test('events of a connected Google Calendar are imported once', () => {
  const anna = setUp()
  const sync = () => anna.request('POST', '/google-calendar/sync')
  const back = encodeURIComponent('tandeomobile://settings/integrations')
  // Plays the consent page: takes the state from the authorization URL and posts the choice
  // without credentials, so the state alone has to lead back to Anna.
  const answer = (choice: string) => {
    const {url} = anna.request<{url: string}>(
      'GET',
      `/google-calendar/auth-url?redirectUri=${back}`,
    )
    const state = new URL(url).searchParams.get('state')
    const fields = {state, choice, email: 'anna@gmail.com'}
    return anna.call('POST', '/google-calendar/access', fields, {authorization: ''})
  }
  // Syncing before the connection must add nothing. In the end there are exactly two events,
  // although two more syncs follow the consent.
  sync()
  expect(answer('deny').body).toContain('?error=')
  expect(anna.request('GET', '/google-calendar/status')).toMatchObject({connected: false})
  answer('allow')
  sync()
  sync()
  expect(anna.request('GET', '/events')).toMatchObject([{source: 'google'}, {source: 'google'}])
  expect(anna.request('GET', '/google-calendar/status')).toMatchObject({
    connected: true,
    googleEmail: 'anna@gmail.com',
    lastSyncedAt: expect.any(String),
  })
})
