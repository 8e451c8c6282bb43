import {buildCalendarItems} from '@/data/calendar/items'
import type {CalendarEvent, Task} from '@/data/types'
import {
  type CalendarFilters,
  calendarItemMatchesSearch,
  filterCalendarItems,
  getActiveFilterCount,
  getDefaultCalendarFilters,
} from './filters'

const event = (id: string, fields: Partial<CalendarEvent>): CalendarEvent => ({
  id,
  title: id,
  start: '10:00',
  ...fields,
})
const scheduledAt = new Date('2026-06-10T09:00').toISOString()
const tasks: Task[] = [
  {id: 'task', title: 'Task', scheduledAt, scheduledHasTime: true},
  {id: 'done', title: 'Done', scheduledAt, scheduledHasTime: true, completedAt: scheduledAt},
  {id: 'deadline', title: 'Deadline', deadline: scheduledAt, deadlineHasTime: true},
]
const items = buildCalendarItems({
  events: [
    event('monday', {date: '2026-06-08', workspaceId: 'w'}),
    event('call', {date: '2026-06-10', type: 'call'}),
    event('sunday', {date: '2026-06-14'}),
    event('july', {date: '2026-07-01'}),
  ],
  tasks,
  workspaces: [],
})

const SUNDAY = new Date(2026, 5, 14)

test.each<[string, Partial<CalendarFilters>, string, number]>([
  ['nothing', {}, 'monday deadline task call sunday july', 0],
  ['the week of a Sunday', {period: 'week'}, 'monday deadline task call sunday', 1],
  ['the month', {period: 'month'}, 'monday deadline task call sunday', 1],
  ['a project', {workspaceIds: ['w']}, 'monday', 1],
  ['no project', {workspaceIds: ['none'], period: 'month'}, 'deadline task call sunday', 2],
  ['all but events', {itemTypes: ['call', 'task', 'deadline']}, 'deadline task call', 1],
  [
    'all but calls',
    {itemTypes: ['event', 'task', 'deadline']},
    'monday deadline task sunday july',
    1,
  ],
  [
    'every type twice',
    {itemTypes: ['event', 'call', 'task', 'deadline', 'task']},
    'monday deadline task call sunday july',
    0,
  ],
  ['completed tasks too', {showCompleted: true, itemTypes: ['task']}, 'done task', 2],
])('filtered by %s', (_what, change, ids, count) => {
  const filters = {...getDefaultCalendarFilters(), ...change}
  const passed = filterCalendarItems(items, filters, SUNDAY)
  expect(passed.map(({sourceId}) => sourceId).join(' ')).toBe(ids)
  expect(getActiveFilterCount(filters)).toBe(count)
})

test.each([
  ['  ', true],
  ['LAUNCH', true],
  // A query can span two adjacent fields.
  ['launch office', true],
  ['anna', true],
  ['google calendar', true],
  ['lunch', false],
])('the query "%s" finds an imported event: %s', (query, found) => {
  const imported = event('e', {
    title: 'Launch',
    location: 'Office',
    date: '2026-06-08',
    attendees: ['anna'],
    source: 'Google',
  })
  const [item] = buildCalendarItems({events: [imported], tasks: [], workspaces: []})
  expect(calendarItemMatchesSearch(item!, query)).toBe(found)
})
