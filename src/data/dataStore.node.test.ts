import {createStoreWorld} from '../../testing/dataStore'
import {flushPromises} from '../../testing/virtualClock'
import {getAccountCacheKey, getUnreadableCacheKey} from './cache/accountCache'
import {dataCopy} from './copy'
import type {Task} from './types'

type World = ReturnType<typeof createStoreWorld>
const titles = (tasks: readonly Task[]) => tasks.map(({title}) => title).sort()
const onService = (world: World) => world.request<Task[]>('GET', '/tasks')
const writes = (world: World, method: string) =>
  world.control.requests({method}).map(({path}) => path)

test('a task made, edited and deleted without a connection reaches the service once it is back', async () => {
  const world = createStoreWorld()
  const phone = world.addDevice()
  await phone.start()
  phone.setOnline(false)

  const milk = (await phone.data.createTask({title: 'Milk'})) as Task
  await phone.data.updateTask({id: milk.id, title: 'Oat milk'})
  const bread = (await phone.data.createTask({title: 'Bread'})) as Task
  await phone.data.deleteTask(bread.id)
  await world.clock.advance(5000)
  expect(titles(phone.data.tasks)).toEqual(['Oat milk'])
  expect(phone.data.tasks[0]!.sync!.status).toBe('failed')

  phone.setOnline(true)
  await world.clock.advance(15_000)
  expect(titles(onService(world))).toEqual(['Oat milk'])
  expect(phone.outbox).toEqual([])
  expect(phone.data.tasks[0]!.sync!.status).toBe('synced')
})

test('what was on the device before the app was killed is there afterwards, and is sent once', async () => {
  const world = createStoreWorld()
  const phone = world.addDevice()
  await phone.start()
  phone.setOnline(false)
  await phone.data.createTask({title: 'Milk'})
  await flushPromises()
  phone.kill()

  await phone.start()
  expect(titles(phone.data.tasks)).toEqual(['Milk'])
  expect(phone.data.isLoading).toBe(false)
  phone.setOnline(true)
  await world.clock.advance(15_000)
  expect(titles(onService(world))).toEqual(['Milk'])
  expect(writes(world, 'PUT')).toHaveLength(1)
})

test('an edit made before the device has been read is not lost to what it held', async () => {
  const world = createStoreWorld()
  const phone = world.addDevice()
  await phone.start()
  await phone.data.createTask({title: 'Milk'})
  await flushPromises()
  phone.kill()

  const starting = phone.start()
  const adding = phone.data.createTask({title: 'Bread'})
  await starting
  await adding
  expect(titles(phone.data.tasks)).toEqual(['Bread', 'Milk'])
})

test('whoever signs in again after a forgotten PIN finds everything', async () => {
  const world = createStoreWorld()
  const phone = world.addDevice()
  await phone.start()
  await phone.data.createTask({title: 'Milk'})
  await flushPromises()
  phone.store.core.setSession({...phone.facts, isAuthenticated: false})
  await flushPromises()
  expect(phone.data).toMatchObject({tasks: [], isLoading: false})
  phone.store.core.setSession(phone.facts)
  await flushPromises()
  expect(titles(phone.data.tasks)).toEqual(['Milk'])
})

test('only the record that changed becomes another object', async () => {
  const world = createStoreWorld()
  const phone = world.addDevice()
  await phone.start()
  const milk = (await phone.data.createTask({title: 'Milk'})) as Task
  await phone.data.createTask({title: 'Bread'})
  await world.clock.advance(15_000)
  const bread = phone.data.tasks.find(({title}) => title === 'Bread')
  await phone.data.updateTask({id: milk.id, title: 'Oat milk'})
  await phone.data.refreshAll()
  expect(phone.data.tasks.find(({title}) => title === 'Bread')).toBe(bread)
})

test('a store that has come to rest leaves the device to the next one', async () => {
  const world = createStoreWorld()
  const tab = world.addDevice()
  const {storage} = tab
  storage.setItem = (key, value) =>
    new Promise(resolve => {
      world.clock.setTimeout(() => resolve(void storage.values.set(key, value)), 10)
    })
  await tab.start({smallDocument: 2000})
  for (const title of ['Milk', 'Bread', 'Salt', 'Rice']) await tab.data.createTask({title})
  await world.clock.advance(1000)
  await tab.data.updateTask({id: tab.data.tasks[0]!.id, title: 'Oat milk'})
  await world.clock.advance(1000)

  // A page that is hidden brings its document up to date.
  tab.setAppState('background')
  const whenLeft = tab.store.persistAndStop().then(() => new Map(storage.values))
  await world.clock.advance(1000)
  expect(storage.values).toEqual(await whenLeft)
})

test('an edit that ends in a tab that is no longer used asks for the account, and is stored', async () => {
  const world = createStoreWorld()
  const tab = world.addDevice()
  await tab.start({requestTabOwnership: () => tab.store.start()})
  await tab.store.persistAndStop()
  await tab.data.createTask({title: 'Milk'})
  await world.clock.advance(1000)
  expect(titles(onService(world))).toEqual(['Milk'])
})

test('a delete that can still be undone is carried out when another tab takes over', async () => {
  const world = createStoreWorld()
  const tab = world.addDevice()
  await tab.start()
  const {id} = (await tab.data.createTask({title: 'Milk'})) as Task
  await world.clock.advance(1000)
  tab.setOnline(false)
  await tab.data.deleteTask(id)
  await tab.changeTab()
  expect([tab.data.tasks, tab.outbox]).toMatchObject([[], [{operation: 'delete', localId: id}]])
})

test('an unreadable document is set aside before the next one replaces it', async () => {
  const world = createStoreWorld()
  const phone = world.addDevice()
  const key = getAccountCacheKey(world.userId)
  phone.storage.values.set(key, '{"tasks": [')
  await phone.start()
  await flushPromises()
  expect(phone.storage.values.get(getUnreadableCacheKey(world.userId))).toBe('{"tasks": [')
  expect(JSON.parse(phone.storage.values.get(key)!)).toMatchObject({tasks: [], outbox: []})
})

test('a reply that never comes holds nothing back for good', async () => {
  const world = createStoreWorld()
  const phone = world.addDevice()
  await phone.start()
  world.control.intercept({method: 'PUT', path: '/tasks/*', loses: 'request', delayMs: 86_400_000})
  // Between two of the queue's regular attempts, so that the next one doesn't follow at once.
  await world.clock.advance(1000)
  await phone.data.createTask({title: 'Milk'})
  await world.clock.advance(60_000)
  expect(phone.data.tasks[0]!.sync).toMatchObject({
    status: 'failed',
    message: dataCopy.socket.noConnection,
  })
  await world.clock.advance(15_000)
  expect(titles(onService(world))).toEqual(['Milk'])
  expect(phone.outbox).toEqual([])
})
