import {getBarHeights, normalizeDuration, readLevels, formatPlaybackTime} from './wave'

test.each([
  [65.9, 65],
  ['90000', 90],
  [86_400_001, 0],
  [-1, 0],
  ['', 0],
  [Number.NaN, 0],
])('a duration of %s counts as %s seconds', (value, seconds) => {
  expect(normalizeDuration(value)).toBe(seconds)
})

test('times above one hour are shown in minutes', () => {
  expect(formatPlaybackTime(5.9, 3725)).toBe('0:05 / 62:05')
})

test.each([
  ['no width yet', 0, [], 20, 6.72],
  ['no levels', 100, [], 17, 6.72],
  ['one level', 100, [0.5], 17, 21],
  ['silence', 100, [0.08, 0.08], 17, 4],
])('bars with %s', (_situation, width, levels, count, height) => {
  const bars = getBarHeights(width, levels)
  expect(bars).toHaveLength(count)
  for (const bar of bars) expect(bar).toBeCloseTo(height)
})

test('peaks stay at the same relative position at any width', () => {
  const levels = readLevels(
    Array.from({length: 120}, (_, index) => (Math.abs(index - 60) < 8 ? 1 : 0.1)),
  )
  for (const width of [120, 300, 700]) {
    const bars = getBarHeights(width, levels)
    const highest = bars.indexOf(Math.max(...bars)) / (bars.length - 1)
    expect(Math.abs(highest - 0.5)).toBeLessThan(0.1)
  }
})

test('invalid levels are replaced by quiet ones', () => {
  expect(readLevels([null, 'x', 2, 0.5])).toEqual([0.08, 0.1, 1, 0.5])
})
