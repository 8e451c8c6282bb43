import type {Workspace} from '@/data/types'
import {
  nextStepsBody,
  normalizeNextStepsResponse,
  toNewTask,
  toSuggestedTask,
  appendToUserContextOnce,
} from './steps'

const home = {id: 'home', name: 'Home'} as Workspace
const [step] = normalizeNextStepsResponse({data: {id: 7, title: 'Call the bank', reason: 'Due'}})

test('a single step without a list is accepted', () => {
  expect(step).toEqual({
    id: '7',
    title: 'Call the bank',
    reason: 'Due',
    workspaceId: null,
    description: null,
    durationMinutes: null,
    impact: null,
    category: null,
  })
})

test.each([
  ['a string', 'steps', 0],
  ['an empty list', {steps: []}, 0],
  [
    'steps without an ID or a title',
    {steps: [{id: 'a'}, {title: 'b'}, {id: 0, title: 'c'}, null]},
    0,
  ],
  ['a list inside `data`', {data: {steps: [{id: 'a', title: 'b'}]}}, 1],
])('%s', (_situation, reply, count) => {
  expect(normalizeNextStepsResponse(reply)).toHaveLength(count)
})

test('the request contains the steps that were already shown', () => {
  const question = {context: 'all_workspaces', contextText: ' ', date: '2026-03-10'}
  expect(nextStepsBody(question)).toBe('{"contextType":"all_workspaces","date":"2026-03-10"}')
  expect(
    JSON.parse(
      nextStepsBody({...question, context: 'home', contextText: ' Short ', previousSteps: [step!]}),
    ),
  ).toEqual({
    contextType: 'workspace',
    workspaceId: 'home',
    userContext: 'Short',
    date: '2026-03-10',
    previousSteps: [{id: '7', workspaceId: null, title: 'Call the bank'}],
  })
})

test('a step added to today is scheduled for today; a step added to its project is not scheduled', () => {
  const afternoon = new Date(2026, 2, 10, 15)
  expect(toNewTask(step!, home, 'today', afternoon)).toEqual({
    title: 'Call the bank',
    description: 'Due',
    workspaceId: 'home',
    priority: 'none',
    status: 'today',
    scheduledAt: new Date(2026, 2, 10).toISOString(),
    scheduledHasTime: false,
  })
  const task = toNewTask({...step!, durationMinutes: 15}, home, 'workspace', afternoon)
  expect(task).toMatchObject({status: 'inbox', durationMinutes: 15})
  expect(task).not.toHaveProperty('scheduledAt')
})

test('a step’s own project takes precedence over the selected one', () => {
  const work = {id: 'work', name: 'Work'} as Workspace
  const own = {...step!, workspaceId: 'work'}
  expect(toSuggestedTask(own, home, [home, work])).toMatchObject({workspace: work})
  expect(toSuggestedTask(step!, home, [home, work])).toMatchObject({workspaceId: 'home'})
})

test.each([
  ['', 'I have 15 minutes'],
  ['  ', 'I have 15 minutes'],
  ['Sales  ', 'Sales; I have 15 minutes'],
  ['I have 15 minutes', 'I have 15 minutes'],
])('a chip after "%s" results in "%s"', (text, expected) => {
  expect(appendToUserContextOnce(text, 'I have 15 minutes')).toBe(expected)
})
