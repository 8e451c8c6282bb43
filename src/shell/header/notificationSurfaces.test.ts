/*
 * Drives the popover and the notification center through arrivals and user actions, and checks
 * which of them is open afterwards. Each test creates its own store with `open`, so sequence
 * numbers can start again at 1.
 */
import {systemClock} from '@/platform/clock'
import {createNotificationSurfaces} from './notificationSurfaces'

const arrival = (sequence: number) => ({notificationId: `n${sequence}`, sequence})

function open() {
  const surfaces = createNotificationSurfaces(systemClock)
  return {surfaces, popover: () => surfaces.get().popover}
}

// Lets the tests pass minutes of waiting instantly and stop 1 ms before a deadline.
beforeEach(() => jest.useFakeTimers())
afterEach(() => jest.useRealTimers())

test('a popover opened by a notification closes six seconds after the last one', () => {
  const {surfaces, popover} = open()
  surfaces.arrive(arrival(1))
  jest.advanceTimersByTime(4000)
  surfaces.arrive(arrival(2))
  // The second arrival restarted the delay: 9999 ms after the first one the popover is still open,
  // and it closes 1 ms later.
  jest.advanceTimersByTime(5999)
  expect(surfaces.get()).toMatchObject({popover: 'realtime', shownArrival: arrival(2)})
  jest.advanceTimersByTime(1)
  expect(popover()).toBe('closed')
  // Sequence 2 isn't above the last handled one, so the repeated arrival can't reopen the popover.
  surfaces.arrive(arrival(2))
  expect(popover()).toBe('closed')
})

test('a popover opened by the user stays open and shows new notifications', () => {
  const {surfaces} = open()
  surfaces.openNotifications()
  surfaces.arrive(arrival(1))
  jest.advanceTimersByTime(60_000)
  expect(surfaces.get()).toMatchObject({popover: 'manual', shownArrival: arrival(1)})
})

test('the bell closes an automatically opened popover, and the next press opens it permanently', () => {
  const {surfaces, popover} = open()
  surfaces.arrive(arrival(1))
  surfaces.openNotifications()
  expect(popover()).toBe('closed')
  surfaces.openNotifications()
  jest.advanceTimersByTime(60_000)
  expect(popover()).toBe('manual')
})

test('no popover opens over the notification center', () => {
  const {surfaces, popover} = open()
  surfaces.openNotificationCenter()
  surfaces.arrive(arrival(1))
  expect(popover()).toBe('closed')
  surfaces.closeCenter()
  // Needs a new sequence, since the first arrival was used up while the center was open.
  surfaces.arrive(arrival(2))
  expect(popover()).toBe('realtime')
  surfaces.closeAll()
  expect(surfaces.get()).toEqual({popover: 'closed', shownArrival: null, centerVisible: false})
})
