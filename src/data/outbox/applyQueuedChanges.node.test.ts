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
  ['an edit is applied', [task({id: 'a'})], [item({payload: {title: 'A'}})], 'A'],
  ['an unconfirmed task is added', [], [item({operation: 'create', payload: {title: 'A'}})], 'A'],
  [
    'completing an unknown task adds none without a title',
    [],
    [item({payload: {completedAt: now}})],
    '',
  ],
  [
    'a deleted task is removed',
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
    'a deleted parent is removed with its flat subtasks',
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
    'a queued series shows its local occurrences',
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

test('a record has the sync status of its newest change', () => {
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

test("a new title doesn't add an event without a date", () => {
  const renamed = item({kind: 'event', payload: {title: 'A'}})
  expect(applyOutboxToEntities('event', [], [renamed], now)).toEqual([])
})

test('unconfirmed workspaces come first, newest first', () => {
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
