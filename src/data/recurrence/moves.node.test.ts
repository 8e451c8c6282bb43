import {listOccurrencesBetween} from '../../../service/records/recurrence'
import {DAY_MS} from '@/i18n/units'
import {moveSeries, type OccurrencePosition} from './moves'

/** Monday 10 March 2025; the series have run since February. */
const TODAY = '2025-03-10'
const HORIZON = '2026-03-10'

const daysAfter = (day: string, count: number) =>
  new Date(Date.parse(day) + count * DAY_MS).toISOString().slice(0, 10)
const placeOn = (shown: string, clock = '10:00:00'): OccurrencePosition => ({
  shown,
  start: `${shown}T${clock}`,
})

const rules = [
  ['daily', 'FREQ=DAILY;INTERVAL=1'],
  ['every third day', 'FREQ=DAILY;INTERVAL=3'],
  ['Thursdays', 'FREQ=WEEKLY;BYDAY=TH'],
  ['weekly, as it is spoken', 'FREQ=WEEKLY'],
  ['every second Thursday', 'FREQ=WEEKLY;INTERVAL=2;BYDAY=TH'],
  ['Mondays and Thursdays', 'FREQ=WEEKLY;BYDAY=MO,TH'],
  ['monthly', 'FREQ=MONTHLY;BYMONTHDAY=20'],
  ['monthly, as it is spoken', 'FREQ=MONTHLY'],
] as const
const limits = [
  ['without an end', ''],
  ['60 times', ';COUNT=60'],
  ['until the end of July', ';UNTIL=20250731'],
  ['until a moment in July', ';UNTIL=20250731T103000Z'],
] as const
const moves = [
  ['a day on', 1],
  ['a day back', -1],
  ['more than a week back', -8],
  ['into the next week', 4],
  ['by two weeks and a day', 15],
  ['to another hour', 0],
] as const

const table = rules.flatMap(([name, rrule]) =>
  limits.flatMap(([limit, end]) =>
    moves.map(([move, days]) => [name, limit, move, rrule + end, days] as const),
  ),
)

const listDays = (rule: Parameters<typeof listOccurrencesBetween>[0], from: string, to: string) =>
  listOccurrencesBetween(rule, Date.parse(from), Date.parse(to)).map(at => at.slice(0, 10))

describe.each(table)('%s, %s, moved %s', (_name, limit, _move, rrule, days) => {
  const rule = {rrule, dtstart: '2025-02-20T10:00:00', timezone: 'UTC', exDates: []}
  const coming = listDays(rule, TODAY, HORIZON)
  const opened = coming.find(day => day >= '2025-04-08')!
  const from = placeOn(opened)
  const to = placeOn(daysAfter(opened, days), '15:00:00')
  const isEndless = limit === 'without an end'

  test('keeps all upcoming occurrences of a task and restores no past ones', () => {
    const moved = moveSeries(rule, {from, to, since: `${coming[0]}T10:00:00`, earliest: TODAY})
    const now = listDays({...moved, exDates: []}, '2025-01-01', '2026-06-10')
    expect(now[0]! >= TODAY).toBe(true)
    expect(now).toContain(to.shown)
    if (isEndless) expect(now.length).toBeGreaterThanOrEqual(coming.length)
    else if (!rrule.includes('COUNT') || coming.length < 60) {
      const all = listDays(rule, TODAY, '2032-01-01')
      expect(listDays({...moved, exDates: []}, TODAY, '2032-01-01')).toHaveLength(all.length)
    }
    expect(moved.dtstart.slice(10)).toBe('T15:00:00')
  })

  test('keeps the past occurrences of an event', () => {
    const moved = moveSeries(rule, {from, to})
    const now = listDays({...moved, exDates: []}, '2025-01-01', '2032-01-01')
    const before = listDays(rule, '2025-01-01', '2032-01-01')
    expect(now).toContain(to.shown)
    expect(Math.abs(now.length - before.length)).toBeLessThanOrEqual(isEndless ? 1 : 0)
    if (isEndless) {
      const past = (list: string[]) => list.filter(day => day < TODAY).length
      expect(Math.abs(past(now) - past(before))).toBeLessThanOrEqual(1)
    }
  })
})

