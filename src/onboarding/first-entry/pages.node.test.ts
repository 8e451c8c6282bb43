import type {FirstEntryFlow} from './flow'
import {
  clampPage,
  dragOffset,
  firstOpenPage,
  isSwipe,
  pageAfterSwipe,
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

test('opens on the first open question; the one about AI is not asked again', () => {
  expect(firstOpenPage(facts({}, true))).toBe(0)
  expect(firstOpenPage(notified)).toBe(2)
  const all = {notificationsCompleted: true, biometricsCompleted: true, pinCompleted: true}
  expect(firstOpenPage(facts(all))).toBe(4)
  expect(clampPage(notified, 0)).toBe(1)
})

test.each([
  ['on, past a done page', notified, 1, -56, 2],
  ['on, too short', notified, 1, -55, 1],
  ['on, past an open page', notified, 2, -300, 2],
  ['back', notified, 2, 56, 1],
  ['back from the first page there is', notified, 1, 300, 1],
  ['anywhere before AI is decided on', facts({}, true), 0, -300, 0],
])('a swipe %s', (_situation, state, page, dx, expected) => {
  expect(pageAfterSwipe(state, page, dx)).toBe(expected)
  if (Math.abs(dx) > 56) expect(dragOffset(state, page, dx)).toBe(0)
})

test('scrolling and pressing are no swipes', () => {
  expect([isSwipe(20, 30), isSwipe(12, 0), isSwipe(-13, 5)]).toEqual([false, false, true])
})
