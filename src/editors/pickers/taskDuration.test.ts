/*
 * Checks how minute totals are split for the wheels, limited, joined again and formatted.
 */
import {i18n} from '@/i18n/i18n'
import {
  formatTaskDuration,
  getTaskDurationParts,
  getTaskDurationTotal,
  normalizeTaskDurationMinuteWheelValue,
} from './taskDuration'

// 7 rounds to the five-minute row 5, and 9000 is cut to the maximum of 99:55. Values that are no
// finite number open as 0:00.
test.each([
  [90, 1, 30],
  [7, 0, 5],
  [2, 0, 0],
  // The remaining minutes don't become another hour.
  [119, 1, 55],
  [9000, 99, 55],
  [-30, 0, 0],
  [NaN, 0, 0],
  [Infinity, 0, 0],
  [undefined, 0, 0],
])('%p minutes open as %i:%i', (total, hours, minutes) => {
  expect(getTaskDurationParts(total)).toEqual({hours, minutes})
})

test('values from the wheels are limited to the valid range', () => {
  // 60 is limited to 55 before rounding, and 12.9 is first cut to 12.
  expect([53, 52, 60, 12.9].map(normalizeTaskDurationMinuteWheelValue)).toEqual([55, 50, 55, 10])
  expect(getTaskDurationTotal(120, 70)).toBe(5995)
})

test.each([
  ['ru', ['Длительность', '45 мин', '1 ч 30 мин', '9 ч', '1 д', '3 д']],
  ['en', ['Duration', '45 min', '1 h 30 min', '9 h', '1 d', '3 d']],
  ['es', ['Duración', '45 min', '1 h 30 min', '9 h', '1 d', '3 d']],
])('durations in %s', (language, texts) => {
  i18n.setLanguage(language)
  // A day means eight working hours, so 1440 minutes are three days.
  expect([null, 45, 90, 540, 480, 1440].map(formatTaskDuration)).toEqual(texts)
})
