/** What thousands of changes cost in a large account while they wait for a connection, and while they leave. */
import type {Task} from '@/data/types'
import {createStoreWorld} from '../../testing/dataStore'
import {median} from './median'

const TASKS = 20_000
const CHANGES = 2000
const MINUTES = 10
const MINUTE = 60_000
const ANSWER_MS = 20
/** Somebody ticks tasks while the queue leaves. */
const TICK_EVERY_MS = 500

const idOf = (at: number) => `00000000-0000-4000-8000-${String(at).padStart(12, '0')}`

/** The service runs in this process, too, but its work is none of the app's. */
function watchService({service}: ReturnType<typeof createStoreWorld>) {
  const served: {from: number; to: number}[] = []
  const reached: typeof service = {
    ...service,
    handle(request) {
      const from = performance.now()
      const reply = service.handle(request)
      served.push({from, to: performance.now()})
      return {...reply, delayMs: ANSWER_MS}
    },
  }
  const workSince = (start: number) =>
    served
      .filter(({to}) => to > start)
      .reduce((ms, {from, to}) => ms - (to - Math.max(from, start)), performance.now() - start)
  return {reached, workSince}
}

export async function benchLongQueue() {
  const world = createStoreWorld()
  for (let at = 0; at < TASKS; at += 1) {
    const scheduledAt = new Date(world.clock.now() + (at % 120) * 24 * 60 * MINUTE).toISOString()
    world.request('PUT', `/tasks/${idOf(at)}`, {title: `Задача ${at}`, scheduledAt})
  }
  const {reached, workSince} = watchService(world)
  const device = world.addDevice(world, 1, reached)
  await device.start()
  while (device.data.tasks.length < TASKS) await world.clock.advance(1000)

  device.setOnline(false)
  for (let at = 0; at < CHANGES; at += 2) {
    await device.data.updateTask({id: idOf(at), title: `Без сети ${at}`})
    await device.data.createTask({title: `Без сети ${at + 1}`})
  }
  await world.clock.advance(MINUTE)
  const offline = performance.now()
  await world.clock.advance(MINUTES * MINUTE)
  const perMinute = workSince(offline) / MINUTES / 1000

  const ticks: number[] = []
  device.setOnline(true)
  const online = performance.now()
  const press = setInterval(() => {
    void device.data.toggleTaskDone(device.data.tasks[CHANGES + ticks.length]!)
    ticks.push(workSince(due))
    due = performance.now() + TICK_EVERY_MS
  }, TICK_EVERY_MS)
  let due = performance.now() + TICK_EVERY_MS
  while (device.outbox.length > 0) await world.clock.advance(ANSWER_MS)
  clearInterval(press)
  const seconds = workSince(online) / 1000

  const titles = world.request<Task[]>('GET', '/tasks').map(({title}) => title)
  const arrived = titles.filter(title => title.startsWith('Без сети '))
  const different = new Set(arrived).size
  console.log(
    `${CHANGES} changes made offline in an account of ${TASKS} tasks: ${perMinute.toFixed(2)} s of work a minute while they wait (goal 2); a tick takes ${median(ticks).toFixed(0)} ms while they leave (goal 100; worst ${Math.max(...ticks).toFixed(0)}); ${different} arrived, ${arrived.length - different} of them twice, after ${seconds.toFixed(0)} s`,
  )
  device.kill()
  world.service.close()
}
