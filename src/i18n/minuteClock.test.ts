import type {AppStateValue} from '@/platform/types'
import {createMinuteClock} from './minuteClock'

const at = (time: string) => new Date(`2026-03-11T${time}Z`).getTime()

beforeEach(() => jest.useFakeTimers({now: at('12:00:10')}))
afterEach(() => jest.useRealTimers())

test('ticks just after each full minute while it has subscribers', () => {
  const clock = createMinuteClock()
  const ticks: number[] = []
  const stops = [clock.subscribe(() => ticks.push(clock.get())), clock.subscribe(() => {})]
  jest.advanceTimersByTime(2 * 60_000)
  expect(ticks).toEqual([at('12:01:00.025'), at('12:02:00.025')])

  stops.forEach(stop => stop())
  expect(jest.getTimerCount()).toBe(0)

  jest.setSystemTime(at('12:05:30'))
  clock.subscribe(() => ticks.push(clock.get()))
  expect(clock.get()).toBe(at('12:05:30'))
  jest.advanceTimersByTime(40_000)
  expect(ticks.at(-1)).toBe(at('12:06:00.025'))
})

test('the time is updated when the app returns to the foreground', () => {
  let changeAppState = (_state: AppStateValue) => {}
  const clock = createMinuteClock({
    get: () => 'active',
    subscribe(listener) {
      changeAppState = listener
      return () => {}
    },
  })
  clock.subscribe(() => {})
  jest.setSystemTime(at('12:40:50'))
  changeAppState('active')
  expect(clock.get()).toBe(at('12:40:50'))
  jest.advanceTimersByTime(10_025)
  expect(clock.get()).toBe(at('12:41:00.025'))
})
