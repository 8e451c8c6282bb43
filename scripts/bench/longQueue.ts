/**
 * Measures the work caused by thousands of queued changes in a large account, offline and while they are
 * sent.
 */
import type {Task} from '@/data/types'
import {createStoreWorld} from '../../testing/dataStore'
import {median} from './median'

const TASKS = 20_000
const CHANGES = 2000
const MINUTES = 10
const MINUTE = 60_000
const ANSWER_MS = 20
/** How often the user completes a task while the queue is sent. */
const TICK_EVERY_MS = 500

const idOf = (at: number) => `00000000-0000-4000-8000-${String(at).padStart(12, '0')}`

/** Wraps the service to exclude its own work from the measurement, as it runs in the same process. */
function watchService({service}: ReturnType<typeof createStoreWorld>) {
  const handled: {from: number; to: number}[] = []
  const measuredService: typeof service = {
    ...service,
    handle(request) {
      const from = performance.now()
      const reply = service.handle(request)
      handled.push({from, to: performance.now()})
      return {...reply, delayMs: ANSWER_MS}
    },
  }
  const appWorkSince = (start: number) =>
    handled
      .filter(({to}) => to > start)
      .reduce((ms, {from, to}) => ms - (to - Math.max(from, start)), performance.now() - start)
  return {measuredService, appWorkSince}
}

export async function bench() {
  const world = createStoreWorld()
  for (let at = 0; at < TASKS; at += 1) {
    const scheduledAt = new Date(world.clock.now() + (at % 120) * 24 * 60 * MINUTE).toISOString()
    world.request('PUT', `/tasks/${idOf(at)}`, {title: `Задача ${at}`, scheduledAt})
  }
  const {measuredService, appWorkSince} = watchService(world)
  const device = world.addDevice(world, 1, measuredService)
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
  const perMinute = appWorkSince(offline) / MINUTES / 1000

  const ticks: number[] = []
  device.setOnline(true)
  const online = performance.now()
  const tickTimer = setInterval(() => {
    void device.data.toggleTaskDone(device.data.tasks[CHANGES + ticks.length]!)
    ticks.push(appWorkSince(due))
    due = performance.now() + TICK_EVERY_MS
  }, TICK_EVERY_MS)
  let due = performance.now() + TICK_EVERY_MS
  while (device.outbox.length > 0) await world.clock.advance(ANSWER_MS)
  clearInterval(tickTimer)
  const seconds = appWorkSince(online) / 1000

  const titles = world.request<Task[]>('GET', '/tasks').map(({title}) => title)
  const arrived = titles.filter(title => title.startsWith('Без сети '))
  const different = new Set(arrived).size
  console.log(
    `${CHANGES} changes made offline in an account of ${TASKS} tasks: ${perMinute.toFixed(2)} s of work a minute while they wait (goal 2); a tick takes ${median(ticks).toFixed(0)} ms while they leave (goal 100; worst ${Math.max(...ticks).toFixed(0)}); ${different} arrived, ${arrived.length - different} of them twice, after ${seconds.toFixed(0)} s`,
  )
  device.kill()
  world.service.close()
}
