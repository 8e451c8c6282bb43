import {canonicalizeTaskHierarchy, findTaskInTree} from '../model/taskTree'
import type {OutboxItem, Task} from '../types'
import {applyOutboxToEntities} from './applyQueuedChanges'

const now = '2025-03-10T09:00:00.000Z'
const task = (fields: Partial<Task> & {id: string}): Task => ({
  title: fields.id,
  updatedAt: '2025-03-09T09:00:00.000Z',
  ...fields,
})
const item = (fields: Partial<OutboxItem>): OutboxItem => ({
  id: 'item',
  kind: 'task',
  operation: 'update',
  localId: 'a',
  createdAt: now,
  updatedAt: now,
  attempts: 0,
  ...fields,
})
const project = (tasks: Task[], items: OutboxItem[]) =>
  canonicalizeTaskHierarchy(applyOutboxToEntities('task', tasks, items, now))
const sketch = (tasks: readonly Task[]): string =>
  tasks
    .map(({title, subtasks = []}) => title + (subtasks.length > 0 ? `(${sketch(subtasks)})` : ''))
    .join(' ')

test.each<[string, Task[], OutboxItem[], string]>([
  ['the edit wins', [task({id: 'a'})], [item({payload: {title: 'A'}})], 'A'],
  [
    'a create the service lacks is added',
    [],
    [item({operation: 'create', payload: {title: 'A'}})],
    'A',
  ],
  ['a tick alone makes no nameless task', [], [item({payload: {completedAt: now}})], ''],
  [
    'a deleted task stays away',
    [task({id: 'a'}), task({id: 'b'})],
    [item({operation: 'delete'})],
    'b',
  ],
  [
    'an edited subtask stays under its parent',
    [task({id: 'p', subtasks: [task({id: 'a'})]})],
    [item({payload: {title: 'A'}})],
    'p(A)',
  ],
  [
    'a deleted subtask stays away, wherever the service lists it',
    [task({id: 'p', subtasks: [task({id: 'a'})]}), task({id: 'b', parentId: 'p'})],
    [item({operation: 'delete'})],
    'p(b)',
  ],
  [
    'a deleted parent takes flat subtasks along',
    [task({id: 'a'}), task({id: 'b', parentId: 'a'}), task({id: 'c', parentId: 'b'})],
    [item({operation: 'delete'})],
    '',
  ],
  [
    'a new subtask goes with the task above it, also when that is no longer listed',
    [],
    [
      item({operation: 'create', localId: 'c', payload: {title: 'c', parentId: 'b'}}),
      item({operation: 'delete', payload: {entityIds: ['b', 'c']}}),
    ],
    '',
  ],
  [
    'a series that waits shows its occurrences',
    [],
    [
      item({
        kind: 'taskSeries',
        operation: 'create',
        payload: {localOccurrences: [task({id: 'o1'}), task({id: 'o2'})]},
      }),
    ],
    'o1 o2',
  ],
])('%s', (_situation, tasks, items, expected) => {
  expect(sketch(project(tasks, items))).toBe(expected)
})

test('a record shows the state of its newest change', () => {
  const tasks = project(
    [task({id: 'a'}), task({id: 'b'})],
    [item({payload: {title: 'A'}, error: 'HTTP 500'}), item({payload: {priority: 'high'}})],
  )
  expect(findTaskInTree(tasks, 'a')).toMatchObject({title: 'A', sync: {status: 'local'}})
  expect(findTaskInTree(tasks, 'b')).toMatchObject({
    serverUpdatedAt: '2025-03-09T09:00:00.000Z',
    sync: {status: 'synced'},
  })
})

test('a new title alone makes no event without a day', () => {
  const renamed = item({kind: 'event', payload: {title: 'A'}})
  expect(applyOutboxToEntities('event', [], [renamed], now)).toEqual([])
})

test('projects that the service doesn’t know yet stay where they were put: first, the newest above', () => {
  const create = (localId: string) =>
    item({kind: 'workspace', operation: 'create', localId, payload: {name: localId}})
  const listed = applyOutboxToEntities(
    'workspace',
    [{id: 'old', name: 'old'}],
    [create('boat'), create('shed')],
    now,
  )
  expect(listed.map(({id}) => id)).toEqual(['shed', 'boat', 'old'])
})
