import {createStoreWorld} from '../../../testing/dataStore'
import {flushPromises} from '../../../testing/virtualClock'
import {buildCalendarItems, getItemsByDay} from '../calendar/items'
import {getAccountCacheKey} from '../cache/accountCache'
import type {DataContextValue} from '../context'
import type {Note} from '../types'
import {coerceRecords, coerceReminders, coerceFieldTypes} from './coerceRecords'

const at = '2025-03-11T10:00:00.000Z'
const rule = {rrule: 'FREQ=DAILY', dtstart: '2025-03-11T10:00:00', timezone: 'Europe/Berlin'}
const person = {id: 'u', name: 'Anna', email: 'anna@example.com', avatarUrl: null}
const place = {
  id: 'w',
  name: 'Boat',
  goal: 'Sail',
  type: 'Work',
  icon: 'Folder',
  color: '#3565d8',
  userId: 'u',
  phases: [{id: 'p', title: 'Build', plannedStart: '2025-03-11', status: 'current'}],
  productivityStrategy: {name: 'Calm', rules: ['Rest']},
  members: [{userId: 'u', role: 'owner', user: person}],
  updatedAt: at,
}
const common = {
  title: 'Plan',
  description: 'All of it',
  workspaceId: 'w',
  workspace: place,
  reminders: [{kind: 'before', offsetMinutes: 10, date: at, remindAt: at}],
  createdAt: at,
  updatedAt: at,
}
const series = {series: {id: 's', ...rule}, seriesId: 's', occurrenceAt: at, isVirtual: false}
const RECORDS = {
  task: {
    ...common,
    ...series,
    priority: 'high',
    status: 'today',
    scheduledAt: at,
    scheduledHasTime: true,
    deadline: at,
    durationMinutes: 30,
    assignee: person,
    assigneeAgent: {id: 'a', name: 'Ada'},
    agentRun: {id: 'r', status: 'WORKING', sequence: 1},
    helpRun: {id: 'h', status: 'ready'},
    subtasks: [{id: 'below', title: 'Part', parentId: 'one'}],
    parentId: null,
    completedAt: null,
  },
  event: {
    ...common,
    ...series,
    type: 'call',
    date: at,
    start: at,
    end: at,
    allDay: false,
    attendees: ['anna@example.com'],
    source: 'google',
    externalSource: {calendar: 'work'},
    url: 'https://example.com',
  },
  note: {
    ...common,
    text: 'Boat',
    content: {type: 'doc', content: [{type: 'paragraph', content: [{type: 'text', text: 'Boat'}]}]},
    summary: 'Boat',
    kind: 'call',
    collaborators: [{userId: 'u', role: 'owner', user: person}],
    agent: {name: 'Ada'},
    pinned: true,
  },
  workspace: place,
} as const
type Kind = keyof typeof RECORDS

const ANYTHING = [null, undefined, 7, -1e300, '', 'x', true, [], [null, 7, 'x'], {}, {id: 7}, [{}]]

type Fields = Record<string, unknown>
const isObject = (value: unknown): value is Fields => typeof value === 'object' && value !== null

/** Yields copies of the value in which one part is replaced by an invalid value. */
function* spoil(value: unknown): Generator<unknown> {
  if (!isObject(value)) return
  for (const name of Object.keys(value)) {
    const replace = (other: unknown) =>
      Array.isArray(value)
        ? value.map((item: unknown, place) => (String(place) === name ? other : item))
        : {...value, [name]: other}
    for (const odd of ANYTHING) yield replace(odd)
    for (const deeper of spoil(value[name])) yield replace(deeper)
  }
}

/** Invalid records with unique IDs and series IDs, as parsed from JSON. */
const oddOnes = (kind: Kind) =>
  [...spoil(RECORDS[kind])].map((record, count) => {
    const fields = JSON.parse(JSON.stringify(record)) as Fields
    return {
      ...fields,
      id: `${kind}${count}`,
      ...(fields.seriesId === 's' && {seriesId: `s${count}`}),
    }
  })

