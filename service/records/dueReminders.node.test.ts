import {createVirtualClock} from '../../testing/virtualClock'
import {createTestService} from '../testing'
import {DAY, HOUR, MINUTE} from './time'

const WEEK = 7 * DAY
const before = (offsetMinutes: number) => ({kind: 'before', offsetMinutes})
const TASK = '/tasks/11111111-1111-4111-8111-111111111111'

/** Starts on Monday, 10 March 2025, at 10:00 in Berlin. */
function openAccount(timeZone = 'Europe/Berlin') {
  const clock = createVirtualClock()
  const account = createTestService({now: () => clock.now(), accessTokenLifetimeMs: WEEK})
  const headers = {'x-timezone': timeZone}
  account.request('PATCH', '/user-settings', {timezone: timeZone, lang: 'en'})
  const readNotifications = () => {
    account.service.tick()
    const {notifications} = account.request<{notifications: {title: string; message: string}[]}>(
      'GET',
      '/notifications',
    )
    return notifications.map(({title, message}) => `${title}. ${message}`)
  }
  return {
    clock,
    readNotifications,
    request: (method: string, path: string, body?: unknown) =>
      account.request(method, path, body, headers),
  }
}

const milk = {
  title: 'Milk',
  scheduledAt: '2025-03-10T10:00:00.000Z',
  scheduledHasTime: true,
  reminders: [before(30)],
  updatedAt: null,
}

test('a due reminder sends one notification', async () => {
  const {clock, request, readNotifications} = openAccount()
  request('PUT', TASK, milk)
  await clock.advance(29 * MINUTE)
  expect(readNotifications()).toEqual([])
  await clock.advance(MINUTE)
  expect(readNotifications()).toEqual(['Milk. Task: Mar 10, 11:00'])
  await clock.advance(MINUTE)
  expect(readNotifications()).toHaveLength(1)
})

test('a repeating all-day event keeps the time of its reminder', async () => {
  const {clock, request, readNotifications} = openAccount()
  request('POST', '/events', {
    title: 'Vitamins',
    date: '2025-03-10',
    allDay: true,
    simpleRecurrence: {frequency: 'daily', timezone: 'Europe/Berlin'},
    reminders: [{...before(15), remindAt: '2025-03-10T17:45:00.000Z'}],
  })
  const counts: number[] = []
  for (let hours = 0; hours < 48; hours += 8) {
    await clock.advance(8 * HOUR + (hours === 0 ? 45 * MINUTE : 0))
    request('GET', '/events')
    counts.push(readNotifications().length)
  }
  // 18:45 in Berlin on both days.
  expect(counts).toEqual([1, 1, 1, 2, 2, 2])
})

test.each(['America/New_York', 'Asia/Tokyo'])(
  'an all-day event keeps its date in %s',
  async zone => {
    const {clock, request, readNotifications} = openAccount(zone)
    const reminder = {kind: 'absolute', remindAt: '2025-03-10T09:30:00.000Z'}
    const event = {title: 'Birthday', date: '2025-03-11', start: '--:--', reminders: [reminder]}
    request('POST', '/events', event)
    await clock.advance(30 * MINUTE)
    expect(readNotifications()).toEqual(['Birthday. Event: Mar 11'])
  },
)

test('a reminder “in half an hour” doesn’t depend on the task’s date', async () => {
  const {clock, request, readNotifications} = openAccount()
  const reminder = {kind: 'after', offsetMinutes: 30, remindAt: '2025-03-10T09:30:00.000Z'}
  const scheduledAt = '2025-03-11T10:00:00.000Z'
  request('PUT', TASK, {...milk, scheduledAt, reminders: [reminder]})
  await clock.advance(30 * MINUTE)
  expect(readNotifications()).toEqual(['Milk. Task: Mar 11, 11:00'])
})

test.each([
  ['moved away', 'PATCH', {scheduledAt: '2025-03-11T10:00:00.000Z'}],
  ['done before', 'PATCH', {completedAt: '2025-03-10T09:10:00.000Z'}],
  ['deleted', 'DELETE', undefined],
])('no reminder is sent for a task that was %s', async (_case, method, change) => {
  const {clock, request, readNotifications} = openAccount()
  request('PUT', TASK, milk)
  request(method, TASK, change)
  await clock.advance(31 * MINUTE)
  expect(readNotifications()).toEqual([])
})

test('reminders missed while the service was stopped aren’t sent', async () => {
  const {clock, request, readNotifications} = openAccount()
  request('PUT', TASK, milk)
  await clock.advance(300 * MINUTE)
  expect(readNotifications()).toEqual([])
})

test('a series reminds of each occurrence except deleted ones', async () => {
  const {clock, request, readNotifications} = openAccount()
  const {id} = request('POST', '/events/series', {
    title: 'Swim',
    start: '20:00',
    end: '21:00',
    reminders: [before(60)],
    recurrence: {
      rrule: 'FREQ=DAILY',
      dtstart: '2025-03-10T20:00:00',
      timezone: 'Europe/Berlin',
      exDates: [],
    },
  })
  const counts: number[] = []
  for (let day = 0; day < 3; day += 1) {
    if (day === 1) request('DELETE', `/events/${createOccurrenceRecord(request, String(id), 11)}`)
    await clock.advance(9 * HOUR)
    counts.push(readNotifications().length)
    await clock.advance(15 * HOUR)
  }
  expect(counts).toEqual([1, 1, 2])
  expect(readNotifications()[0]).toBe('Swim. Event: Mar 12, 20:00')
})

const createOccurrenceRecord = (
  request: (method: string, path: string, body?: unknown) => Record<string, unknown>,
  seriesId: string,
  day: number,
) => {
  const instant = encodeURIComponent(`2025-03-${day}T19:00:00.000Z`)
  return String(request('PATCH', `/events/series/${seriesId}/occurrences/${instant}`, {}).id)
}

test('no reminder is sent if notifications are turned off', async () => {
  const {clock, request, readNotifications} = openAccount()
  request('PATCH', '/user-settings', {notificationsEnabled: false})
  request('PUT', TASK, milk)
  await clock.advance(31 * MINUTE)
  expect(readNotifications()).toEqual([])
})
