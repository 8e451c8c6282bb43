/*
 * Checks how recurrence rules are expanded into ISO instants, and how those instants become task
 * and event occurrences. A property test compares the expansion with the rrule package on random
 * rules that both read alike, and the tables of examples then pin down the window, the limits and
 * the cases where rules are simplified. The expansion works in the device's time zone, so tests
 * with fixed dates or instants run inside `withTimeZone`. The last tests build occurrences of an
 * unconfirmed series and pass them on to the retag functions.
 */
import fc from 'fast-check'
import {RRule} from 'rrule'
import {i18n} from '@/i18n/i18n'
import {withTimeZone} from '../../../testing/timeZone'
import {expandLocalRecurrence} from './expand'
import {
  buildLocalEventSeriesOccurrences,
  buildLocalTaskSeriesOccurrences,
  retagLocalEventSeriesOccurrences,
  retagLocalTaskSeriesOccurrences,
} from './localOccurrences'

const DAY_MS = 86_400_000

/**
 * The expansion doesn't read `timezone`; the zone set by `withTimeZone` decides. A `dtstart`
 * without an offset is a clock time in that zone.
 */
const makeRule = (rrule: string, dtstart = '2026-03-10T09:00:00', exDates?: string[]) => ({
  rrule,
  dtstart,
  timezone: 'Europe/Berlin',
  exDates,
})

/**
 * `now` has no offset either, so it must be parsed while the test's zone is in force. With the
 * default, the window runs from 2025-09-11 to 2027-03-11.
 */
const expand = (rrule: string, dtstart?: string, exDates?: string[], now = '2026-03-10T12:00:00') =>
  expandLocalRecurrence(makeRule(rrule, dtstart, exDates), new Date(now))

// The rrule package computes local times if they are passed as if they were UTC.

const list = (numbers: readonly (number | string)[]) => numbers.join(',')

/**
 * A subarray keeps the order of its source and has no duplicates, and the minimum of one avoids an
 * empty BY list.
 */
const someOf = <Value>(values: readonly Value[]) =>
  fc.subarray([...values], {minLength: 1, maxLength: 4})

const range = (from: number, to: number) =>
  Array.from({length: to - from + 1}, (_, at) => from + at)

/** Rules that this code and the rrule package interpret in the same way. */
const commonRule = fc.oneof(
  fc.constant('FREQ=DAILY'),
  fc.constant('FREQ=WEEKLY'),
  someOf(['MO', 'TU', 'WE', 'TH', 'FR', 'SA', 'SU']).map(days => `FREQ=WEEKLY;BYDAY=${list(days)}`),
  fc.constant('FREQ=MONTHLY'),
  someOf(range(1, 31)).map(days => `FREQ=MONTHLY;BYMONTHDAY=${list(days)}`),
  fc.constant('FREQ=YEARLY'),
  someOf(range(1, 12)).map(months => `FREQ=YEARLY;BYMONTH=${list(months)}`),
  fc
    .tuple(someOf(range(1, 12)), someOf(range(1, 31)))
    .map(([months, days]) => `FREQ=YEARLY;BYMONTH=${list(months)};BYMONTHDAY=${list(days)}`),
)

/**
 * Days are offsets from 10 March 2026. The ranges include series that begin years before the
 * window, begin after it, or end before they start. UNTIL is at 23:59:59, so a start at any minute
 * still falls within the last day.
 */
const repetition = fc.record({
  rule: commonRule,
  interval: fc.integer({min: 1, max: 5}),
  limit: fc.oneof(
    fc.constant(''),
    fc.integer({min: 1, max: 400}).map(count => `;COUNT=${count}`),
    fc
      .integer({min: -300, max: 500})
      .map(days => new Date(Date.UTC(2026, 2, 10 + days)).toISOString().slice(0, 10))
      .map(date => `;UNTIL=${date.replaceAll('-', '')}T235959Z`),
  ),
  startDay: fc.integer({min: -1500, max: 400}),
  startMinute: fc.integer({min: 0, max: 24 * 60 - 1}),
  today: fc.integer({min: 0, max: 365}),
})

/**
 * Reads the UTC fields as a clock time in the current zone: 09:00Z becomes 09:00 in Berlin, which
 * is 08:00Z in winter. This turns rrule's results into real instants.
 */
const asWallClock = (date: Date) =>
  new Date(
    date.getUTCFullYear(),
    date.getUTCMonth(),
    date.getUTCDate(),
    date.getUTCHours(),
    date.getUTCMinutes(),
  )

