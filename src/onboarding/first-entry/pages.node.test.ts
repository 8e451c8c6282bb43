import type {FirstEntryFlow} from './flow'
import {
  clampPage,
  getDragOffset,
  firstOpenPage,
  isSwipe,
  getPageAfterSwipe,
  type PagerFacts,
} from './pages'

const facts = (flow: Partial<FirstEntryFlow> = {}, isAwaitingAi = false): PagerFacts => ({
  isAwaitingAi,
  flow: {
    version: 2,
    phase: 'notifications',
    notificationsCompleted: false,
    biometricsCompleted: false,
    ...flow,
  },
})
const notified = facts({notificationsCompleted: true})

test('the pager opens on the first open page; the AI page can’t be reached again', () => {
  expect(firstOpenPage(facts({}, true))).toBe(0)
  expect(firstOpenPage(notified)).toBe(2)
  const all = {notificationsCompleted: true, biometricsCompleted: true, pinCompleted: true}
  expect(firstOpenPage(facts(all))).toBe(4)
  expect(clampPage(notified, 0)).toBe(1)
})

test.each([
  ['forward from a completed page', notified, 1, -56, 2],
  ['forward that is too short', notified, 1, -55, 1],
  ['forward from an open page', notified, 2, -300, 2],
  ['back', notified, 2, 56, 1],
  ['back from the first page', notified, 1, 300, 1],
  ['forward before the AI choice', facts({}, true), 0, -300, 0],
])('a swipe %s', (_situation, state, page, dx, expected) => {
  expect(getPageAfterSwipe(state, page, dx)).toBe(expected)
  if (Math.abs(dx) > 56) expect(getDragOffset(state, page, dx)).toBe(0)
})

test('vertical or short movements are not swipes', () => {
  expect([isSwipe(20, 30), isSwipe(12, 0), isSwipe(-13, 5)]).toEqual([false, false, true])
})
