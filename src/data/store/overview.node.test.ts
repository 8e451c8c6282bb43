import type {Task} from '../types'
import {extractTodayPlan, withOverviewTasks} from './overview'

const task = (fields: Partial<Task>): Task => ({id: 'a', title: 'a', subtasks: [], ...fields})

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
