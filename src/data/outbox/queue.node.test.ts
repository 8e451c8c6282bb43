import type {OutboxItem} from '../types'
import {
  mergeChangeIntoQueue,
  releaseObsoleteOutboxConflicts,
  remapWorkspaceReferencesInOutbox,
} from './queue'

let count = 0
const item = (fields: Partial<OutboxItem>): OutboxItem => ({
  id: `item-${(count += 1)}`,
  kind: 'task',
  operation: 'update',
  localId: 'a',
  createdAt: '2025-03-10T09:00:00.000Z',
  updatedAt: '2025-03-10T09:00:00.000Z',
  attempts: 0,
  ...fields,
})
const create = (fields: Partial<OutboxItem> = {}) => item({operation: 'create', ...fields})
const remove = (fields: Partial<OutboxItem> = {}) => item({operation: 'delete', ...fields})
const sketch = (items: readonly OutboxItem[]) =>
  items.map(({operation, localId, payload}) =>
    [operation, localId, ...Object.entries(payload ?? {}).map(pair => pair.join('='))].join(' '),
  )
const nothingSent = () => false

test.each<[string, OutboxItem[], OutboxItem, string[]]>([
  [
    'an edit is merged into the create of its record',
    [create({payload: {title: 'Milk', note: 1}})],
    item({payload: {title: 'Oat milk'}}),
    ['create a title=Oat milk note=1'],
  ],
  [
    'an edit joins the last queued change, so that the newest value is sent last',
    [item({payload: {title: 'A'}}), item({payload: {title: 'B'}})],
    item({payload: {title: 'C'}}),
    ['update a title=A', 'update a title=C'],
  ],
  [
    'an edit after a delete is a separate item',
    [item({payload: {title: 'A'}}), remove()],
    item({payload: {title: 'B'}}),
    ['update a title=A', 'delete a', 'update a title=B'],
  ],
  [
    'a deleted task leaves its create in the queue',
    [create({payload: {title: 'A'}})],
    remove(),
    ['create a title=A', 'delete a'],
  ],
  [
    'deleting a workspace that was never sent removes its create',
    [create({kind: 'workspace', payload: {name: 'A'}})],
    remove({kind: 'workspace'}),
    [],
  ],
  [
    'a workspace that may have been created is deleted on the service',
    [create({kind: 'workspace', payload: {name: 'A'}, wasSent: true})],
    remove({kind: 'workspace'}),
    ['create a name=A', 'delete a'],
  ],
  [
    'an event that may have been created gets a separate update',
    [create({kind: 'event', payload: {title: 'A'}, wasSent: true})],
    item({kind: 'event', payload: {title: 'B'}}),
    ['create a title=A', 'update a title=B'],
  ],
  [
    "updates of a confirmed workspace aren't merged",
    [item({kind: 'workspace', payload: {name: 'A'}})],
    item({kind: 'workspace', payload: {name: 'B'}}),
    ['update a name=A', 'update a name=B'],
  ],
  [
    'items of other records are unchanged',
    [item({localId: 'b', payload: {title: 'B'}}), item({kind: 'note', payload: {title: 'N'}})],
    item({payload: {title: 'A'}}),
    ['update b title=B', 'update a title=N', 'update a title=A'],
  ],
])('%s', (_situation, queued, added, expected) => {
  expect(sketch(mergeChangeIntoQueue(queued, added, nothingSent))).toEqual(expected)
})

test.each(['update', 'delete'] as const)('an item in flight is never modified: %s', operation => {
  const sent = create({kind: 'workspace', payload: {name: 'A'}})
  const queue = mergeChangeIntoQueue(
    [sent],
    item({kind: 'workspace', operation}),
    ({id}) => id === sent.id,
  )
  expect(queue).toHaveLength(2)
  expect(queue[0]).toBe(sent)
})

test('an edit resets a failed item, but not a conflict', () => {
  const failed = item({attempts: 3, error: 'HTTP 500', nextAttemptAt: '2025-03-10T10:00:00.000Z'})
  const conflict = item({kind: 'note', error: 'Changes need review', conflict: true, attempts: 1})
  const merge = (queued: OutboxItem) =>
    mergeChangeIntoQueue([queued], item({kind: queued.kind, payload: {title: 'A'}}), nothingSent)[0]

  expect(merge(failed)).toMatchObject({
    id: failed.id,
    attempts: 3,
    error: null,
    nextAttemptAt: null,
  })
  expect(merge(conflict)).toMatchObject({conflict: true, error: 'Changes need review'})
})

test('after a restart only notes with text are in conflict', () => {
  const withText = item({kind: 'note', conflict: true, error: 'x', payload: {text: 'a'}})
  const pinned = item({kind: 'note', conflict: true, error: 'x', payload: {pinned: true}})
  const [kept, released] = releaseObsoleteOutboxConflicts([withText, pinned])
  expect(kept).toBe(withText)
  expect(released).toMatchObject({conflict: false, error: null})
})

test('the ID of a confirmed workspace is replaced in all items', () => {
  const series = item({
    payload: {
      seriesPayload: {workspaceId: 'local-1'},
      localOccurrences: [{id: 'o', workspaceId: 'local-1'}],
    },
  })
  const other = item({payload: {workspaceId: 'w'}})
  const [moved, untouched] = remapWorkspaceReferencesInOutbox([series, other], 'local-1', 'new')
  expect(moved!.payload).toEqual({
    seriesPayload: {workspaceId: 'new'},
    localOccurrences: [{id: 'o', workspaceId: 'new'}],
  })
  expect(untouched).toBe(other)
})
