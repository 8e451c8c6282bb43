import {systemClock} from '@/platform/clock'
import {createNotificationSurfaces} from './notificationSurfaces'

const arrival = (sequence: number) => ({notificationId: `n${sequence}`, sequence})

function open() {
  const surfaces = createNotificationSurfaces(systemClock)
  return {surfaces, popover: () => surfaces.get().popover}
}

beforeEach(() => jest.useFakeTimers())
afterEach(() => jest.useRealTimers())

test('a popover that opened by itself closes six seconds after the last arrival', () => {
  const {surfaces, popover} = open()
  surfaces.arrive(arrival(1))
  jest.advanceTimersByTime(4000)
  surfaces.arrive(arrival(2))
  jest.advanceTimersByTime(5999)
  expect(surfaces.get()).toMatchObject({popover: 'realtime', shownArrival: arrival(2)})
  jest.advanceTimersByTime(1)
  expect(popover()).toBe('closed')
  surfaces.arrive(arrival(2))
  expect(popover()).toBe('closed')
})

test('a popover that the user opened stays and shows what arrives', () => {
  const {surfaces} = open()
  surfaces.openNotifications()
  surfaces.arrive(arrival(1))
  jest.advanceTimersByTime(60_000)
  expect(surfaces.get()).toMatchObject({popover: 'manual', shownArrival: arrival(1)})
})

test('the bell closes what an arrival opened, and then opens it for good', () => {
  const {surfaces, popover} = open()
  surfaces.arrive(arrival(1))
  surfaces.openNotifications()
  expect(popover()).toBe('closed')
  surfaces.openNotifications()
  jest.advanceTimersByTime(60_000)
  expect(popover()).toBe('manual')
})

test('nothing pops up over the open center', () => {
  const {surfaces, popover} = open()
  surfaces.openNotificationCenter()
  surfaces.arrive(arrival(1))
  expect(popover()).toBe('closed')
  surfaces.closeCenter()
  surfaces.arrive(arrival(2))
  expect(popover()).toBe('realtime')
  surfaces.closeAll()
  expect(surfaces.get()).toEqual({popover: 'closed', shownArrival: null, centerVisible: false})
})
