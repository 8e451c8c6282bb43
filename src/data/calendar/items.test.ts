import {withTimeZone} from '../../../testing/timeZone'
import type {CalendarEvent, Task, Workspace} from '../types'
import {buildCalendarItems, type CalendarItem, getItemsByDay, getItemsForDay} from './items'

const build = (
  events: Partial<CalendarEvent>[],
  tasks: Partial<Task>[] = [],
  workspaces: Workspace[] = [],
) =>
  buildCalendarItems({
    events: events.map(event => ({id: 'e', title: '', ...event})),
    tasks: tasks.map(task => ({id: 't', title: '', ...task})),
    workspaces,
  })

/** Formats an item as "05-03 09:00-09:30", or only the day. */
function placeOf({date, startAt, endAt}: CalendarItem): string {
  const time = (moment: Date) => moment.toTimeString().slice(0, 5)
  const day = [date.getMonth() + 1, date.getDate()].map(part => String(part).padStart(2, '0'))
  return [day.join('-'), startAt && endAt && `${time(startAt)}-${time(endAt)}`]
    .filter(Boolean)
    .join(' ')
}

describe.each(['Europe/Berlin', 'America/New_York', 'Asia/Tokyo'])('in %s', zone => {
  test.each([
    ['an event with start and end', {start: '09:00', end: '10:15'}, ['05-03 09:00-10:15']],
    ['an event without an end', {start: '09:00', end: '--:--'}, ['05-03 09:00-09:30']],
    ['an event until after midnight', {start: '23:00', end: '01:00'}, ['05-03 23:00-01:00']],
    ['an event with the same start and end', {start: '09:00', end: '09:00'}, ['05-03 09:00-09:30']],
    ['an event without a time', {start: '--:--'}, ['05-03']],
    ['a whole day', {allDay: true, allDayEndDate: '2026-05-04'}, ['05-03']],
    ['whole days', {allDay: true, allDayEndDate: '2026-05-06'}, ['05-03', '05-04', '05-05']],
    [
      'an all-day event that ends before it starts',
      {allDay: true, allDayEndDate: '2026-05-01'},
      ['05-03'],
    ],
    ['an all-day event with an invalid end', {allDay: true, allDayEndDate: 'soon'}, ['05-03']],
  ])('%s', (_what, fields, places) => {
    const items = withTimeZone(zone, () => build([{date: '2026-05-03', ...fields}]).map(placeOf))
    expect(items).toEqual(places)
  })

  test('all-day events continue across a clock change', () => {
    const clockChanges = {date: '2026-10-23', allDay: true, allDayEndDate: '2026-11-03'}
    const items = withTimeZone(zone, () => build([clockChanges]).map(placeOf))
    expect(items).toHaveLength(11)
    expect(new Set(items).size).toBe(11)
  })

  test("an instant is shown in the device's time zone", () => {
    const start = '2026-05-03T02:00:00.000Z'
    const event = {date: start, start, end: '2026-05-03T02:45:00.000Z'}
    const places = {
      'Europe/Berlin': '05-03 04:00-04:45',
      'America/New_York': '05-02 22:00-22:45',
      'Asia/Tokyo': '05-03 11:00-11:45',
    }
    expect(withTimeZone(zone, () => build([event]).map(placeOf))).toEqual([
      places[zone as keyof typeof places],
    ])
  })
})

test('an event with an end in the far future has at most 366 days', () => {
  const forever = {date: '2026-05-03', allDay: true, allDayEndDate: '9999-12-31'}
  expect(build([forever])).toHaveLength(366)
})

const at = (time: string) => new Date(`2026-05-03T${time}`).toISOString()
test.each([
  [
    'its planned time',
    {scheduledAt: at('09:00'), scheduledHasTime: true},
    ['task 05-03 09:00-09:30'],
  ],
  [
    'a planned day without a time, and a deadline with one',
    {scheduledAt: at('00:00'), deadline: at('09:00'), deadlineHasTime: true},
    [],
  ],
  [
    'only a deadline',
    {deadline: at('09:00'), deadlineHasTime: true, durationMinutes: 60},
    ['deadline 05-03 09:00-10:00'],
  ],
  [
    'an invalid duration',
    {deadline: at('09:00'), deadlineHasTime: true, durationMinutes: -5},
    ['deadline 05-03 09:00-09:30'],
  ],
])('a task with %s', (_what, fields, places) => {
  expect(build([], [fields]).map(item => `${item.kind} ${placeOf(item)}`)).toEqual(places)
})

test('all-day items come first, then items are sorted by start and title', () => {
  const date = '2026-05-03'
  const items = build(
    [
      {title: 'Lunch', date, start: '12:00'},
      {title: 'Yoga', date, allDay: true},
      {title: 'Call', date, start: '12:00'},
      {title: 'Fair', date, allDay: true},
      {title: 'The day before', date: '2026-05-02', start: '20:00'},
    ],
    [{title: 'Bread', scheduledAt: at('08:00'), scheduledHasTime: true}],
  )
  const titles = ['The day before', 'Fair', 'Yoga', 'Bread', 'Call', 'Lunch']
  expect(items.map(({title}) => title)).toEqual(titles)
  expect([...getItemsByDay(items).keys()]).toEqual(['2026-05-02', date])
  expect(getItemsForDay(items, new Date(at('23:00'))).map(({title}) => title)).toEqual(
    titles.slice(1),
  )
})

test('renaming a workspace updates the items of unchanged events', () => {
  const workspace = {id: 'w', name: 'As it was'}
  const event = {id: 'e', title: '', date: '2026-05-03', workspaceId: 'w', workspace}
  const nameOf = (name: string) =>
    buildCalendarItems({events: [event], tasks: [], workspaces: [{id: 'w', name}]})[0]!.workspace
      ?.name
  expect([nameOf('Boat'), nameOf('Ship')]).toEqual(['Boat', 'Ship'])
})
