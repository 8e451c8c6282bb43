import {renderHook} from '@testing-library/react-native'
import type {ReactNode} from 'react'
import {DataContext, type DataContextValue} from '@/data/context'
import type {Task} from '@/data/types'
import type {TaskEditorPayload} from '@/editors/types'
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

test.each<[string, Partial<DataContextValue>, object]>([
  ['changed below its parent', {tasks: [{...flat, subtasks: [walls]}]}, {updated: changed}],
  ['changed where only today’s lists have it', {todayOverview: today([walls])}, {updated: changed}],
  [
    'made anew with all that was in its form, when somebody has deleted it meanwhile',
    {tasks: [flat]},
    {created: {...anew, parentId: 'flat'}},
  ],
  ['made anew on its own, when its parent has gone as well', {}, {created: anew}],
  ['changed while nothing is known of the account yet', {isLoading: true}, {updated: changed}],
])('a saved task is %s', async (_how, fields, expected) => {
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
  await result.current.save(walls, payload as TaskEditorPayload)
  expect(calls).toEqual([expected])
})
