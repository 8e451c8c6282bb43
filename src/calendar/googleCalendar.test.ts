import {
  getGoogleCalendarStatus,
  getGoogleCalendarVisibleSyncRange,
  syncGoogleCalendar,
} from './googleCalendar'

const local = (instant: string) => new Date(instant).toString().slice(4, 24)

test.each([
  ['day', '2026-09-16', 'Sep 16 2026 00:00:00', 'Sep 16 2026 23:59:59'],
  ['week', '2026-09-16', 'Sep 14 2026 00:00:00', 'Sep 20 2026 23:59:59'],
  ['week', '2026-09-20', 'Sep 14 2026 00:00:00', 'Sep 20 2026 23:59:59'],
  ['month', '2026-09-16', 'Aug 31 2026 00:00:00', 'Oct 04 2026 23:59:59'],
  // The last day is a Sunday.
  ['month', '2026-05-10', 'Apr 27 2026 00:00:00', 'May 31 2026 23:59:59'],
] as const)('the %s around %s is synced from %s to %s', (viewMode, day, from, to) => {
  const selectedDate = new Date(`${day}T12:00:00`)
  const {timeMin, timeMax} = getGoogleCalendarVisibleSyncRange({selectedDate, viewMode})
  expect([local(timeMin), local(timeMax)]).toEqual([from, to])
})

test.each([
  [undefined, ''],
  [{timeMin: '', timeMax: '2026-05-31T22:00:00.000Z'}, '?timeMax=2026-05-31T22%3A00%3A00.000Z'],
])('the range %j is sent as query parameters', async (range, query) => {
  const apiFetch = jest.fn().mockResolvedValue(undefined)
  await syncGoogleCalendar(apiFetch, range)
  expect(apiFetch).toHaveBeenCalledWith(`/google-calendar/sync${query}`, {
    method: 'POST',
    preserveSessionOnUnauthorized: true,
  })
})

test('a Wi-Fi login page is rejected', async () => {
  const apiFetch = jest.fn().mockResolvedValue('<h1>Welcome to our Wi-Fi</h1>')
  await expect(getGoogleCalendarStatus(apiFetch)).rejects.toThrow()
})
