/*
 * Feeds sequences of session states to a fresh sync function and compares the calls it makes with
 * the expected ones, in order.
 */
import {createIdentitySync} from './identitySync'

/**
 * Mirrors the parameters of the sync function, so a step can be spread into a call.
 */
type Step = [isBootstrapping: boolean, userId: string | null]

// In the lock case the bootstrapping step is skipped without forgetting 'a', so the unlock finds
// the same user and reports nothing.
test.each<[string, Step[], string[]]>([
  [
    'a restored session is not reported as a sign-in',
    [
      [true, null],
      [false, 'a'],
    ],
    ['identify a'],
  ],
  [
    'a sign-in',
    [
      [false, null],
      [false, 'a'],
    ],
    ['identify a', 'user signed in'],
  ],
  [
    'a sign-out is reported before the reset',
    [
      [false, 'a'],
      [false, null],
    ],
    ['identify a', 'user signed out', 'reset'],
  ],
  [
    'a switch of accounts',
    [
      [false, 'a'],
      [false, 'b'],
    ],
    ['identify a', 'identify b', 'user signed in'],
  ],
  [
    'a lock and its unlock',
    [
      [false, 'a'],
      [true, 'a'],
      [false, 'a'],
    ],
    ['identify a'],
  ],
])('%s', (_situation, steps, reported) => {
  // One list for all three methods, so that the order between capture and reset is checked too.
  const calls: string[] = []
  const sync = createIdentitySync({
    identify: id => void calls.push(`identify ${id}`),
    capture: event => void calls.push(event),
    reset: () => void calls.push('reset'),
  })
  for (const step of steps) sync(...step)
  expect(calls).toEqual(reported)
})
