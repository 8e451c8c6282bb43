import {isValidRule, listOccurrencesBetween} from './recurrence'
import {DAY} from './time'

const may = [Date.parse('2026-05-01'), Date.parse('2026-06-01')] as const

const daysIn = (rrule: string, dtstart = '2026-05-04T09:00:00') =>
  listOccurrencesBetween({rrule, dtstart, timezone: 'Europe/Berlin', exDates: []}, ...may).map(
    instant => Number(instant.slice(8, 10)),
  )

test.each([
  ['every other week on two days', 'FREQ=WEEKLY;INTERVAL=2;BYDAY=MO,FR', [4, 8, 18, 22]],
  ['the last day counts to its end', 'FREQ=DAILY;UNTIL=20260506', [4, 5, 6]],
  [
    'an hour of the last day is one of the series’ own clock',
    'FREQ=DAILY;UNTIL=20260506T080000Z',
    [4, 5],
  ],
  ['one occurrence a day, whatever hours are named', 'FREQ=DAILY;COUNT=2;BYHOUR=1,2,3', [4, 5]],
  ['an interval that is none', 'FREQ=DAILY;COUNT=2;INTERVAL=-1', [4, 5]],
])('%s', (_situation, rrule, days) => {
  expect(daysIn(rrule)).toEqual(days)
})

test.each([
  'FREQ=DAILY;INTERVAL=3',
  'FREQ=DAILY;BYDAY=MO,TU;COUNT=900',
  'FREQ=DAILY;COUNT=3000',
  'FREQ=WEEKLY;INTERVAL=3;BYDAY=SU,MO,FR',
  'FREQ=WEEKLY;INTERVAL=2;BYDAY=SU;UNTIL=20260520',
  'FREQ=WEEKLY;COUNT=1000;UNTIL=20260520',
  'FREQ=MONTHLY;BYDAY=-1FR;INTERVAL=5',
])('jumping years ahead gives the same dates as counting from the start: %s', rrule => {
  for (const day of ['2018-05-06', '2018-05-07', '2018-05-09']) {
    const rule = {rrule, dtstart: `${day}T09:00:00`, timezone: 'Europe/Berlin', exDates: []}
    const since = listOccurrencesBetween(rule, Date.parse(day), may[1])
    const isInMay = (instant: string) => Date.parse(instant) >= may[0]
    expect(listOccurrencesBetween(rule, ...may)).toEqual(since.filter(isInMay))
  }
})

test('a skipped clock time moves forward, and of a repeated one the first counts', () => {
  const nightly = {
    rrule: 'FREQ=DAILY',
    dtstart: '2026-01-01T02:30:00',
    timezone: 'Europe/Berlin',
    exDates: [],
  }
  const on = (day: string) =>
    listOccurrencesBetween(nightly, Date.parse(day), Date.parse(day) + DAY - 1)
  expect(on('2026-03-29')).toEqual(['2026-03-29T01:30:00.000Z'])
  expect(on('2026-10-25')).toEqual(['2026-10-25T00:30:00.000Z'])
})

test.each([
  ['the 29th of February', 'FREQ=YEARLY;BYMONTH=2;BYMONTHDAY=29', true],
  ['the 30th of February', 'FREQ=DAILY;BYMONTH=2;BYMONTHDAY=30', false],
  ['every hour', 'FREQ=HOURLY', false],
  ['a day of no name', 'FREQ=WEEKLY;BYDAY=XX', false],
])('a rule without any occurrence is refused quickly: %s', (_situation, rrule, isReadable) => {
  // Searching until the last year takes twenty times as long. This is CPU time, since other processes may be using the
  // machine.
  const before = process.cpuUsage()
  expect(isValidRule({rrule, dtstart: '2026-05-04'})).toBe(isReadable)
  expect(process.cpuUsage(before).user).toBeLessThan(15_000_000)
})
