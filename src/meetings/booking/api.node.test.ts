import {createStoreWorld} from '../../../testing/dataStore'
import {ApiError} from '@/auth/api/errors'
import {i18n} from '@/i18n/i18n'
import {
  type BookingLink,
  createBookingLink,
  createBookingLinkOnce,
  createPublicBooking,
  deactivateBookingLink,
  getBookingErrorMessage,
  getBookingLinkPublicUrl,
  normalizeBookingLinkList,
  normalizeBookingSlots,
  normalizePublicBookingConfirmation,
} from './api'

const EARLY = '2026-12-18T09:00:00.000Z'
const LATE = '2026-12-18T10:00:00.000Z'

test.each([
  [[{id: 'a'}], 1],
  [{items: [{id: 'a'}]}, 1],
  [{}, 0],
  ['text', 0],
  [undefined, 0],
])('response %j contains %i links', (reply, count) => {
  expect(normalizeBookingLinkList(reply)).toHaveLength(count)
})

test('a link with invalid fields can still be shown', () => {
  const odd = {id: 'a', slug: 7, title: {}, description: [], mode: 'x', status: null, timezone: 1}
  expect(normalizeBookingLinkList([null, 7, odd])).toEqual([
    {
      id: 'a',
      slug: '',
      title: '',
      description: null,
      mode: 'reusable',
      status: null,
      timezone: null,
    },
  ])
})

const link: BookingLink = {
  id: 'a',
  slug: 'intro',
  title: 'Intro',
  mode: 'reusable',
  type: 'call',
  durationMinutes: 30,
  status: 'active',
}

test.each([
  ['the link', {...link, title: 'Renamed', status: 'inactive'}, 'Renamed'],
  ['some of its fields', {status: 'inactive'}, 'Intro'],
  ['nothing', undefined, 'Intro'],
])('a disabled link keeps its fields when the response contains: %s', async (_case, reply, title) =>
  expect(await deactivateBookingLink(async () => reply, link)).toEqual({
    ...link,
    title,
    status: 'inactive',
  }),
)

test.each([[link], [{link}], [undefined]])(
  'a new link is read from response %j, or null is returned',
  async reply => {
    const created = await createBookingLink(async () => reply, {...link, durationMinutes: 30})
    expect(created).toBe(reply === link ? link : null)
  },
)

test('a link whose response was lost is created once, even without idempotency keys', async () => {
  const {control, ...world} = createStoreWorld()
  const created = () => control.requests({method: 'POST', path: '/booking-links'}).length
  const {apiFetch} = world.addDevice().facts
  const fields = {...link, durationMinutes: 30} as const
  const unansweredWrites = new Map()
  const create = (known: BookingLink[]) =>
    createBookingLinkOnce(apiFetch, fields, {known, unansweredWrites})
  const first = (await create([]))!
  control.intercept({method: 'POST', path: '/booking-links', loses: 'reply'})
  control.intercept({method: 'GET', path: '/booking-links', loses: 'request'})
  await expect(create([first])).rejects.toThrow()
  const second = await create([first])
  expect(second!.id).not.toBe(first.id)
  expect(created()).toBe(2)
  await create([first, second!])
  expect(created()).toBe(3)
})

test('free times are sorted and unique, in all accepted formats', () => {
  const availability = [LATE, {start: EARLY, endAt: 5}, '  ', {date: ''}, LATE]
  expect(normalizeBookingSlots({slots: 'none', availability})).toEqual([
    {startAt: EARLY, endAt: null},
    {startAt: LATE},
  ])
  expect(normalizeBookingSlots({slots: {}})).toEqual([])
})

test('a confirmation is read from `event` or from the response itself', () => {
  const event = {id: 'e', startsAt: EARLY, joinUrl: 'ftp://a.example'}
  const read = {id: 'e', startAt: EARLY, endAt: null, joinUrl: null}
  expect(normalizePublicBookingConfirmation({bookingId: ' b ', event})).toEqual({
    bookingId: 'b',
    event: read,
  })
  expect(normalizePublicBookingConfirmation({id: 'e', startAt: EARLY})).toEqual({
    bookingId: 'e',
    event: read,
  })
})

test.each([[{}], [{event: {}}], [[]], [undefined]])('response %j is rejected', reply => {
  i18n.setLanguage('en')
  expect(() => normalizePublicBookingConfirmation(reply)).toThrow(
    'The server returned an incomplete booking confirmation.',
  )
})

test('a link without a public URL gets one from its slug', () => {
  const addressOf = (publicUrl: string) => getBookingLinkPublicUrl({publicUrl, slug: 'a b/c'})
  expect(addressOf(' https://a.example/x/ ')).toBe('https://a.example/x/')
  expect(addressOf(' ')).toMatch(/^https:\/\/[^/]+\/book\/a%20b%2Fc$/)
})

test('without a server address no request is sent', async () => {
  i18n.setLanguage('en')
  const booking = createPublicBooking(' ', 's', {startsAt: EARLY, guest: {name: 'a', email: 'b'}})
  await expect(booking).rejects.toThrow('The server address is not configured.')
})

test.each([
  [new ApiError(404, 'Nothing'), 'This link is no longer available.'],
  [new ApiError(409, 'Conflict'), 'This slot has been taken. Choose another time.'],
  [new ApiError(400, '', {message: 'Enter a shorter name'}), 'Enter a shorter name'],
  [new TypeError('Failed to fetch'), 'Not now'],
  [undefined, 'Not now'],
])('error message for: %s', (error, text) => {
  i18n.setLanguage('en')
  expect(getBookingErrorMessage(error, 'Not now')).toBe(text)
})
