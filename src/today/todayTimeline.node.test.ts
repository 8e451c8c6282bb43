import type {CalendarEvent, Task} from '@/data/types'
import {i18n} from '@/i18n/i18n'
import {colorToRgba} from './colorToRgba'
import {
  buildBuckets,
  buildTimelineRows,
  composeDate,
  foldEarlierRows,
  getAgendaPreviewRows,
  type TodayTimelineRow,
} from './todayTimeline'

const at = (hour: number, minute = 0, day = 10) => new Date(2026, 2, day, hour, minute)
const iso = (...time: Parameters<typeof at>) => at(...time).toISOString()
const now = at(9, 15)

const event = (id: string, fields: Partial<CalendarEvent> = {}): CalendarEvent => ({
  id,
  title: id,
  date: iso(0),
  ...fields,
})
const task = (id: string, fields: Partial<Task> = {}): Task => ({id, title: id, ...fields})
/** Creates a task at this time today. */
const timed = (id: string, from: string, durationMinutes?: number) => {
  const [hour, minute] = from.split(':').map(Number)
  return task(id, {scheduledAt: iso(hour!, minute), scheduledHasTime: true, durationMinutes})
}

const bucketsOf = (events: CalendarEvent[], tasks: Task[], moment = now) =>
  buildBuckets({events, overdueTasks: [], todayTasks: tasks, now: moment})
const rowsOf = (items: (CalendarEvent | Task)[], moment = now) => {
  const isEvent = (item: CalendarEvent | Task): item is CalendarEvent => 'date' in item
  const events = items.filter(isEvent)
  const tasks = items.filter((item): item is Task => !isEvent(item))
  return buildTimelineRows(bucketsOf(events, tasks, moment).timed, moment)
}
/** For example "a Now | 2 h | b". */
const draw = (rows: readonly TodayTimelineRow[]) =>
  rows
    .map(row =>
      row.type === 'gap' ? row.label : [row.item.id, row.status?.label].filter(Boolean).join(' '),
    )
    .join(' | ')

beforeAll(() => i18n.setLanguage('en'))

test.each([
  [
    'on the evening before',
    {date: iso(0, 0, 9), start: '22:00', end: '01:30'},
    iso(23, 0, 9),
    true,
  ],
  ['after midnight', {date: iso(0, 0, 9), start: '22:00', end: '01:30'}, iso(0, 30), true],
  ['after its end', {date: iso(0, 0, 9), start: '22:00', end: '01:30'}, iso(1, 30), false],
  [
    'on its last day',
    {date: iso(0, 0, 8), allDay: true, allDayEndDate: iso(0, 0, 11)},
    iso(20),
    true,
  ],
  [
    'on the day after its last',
    {date: iso(0, 0, 8), allDay: true, allDayEndDate: iso(0, 0, 11)},
    iso(8, 0, 11),
    false,
  ],
])('an event that began on an earlier day, %s', (_when, fields, moment, isShown) => {
  const {timed, allDay} = bucketsOf([event('e', fields)], [], new Date(moment))
  expect(timed.length + allDay.length).toBe(isShown ? 1 : 0)
})

test.each<[string, CalendarEvent | Task, string]>([
  ['event with start and end', event('e', {start: '09:00', end: '10:30'}), 'timed 09:00-10:30'],
  ['event without an end', event('e', {start: '9:00'}), 'timed 09:00-09:30 point'],
  ['event past midnight', event('e', {start: '23:00', end: '01:00'}), 'timed 23:00-01:00'],
  ['all-day event', event('e', {start: '09:00', allDay: true}), 'allDay'],
  ['event without a time', event('e', {start: '--:--'}), 'allDay'],
  [
    'event with only a start timestamp',
    event('e', {date: '', start: iso(8)}),
    'timed 08:00-08:30 point',
  ],
  [
    'event whose date has no time zone',
    event('e', {date: '2026-03-10', start: '08:00', end: '09:00'}),
    'timed 08:00-09:00',
  ],
  ['event tomorrow', event('e', {date: iso(0, 0, 11), start: '09:00'}), ''],
  ['task with a duration', timed('t', '09:00', 45), 'timed 09:00-09:45'],
  ['task with a duration of 0', timed('t', '09:00', 0), 'timed 09:00-09:30 point'],
  ['task without a time', task('t', {scheduledAt: iso(0)}), 'allDay'],
  [
    'task scheduled today, due yesterday',
    task('t', {scheduledAt: iso(0), deadline: iso(12, 0, 9)}),
    'allDay',
  ],
  ['task due in the last minute of yesterday', task('t', {deadline: iso(23, 59, 9)}), 'overdue'],
  ['task due in the first minute of today', task('t', {deadline: iso(0)}), 'allDay'],
  ['task scheduled tomorrow', task('t', {scheduledAt: iso(0, 0, 11)}), ''],
  ['task with status "today" but no date', task('t', {status: 'today'}), ''],
  ['completed task', task('t', {deadline: iso(0, 0, 9), completedAt: iso(8)}), ''],
])('%s', (_what, record, place) => {
  const buckets = 'date' in record ? bucketsOf([record], []) : bucketsOf([], [record as Task])
  const clock = (date: Date) => date.toTimeString().slice(0, 5)
  const found = [
    ...buckets.timed.map(
      ({start, end, timeKind}) =>
        `timed ${clock(start)}-${clock(end)}${timeKind === 'point' ? ' point' : ''}`,
    ),
    ...buckets.allDay.map(() => 'allDay'),
    ...buckets.overdue.map(() => 'overdue'),
  ]
  expect(found.join()).toBe(place)
})