// Zones with clock changes also exercise the cached UTC offset: an offset kept for too long would
// shift the occurrences after a change.
test.each([
  'UTC',
  'Europe/Berlin',
  'America/New_York',
  // A half-hour daylight saving time, and a clock change at midnight.
  'Australia/Lord_Howe',
  'America/Santiago',
  'Asia/Kathmandu',
])('gives the same instants as rrule in %s', zone => {
  withTimeZone(zone, () =>
    fc.assert(
      fc.property(repetition, ({rule, interval, limit, startDay, startMinute, today}) => {
        // The minutes roll over into hours, so 1439 means 23:59.
        const start = new Date(Date.UTC(2026, 2, 10 + startDay, 0, startMinute))
        // A series can't start at a time skipped by a clock change.
        fc.pre(asWallClock(start).getMinutes() === start.getUTCMinutes())
        // Equal minutes alone don't reveal a gap of a full hour: 02:30 in Berlin would become
        // 03:30. The check of the minutes finds the half-hour gap of Lord Howe.
        fc.pre(asWallClock(start).getHours() === start.getUTCHours())
        // Only the local calendar day of `now` matters for the window, not the hour.
        const now = new Date(2026, 2, 10 + today, 15)
        const rrule = `${rule};INTERVAL=${interval}${limit}`
        // Cutting off ".000Z" makes the start a local clock time instead of an instant.
        const dtstart = start.toISOString().slice(0, 19)

        // The window ends one millisecond before day 367, so all of day 366 belongs to it. The
        // slice below repeats the expansion's limit of 370.
        const midnight = Date.UTC(2026, 2, 10 + today)
        const expected = new RRule({...RRule.parseString(rrule), dtstart: start})
          .between(new Date(midnight - 180 * DAY_MS), new Date(midnight + 367 * DAY_MS - 1), true)
          .slice(0, 370)
          .map(date => asWallClock(date).toISOString())
        expect(expandLocalRecurrence(makeRule(rrule, dtstart), now)).toEqual(expected)
      }),
      {numRuns: 250},
    ),
  )
})

const dates = (instants: string[]) => instants.map(instant => instant.slice(0, 10))

describe('in Berlin', () => {
  // Each row ends with the number of occurrences and the first and last local date. For COUNT=200
  // from 22 August, 20 days lie before the window, which leaves 180. Monthly rules don't read
  // BYDAY, and -1 is dropped from BYMONTHDAY, so both rows fall back to the start's day, the 10th.
  test.each([
    ['a daily series fills the window', 'FREQ=DAILY', undefined, 367, '2026-03-10', '2027-03-11'],
    [
      'an old daily series is limited to 370 occurrences',
      'FREQ=DAILY',
      '2025-08-22',
      370,
      '2025-09-11',
      '2026-09-15',
    ],
    ['a rule without a frequency is daily', '', undefined, 367, '2026-03-10', '2027-03-11'],
    [
      'an ordinal weekday is treated as weekly',
      'FREQ=MONTHLY;BYDAY=1MO;COUNT=2',
      undefined,
      2,
      '2026-03-10',
      '2026-04-10',
    ],
    [
      'a day from the end of the month is ignored',
      'FREQ=MONTHLY;BYMONTHDAY=-1;COUNT=2',
      undefined,
      2,
      '2026-03-10',
      '2026-04-10',
    ],
    [
      '"the first Monday" becomes every Monday',
      'FREQ=WEEKLY;BYDAY=1MO;COUNT=2',
      undefined,
      2,
      '2026-03-16',
      '2026-03-23',
    ],
    [
      'months without a 31st are skipped',
      'RRULE:FREQ=MONTHLY;COUNT=2',
      '2026-01-31T09:00',
      2,
      '2026-01-31',
      '2026-03-31',
    ],
    [
      'COUNT includes occurrences before the window',
      'FREQ=DAILY;COUNT=200',
      '2025-08-22',
      180,
      '2025-09-11',
      '2026-03-09',
    ],
    [
      'a date in UNTIL includes its evening',
      'FREQ=DAILY;UNTIL=20260311',
      '2026-03-10T23:00:00',
      2,
      '2026-03-10',
      '2026-03-11',
    ],
    [
      'a date with dashes in UNTIL means its midnight',
      'FREQ=DAILY;UNTIL=2026-03-11',
      undefined,
      1,
      '2026-03-10',
      '2026-03-10',
    ],
  ])('%s', (_situation, rrule, dtstart, count, first, last) => {
    // A start without a time is midnight in Berlin, so the dates are compared in that zone. The
    // Swedish format is YYYY-MM-DD.
    const instants = withTimeZone('Europe/Berlin', () => expand(rrule, dtstart))
    // Early in the morning, UTC still has the day before.
    const local = instants.map(instant =>
      new Date(instant).toLocaleDateString('sv-SE', {timeZone: 'Europe/Berlin'}),
    )
    expect([local.length, local[0], local.at(-1)]).toEqual([count, first, last])
  })

  // The Z in UNTIL is ignored, so the end in the last row is noon in Berlin. Read as UTC it would
  // be 13:00 there, and the first occurrence would be kept.
  test.each([
    ['hourly', 'FREQ=HOURLY', undefined],
    ['an invalid start', 'FREQ=DAILY', 'soon'],
    ['a start after the window', 'FREQ=DAILY', '2027-03-12'],
    [
      'an end at noon before a series at one',
      'FREQ=DAILY;UNTIL=20260310T120000Z',
      '2026-03-10T13:00:00',
    ],
  ])('nothing for %s', (_situation, rrule, dtstart) => {
    expect(withTimeZone('Europe/Berlin', () => expand(rrule, dtstart))).toEqual([])
  })

  test('an exclusion applies to the whole day and still counts towards COUNT', () => {
    // 23:30Z on 11 March is 00:30 on 12 March in Berlin, so this entry excludes the 12th. Text
    // that isn't a date is skipped. Of the four counted days, 10 to 13 March, only the last
    // remains.
    const excluded = ['2026-03-10', '2026-03-11T18:00:00', '2026-03-11T23:30:00.000Z', 'never']
    expect(
      dates(withTimeZone('Europe/Berlin', () => expand('FREQ=DAILY;COUNT=4', undefined, excluded))),
    ).toEqual(['2026-03-13'])
  })
})

