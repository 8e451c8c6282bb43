import type {AppStateValue} from '@/platform/types'
import {createMinuteClock} from './minuteClock'

const at = (time: string) => new Date(`2026-03-11T${time}Z`).getTime()

beforeEach(() => jest.useFakeTimers({now: at('12:00:10')}))
afterEach(() => jest.useRealTimers())

test('ticks just after each whole minute while anybody listens', () => {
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

test('a phone that has slept shows the right minute as soon as somebody looks', () => {
  let turn = (_state: AppStateValue) => {}
  const clock = createMinuteClock({
    get: () => 'active',
    subscribe(listener) {
      turn = listener
      return () => {}
    },
  })
  clock.subscribe(() => {})
  jest.setSystemTime(at('12:40:50'))
  turn('active')
  expect(clock.get()).toBe(at('12:40:50'))
  jest.advanceTimersByTime(10_025)
  expect(clock.get()).toBe(at('12:41:00.025'))
})
