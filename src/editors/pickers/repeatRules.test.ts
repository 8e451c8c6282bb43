/*
 * Checks how rule strings are read, built and labelled, and how the first and last day of a simple
 * repeat are limited. The fixed clock matters only to the last group, where today is the earliest
 * day.
 */
import type {SimpleRecurrence} from '@/data/types'
import {
  buildRecurringRule,
  formatRecurring,
  getRecurrenceMode,
  getRuleWeekdays,
  normalizeSimpleRecurrenceRange,
  withSimpleRecurrenceRange,
} from './repeatRules'

const rule = (rrule: string) => ({rrule, dtstart: '2026-01-31T10:00:00', timezone: 'Europe/Berlin'})

// Lower case and spaces are tolerated, but "1MO" is no plain weekday code and is dropped. An
// hourly rule falls back to the weekly tab, yet its label is "Other".
test.each([
  ['FREQ=DAILY;INTERVAL=1', 'daily', 'Every day'],
  ['freq=daily', 'daily', 'Every day'],
  ['FREQ=WEEKLY;BYDAY=FR,MO', 'weekly', 'Mo, Fr'],
  ['FREQ=WEEKLY;BYDAY= we ,1MO', 'weekly', 'We'],
  ['FREQ=WEEKLY', 'weekly', 'Once a week'],
  ['FREQ=MONTHLY;BYMONTHDAY=3', 'monthly', 'Once a month'],
  ['FREQ=YEARLY', 'yearly', 'Once a year'],
  ['FREQ=HOURLY', 'weekly', 'Other'],
])('%s is edited on the tab "%s" and called "%s"', (rrule, mode, label) => {
  expect([getRecurrenceMode(rule(rrule)), formatRecurring(rule(rrule))]).toEqual([mode, label])
})

test.each([
  ['monthly', 'FREQ=MONTHLY;BYMONTHDAY=31'],
  ['yearly', 'FREQ=YEARLY;BYMONTH=1;BYMONTHDAY=31'],
] as const)('a %s rule takes its day from the item', (mode, rrule) => {
  expect(buildRecurringRule(mode, new Date(2026, 0, 31, 10))).toMatchObject({
    rrule,
    dtstart: '2026-01-31T10:00:00',
  })
})

test('weekdays keep the order of the week', () => {
  // Monday is 0, so Tuesday is 1 and Sunday 6, whatever their order in the rule.
  expect(getRuleWeekdays(rule('FREQ=WEEKLY;BYDAY=SU,TU'))).toEqual([1, 6])
})

describe('the days of a simple repeat', () => {
  beforeEach(() => jest.useFakeTimers({now: new Date(2026, 2, 11, 10)}))
  afterEach(() => jest.useRealTimers())
  const day = (date: number) => new Date(2026, 2, date)

  test('are in order and not before today', () => {
    // The swapped days are sorted to 5 and 20, then the 5th is raised to today, the 11th.
    const {startDate, endDate} = normalizeSimpleRecurrenceRange(day(20), day(5))
    expect([startDate, endDate]).toEqual([day(11), day(20)])
  })

  test('the last day is stored or removed', () => {
    const simple: SimpleRecurrence = {frequency: 'daily', timezone: 'UTC', until: '2026-03-01'}
    const bounded = withSimpleRecurrenceRange(simple, {startDate: day(11), endDate: day(20)})
    expect(bounded.until).toBe('2026-03-20')
    // Without an end date the old `until` must disappear, not be carried over.
    expect(withSimpleRecurrenceRange(simple, {startDate: day(11), endDate: null})).toEqual({
      frequency: 'daily',
      timezone: 'UTC',
    })
  })
})
