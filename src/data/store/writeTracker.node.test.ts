import {createWriteTracker} from './writeTracker'

test.each([
  ['an earlier second', '10:00:04Z', true],
  ['the same second without milliseconds', '10:00:05Z', false],
  ['an earlier millisecond', '10:00:05.299Z', true],
  ['a later millisecond', '10:00:05.301Z', false],
  ['no time', undefined, false],
])('a copy from %s is outdated: %s, %s', (_situation, time, isOutdated) => {
  const {confirmWrite, isOutdated: isOlder} = createWriteTracker()
  confirmWrite('task', 'a', '2025-03-10T10:00:05.300Z')
  expect(isOlder('task', 'a', time && `2025-03-10T${time}`)).toBe(isOutdated)
})
