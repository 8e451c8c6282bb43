import type {DataValues} from '@/data/context'
import type {CalendarEvent, Task} from '@/data/types'
import {i18n} from '@/i18n/i18n'
import {withTimeZone} from '../../testing/timeZone'
import {buildUpcomingItemsByDay, getMonthLabel, getUpcomingDays} from './upcomingDays'
import {buildTodayStartupCache} from './todayStartupCache'
import {buildBuckets} from './todayTimeline'
import {
  canPlanDay,
  canSuggestNextSteps,
  getTodayRecords,
  getEventItems,
  getPlanIfCurrent,
  getUpcomingTasks,
} from './todayLists'
import {
  buildTodayRows,
  buildUpcomingRows,
  type CollapsedSection,
  type TodayRow,
  type UpcomingRow,
} from './todayRows'

const at = (day: number, hour = 0, minute = 0) => new Date(2026, 2, day, hour, minute)
const iso = (...time: Parameters<typeof at>) => at(...time).toISOString()
const today = at(10)

const event = (id: string, fields: Partial<CalendarEvent> = {}): CalendarEvent => ({
  id,
  title: id,
  date: iso(10),
  ...fields,
})
const task = (id: string, fields: Partial<Task> = {}): Task => ({id, title: id, ...fields})
const account = (records: Partial<DataValues>) =>
  ({
    tasks: [],
    events: [],
    workspaces: [],
    todayPlan: null,
    ...records,
  }) as unknown as DataValues

/**
 * Describes each row in one word: a card's ID, a heading with its count, or the number of collapsed
 * items.
 */
const draw = (rows: readonly (TodayRow | UpcomingRow)[]) =>
  rows
    .map(row => {
      if (row.kind === 'card') return row.mark ? `${row.record.id}*` : row.record.id
      if (row.kind === 'reveal') return `+${row.count}`
      return 'count' in row ? `${row.key}:${row.count}` : row.kind
    })
    .join(' ')

const drawDay = (data: DataValues, now = at(10, 9, 15), ...revealed: CollapsedSection[]) => {
  const buckets = buildBuckets({...getTodayRecords(data, today), now})
  return draw(buildTodayRows(buckets, {now, revealed: new Set(revealed)}))
}
const hours = (...list: number[]) =>
  list.map(hour =>
    task(`h${hour}`, {scheduledAt: iso(10, hour), scheduledHasTime: true, durationMinutes: 60}),
  )
const late = (count: number) =>
  Array.from({length: count}, (_, index) =>
    task(`late${index}`, {deadline: iso(10 - count + index)}),
  )

beforeAll(() => i18n.setLanguage('en'))

test('A long day collapses past, later and old overdue items', () => {
  const data = account({tasks: [...hours(6, 7, 8, 9, 10, 11, 12, 13), ...late(5)]})
  expect(drawDay(data)).toBe('byTime:8 +3 h9* h10 h11 h12 +1 overdue:5 late0 late1 late2 +2')
  expect(drawDay(data, at(10, 9, 15), 'earlier', 'current', 'overdue')).toBe(
    'byTime:8 earlier h6 h7 h8 h9* h10 h11 h12 h13 overdue:5 late0 late1 late2 late3 late4',
  )
})

test.each<[string, Partial<DataValues>, string]>([
  ['nothing', {}, ''],
  [
    'items without a time',
    {events: [event('e', {allDay: true})], tasks: [task('t', {deadline: iso(10)})]},
    'byTime:0 quiet noTime:2 e t',
  ],
  ['a tutorial task', {tasks: [task('t', {deadline: iso(10), onboardingStepKey: 'first'})]}, ''],
  [
    'subtasks, one of a task that is listed itself, one of a completed task',
    {
      tasks: [
        task('done', {completedAt: iso(9), subtasks: [task('open', {deadline: iso(10)})]}),
        task('undated', {subtasks: [task('own', {deadline: iso(10)})]}),
        task('t', {deadline: iso(10), subtasks: [task('inner', {deadline: iso(10)})]}),
      ],
    },
    'byTime:0 quiet noTime:2 own t',
  ],
])('Rows of a day with %s', (_what, records, drawn) => {
  expect(drawDay(account(records))).toBe(drawn)
})

test('After midnight the rows are those of the new day', () => {
  const data = account({
    tasks: [
      task('then', {deadline: iso(10, 12), deadlineHasTime: true}),
      task('now', {deadline: iso(11)}),
    ],
  })
  const now = at(11, 0, 1)
  const buckets = buildBuckets({...getTodayRecords(data, at(11)), now})
  expect(draw(buildTodayRows(buckets, {now, revealed: new Set()}))).toBe(
    'byTime:0 quiet noTime:1 now overdue:1 then',
  )
  expect(getPlanIfCurrent({headline: 'Yesterday', date: '2026-03-10'}, at(11))).toBeNull()
  expect(getPlanIfCurrent({headline: 'Today', date: '2026-03-11'}, at(11))).not.toBeNull()
})