const lists = {
  tasks: oddOnes('task'),
  events: oddOnes('event'),
  notes: oddOnes('note'),
  workspaces: oddOnes('workspace'),
}

const isText = (value: unknown) => typeof value === 'string'

function expectToBeReadable({tasks, notes, events, workspaces}: DataContextValue) {
  const wrong = [
    ...tasks.filter(({title, subtasks}) => !isText(title) || !Array.isArray(subtasks)),
    ...events.filter(({title, source}) => !isText(title) || !(source == null || isText(source))),
    ...notes.filter(({title, text}) => !isText(title) || !isText(text)),
    ...workspaces.filter(
      ({name, phases = []}) => !isText(name) || !phases.every(({title}) => isText(title)),
    ),
  ]
  expect(wrong).toEqual([])
  expect(getItemsByDay(buildCalendarItems({tasks, events, workspaces})).size).toBeGreaterThan(0)
}

test.each(['task', 'event', 'note', 'workspace'] as const)(
  'a valid %s stays the same object',
  kind => {
    const records = [{id: 'one', ...RECORDS[kind]}]
    expect(coerceRecords(kind, records)).toBe(records)
  },
)

test('the store accepts records with any invalid field from every source', async () => {
  const world = createStoreWorld()
  const device = world.addDevice()
  await device.start()
  device.store.modules.snapshots.applyAppSnapshot(lists as never)
  expect(device.data.tasks.length).toBeGreaterThan(800)
  expectToBeReadable(device.data)

  const changes = Object.entries(lists).flatMap(([entityType, records]) =>
    records.map(payload => ({
      entityType,
      payload: {...payload, updatedAt: '2025-03-12T10:00:00.000Z'},
    })),
  )
  device.store.modules.snapshots.applySyncChanges({
    changes: changes.filter((_, place) => place % 5 === 0),
  })
  expectToBeReadable(device.data)

  for (const [name, body] of Object.entries(lists)) {
    world.control.intercept({method: 'GET', path: `/${name}`, status: 200, body})
  }
  await device.data.refreshAll()
  expect(device.data.error).toBeNull()
  expectToBeReadable(device.data)

  device.kill()
  device.storage.values.set(
    getAccountCacheKey(world.userId),
    JSON.stringify({...lists, outbox: []}),
  )
  world.control.refuseHandshakes({times: 1000})
  device.setOnline(false)
  await device.start()
  expect(device.data.tasks.length).toBeGreaterThan(800)
  expectToBeReadable(device.data)
})

test('replaced field values are never sent', async () => {
  const world = createStoreWorld()
  const device = world.addDevice()
  await device.start()
  const {id} = world.request<Note>('PUT', '/notes/n', {title: 'Plan', text: 'Boat'})
  world.control.intercept({method: 'GET', path: '/notes/n', replaces: {title: {a: 1}}, times: 9})
  const payload = {...world.request<Note>('GET', '/notes/n'), title: {a: 1}}
  device.store.modules.snapshots.applySyncEvent({entityType: 'note', payload})
  expect(device.data.notes).toMatchObject([{title: '', text: 'Boat'}])
  await device.data.updateNote({id, pinned: true})
  await flushPromises()
  const [sent] = world.control.requests({method: 'PUT', path: '/notes/n'}).slice(-1)
  expect(sent!.body).toMatchObject({pinned: true, text: 'Boat'})
  expect(sent!.body).not.toHaveProperty('title')
})

test("a partial update isn't extended by missing fields", () => {
  expect(coerceFieldTypes('task', {id: 't', priority: 'soon'})).toEqual({id: 't', priority: 'none'})
})

test('separately fetched reminders are coerced like nested ones', () => {
  const odd = {kind: 'before', offsetMinutes: {}, date: 7}
  expect(coerceReminders([7, {kind: 'soon'}, odd])).toEqual([
    {...odd, offsetMinutes: null, date: null},
  ])
})
