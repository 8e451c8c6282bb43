import type {CalendarEvent, Task, TodayOverview} from '../types'
import {buildTodayOverview, extractTodayPlan, withOverviewTasks} from './overview'

const now = new Date(2025, 2, 10, 12)
const day = (offset: number, hour = 10) => new Date(2025, 2, 10 + offset, hour).toISOString()
const task = (fields: Partial<Task>): Task => ({id: 'a', title: 'a', subtasks: [], ...fields})
const event = (fields: Partial<CalendarEvent>): CalendarEvent => ({id: 'e', title: 'e', ...fields})
/** Names of the sections that aren't empty. */
const listsOf = ({tasks, events}: TodayOverview) =>
  Object.entries({...tasks, ...events})
    .filter(([, list]) => list.length > 0)
    .map(([name]) => name)

test.each<[string, Partial<Task>, string[]]>([
  [
    'marked for today, planned for yesterday',
    {status: 'today', scheduledAt: day(-1)},
    ['overdue', 'dueToday'],
  ],
  ['due today', {status: 'inbox', deadline: day(0, 23)}, ['dueToday']],
  [
    'of a series in Tokyo, without a time',
    {
      scheduledAt: '2025-03-09T15:00:00.000Z',
      seriesId: 's',
      recurring: {rrule: 'FREQ=DAILY', dtstart: '2025-03-01T00:00:00', timezone: 'Asia/Tokyo'},
    },
    ['dueToday'],
  ],
  ['unplanned', {status: 'inbox'}, []],
  ['done', {status: 'completed', scheduledAt: day(-1)}, []],
  ['upcoming but completed', {status: 'upcoming', completedAt: day(0)}, []],
])('a task %s', (_situation, fields, expected) => {
  expect(listsOf(buildTodayOverview([task(fields)], [], now))).toEqual(expected)
})

test.each<[string, Partial<CalendarEvent>, string[]]>([
  ['later today', {start: day(0, 18)}, ['eventToday']],
  ['tomorrow', {start: day(1)}, ['eventUpcoming']],
  ['yesterday', {start: day(-1)}, []],
  ['with only a clock time', {start: '18:00', date: day(0)}, ['eventToday']],
  ['all day', {start: '--:--', date: day(0)}, ['eventToday']],
  ['without a day', {}, []],
])('an event %s', (_situation, fields, expected) => {
  expect(listsOf(buildTodayOverview([], [event(fields)], now))).toEqual(expected)
})

test('tasks that only the overview lists are added, at any depth and only once', () => {
  const [parent, child, other] = [
    task({id: 'p', subtasks: [task({id: 'c', parentId: 'p'})]}),
    task({id: 'c', parentId: 'p'}),
    task({id: 'o'}),
  ]
  const overview = {tasks: {overdue: [child, other], dueToday: [other], upcoming: null}}
  expect(withOverviewTasks([parent], overview).map(({id}) => id)).toEqual(['p', 'o'])
  expect(withOverviewTasks([parent], null)).toEqual([parent])
  // A snapshot's tasks are coerced only later.
  const invalid = {...parent, subtasks: [null, child]} as Task
  expect(withOverviewTasks([invalid], overview).map(({id}) => id)).toEqual(['p', 'o'])
})

const plan = {headline: 'Rest'}
test.each<[string, unknown, unknown]>([
  ['in a list', {plans: [plan]}, plan],
  ['next to other fields', {headline: 'x', plan}, plan],
  ['as the response itself', plan, plan],
  ['nowhere', {data: {}}, null],
  ['in no record', [plan], null],
])('the day plan %s', (_situation, reply, expected) => {
  expect(extractTodayPlan(reply)).toBe(expected)
})