const series = {title: '', recurrence: {...makeRule('FREQ=DAILY;COUNT=3'), exDates: []}}

test('occurrences of a new task series have the status "today" or "upcoming"', () => {
  // The expected title is English interface text, so the language must be set before the
  // occurrences are built.
  i18n.setLanguage('en')
  const workspace = {id: 'w1', name: 'Home'}
  const tasks = withTimeZone('Europe/Berlin', () =>
    buildLocalTaskSeriesOccurrences({
      localSeriesId: 'local-taskSeries-1',
      seriesPayload: {...series, workspaceId: 'w1'},
      sourceTask: {workspace, assignee: {id: 'u1'}},
      now: new Date('2026-03-11T23:30:00'),
    }),
  )
  // Tomorrow begins at 2026-03-11T23:00Z, midnight in Berlin. The occurrences at 08:00Z on 10 and
  // 11 March are earlier, so even the past one is "today".
  expect(tasks.map(task => task.status)).toEqual(['today', 'today', 'upcoming'])
  expect(tasks[2]).toMatchObject({
    id: 'virtual:local-taskSeries-1:2026-03-12T08:00:00.000Z',
    title: 'New task',
    scheduledAt: '2026-03-12T08:00:00.000Z',
    workspace,
    assigneeId: 'u1',
    assignee: {id: 'u1'},
  })
})

// 22:00 to 06:00 is eight clock hours but only seven elapsed hours in this night. Adding elapsed
// time would end the event at 05:00Z.
test('a new event series keeps its instants when the time zone changes before it is sent', () => {
  const [event] = withTimeZone('Europe/Berlin', () =>
    buildLocalEventSeriesOccurrences({
      localSeriesId: 'local-eventSeries-1',
      seriesPayload: {
        start: '22:00',
        end: '06:00',
        recurrence: {...makeRule('FREQ=DAILY'), dtstart: '2026-03-28T22:00:00', exDates: []},
      },
      now: new Date('2026-03-28T12:00:00Z'),
    }),
  )
  // The clocks change in this night.
  expect(event).toMatchObject({start: '2026-03-28T21:00:00.000Z', end: '2026-03-29T04:00:00.000Z'})
})

test("only the series' own occurrences get the confirmed ID", () => {
  const now = new Date('2026-03-10T12:00:00Z')
  const rule = makeRule('FREQ=WEEKLY')
  const common = {localSeriesId: 'local-1', seriesPayload: series, now}
  const [task] = buildLocalTaskSeriesOccurrences(common)
  const [event] = buildLocalEventSeriesOccurrences({...common, sourceEvent: {allDay: true}})
  const sync = {status: 'local' as const, message: '', updatedAt: ''}
  const at = task!.occurrenceAt
  const other = {id: 't', title: 'Milk'}

  // The unrelated task has no series ID, so it is missing from the result rather than passed
  // through unchanged.
  const tasks = retagLocalTaskSeriesOccurrences([{...task!, sync}, other], 'local-1', 's1', rule)
  expect(tasks).toEqual([
    {...task, id: `virtual:s1:${at}`, seriesId: 's1', recurring: rule, series: [rule]},
  ])
  // `toEqual` treats an undefined property like a missing one, so this checks that the key itself
  // is gone.
  expect(tasks[0]).not.toHaveProperty('sync')
  const events = retagLocalEventSeriesOccurrences([event!, other], 'local-1', 's1', rule)
  expect(events).toMatchObject([{allDay: true, seriesId: 's1', series: {id: 's1', ...rule}}])
})