test('exclusions move with the series', () => {
  const rule = {
    rrule: 'FREQ=WEEKLY;BYDAY=MO,TH',
    dtstart: '2025-02-20T10:00:00',
    timezone: 'Europe/Berlin',
    // Thursday 20 and Monday 24 March, and a Thursday in daylight saving time.
    exDates: ['2025-03-20T09:00:00.000Z', '2025-03-24T09:00:00.000Z', '2025-04-03T08:00:00.000Z'],
  }
  const moved = moveSeries(rule, {
    from: placeOn('2025-04-10'),
    to: placeOn('2025-04-11', '23:30:00'),
  })
  expect(moved.rrule).toBe('FREQ=WEEKLY;BYDAY=MO,FR')
  const days = listOccurrencesBetween(
    {...moved, exDates: moved.exDates!},
    Date.parse('2025-03-15'),
    Date.parse('2025-04-12'),
  ).map(at => at.slice(0, 10))
  expect(days).toEqual(['2025-03-17', '2025-03-28', '2025-03-31', '2025-04-07', '2025-04-11'])
})

test.each([
  {
    name: 'a deleted day without an occurrence takes none away that moves there',
    deleted: '2025-04-11',
    from: '2025-04-10',
    to: '2025-04-11',
    days: ['2025-04-07', '2025-04-11', '2025-04-14'],
  },
  {
    name: 'one that moves onto a deleted day of the series stands there',
    deleted: '2025-04-07',
    from: '2025-04-10',
    to: '2025-04-07',
    days: ['2025-04-07', '2025-04-10', '2025-04-14'],
  },
  {
    name: 'what was deleted before the start stays deleted when the series starts sooner',
    deleted: '2025-03-13',
    from: '2025-03-17',
    to: '2025-03-12',
    days: ['2025-03-12', '2025-03-19', '2025-03-20'],
  },
])('$name', ({deleted, from, to, days}) => {
  const rule = {
    rrule: 'FREQ=WEEKLY;BYDAY=MO,TH;COUNT=10',
    dtstart: '2025-03-17T10:00:00',
    timezone: 'UTC',
    exDates: [`${deleted}T10:00:00.000Z`],
  }
  const move = {from: placeOn(from), to: placeOn(to), since: rule.dtstart, earliest: TODAY}
  const moved = moveSeries(rule, move)
  expect(listDays({...moved, exDates: moved.exDates!}, days[0]!, `${days[2]}T12:00`)).toEqual(days)
})

test.each(['COUNT=4', 'UNTIL=20250327'])(
  'the last occurrence with %s can move to another weekday of the rule',
  end => {
    const rule = {
      rrule: `FREQ=WEEKLY;BYDAY=MO,TH;${end}`,
      dtstart: '2025-03-17T10:00:00',
      timezone: 'UTC',
      exDates: [],
    }
    const moved = moveSeries(rule, {from: placeOn('2025-03-27'), to: placeOn('2025-03-31')})
    const days = ['2025-03-17', '2025-03-20', '2025-03-24', '2025-03-27', '2025-03-31']
    expect(listDays({...moved, exDates: []}, TODAY, HORIZON)).toEqual(days)
  },
)

test("a rule that the device can't move gets only the new time", () => {
  const rule = {rrule: 'FREQ=MONTHLY;BYDAY=1MO', dtstart: '2025-02-03T10:00:00', timezone: 'UTC'}
  const move = {from: placeOn('2025-04-07'), to: placeOn('2025-04-08', '12:00:00')}
  expect(moveSeries(rule, move)).toEqual({...rule, dtstart: '2025-02-03T12:00:00'})
})
