/**
 * Measures saving and syncing in a large account, compared with JSON.stringify and JSON.parse of the same
 * data.
 */
import {getAccountCacheKey} from '@/data/cache/accountCache'
import {createStoreWorld} from '../../testing/dataStore'
import {flushPromises} from '../../testing/virtualClock'
import {median} from './median'

const ROUNDS = 25
const DAY = 86_400_000
/** 35 series with 200 occurrences each: 7,000 occurrences. */
const SIZES = {tasks: 5000, notes: 1000, events: 1500, series: 35}
const OCCURRENCES = 200

type Fields = Record<string, unknown>
type World = ReturnType<typeof createStoreWorld>

const uuid = (kind: number, at: number) =>
  `00000000-0000-4000-${8000 + kind}-${String(at).padStart(12, '0')}`

/** Returns copies of a service record, each with its own ID and title. */
function multiply(
  record: Fields,
  kind: number,
  count: number,
  change = (_at: number): Fields => ({}),
) {
  return Array.from({length: count}, (_, at) => ({
    ...record,
    id: uuid(kind, at),
    title: `${String(record.title)} ${at}`,
    ...change(at),
  }))
}

function makeAccount({clock, request}: World) {
  const day = (at: number) => new Date(clock.now() + (at % 120) * DAY).toISOString()
  const task = request('PUT', `/tasks/${uuid(0, 0)}`, {
    title: 'Позвонить в мастерскую',
    description: 'Спросить, когда будет готов велосипед',
    scheduledAt: day(1),
  })
  const text = 'Что взять с собой, что купить по дороге и кому позвонить. '.repeat(20)
  const note = request('PUT', `/notes/${uuid(1, 0)}`, {title: 'Поездка', text})
  const event = request('POST', '/events', {title: 'Встреча', date: day(1), start: '10:00'})
  const recurrence = {rrule: 'FREQ=DAILY;COUNT=1', dtstart: '2025-03-11T10:00:00', timezone: 'UTC'}
  request('POST', '/tasks/series', {title: 'Зарядка', recurrence})
  const [occurrence] = request<Fields[]>('GET', '/tasks/series/occurrences')
  const occurrences = multiply(occurrence!, 3, SIZES.series * OCCURRENCES, at => {
    const seriesId = uuid(4, Math.floor(at / OCCURRENCES))
    const occurrenceAt = new Date(clock.now() + (at % OCCURRENCES) * DAY).toISOString()
    const id = `virtual:${seriesId}:${occurrenceAt}`
    return {id, seriesId, occurrenceAt, scheduledAt: occurrenceAt}
  })
  return {
    tasks: multiply(task, 0, SIZES.tasks, at => ({scheduledAt: day(at)})),
    notes: multiply(note, 1, SIZES.notes),
    events: multiply(event, 2, SIZES.events, at => ({date: day(at), start: day(at), end: day(at)})),
    occurrences,
  }
}

async function measureMs(work: () => unknown) {
  const from = performance.now()
  await work()
  return performance.now() - from
}

/** Alternates our code and the reference, so that a busy moment of the machine affects both. */
async function compare(
  name: string,
  referenceName: string,
  goal: number,
  round: (at: number) => Promise<number[]>,
) {
  const storeTimes: number[] = []
  const referenceTimes: number[] = []
  for (let at = 0; at < ROUNDS; at += 1) {
    const [storeMs, referenceMs] = await round(at)
    storeTimes.push(storeMs!)
    referenceTimes.push(referenceMs!)
  }
  const ratio = median(storeTimes.map((ms, at) => ms / referenceTimes[at]!))
  console.log(
    `  ${name}: ${median(storeTimes).toFixed(1)} ms, ${ratio.toFixed(2)} times ${referenceName} (goal ${goal}; ${median(referenceTimes).toFixed(1)} ms)`,
  )
}

export async function bench() {
  const world = createStoreWorld()
  const {occurrences, ...lists} = makeAccount(world)
  const device = world.addDevice()
  // Requests never resolve, so that only the store's own work is measured.
  device.facts.apiFetch = () => new Promise(() => {})
  world.control.refuseHandshakes({times: Number.MAX_SAFE_INTEGER})
  const key = getAccountCacheKey(world.userId)
  device.storage.values.set(
    key,
    JSON.stringify({...lists, tasks: [...lists.tasks, ...occurrences], workspaces: [], outbox: []}),
  )
  await device.start()
  await device.store.modules.cache.save()

  const stored = device.storage.values.get(key)!
  console.log(
    `An account of ${SIZES.tasks} tasks, ${SIZES.notes} notes, ${SIZES.events} events and ${occurrences.length} occurrences (${(stored.length / 1e6).toFixed(1)} million characters):`,
  )
  await compare('an edit with its saving', 'JSON.stringify', 0.05, async at => {
    const storeMs = await measureMs(async () => {
      await device.data.updateTask({id: uuid(0, at * 97), title: `Забрать велосипед ${at}`})
      await device.store.modules.cache.save()
    })
    const document: unknown = JSON.parse(device.storage.values.get(key)!)
    await flushPromises()
    return [storeMs, await measureMs(() => JSON.stringify(document))]
  })
  await compare(
    'a snapshot with a tenth of the records changed',
    'JSON.parse',
    1.5,
    async round => {
      const updatedAt = new Date(world.clock.now() + (round + 1) * 1000).toISOString()
      const change = (records: Fields[]) =>
        records.map((record, at) =>
          at % 10 === round % 10
            ? {...record, title: `${String(record.title)}!`, updatedAt}
            : record,
        )
      lists.tasks = change(lists.tasks) as typeof lists.tasks
      lists.notes = change(lists.notes) as typeof lists.notes
      lists.events = change(lists.events) as typeof lists.events
      const text = JSON.stringify(lists)
      let snapshot: object = {}
      const referenceMs = await measureMs(() => (snapshot = JSON.parse(text) as object))
      const storeMs = await measureMs(() =>
        device.store.modules.snapshots.applyAppSnapshot(snapshot),
      )
      await device.store.modules.cache.save()
      return [storeMs, referenceMs]
    },
  )
  device.kill()
  world.service.close()
}
