/*
 * Checks how typed times become a range and how the range reacts when an endpoint or the duration
 * changes, within one day and past midnight.
 */
import {
  getTimeRangeTexts,
  parseTimeRange,
  parseTimeInput,
  setTimeRangeDuration,
  moveTimeRangeEndpoint,
} from './timeRange'

// With a colon, "7:5" means 7:05. Without one, other characters are dropped, so "9.30" reads as
// 930.
test.each([
  ['9', 540],
  ['930', 570],
  ['0905', 545],
  ['9.30', 570],
  ['7:5', 425],
  [' 7:05 ', 425],
  ['23:59', 1439],
  ['24:00', null],
  ['12:60', null],
  ['1:2:3', null],
  ['12345', null],
  ['--:--', null],
  ['abc', null],
  ['  ', null],
  [null, null],
])('%j is parsed as %j', (text, minutes) => {
  expect(parseTimeInput(text)).toBe(minutes)
})

// The default 30 minutes are cut at 23:59, which leaves an empty range for a start at 23:59.
test.each([
  ['nothing', undefined, undefined, [540, 570]],
  ['an end before the start', '10:00', '09:00', [600, 630]],
  ['a start late at night', '23:45', undefined, [1425, 1439]],
  ['the last minute of the day', '23:59', undefined, [1439, 1439]],
])('opens with %s', (_situation, start, end, range) => {
  expect(Object.values(parseTimeRange(start, end))).toEqual(range)
})

test('moving the start moves the end as well, up to midnight', () => {
  const range = parseTimeRange('22:30', '23:30')
  expect(moveTimeRangeEndpoint(range, 'start', 21 * 60)).toEqual({start: 1260, end: 1320})
  expect(moveTimeRangeEndpoint(range, 'start', 23 * 60 + 30)).toEqual({start: 1410, end: 1439})

  // An end before the start is kept as it is. Its duration counts as 0, so the next start move
  // uses the default 30 minutes.
  const emptied = moveTimeRangeEndpoint(range, 'end', 8 * 60)
  expect(emptied).toEqual({start: 1350, end: 480})
  expect(moveTimeRangeEndpoint(emptied, 'start', 600)).toEqual({start: 600, end: 630})
})

test('an event past midnight keeps its end on the next day in every step', () => {
  const range = parseTimeRange('22:00', '01:30', true)
  const timesOf = (next: typeof range) => Object.values(getTimeRangeTexts(next)).join('-')
  expect(timesOf(range)).toBe('22:00-01:30')
  // The 210 minutes are kept: 23:00 plus 3:30 is 02:30 on the next day.
  expect(timesOf(moveTimeRangeEndpoint(range, 'start', 23 * 60))).toBe('23:00-02:30')
  expect(timesOf(setTimeRangeDuration(range, 90))).toBe('22:00-23:30')
  // The end returns to the first day, but `passesMidnight` stays set. An end of 00:30 therefore
  // lands on the next day again, 150 minutes after 22:00, and a start at 01:00 gives 03:30.
  const earlier = moveTimeRangeEndpoint(range, 'end', 23 * 60)
  expect(timesOf(earlier)).toBe('22:00-23:00')
  expect(
    timesOf(moveTimeRangeEndpoint(moveTimeRangeEndpoint(earlier, 'end', 30), 'start', 60)),
  ).toBe('01:00-03:30')
})
