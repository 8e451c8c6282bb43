import {act, fireEvent, render, screen} from '@testing-library/react-native'
import {Dimensions} from 'react-native'
import {buildCalendarItems} from '@/data/calendar/items'
import {DataContext, type DataContextValue} from '@/data/context'
import type {CalendarEvent, Task} from '@/data/types'
import {i18n} from '@/i18n/i18n'
import {ScreenFrame} from '../../../testing/ScreenFrame'
import {CalendarTimelineCard, type CalendarTimelineCardProps} from './CalendarTimelineCard'

const log: string[] = []
const logCall = (what: string) => (record: {id: string}) => void log.push(`${what} ${record.id}`)
const data = {
  openSyncConflict: (kind: string, id: string) => void log.push(`conflict ${kind} ${id}`),
}
const store = {get: () => data as unknown as DataContextValue, subscribe: () => () => {}}

const lunch: CalendarEvent = {
  id: 'lunch',
  title: 'Lunch',
  date: '2026-05-03',
  start: '14:00',
  end: '15:00',
}
const milk: Task = {
  id: 'milk',
  title: 'Milk',
  scheduledAt: new Date(2026, 4, 3, 9).toISOString(),
  scheduledHasTime: true,
}

const draw = (
  {events = [], tasks = []}: {events?: CalendarEvent[]; tasks?: Task[]},
  props: Partial<CalendarTimelineCardProps> = {},
) => (
  <ScreenFrame>
    <DataContext value={store}>
      <CalendarTimelineCard
        item={buildCalendarItems({events, tasks, workspaces: []})[0]!}
        height={58}
        onEdit={logCall('edit')}
        onDeleteEvent={logCall('delete')}
        onToggleTask={logCall('toggle')}
        {...props}
      />
    </DataContext>
  </ScreenFrame>
)

const wait = (ms: number) => act(async () => jest.advanceTimersByTimeAsync(ms))

beforeAll(() => i18n.setLanguage('en'))
beforeEach(() => {
  jest.useFakeTimers({now: new Date(2026, 4, 3, 12)})
  log.length = 0
})
afterEach(() => jest.useRealTimers())

test.each([
  ['2026-05-03', /^Lunch, Today, /],
  ['2026-05-14', /^Lunch, Thu, May 14, /],
])('with showsDay, the label includes the day: %s', async (date, name) => {
  await render(draw({events: [{...lunch, date}]}, {showsDay: true}))
  screen.getByRole('button', {name})
})

test('the labels contain the number of attendees and the priority', async () => {
  await render(draw({events: [{...lunch, attendees: ['anna', 'boris']}]}))
  screen.getByRole('button', {name: /^Lunch, .*, Attendees: 2$/})
  await screen.rerender(draw({tasks: [{...milk, priority: 'urgent'}]}))
  screen.getByRole('checkbox', {name: 'Milk, Today, 09:00, Priority: Urgent'})
})

test('a press opens the event, and a press on its badge opens the conflict', async () => {
  const sync = {status: 'conflict', message: 'Two versions', updatedAt: ''} as const
  await render(draw({events: [{...lunch, sync}]}))
  await fireEvent.press(screen.getByRole('button', {name: /^Lunch, /}))
  await fireEvent.press(screen.getByRole('button', {name: 'Two versions'}))
  expect(log).toEqual(['edit lunch', 'conflict event lunch'])
})

test('a read-only event can be neither opened nor deleted', async () => {
  await render(draw({events: [lunch]}, {readOnly: true}))
  await fireEvent.press(screen.getByRole('button', {name: /^Lunch, /}))
  expect(screen.queryByLabelText('Delete event')).toBeNull()
  expect(log).toEqual([])
})

test('two quick taps complete a task once, after the animation', async () => {
  await render(draw({tasks: [milk]}, {readOnly: true}))
  const task = screen.getByRole('checkbox', {name: 'Milk, Today, 09:00'})
  await fireEvent.press(task)
  await fireEvent.press(task)
  expect(log).toEqual([])
  await wait(1000)
  expect(log).toEqual(['toggle milk'])
})

test('a ticked task is completed even if its card unmounts during the animation', async () => {
  const view = await render(draw({tasks: [milk]}))
  await fireEvent.press(screen.getByRole('checkbox'))
  await view.unmount()
  await wait(1000)
  expect(log).toEqual(['toggle milk'])
})

test('a long task whose end is covered by other cards shows one line', async () => {
  const window = Dimensions.get('window')
  Dimensions.set({window: {...window, fontScale: 1}})
  const task = {...milk, durationMinutes: 110}
  await render(draw({tasks: [task]}, {height: 147, shown: 40}))
  expect(screen.getByText('09:00')).toBeOnTheScreen()
  expect(screen.queryByText('1 h 50 min')).toBeNull()
  await act(async () => Dimensions.set({window}))
})

test.each([
  [{}, ['Today', '09:00']],
  [{scheduledAt: new Date(2026, 4, 2, 9).toISOString(), durationMinutes: 90}, ['1d', '1 h 30 min']],
  [{scheduledAt: new Date(2026, 4, 6, 9).toISOString(), durationMinutes: 60}, ['May 6', '1 h']],
  [{completedAt: new Date(2026, 4, 3, 8).toISOString()}, ['Today']],
  [{status: 'completed' as const}, ['Done']],
])('the task %j shows %j', async (fields, texts) => {
  await render(draw({tasks: [{...milk, ...fields}]}))
  for (const text of texts) expect(screen.getByText(text)).toBeOnTheScreen()
})
