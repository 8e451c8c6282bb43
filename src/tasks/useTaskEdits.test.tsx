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
const recreatedFields = {title: 'Paint the walls', durationMinutes: 30, description: 'All four'}
const changed = {id: 'walls', title: 'Paint the walls'}

const rejectNotFound = async () => {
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
  ['updated if it is a subtask', {tasks: [{...flat, subtasks: [walls]}]}, {updated: changed}],
  [
    'recreated from the whole form if it was deleted meanwhile',
    {tasks: [flat]},
    {created: {...recreatedFields, parentId: 'flat'}},
  ],
  ['recreated without a parent if that was deleted, too', {}, {created: recreatedFields}],
  ['updated while the store is still loading', {isLoading: true}, {updated: changed}],
  [
    'recreated as a single task if its series was deleted',
    {tasks: [], updateTask: rejectNotFound},
    {created: {...recreatedFields, reminders: []}},
    stretch,
  ],
])('a saved task is %s', async (_result, fields, expected, task = walls) => {
  const {edits, calls} = await renderEdits(fields)
  const {seriesId} = task
  const recurring = seriesId && {rrule: 'FREQ=DAILY', dtstart: '2026-03-01', timezone: 'UTC'}
  const whole = {...payload, ...(recurring && {recurring})}
  await edits.save(task, whole as TaskEditorPayload)
  expect(calls).toEqual([expected])
})

test.each([
  ['with its old rule in the device’s time zone', [], 'FREQ=WEEKLY;BYDAY=WE'],
  ['with the rule that the user chose', ['recurring'], 'FREQ=WEEKLY;BYDAY=TH'],
])('a deleted series is recreated %s', async (_result, changes, rrule) => {
  const {edits, calls} = await renderEdits({updateTaskSeries: rejectNotFound})
  // 1 a.m. on Thursday in Tokyo is still Wednesday in the device's time zone.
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
  expect(calls).toEqual([{created: expect.objectContaining({...recreatedFields, recurring})}])
})
