import {renderHook} from '@testing-library/react-native'
import type {ReactNode} from 'react'
import {ApiError} from '@/auth/api/errors'
import {DataContext, type DataContextValue} from '@/data/context'
import type {Task} from '@/data/types'
import type {TaskEditorPayload} from '@/editors/types'
import {getDeviceTimeZone} from '@/i18n/locale'
import {useTaskEdits} from './useTaskEdits'

const walls: Task = {id: 'walls', title: 'Walls', description: 'All four', parentId: 'flat'}
const flat: Task = {id: 'flat', title: 'Flat'}
const payload: Partial<TaskEditorPayload> = {
  id: 'walls',
  changes: ['title'],
  title: 'Paint the walls',
  durationMinutes: 30,
  assigneeAgentId: 'agent',
}
const anew = {title: 'Paint the walls', durationMinutes: 30, description: 'All four'}
const changed = {id: 'walls', title: 'Paint the walls'}
const today = (dueToday: Task[]) => ({
  tasks: {overdue: [], dueToday, upcoming: []},
  events: {eventToday: []},
})

const gone = async () => {
  throw new ApiError(404, 'Gone', {message: 'Gone'})
}
const stretch: Task = {
  ...walls,
  id: 'stretch',
  parentId: null,
  seriesId: 'stretching',
  occurrenceAt: '2026-03-12T09:00:00.000Z',
}

async function renderEdits(fields: Partial<DataContextValue>) {
  const calls: object[] = []
  const data = {
    isLoading: false,
    tasks: [],
    getCurrentId: (id: string) => id,
    todayOverview: today([]),
    createTask: async ({scheduledAt: _start, deadline: _end, status: _status, ...task}: Task) =>
      void calls.push({created: task}),
    updateTask: async (task: object) => void calls.push({updated: task}),
    ...fields,
  } as unknown as DataContextValue
  const store = {get: () => data, subscribe: () => () => {}}
  const {result} = await renderHook(() => useTaskEdits(), {
    wrapper: ({children}: {children: ReactNode}) => (
      <DataContext value={store}>{children}</DataContext>
    ),
  })
  return {edits: result.current, calls}
}

test.each<[string, Partial<DataContextValue>, object, Task?]>([
  ['changed below its parent', {tasks: [{...flat, subtasks: [walls]}]}, {updated: changed}],
  ['changed where only today’s lists have it', {todayOverview: today([walls])}, {updated: changed}],
  [
    'made anew with all that was in its form, when somebody has deleted it meanwhile',
    {tasks: [flat]},
    {created: {...anew, parentId: 'flat'}},
  ],
  ['made anew on its own, when its parent has gone as well', {}, {created: anew}],
  ['changed while nothing is known of the account yet', {isLoading: true}, {updated: changed}],
  [
    'made anew as a single one, when it was one of a series that is gone',
    {tasks: [], updateTask: gone},
    {created: {...anew, reminders: []}},
    stretch,
  ],
])('a saved task is %s', async (_how, fields, expected, task = walls) => {
  const {edits, calls} = await renderEdits(fields)
  const {seriesId} = task
  const recurring = seriesId && {rrule: 'FREQ=DAILY', dtstart: '2026-03-01', timezone: 'UTC'}
  const whole = {...payload, ...(recurring && {recurring})}
  await edits.save(task, whole as TaskEditorPayload)
  expect(calls).toEqual([expected])
})

test.each([
  ['as it stood', [], 'FREQ=WEEKLY;BYDAY=WE'],
  ['with its new rule', ['recurring'], 'FREQ=WEEKLY;BYDAY=TH'],
])('a whole series that is gone begins anew, %s', async (_how, changes, rrule) => {
  const {edits, calls} = await renderEdits({updateTaskSeries: gone})
  // Thursday's first hour in Tokyo is Wednesday afternoon here.
  const occurrenceAt = '2026-03-11T16:00:00.000Z'
  const rule = {rrule: 'FREQ=WEEKLY;BYDAY=TH', dtstart: '2026-03-05T01:00:00'}
  await edits.saveSeries(stretch, {
    ...payload,
    changes: ['title', ...changes],
    seriesId: stretch.seriesId,
    occurrenceAt,
    recurring: {...rule, timezone: 'Asia/Tokyo'},
  } as TaskEditorPayload)
  const recurring = {...rule, rrule, timezone: getDeviceTimeZone()}
  expect(calls).toEqual([{created: expect.objectContaining({...anew, recurring})}])
})
