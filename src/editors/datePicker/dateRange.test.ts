/*
 * Checks the pure range functions and the lookup of a day from a point on the grid. The range
 * tests write days as plain numbers: `day` turns them into dates with a time, and `dates` turns
 * the result back while checking that the time is gone. Null stands for a missing end throughout.
 */
import {getDateKey} from '@/i18n/dates'
import type {DateRangeSelection, RangeEndpoint} from '../types'
import {
  getClosestCalendarDayFromPoint,
  getDateRangeSelectionFromAnchor,
  getDraggedDateRangeSelection,
  getNextDateRangeSelection,
  normalizeDateRangeSelection,
} from './dateRange'
import {getMonthGrid} from './pickerDays'

/** A day in March 2026 at 14:30. Results must not contain the time. */
const day = (date: number | null) => (date === null ? null : new Date(2026, 2, date, 14, 30))

/**
 * Reduces a range to its two day numbers. The month is not compared, so the cases must stay within
 * one month.
 */
const dates = ({startDate, endDate}: DateRangeSelection) => {
  // A missing end counts as midnight and passes.
  for (const date of [startDate, endDate]) expect(date?.getHours() ?? 0).toBe(0)
  return [startDate?.getDate() ?? null, endDate?.getDate() ?? null]
}

/**
 * Start and end as days of the month.
 */
type Pair = [number | null, number | null]

// The third column is the minimum day. Both ends are raised to it, so 5 to 8 with a minimum of 10
// collapses to the single day 10.
test.each<[string, Pair, number | null, Pair]>([
  ['a reversed pair is put in order', [20, 10], null, [10, 20]],
  ['a pair before the minimum becomes its day', [5, 8], 10, [10, 10]],
  ['an end without a start stays', [null, 12], null, [null, 12]],
  ['a start alone loses its time', [20, null], null, [20, null]],
  ['the minimum itself is allowed', [10, null], 10, [10, null]],
])('normalizing: %s', (_situation, [start, end], minimum, expected) => {
  expect(dates(normalizeDateRangeSelection(day(start), day(end), day(minimum)))).toEqual(expected)
})

// A second tap completes a range just when it is on or after the start; 5 after 10 begins again at
// 5. Once both ends are set, any tap starts over, even inside the range.
test.each<[string, Pair, number, Pair]>([
  ['starts a range', [null, null], 12, [12, null]],
  ['completes a range', [10, null], 15, [10, 15]],
  ['on the start selects a single day', [10, null], 10, [10, 10]],
  ['before the start starts a new range', [10, null], 5, [5, null]],
  ['in a complete range starts a new one', [10, 15], 12, [12, null]],
])('a tap %s', (_situation, [start, end], tapped, expected) => {
  expect(dates(getNextDateRangeSelection(day(start), day(end), day(tapped)!))).toEqual(expected)
})

// The end that is not dragged stays fixed, and the pair is sorted afterwards: moving the start of
// 10 to 15 onto 20 leaves 15 and gives 15 to 20.
test.each<[string, Pair, RangeEndpoint, number, Pair]>([
  ['the start past the end', [10, 15], 'start', 20, [15, 20]],
  ['the start onto the end', [10, 15], 'start', 15, [15, 15]],
  ['the end before the start', [10, 15], 'end', 5, [5, 10]],
  ['the end inwards', [10, 15], 'end', 12, [10, 12]],
  ['a single day to the left, by whichever end', [10, 10], 'end', 7, [7, 10]],
  ['an open range onto itself', [10, null], 'start', 10, [10, null]],
])('dragging %s', (_situation, [start, end], endpoint, to, expected) => {
  const dragged = getDraggedDateRangeSelection(day(start), day(end), endpoint, day(to)!)
  expect(dates(dragged)).toEqual(expected)
})

// Drawing works in both directions from the anchor. Staying on the anchor leaves the range open
// instead of selecting a single day.
test.each<[number, Pair]>([
  [10, [10, null]],
  [7, [7, 10]],
  [14, [10, 14]],
])('drawing a range from the 10th to the %s', (to, expected) => {
  expect(dates(getDateRangeSelectionFromAnchor(day(10)!, day(to)!))).toEqual(expected)
})

// Cells of 40 by 48 points, 4 apart: the columns begin at 102, 146 and so on.
const layout = {windowX: 100, windowY: 200, width: 308, height: 256}

// The gap between the first two columns runs from 142 to 146, so 144 is equally far from both, and
// the later column wins. The second row begins at 252, which is 200 plus 48 plus 4. Points outside
// are pulled to the nearest cell.
test.each([
  ['in the first cell', 122, 224, '2026-03-30'],
  ['in the second row', 122, 276, '2026-04-06'],
  ['half-way between two columns', 144, 224, '2026-03-31'],
  ['left above the grid', 0, 0, '2026-03-30'],
  ['right below the grid', 999, 999, '2026-05-03'],
])('a point %s', (_situation, x, y, expected) => {
  // Month index 3 is April. Its grid starts on 30 March and has five rows, matching the layout's
  // height: 5 times 48 plus 4 gaps of 4 is 256.
  const days = getMonthGrid(new Date(2026, 3, 1))
  expect(getDateKey(getClosestCalendarDayFromPoint(days, layout, x, y)!)).toBe(expected)
})

test('a grid without a layout returns no day', () => {
  const days = getMonthGrid(new Date(2026, 3, 1))
  expect(getClosestCalendarDayFromPoint(days, null, 1, 1)).toBeNull()
  // A width of 28 is used up by six gaps of 4 and the inset of 2 on both sides, leaving no width
  // for the cells.
  expect(getClosestCalendarDayFromPoint(days, {...layout, width: 28}, 1, 1)).toBeNull()
  expect(getClosestCalendarDayFromPoint([], layout, 1, 1)).toBeNull()
})
