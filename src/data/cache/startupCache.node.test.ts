import {createStoreWorld} from '../../../testing/dataStore'
import {flushPromises} from '../../../testing/virtualClock'
import type {DataValues} from '../context'
import {readStartupCache} from './startupCache'
import {getAccountCacheKey} from './accountCache'

const HOUR = 3_600_000
const buildStartupCache = ({tasks}: DataValues, day: Date) => ({
  tasks: tasks.map(({title}) => title),
  day: day.getDate(),
})

/** A small account is stored in one text, a large one in two. */
async function startDevice(smallDocument: number) {
  const world = createStoreWorld()
  const device = world.addDevice()
  device.setOnline(false)
  const start = () => device.start({smallDocument, buildStartupCache})
  const read = (later = 0) =>
    readStartupCache(device.storage, getAccountCacheKey(world.userId), world.clock.now() + later)
  await start()
  for (const title of ['Bread', 'Milk']) await device.data.createTask({title})
  await flushPromises()
  return {world, device, start, read}
}

test.each([1, 1_000_000])('the startup cache is valid today and tomorrow (%i)', async size => {
  const {world, device, start, read} = await startDevice(size)
  expect(await read()).toBeNull()
  await world.clock.advance(2000)
  const day = new Date(world.clock.now()).getDate()
  expect(await read()).toMatchObject({tasks: ['Bread', 'Milk'], day})
  expect(await read(24 * HOUR)).toMatchObject({day: day + 1})
  expect(await read(48 * HOUR)).toBeNull()

  device.kill()
  await start()
  await world.clock.advance(2000)
  expect(await read()).toMatchObject({day})
  await device.data.createTask({title: 'Eggs'})
  await flushPromises()
  device.kill()
  expect(await read()).toBeNull()
})

test("the startup cache is saved when the app goes to the background, and deleted with the account's data", async () => {
  const {device, read} = await startDevice(1)
  device.setAppState('background')
  await flushPromises()
  expect(await read()).toMatchObject({tasks: ['Bread', 'Milk']})
  await device.data.resetAccountData()
  expect([...device.storage.values.keys()]).toEqual([])
})

test('the startup cache is shown only until the account is loaded', async () => {
  const {device} = await startDevice(1)
  device.kill()
  let show = () => {}
  const whenIdle = () => new Promise<void>(resolve => (show = resolve))
  const store = await device.start({startupCache: {tasks: ['Milk']}, whenIdle})
  expect(store.startupCache!()).toEqual({tasks: ['Milk']})
  expect(device.data.tasks).toEqual([])
  show()
  await flushPromises()
  expect(store.startupCache!()).toBeNull()
  expect(device.data.tasks).toHaveLength(2)
  await device.data.resetAccountData()
  expect(store.startupCache!()).toBeNull()
})

test('the cached day plan stays until the service sends another', async () => {
  const {world, device, read} = await startDevice(1)
  const describe = ({todayPlan}: DataValues) => ({todayPlan})
  device.kill()
  const plan = {headline: 'Calm'}
  await device.start({
    smallDocument: 1,
    startupCache: {todayPlan: plan},
    buildStartupCache: describe,
  })
  await flushPromises()
  expect(device.data.todayPlan).toEqual(plan)
  await world.clock.advance(2000)
  expect(await read()).toEqual({todayPlan: plan})

  device.setOnline(true)
  await device.data.refreshAll()
  expect(device.data.todayPlan).toBeNull()
  await world.clock.advance(2000)
  expect(await read()).toEqual({todayPlan: null})
})
