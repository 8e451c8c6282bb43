import {createStoreWorld} from '../../../testing/dataStore'
import {flushPromises} from '../../../testing/virtualClock'
import {getTrashCollection, normalizeTrashItem} from './api'
import {createTrashStore} from './trash'

const DELETED = '2025-03-10T10:00:00.000Z'

test.each<[string, unknown, number]>([
  ['a bare list', [1], 1],
  ['by its resource', {notes: [1], items: [1, 2]}, 1],
  ['an empty list by its resource', {notes: [], items: [1]}, 0],
  ['by its kind', {note: [1]}, 1],
  ['behind a text', {items: 'none', results: [1]}, 1],
  ['deep in envelopes', {data: {data: {deletedItems: [1]}}}, 1],
  ['nothing', undefined, 0],
  ['an envelope without a list', {data: 'none'}, 0],
])('the trash comes as %s', (_case, reply, count) => {
  expect(getTrashCollection(reply, 'notes')).toHaveLength(count)
})

test.each<[string, object, object | undefined]>([
  ['an id of another name', {id: 7, taskId: ' t1 '}, {id: 't1', key: 'tasks:t1', title: ''}],
  [
    'its project in a record',
    {id: '1', workspaceName: ' ', workspace: {name: 'A'}},
    {context: 'A'},
  ],
  ['another word for its time', {id: '1', deletedAt: undefined, removedAt: DELETED}, {id: '1'}],
  ['no readable time', {id: '1', deletedAt: 'soon', removedAt: DELETED}, undefined],
  ['no id', {id: ' '}, undefined],
])('a deleted record with %s', (_case, fields, expected) => {
  const item = normalizeTrashItem({deletedAt: DELETED, ...fields}, 'tasks')
  if (expected) expect(item).toMatchObject(expected)
  else expect(item).toBeUndefined()
})

const PARENT = '11111111-1111-4111-8111-111111111111'
const CHILD = '22222222-2222-4222-8222-222222222222'

/** A project with a task, its subtask and an event in it, all deleted with the project. */
async function openTrash(options = {}) {
  const world = createStoreWorld(options)
  const {request} = world
  const {id: workspaceId} = request<{id: string}>('POST', '/workspaces', {name: 'House'})
  request('PUT', `/tasks/${PARENT}`, {title: 'Paint', workspaceId, updatedAt: null})
  request('PUT', `/tasks/${CHILD}`, {
    title: 'Brush',
    parentId: PARENT,
    workspaceId,
    updatedAt: null,
  })
  const event = {title: 'Visit', date: DELETED, start: '10:00', end: '11:00', workspaceId}
  request('POST', '/events', event)
  request('DELETE', `/workspaces/${workspaceId}`)
  const device = world.addDevice()
  await device.start()
  const trash = createTrashStore(() => device.facts.apiFetch)
  return {...world, device, trash}
}

test('restoring a project also restores its tasks and events', async () => {
  const {device, trash} = await openTrash()
  await trash.reload()
  expect(trash.get()).toMatchObject({status: 'ready', items: [{title: 'House'}]})
  await trash.restore(trash.get().items[0]!)
  await device.data.refreshAll()
  expect(trash.get().items).toEqual([])
  const {workspaces, tasks, events} = device.data
  expect(workspaces.map(({name}) => name)).toEqual(['House'])
  expect(tasks).toMatchObject([{title: 'Paint', subtasks: [{title: 'Brush'}]}])
  expect(events).toMatchObject([{title: 'Visit'}])
})

test.each([
  ['an empty list', false],
  ['null', true],
])('a restore whose reply is lost succeeds if the trash is %s', async (_trash, hasOtherReplies) => {
  const {control, trash} = await openTrash({hasOtherReplies})
  await trash.reload()
  control.intercept({method: 'POST', path: '/workspaces/*/restore', loses: 'reply'})
  await trash.restore(trash.get().items[0]!)
  expect(trash.get()).toMatchObject({restoringKey: null, items: []})
})

test('a stale list doesn’t show a restored item again', async () => {
  const {control, clock, trash} = await openTrash()
  await trash.reload()
  control.intercept({method: 'GET', path: '/workspaces/trash', delayMs: 1000})
  const late = trash.reload()
  await flushPromises()
  await trash.restore(trash.get().items[0]!)
  await clock.advance(1000)
  await late
  expect(trash.get().items).toEqual([])
})

test.each([
  ['one kind fails', ['events'], 'partial', 1],
  ['all kinds fail', ['notes', 'tasks', 'events', 'workspaces'], 'error', 0],
])('%s', async (_case, failing, status, count) => {
  const {control, trash} = await openTrash()
  await trash.reload()
  for (const name of failing) {
    control.intercept({method: 'GET', path: `/${name}/trash`, status: 500})
  }
  await trash.reload()
  expect(trash.get()).toMatchObject({status, items: {length: count}})
})

test('changes from other devices are loaded automatically, and a failed load keeps the items', async () => {
  jest.useFakeTimers({doNotFake: ['setImmediate', 'nextTick', 'queueMicrotask']})
  const {control, request, trash} = await openTrash()
  const hear = async () => {
    trash.reloadSoon()
    trash.reloadSoon()
    jest.advanceTimersByTime(300)
    await flushPromises()
  }
  await trash.reload()
  control.intercept({method: 'GET', path: '/workspaces/trash', status: 500})
  await hear()
  expect(trash.get()).toMatchObject({status: 'ready', items: [{title: 'House'}]})

  request('POST', `/workspaces/${trash.get().items[0]!.id}/restore`)
  await hear()
  expect(trash.get()).toMatchObject({status: 'ready', items: []})
  jest.useRealTimers()
})

test('a failed restore keeps the item in the trash', async () => {
  const {control, trash} = await openTrash()
  await trash.reload()
  control.intercept({method: 'POST', path: '/workspaces/*/restore', status: 500})
  await expect(trash.restore(trash.get().items[0]!)).rejects.toThrow()
  expect(trash.get()).toMatchObject({restoringKey: null, items: [{title: 'House'}]})
})
