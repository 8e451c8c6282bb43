/*
 * Checks the texts of reminders, the time at which a relative one fires, and how a new one joins a
 * list. The small builders create reminders of each kind, and the fixed clock decides what counts
 * as today.
 */
import {i18n} from '@/i18n/i18n'
import type {Reminder} from '@/data/types'
import {
  formatReminderDetail,
  formatReminderValue,
  getRelativeTargetDate,
  withReminder,
} from './reminderRules'

const now = new Date(2026, 2, 11, 10, 20)
const at = (day: number, hour = 0, minute = 0) => new Date(2026, 2, day, hour, minute)
const before = (offsetMinutes?: number): Reminder => ({kind: 'before', offsetMinutes})
const after = (offsetMinutes: number): Reminder => ({kind: 'after', offsetMinutes})
/**
 * A string is passed through unchanged, so tests can supply a time that can't be parsed.
 */
const absolute = (remindAt: Date | string): Reminder => ({
  kind: 'absolute',
  remindAt: typeof remindAt === 'string' ? remindAt : remindAt.toISOString(),
})

beforeEach(() => {
  jest.useFakeTimers({now})
  i18n.setLanguage('en')
})
afterEach(() => jest.useRealTimers())

test.each([
  [
    'ru',
    ['За 0 мин', 'За 15 мин', 'За 90 мин', 'За 1 час', 'За 25 часов', 'За 2 дня', 'Через 1 день'],
  ],
  [
    'en',
    [
      '0 min before',
      '15 min before',
      '90 min before',
      '1 hour before',
      '25 hours before',
      '2 days before',
      'In 1 day',
    ],
  ],
  [
    'es',
    [
      '0 min antes',
      '15 min antes',
      '90 min antes',
      '1 hora antes',
      '25 horas antes',
      '2 días antes',
      'Dentro de 1 día',
    ],
  ],
])('offsets in %s', (language, texts) => {
  i18n.setLanguage(language)
  // The missing offset reads as 0. 90 is no whole number of hours and stays in minutes, while 1500
  // is 25 hours but no whole number of days.
  const reminders = [before(), before(15), before(90), before(60), before(1500), before(2880)]
  expect([...reminders, after(1440)].map(formatReminderValue)).toEqual(texts)
})

// The chip shows the first reminder and counts the others. If the first has no text, the count
// includes it, hence "+2" for two unreadable ones.
test.each<[string, Reminder[] | null, string]>([
  ['none', null, ''],
  ['today', [absolute(at(11, 14, 30))], '02:30 PM'],
  ['another day', [absolute(at(12, 14, 30))], 'Mar 12'],
  ['offsets only', [before(15), after(60), before(5)], '15 min before +2'],
  ['an unreadable one', [absolute('soon')], ''],
  ['two unreadable ones', [absolute('soon'), absolute('later')], '+2'],
])('the chip of %s', (_situation, reminders, text) => {
  expect(formatReminderDetail(reminders)).toBe(text)
})

/**
 * `dateHasTime` follows from the presence of a date unless a test sets it.
 */
const fires = (
  kind: 'before' | 'after',
  offset: number | null,
  date: Date | null = null,
  dateHasTime = date !== null,
) => getRelativeTargetDate({kind, offset, date, dateHasTime}, now)

test('the time from which an offset is counted', () => {
  expect(fires('before', 60, at(12, 18))).toEqual(at(12, 17))
  // Midnight usually means that there is no time.
  expect(fires('before', 60, at(12))).toEqual(at(12, 8))
  // Without a time there is no morning fallback, so the result is unknown.
  expect(fires('before', 60, at(12), false)).toBeNull()
  expect(fires('after', 1440)).toEqual(at(12, 10, 20))
  expect(fires('after', null)).toBeNull()
  // This many minutes exceeds the range of `Date`, which must give null rather than an invalid
  // date.
  expect(fires('after', 1e15)).toBeNull()
})

test('a reminder replaces the one of the same kind', () => {
  const list = [{...before(15), id: 'r1'}, after(5)]
  // The new fields are laid over the old reminder, so its id and its place in the list survive.
  expect(withReminder(list, before(30))).toEqual([{...before(30), id: 'r1'}, after(5)])
  expect(withReminder(list, absolute('x'))).toEqual([...list, absolute('x')])
})
