/*
 * Checks the parsing, calendar arithmetic and labels of dates, with the device's locale mocked
 * apart from the app's language. Inputs without a zone are read as local time, so most
 * expectations don't depend on where the tests run.
 */
import {deviceLocales} from '@/platform/locales'
import {withTimeZone} from '../../testing/timeZone'
import {timeToMinutes} from './clockTimes'
import {
  activityDayKey,
  addDays,
  addMonths,
  dateFromLocalInput,
  formatDate,
  formatRelativeDay,
  formatTime,
  getDateKey,
  getMonthGridDays,
  isBeforeToday,
  isSameLocalDay,
  monthLabels,
  safeDate,
  startOfWeek,
  toDate,
  toLocalDateTimeSeconds,
  weekdayLabels,
} from './dates'
import {i18n} from './i18n'

jest.mock('@/platform/locales', () => ({
  deviceLocales: {getLocales: jest.fn(() => []), getCalendarTimeZone: () => null},
}))
const setDeviceLanguage = (languageCode: string, languageTag: string) =>
  jest.mocked(deviceLocales).getLocales.mockReturnValue([{languageCode, languageTag}])

beforeEach(() => i18n.setLanguage('ru'))

// 0 would be a valid timestamp, but falsy values count as no date. 'next week' gets as far as the
// Date constructor, which can't parse it.
test.each([0, '', null, undefined, false, 'next week'] as const)('%j is not a date', value => {
  expect(toDate(value)).toBeNull()
  expect(isSameLocalDay(value)).toBe(false)
  expect(isBeforeToday(value)).toBe(false)
  expect(formatDate(value)).toBe('')
  expect(formatTime(value)).toBe('')
  expect(formatRelativeDay(value)).toBeNull()
  expect(activityDayKey(value)).toBe('earlier')
})

// Daylight saving time starts on 31 March 2024 and ends on 27 October, which gives days of 23 and 25 hours.
test.each([
  ['late yesterday, just after midnight', '2024-05-07T00:05', '2024-05-06T23:50', 'Вчера'],
  ['the next day, after a 23-hour day', '2024-03-31T00:30', '2024-04-01T23:30', 'Завтра'],
  ['the next day, after a 25-hour day', '2024-10-27T00:30', '2024-10-28T00:10', 'Завтра'],
  ['the previous day, a 25-hour day', '2024-10-28T12:00', '2024-10-27T00:10', 'Вчера'],
  ['two days later', '2024-05-07T12:00', '2024-05-09T00:00', null],
])('%s', (_situation, now, value, label) => {
  // Midnights 23 or 25 hours apart are 0.96 or 1.04 days, which both round to 1.
  expect(formatRelativeDay(value, {now: new Date(now)})).toBe(label)
})

test('relative days are limited to keys, and future days count as earlier in activity lists', () => {
  const now = new Date('2024-05-07T12:00')
  // Tomorrow is recognized as day 1, but `keys` doesn't contain it.
  expect(formatRelativeDay('2024-05-08T12:00', {now, keys: ['today', 'yesterday']})).toBeNull()
  expect(activityDayKey('2024-05-06T23:59', now)).toBe('yesterday')
  expect(activityDayKey('2024-05-08T00:01', now)).toBe('earlier')
})

// Month 13 rolls over into January of the next year instead of being rejected.
test.each([
  ['2024-05-07', '2024-05-07T09:00:00'],
  ['2024-13-01', '2025-01-01T09:00:00'],
])('the input %s becomes %s', (text, local) => {
  expect(toLocalDateTimeSeconds(new Date(dateFromLocalInput(text)))).toBe(local)
})

// The first text has no day, the second has '07T10:00' as its day, which is NaN, and the third has
// a year beyond the range of Date.
test.each(['2024-05', '2024-05-07T10:00', '999999-01-01'])(
  'the invalid input %s becomes the current time',
  text => {
    expect(Math.abs(Date.parse(dateFromLocalInput(text)) - Date.now())).toBeLessThan(5000)
  },
)

test('dates are in the device’s language, relative days in the app’s', () => {
  setDeviceLanguage('en', 'en-US')
  // `\s` also matches the narrow no-break space that some ICU versions put before AM.
  expect(formatTime('2024-05-07T09:05')).toMatch(/^09:05\sAM$/)
  expect(weekdayLabels()).toEqual(['Mon', 'Tue', 'Wed', 'Thu', 'Fri', 'Sat', 'Sun'])
  expect(formatRelativeDay(new Date())).toBe('Сегодня')

  setDeviceLanguage('ru', 'ru-RU')
  expect(formatTime('2024-05-07T09:05')).toBe('09:05')
  expect(weekdayLabels()[0]).toBe('Пн')
  expect(monthLabels()[0]).toBe('Январь')
})

test('times follow changes of the time zone and daylight saving time', () => {
  setDeviceLanguage('ru', 'ru-RU')
  // At 01:00 UTC clocks in Berlin jump from 02:00 to 03:00, so one hour turns 01:30 into 03:30. In
  // New York it is still the evening of 30 March. The cached formatters must not hold on to the
  // first zone.
  const times = () => ['2024-03-31T00:30Z', '2024-03-31T01:30Z'].map(formatTime)
  expect(withTimeZone('Europe/Berlin', times)).toEqual(['01:30', '03:30'])
  expect(withTimeZone('America/New_York', times)).toEqual(['20:30', '21:30'])
  expect(withTimeZone('America/New_York', () => formatDate('2024-03-31T00:30Z'))).toBe('30 мар.')
})

const key = (date: Date | null) => date && getDateKey(date)

// February 2026 has 28 days, so day 30 becomes 2 March.
test.each([
  [' 2026-05-03 ', '2026-05-03'],
  ['2026-02-30', '2026-03-02'],
  ['', null],
  ['soon', null],
])('the date "%s"', (text, expected) => expect(key(safeDate(text))).toBe(expected))

// '9:05' is 9 * 60 + 5 = 545. '24:00' fails the hour limit and isn't a date either, while a bare
// date means local midnight, minute 0.
test.each([
  ['9:05', 545],
  ['24:00', null],
  ['--:--', null],
  ['2026-05-03', 0],
  ['2026-05-03T14:30:00', 870],
  [new Date('2026-05-03T07:15'), 435],
])('the time %s', (value, expected) => expect(timeToMinutes(value)).toBe(expected))

test('addDays keeps the time of day across a DST change, addMonths returns the first of the month', () => {
  expect(addDays(new Date(2026, 2, 28, 9), 1).getHours()).toBe(9)
  expect(key(addMonths(new Date(2026, 0, 31), 1))).toBe('2026-02-01')
  // 3 May 2026 is a Sunday, the last day of its week, so the start is six days back.
  expect(key(startOfWeek(new Date(2026, 4, 3)))).toBe('2026-04-27')
  // 1 March 2026 is a Sunday, too: the 42 days run from 23 February to 5 April, the two dates
  // checked here.
  expect(getMonthGridDays(new Date(2026, 2, 15)).map(key)).toEqual(
    expect.arrayContaining(['2026-02-23', '2026-04-05']),
  )
})
