/*
 * Checks the tab, filter, sorting and grouping rules against a clock stopped at noon on 11 March
 * 2026. Tasks are built with only the fields that matter to a case, and their title repeats their
 * ID, so most results can be compared as short strings of IDs. Dates are given in local time,
 * because the rules depend on where the local day begins and ends.
 */
import {setTimeZone} from '../../testing/timeZone'
import type {Task} from '@/data/types'
import {i18n} from '@/i18n/i18n'
import type {TaskDueFilter, TaskSortKey} from './constants'
import {
  compareTasks,
  getDueFilterMatch,
  getTaskDate,
  getTaskSearchText,
  getTaskTabCount,
  getTaskTabMatch,
  groupTasksByDate,
  isSharedWorkspace,
  sortTasks,
} from './listLogic'

/**
 * Months count from 0, so 2 is March: `at(11, 8)` is 8:00 local time on 11 March, converted to UTC
 * text.
 */
const at = (day: number, hour = 0, minute = 0) => new Date(2026, 2, day, hour, minute).toISOString()
const now = new Date(2026, 2, 11, 12)
const task = (id: string, fields: Partial<Task> = {}): Task => ({id, title: id, ...fields})
const ids = (tasks: readonly Task[]) => tasks.map(({id}) => id)

// The expected group labels are English, and they are translated when the groups are built.
beforeAll(() => i18n.setLanguage('en'))
// Most calls below leave out `now`, so their default `new Date()` must return this fixed moment.
beforeEach(() => jest.useFakeTimers({now}))
afterEach(() => jest.useRealTimers())

const TABS = ['all', 'today', 'upcoming', 'completed'] as const
const FILTERS: TaskDueFilter[] = ['today', 'tomorrow', 'week', 'overdue', 'noDate']

// The week filter runs from the start of 11 March to the end of the 18th (11 + 7), so 23:59 on the
// 18th matches and the 19th does not. A task from 8:00 today is already past at noon, yet it is
// not overdue. Only the tabs leave out archived tasks; due filters and groups ignore `archivedAt`.
// Any non-empty `completedAt` counts as completed, even one that is no date.
test.each<[string, Partial<Task>, string, string, string]>([
  // Situation, task, matching tabs, matching due filters, group
  ['nothing set', {}, 'all', 'noDate', 'noDate'],
  ['status “today” without a date', {status: 'today'}, 'all today', 'noDate', 'noDate'],
  ['earlier today', {scheduledAt: at(11, 8)}, 'all today', 'today week', 'today'],
  ['yesterday', {status: 'inbox', deadline: at(10, 23)}, 'all', 'overdue', 'overdue'],
  ['tomorrow', {deadline: at(12)}, 'all upcoming', 'tomorrow week', 'upcoming'],
  ['the last moment of the week', {deadline: at(18, 23, 59)}, 'all upcoming', 'week', 'upcoming'],
  ['after the week', {deadline: at(19)}, 'all upcoming', '', 'upcoming'],
  [
    'status “today” with a later date',
    {status: 'today', scheduledAt: at(20)},
    'all today upcoming',
    '',
    'upcoming',
  ],
  [
    'an invalid scheduled date with a deadline',
    {scheduledAt: 'soon', deadline: at(12)},
    'all upcoming',
    'tomorrow week',
    'upcoming',
  ],
  ['completed last week', {completedAt: 'yes', deadline: at(4)}, 'all completed', '', 'completed'],
  [
    'completed, dated today',
    {status: 'completed', deadline: at(11)},
    'all completed',
    'today week',
    'completed',
  ],
  ['archived', {archivedAt: at(1), scheduledAt: at(11)}, '', 'today week', 'today'],
])('%s', (_what, fields, tabs, filters, group) => {
  // Matches are joined in the order of `TABS` and `FILTERS`, so the table must list them in that
  // order. An empty string means that nothing matched.
  const one = task('one', fields)
  expect(TABS.filter(tab => getTaskTabMatch(one, tab)).join(' ')).toBe(tabs)
  expect(FILTERS.filter(filter => getDueFilterMatch(one, filter)).join(' ')).toBe(filters)
  expect(groupTasksByDate([one])).toMatchObject([{id: group, tasks: [one]}])
})

test('a series counts as one task, except on the completed tab', () => {
  // The three repeats share a series ID and count once. With the single task that makes 2 on “all”
  // and “upcoming”; the archived task is never counted.
  const repeats = [12, 13, 14].map(day => task(`r${day}`, {seriesId: 's', scheduledAt: at(day)}))
  const tasks = [...repeats, task('single', {scheduledAt: at(12)}), task('x', {archivedAt: at(1)})]
  expect(TABS.map(tab => getTaskTabCount(tasks, tab))).toEqual([2, 0, 2, 0])
  const done = repeats.map(repeat => ({...repeat, completedAt: at(11)}))
  expect(getTaskTabCount(done, 'completed')).toBe(3)
})