test('An event past midnight ends on the next day', () => {
  const [item] = bucketsOf([event('late', {start: '23:00', end: '01:00'})], []).timed
  expect(item!.end).toEqual(at(1, 0, 11))
  expect(draw(rowsOf([event('late', {start: '23:00', end: '01:00'})], at(23, 30)))).toBe('late Now')
})

test('24:30 is on the next day', () => {
  expect(composeDate(at(0), '24:30')).toEqual(at(0, 30, 11))
  expect(composeDate(at(0), '10:15:59')).toEqual(at(10, 15))
  expect(composeDate(at(0), 'soon')).toBeNull()
  expect(composeDate(null, '10:15')).toBeNull()
})

test('Items with the same start time have a fixed order', () => {
  const items = [
    timed('task with an end', '10:00', 30),
    timed('task', '10:00'),
    event('event', {start: '10:00'}),
    event('event with an end', {start: '10:00', end: '11:00'}),
    event('older event with an end', {start: '10:00', end: '10:30', createdAt: iso(8, 0, 1)}),
  ]
  expect(rowsOf(items).map(row => row.type === 'item' && row.item.id)).toEqual([
    'event with an end',
    'older event with an end',
    'event',
    'task',
    'task with an end',
  ])
})

test('A task in both lists counts as overdue, and overdue tasks are sorted by age', () => {
  const late = task('twice', {deadline: iso(12, 0, 8)})
  const {allDay, overdue} = buildBuckets({
    events: [],
    overdueTasks: [task('newer', {deadline: iso(12, 0, 9)}), late],
    todayTasks: [task('twice', {deadline: iso(0)})],
    now,
  })
  expect(allDay).toEqual([])
  expect(overdue.map(({raw}) => raw)).toEqual([late, expect.objectContaining({id: 'newer'})])
})

test.each<[string, string, (CalendarEvent | Task)[], string]>([
  ['an hour free', '08:00', [timed('a', '09:00', 60), timed('b', '11:00')], 'a Next | 1 h | b'],
  ['less than an hour free', '08:00', [timed('a', '09:00', 60), timed('b', '10:59')], 'a Next | b'],
  [
    'hours and minutes',
    '09:15',
    [timed('a', '09:00', 60), timed('b', '12:15')],
    'a Now | 2 h 15 min | b',
  ],
  [
    'a gap after a short item while a longer one still runs',
    '08:00',
    [timed('long', '09:00', 180), timed('short', '09:30', 30), timed('c', '11:30')],
    'long Next | short | 1 h 30 min | c',
  ],
  ['two items at once', '09:45', [timed('a', '09:00', 60), timed('b', '09:30', 60)], 'a Now | b'],
  [
    'an item that starts when the previous one ends',
    '10:00',
    [timed('a', '09:00', 60), timed('b', '10:00')],
    'a | b Now',
  ],
  ['only past items', '20:00', [timed('a', '09:00'), timed('b', '09:30')], 'a | b'],
  ['nothing', '08:00', [], ''],
])('Rows with %s', (_what, clock, items, drawn) => {
  const [hour, minute] = clock.split(':').map(Number)
  expect(draw(rowsOf(items, at(hour!, minute)))).toBe(drawn)
})

test('Past items are collapsed, with the gap before the marked row', () => {
  const items = [
    timed('a', '06:00'),
    timed('b', '07:00', 15),
    timed('c', '09:00', 60),
    timed('d', '12:00'),
  ]
  const {earlier, current} = foldEarlierRows(rowsOf(items))
  expect([draw(earlier), draw(current)]).toEqual(['a | b', 'c Now | 2 h | d'])
  const evening = rowsOf(items, at(20))
  expect(foldEarlierRows(evening)).toEqual({earlier: [], current: evening})
})

test('A preview ends with an item, not a gap', () => {
  const rows = rowsOf([timed('a', '08:00'), timed('b', '10:00'), timed('c', '12:00')], at(7))
  expect(draw(getAgendaPreviewRows(rows, 2))).toBe('a Next | 1 h 30 min | b')
  expect(draw(getAgendaPreviewRows(rows.slice(1), 2))).toBe('b | 1 h 30 min | c')
})

test.each([
  ['#abc', undefined, 'rgba(170, 187, 204, 0.5)'],
  [' #C8752A ', undefined, 'rgba(200, 117, 42, 0.5)'],
  ['blue', '#000000', 'rgba(0, 0, 0, 0.5)'],
  ['blue', 'zz', 'rgba(200, 117, 42, 0.5)'],
  [null, undefined, 'rgba(200, 117, 42, 0.5)'],
])('colorToRgba(%s)', (color, fallback, rgba) => {
  expect(colorToRgba(color, 0.5, fallback)).toBe(rgba)
})
