import {getDateKey} from '@/i18n/dates'
import {getMonthGrid, getNextQuarterTime, getNextWeekend, shiftTime} from './pickerDays'

test.each([
  ['six weeks that begin on a Sunday', 2026, 2, '2026-02-23', '2026-04-05', 42],
  ['five weeks over the clock change', 2026, 9, '2026-09-28', '2026-11-01', 35],
  ['four whole weeks', 2027, 1, '2027-02-01', '2027-02-28', 28],
])('a month of %s', (_situation, year, month, first, last, count) => {
  const days = getMonthGrid(new Date(year, month, 1)).map(getDateKey)
  expect([days[0], days.at(-1), new Set(days).size]).toEqual([first, last, count])
})

test.each([
  ['Friday', 6, 7],
  ['Saturday', 7, 14],
  ['Sunday', 8, 14],
])('the next weekend on a %s', (_weekday, date, saturday) => {
  expect(getNextWeekend(new Date(2026, 2, date, 12)).getDate()).toBe(saturday)
})

test.each([
  ['10:15:40', '10:15'],
  ['10:16:00', '10:30'],
  ['23:50:00', '00:00'],
])('the quarter at %s', (now, expected) => {
  expect(getNextQuarterTime(new Date(`2026-03-10T${now}`))).toBe(expected)
})

test('the time continues past midnight in both directions', () => {
  expect(shiftTime('23:55', 5)).toBe('00:00')
  expect(shiftTime('00:30', -60)).toBe('23:30')
})