test('The card of an event past midnight ends on the next day', () => {
  const party = event('party', {start: '22:00', end: '02:00'})
  expect(getEventItems([party], []).get('party')!.endAt).toEqual(at(11, 2))
})

test.each<[string, Partial<DataValues>, boolean, boolean]>([
  ['nothing', {}, false, false],
  [
    'a completed task and a past event',
    {tasks: [task('t', {completedAt: iso(9)})], events: [event('e', {date: iso(9)})]},
    false,
    true,
  ],
  ['a tutorial task', {tasks: [task('t', {onboardingStepKey: 'first'})]}, true, false],
  ['an event without a date', {events: [event('e', {date: ''})]}, true, true],
])('Input for the AI: %s', (_what, records, canPlan, canStep) => {
  const data = account(records)
  expect([canPlanDay(data, today), canSuggestNextSteps(data)]).toEqual([canPlan, canStep])
})

test('The startup cache produces the same rows as the whole account', () => {
  const data = account({
    tasks: [
      ...hours(8, 9, 10),
      ...late(300),
      task('t', {deadline: iso(10)}),
      task('other', {deadline: iso(20)}),
    ],
    events: [event('e', {start: '12:00'}), event('later', {date: iso(12)})],
  })
  const {counts, ...first} = JSON.parse(
    JSON.stringify(buildTodayStartupCache(data, today)),
  ) as ReturnType<typeof buildTodayStartupCache>
  const now = at(10, 9, 15)
  const rows = buildTodayRows(buildBuckets({...first, now}), {now, counts, revealed: new Set()})
  expect(draw(rows)).toBe(drawDay(data, now))
  expect(first.todayTasks).toHaveLength(7)
})

// Upcoming days

const drawWeek = (data: DataValues, selectedDay: string | null = null) => {
  const days = getUpcomingDays(at(10, 15))
  const tasks = getUpcomingTasks(data.tasks, days)
  return draw(
    buildUpcomingRows(days, buildUpcomingItemsByDay(days, data.events, tasks), selectedDay),
  )
}

test('Events are listed before tasks, and all-day items last', () => {
  const data = account({
    events: [
      event('all day', {allDay: true, start: '--:--'}),
      event('noon', {start: '12:00'}),
      event('morning', {start: '9:00', date: iso(10, 20)}),
      event('next week', {date: iso(17)}),
    ],
    tasks: [
      task('evening', {scheduledAt: iso(10, 19), scheduledHasTime: true}),
      task('some time', {scheduledAt: iso(10)}),
      task('due', {deadline: iso(16, 23)}),
      task('unreadable', {scheduledAt: 'soon', deadline: iso(12)}),
      task('overdue', {deadline: iso(9)}),
    ],
  })
  expect(drawWeek(data)).toBe(
    '2026-03-10:5 morning noon all day some time evening 2026-03-16:1 due',
  )
  expect(drawWeek(data, '2026-03-16')).toBe('2026-03-16:1 due')
  expect(drawWeek(data, '2026-03-12')).toBe('calm 2026-03-12:0 emptyDay')
  // The selected day is in the past after midnight.
  expect(drawWeek(data, '2026-03-09')).toBe('calm')
  expect(drawWeek(account({}))).toBe('calm')
})

test('A subtask is listed on its own day, unless its task is listed there', () => {
  const subtasks = [task('sooner', {scheduledAt: iso(11)}), task('same', {scheduledAt: iso(12)})]
  const data = account({tasks: [task('later', {scheduledAt: iso(12), subtasks})]})
  expect(drawWeek(data)).toBe('2026-03-11:1 sooner 2026-03-12:1 later')
})

test('An all-day event of several days is listed only on the first', () => {
  const days = getUpcomingDays(today)
  const visit = event('visit', {allDay: true, date: iso(14), allDayEndDate: iso(16)})
  const rows = buildUpcomingRows(days, buildUpcomingItemsByDay(days, [visit], []), null)
  expect(draw(rows)).toBe('2026-03-14:1 visit')
})

test('Seven days across a DST change and a new year', () => {
  withTimeZone('Europe/Berlin', () => {
    const days = getUpcomingDays(new Date(2026, 2, 27, 23))
    expect(days.map(day => [day.getDate(), day.getHours()])).toEqual(
      [27, 28, 29, 30, 31, 1, 2].map(date => [date, 0]),
    )
  })
  expect(getMonthLabel(getUpcomingDays(new Date(2026, 11, 28)))).toBe('December — January 2027')
  expect(getMonthLabel(getUpcomingDays(today))).toBe('March 2026')
})