/**
 * The IDs are the positions 0 to 4. Tasks 0 and 2 both weigh nothing, since a missing priority
 * equals “none”, so their IDs decide and the result is "3 1 4 0 2".
 */
const priorities = (['none', 'high', undefined, 'urgent', 'low'] as const).map((priority, index) =>
  task(`${index}`, {priority}),
)

// When sorting by project, only the embedded workspace's name is read. The task “none” has just a
// `workspaceId`, so its name is empty and it comes first.
test.each<[string, TaskSortKey, Task[], string]>([
  [
    'by date, tasks without a date last, most recently updated first',
    'date',
    [
      task('old', {updatedAt: at(1)}),
      task('new', {createdAt: at(3)}),
      task('late', {deadline: at(20)}),
      task('soon', {scheduledAt: at(12), deadline: at(30)}),
    ],
    'soon late new old',
  ],
  [
    'by creation date and then by ID if dates are equal',
    'date',
    [
      task('c', {deadline: at(12), createdAt: at(2)}),
      task('b', {deadline: at(12), createdAt: at(1)}),
      task('a', {deadline: at(12), createdAt: at(2)}),
    ],
    'b a c',
  ],
  [
    // Sorted as one list, the order would be circular: each of these three comes before the next.
    'with completed tasks last, most recently completed first',
    'date',
    [
      task('first', {deadline: at(1), completedAt: at(2)}),
      task('open', {deadline: at(5)}),
      task('last', {deadline: at(9), completedAt: at(10)}),
    ],
    'open last first',
  ],
  ['by priority', 'priority', priorities, '3 1 4 0 2'],
  [
    'by project, tasks without a project first',
    'workspace',
    [
      task('b', {workspace: {id: 'w', name: 'Дом'}}),
      task('a', {workspace: {id: 'v', name: 'дача'}}),
      task('none', {workspaceId: 'w'}),
    ],
    'none a b',
  ],
  [
    'by creation, the newest first',
    'created',
    [task('unknown'), task('old', {createdAt: at(1)}), task('new', {createdAt: at(2)})],
    'new old unknown',
  ],
])('sorted %s', (_what, key, tasks, expected) => {
  // Both input orders must give the same result, which proves that ties are settled by the
  // comparison and not by the position in the input.
  for (const given of [tasks, tasks.toReversed()]) {
    expect(ids(sortTasks(given, key)).join(' ')).toBe(expected)
  }
  // For open tasks, `compareTasks` must agree with `sortTasks`. Requiring a result below 0 also
  // rules out ties between neighbours.
  const sorted = sortTasks(tasks, key).filter(({completedAt}) => !completedAt)
  expect(
    sorted.every((one, index) => index === 0 || compareTasks(key, sorted[index - 1]!, one) < 0),
  ).toBe(true)
})

test('groups have a fixed order and keep the order of their tasks', () => {
  const tasks = [
    task('done', {status: 'completed'}),
    task('b', {deadline: at(12)}),
    task('late', {deadline: at(1)}),
    task('a', {deadline: at(13)}),
  ]
  expect(groupTasksByDate(tasks).map(({label, tasks: own}) => [label, ...ids(own)])).toEqual([
    ['Overdue', 'late'],
    ['Upcoming', 'b', 'a'],
    ['Completed', 'done'],
  ])
})

test('the search text includes dates, the project and subtasks at any depth', () => {
  // The deadline is expected in its normalised ISO form, with milliseconds and in lower case.
  // “Needle” lies two levels down, so it is found only if the text is collected recursively.
  const text = getTaskSearchText(
    task('Boat', {
      deadline: '2026-03-20T10:00:00Z',
      workspace: {id: 'w', name: 'Summer'},
      subtasks: [task('Sails', {subtasks: [task('Needle', {description: 'Thick'})]})],
    }),
  )
  for (const part of ['boat', '2026-03-20t10:00:00.000z', 'summer', 'sails', 'needle thick']) {
    expect(text).toContain(part)
  }
})

test('a private project with a member counts as shared', () => {
  const project = {id: 'w', name: 'Home', visibility: 'Private'} as const
  expect(isSharedWorkspace({...project, members: [{userId: 'a'}]})).toBe(true)
  expect([null, project, {...project, members: []}].some(isSharedWorkspace)).toBe(false)
})

// 10:00 UTC falls on 12 March in both zones, but local midnight is a different instant in each.
// The same task object is read every time, so a result remembered from the previous zone would
// fail.
test('a date without a time keeps its day when the device changes its time zone', async () => {
  const flight = task('flight', {scheduledAt: '2026-03-12T10:00:00.000Z'})
  for (const zone of ['Europe/Berlin', 'America/Los_Angeles', 'Europe/Berlin']) {
    const restoreTimeZone = setTimeZone(zone)
    expect(getTaskDate(flight)).toEqual(new Date(2026, 2, 12))
    restoreTimeZone()
    await Promise.resolve()
  }
})
