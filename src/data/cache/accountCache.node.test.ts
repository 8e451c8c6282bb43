import {createStoreWorld} from '../../../testing/dataStore'
import {flushPromises} from '../../../testing/virtualClock'
import {noteStorageKeys} from '../model/noteStorageKeys'
import type {Task} from '../types'
import {createWriteQueue, getAccountCacheKey} from './accountCache'

async function startWith(document: object) {
  const world = createStoreWorld()
  const device = world.addDevice()
  device.setOnline(false)
  const key = getAccountCacheKey(world.userId)
  device.storage.values.set(key, JSON.stringify(document))
  await device.start()
  await flushPromises()
  const read = () => JSON.parse(device.storage.values.get(key) ?? 'null') as {tasks: Task[]} | null
  return {world, device, key, read, state: () => device.store.core.get()}
}

const queued = {
  id: 'q',
  kind: 'task',
  operation: 'create',
  localId: 't',
  payload: {title: 'Milk'},
  createdAt: '2025-03-10T09:00:00.000Z',
  updatedAt: '2025-03-10T09:00:00.000Z',
  attempts: 0,
}

test.each<[string, object, string[], number]>([
  ['a list of the wrong kind is empty', {tasks: 7, notes: [], outbox: [queued]}, ['Milk'], 1],
  ['only the invalid record is removed', {tasks: [null, {id: 'a', title: 'A'}]}, ['A'], 0],
  ['only the invalid outbox item is removed', {outbox: [{id: 'x'}, queued]}, ['Milk'], 1],
  [
    "an invalid note doesn't affect the outbox",
    {notes: [{id: 'n', content: 5}], outbox: [queued]},
    ['Milk'],
    1,
  ],
])('%s', async (_situation, document, titles, queueLength) => {
  const {state} = await startWith(document)
  expect(state().tasks.map(({title}) => title)).toEqual(titles)
  expect(state().outbox).toHaveLength(queueLength)
})

test('records with legacy IDs get UUIDs and are queued, parents first', async () => {
  const {state} = await startWith({
    tasks: [
      {
        id: 'local-task-1',
        title: 'Boat',
        subtasks: [{id: 'local-task-2', title: 'Sails', parentId: 'local-task-1'}],
      },
    ],
    events: [{id: 'local-event-1', title: 'Regatta', seriesId: 's'}],
    outbox: [{...queued, localId: 'local-task-1'}],
  })
  const [boat] = state().tasks
  const sails = boat!.subtasks![0]!
  expect(boat!.id).not.toContain('local-')
  expect(sails).toMatchObject({parentId: boat!.id, sync: {status: 'local'}})
  expect(state().events[0]!.id).toBe('local-event-1')
  expect(state().outbox.map(({localId}) => localId)).toEqual([boat!.id, sails.id])
})

test('no document remains after a reset, even if a write was in progress', async () => {
  const {device, read} = await startWith({})
  void device.data.createTask({title: 'Milk'})
  const {id} = await device.data.createNote({text: 'Boat'})
  const {userId} = device.store.core
  const typed = [noteStorageKeys.draft(userId!), noteStorageKeys.copy(userId!, id)]
  for (const key of typed) await device.storage.setItem(key, '{}')
  await device.data.resetAccountData()
  await flushPromises()
  expect(read()).toBeNull()
  for (const key of typed) expect(device.storage.values.has(key)).toBe(false)
  expect(device.data).toMatchObject({tasks: [], isLoading: true})

  device.data.resumeAccountDataSync()
  await flushPromises()
  expect(read()).toMatchObject({tasks: [], outbox: [], cursor: null})
})

test('a refused deletion keeps all data, including unsent changes', async () => {
  const {device, state, read} = await startWith({})
  await device.data.createTask({title: 'Milk'})
  const {core} = device.store
  const session = core.session()
  await device.data.pauseAccountDataSync()
  // Simulates a temporary sign-out.
  core.setSession({...session, isAuthenticated: false})
  await flushPromises()
  device.setOnline(true)
  await flushPromises()
  expect(device.data.tasks).toHaveLength(1)
  device.data.resumeAccountDataSync()
  await flushPromises()
  expect(state()).toMatchObject({tasks: [{title: 'Milk'}], outbox: [{}]})
  expect(read()).toMatchObject({tasks: [{title: 'Milk'}]})

  core.setSession(session)
  await flushPromises()
  expect(state()).toMatchObject({tasks: [{title: 'Milk', sync: {status: 'synced'}}], outbox: []})
})

test('of several pending writes only the newest runs', async () => {
  const chain = createWriteQueue()
  const written: string[] = []
  let finishFirst = () => {}
  void chain.write(() => new Promise(resolve => (finishFirst = resolve)))
  await flushPromises()
  let latest = 'A'
  const write = async () => void written.push(latest)
  void chain.write(write)
  latest = 'B'
  const last = chain.write(write)
  finishFirst()
  await last
  expect(written).toEqual(['B'])
})

test('offline, a queued change is saved once and not after every attempt', async () => {
  const {world, device, key} = await startWith({})
  await device.data.createTask({title: 'Milk'})
  await world.clock.advance(20_000)
  const before = device.storage.values.get(key)
  await world.clock.advance(60_000)
  expect(device.outbox[0]!.attempts).toBeGreaterThan(4)
  expect(device.storage.values.get(key)).toBe(before)
})

test('the last change before a sign-out is saved', async () => {
  const {device, read} = await startWith({})
  void device.data.createTask({title: 'Milk'})
  device.store.stop()
  await flushPromises()
  expect(read()!.tasks).toMatchObject([{title: 'Milk'}])
})

test('changes made while the disk is full are saved soon after', async () => {
  const {device, world, read} = await startWith({})
  let isFull = true
  device.storage.setItem = async (name, value) => {
    if (isFull) throw new Error('The disk is full')
    device.storage.values.set(name, value)
  }
  for (const title of ['Milk', 'Bread', 'Eggs', 'Salt']) {
    await device.data.createTask({title})
    await flushPromises()
  }
  isFull = false
  await world.clock.advance(1500)
  expect(read()!.tasks).toHaveLength(4)
})

test('one alert is shown when changes can be neither saved nor sent', async () => {
  const {world, device} = await startWith({})
  device.storage.setItem = () => Promise.reject(new Error('The disk is full'))
  await device.data.createTask({title: 'Milk'})
  await flushPromises()
  expect(device.alerts).toEqual([])
  await world.clock.advance(60_000)
  expect(device.alerts).toEqual([expect.stringContaining('out of space')])
})
