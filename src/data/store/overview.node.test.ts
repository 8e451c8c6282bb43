import type {CalendarEvent, Task, TodayOverview} from '../types'
import {
  buildLocalTodayOverview,
  emptyTodayOverview,
  extractTodayPlan,
  rebuildTodayOverview,
} from './overview'

const now = new Date(2025, 2, 10, 12)
const day = (offset: number, hour = 10) => new Date(2025, 2, 10 + offset, hour).toISOString()
const task = (fields: Partial<Task>): Task => ({id: 'a', title: 'a', subtasks: [], ...fields})
const event = (fields: Partial<CalendarEvent>): CalendarEvent => ({id: 'e', title: 'e', ...fields})
const empty = {tasks: [], events: [], todayOverview: emptyTodayOverview}
/** Names of the sections that aren't empty. */
const listsOf = ({tasks, events}: TodayOverview) =>
  Object.entries({...tasks, ...events})
    .filter(([, list]) => list.length > 0)
    .map(([name]) => name)

test.each<[string, Partial<Task>, string[], string[]]>([
  [
    'marked for today, planned for yesterday',
    {status: 'today', scheduledAt: day(-1)},
    ['overdue', 'dueToday'],
    ['overdue', 'dueToday'],
  ],
  ['due today', {status: 'inbox', deadline: day(0, 23)}, ['dueToday'], ['dueToday']],
  [
    'of a series in Tokyo, without a time',
    {
      scheduledAt: '2025-03-09T15:00:00.000Z',
      seriesId: 's',
      recurring: {rrule: 'FREQ=DAILY', dtstart: '2025-03-01T00:00:00', timezone: 'Asia/Tokyo'},
    },
    ['dueToday'],
    ['dueToday'],
  ],
  ['unplanned', {status: 'inbox'}, [], []],
  ['done', {status: 'completed', scheduledAt: day(-1)}, [], []],
  ['upcoming but completed', {status: 'upcoming', completedAt: day(0)}, ['upcoming'], []],
])('a task %s', (_situation, fields, built, placed) => {
  expect(listsOf(buildLocalTodayOverview([task(fields)], [], now))).toEqual(built)
  expect(listsOf(rebuildTodayOverview(empty, {tasks: [task(fields)]}, now))).toEqual(placed)
})

test.each<[string, Partial<CalendarEvent>, string[]]>([
  ['later today', {start: day(0, 18)}, ['eventToday']],
  ['tomorrow', {start: day(1)}, ['eventUpcoming']],
  ['yesterday', {start: day(-1)}, []],
  ['with only a clock time', {start: '18:00', date: day(0)}, ['eventToday']],
  ['all day', {start: '--:--', date: day(0)}, ['eventToday']],
  ['without a day', {}, []],
])('an event %s', (_situation, fields, expected) => {
  expect(listsOf(buildLocalTodayOverview([], [event(fields)], now))).toEqual(expected)
  expect(listsOf(rebuildTodayOverview(empty, {events: [event(fields)]}, now))).toEqual(expected)
})

test('an edited subtask is updated in its parent', () => {
  const parent = task({id: 'p', status: 'today', subtasks: [task({parentId: 'p'})]})
  const todayOverview = rebuildTodayOverview(empty, {tasks: [parent]}, now)
  const tasks = [{...parent, subtasks: [task({parentId: 'p', title: 'A'})]}]
  const edited = rebuildTodayOverview({tasks: [parent], events: [], todayOverview}, {tasks}, now)
  expect(edited.tasks.dueToday[0]!.subtasks![0]!.title).toBe('A')
})

test('a rebuilt overview keeps tasks that only the service listed, but no deleted ones', () => {
  const known = task({id: 'known', status: 'upcoming'})
  const foreign = task({id: 'foreign', status: 'upcoming'})
  const todayOverview: TodayOverview = {
    ...emptyTodayOverview,
    tasks: {...emptyTodayOverview.tasks, upcoming: [known, foreign]},
  }
  const rebuilt = rebuildTodayOverview(
    {tasks: [known], events: [], todayOverview},
    {tasks: []},
    now,
  )
  expect(rebuilt.tasks.upcoming).toEqual([foreign])
})

test('a completed task leaves the overview whatever its status', () => {
  const open = task({status: 'today'})
  const tasks = [{...open, completedAt: day(0)}]
  const todayOverview = rebuildTodayOverview(empty, {tasks: [open]}, now)
  const rebuilt = rebuildTodayOverview({tasks: [open], events: [], todayOverview}, {tasks}, now)
  expect(listsOf(rebuilt)).toEqual([])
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
