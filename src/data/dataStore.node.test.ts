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

test('a task created, edited and deleted offline is synced after reconnecting', async () => {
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

test('saved changes survive a killed app and are sent once', async () => {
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

test("an edit made before hydration isn't overwritten by the cache", async () => {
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

test('all data is there after signing in again because of a forgotten PIN', async () => {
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

test('only the changed record becomes a new object', async () => {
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

test("a stopped store writes nothing over the next store's data", async () => {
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

  // Hiding the page compacts the document.
  tab.setAppState('background')
  const whenLeft = tab.store.persistAndStop().then(() => new Map(storage.values))
  await world.clock.advance(1000)
  expect(storage.values).toEqual(await whenLeft)
})

test('an edit in an inactive tab takes over the account and is saved', async () => {
  const world = createStoreWorld()
  const tab = world.addDevice()
  await tab.start({requestTabOwnership: () => tab.store.start()})
  await tab.store.persistAndStop()
  await tab.data.createTask({title: 'Milk'})
  await world.clock.advance(1000)
  expect(titles(onService(world))).toEqual(['Milk'])
})

test('a pending delete is committed when another tab takes over', async () => {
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

test('an unreadable document is quarantined before it is overwritten', async () => {
  const world = createStoreWorld()
  const phone = world.addDevice()
  const key = getAccountCacheKey(world.userId)
  phone.storage.values.set(key, '{"tasks": [')
  await phone.start()
  await flushPromises()
  expect(phone.storage.values.get(getUnreadableCacheKey(world.userId))).toBe('{"tasks": [')
  expect(JSON.parse(phone.storage.values.get(key)!)).toMatchObject({tasks: [], outbox: []})
})

test("a request without a response doesn't block the outbox forever", async () => {
  const world = createStoreWorld()
  const phone = world.addDevice()
  await phone.start()
  world.control.intercept({method: 'PUT', path: '/tasks/*', loses: 'request', delayMs: 86_400_000})
  // Between two regular flushes, so that the next one doesn't follow at once.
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
