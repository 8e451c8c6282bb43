/** Two devices edit the same reminders or attendees, which are sent as whole lists. */
import {createStoreWorld} from '../../../testing/dataStore'
import type {CalendarEvent, Reminder, Task, Workspace} from '../types'

const at = (day: number, hour: number, minute = 0) =>
  new Date(Date.UTC(2025, 2, day, hour, minute)).toISOString()
const before = (offsetMinutes: number, remindAt: string): Reminder => ({
  kind: 'before',
  offsetMinutes,
  remindAt,
})
const fixed: Reminder = {kind: 'absolute', remindAt: at(10, 20)}

type Device = ReturnType<ReturnType<typeof createStoreWorld>['addDevice']>
type Change = Partial<Task & CalendarEvent>

/** Both devices edit the record offline and then reconnect. */
async function changeOffline(
  kind: 'task' | 'event',
  fields: Change,
  [one, other]: readonly [Change[], Change[]],
  world = createStoreWorld(),
) {
  const devices = [world.addDevice(), world.addDevice()]
  for (const device of devices) await device.start()
  const {data} = devices[0]!
  const start = {scheduledAt: at(12, 9), scheduledHasTime: true}
  const times = {date: '2025-03-12', start: '10:00', end: '11:00'}
  if (kind === 'task') await data.createTask({title: 'Race', ...start, ...fields})
  else await data.createEvent({title: 'Race', ...times, ...fields})
  await world.clock.advance(10_000)
  const find = ({data}: Device) => (kind === 'task' ? data.tasks : data.events)[0]! as Change
  for (const device of devices) device.setOnline(false)
  for (const [device, changes] of [
    [devices[0]!, one],
    [devices[1]!, other],
  ] as const) {
    for (const change of changes) {
      const own = {...change, id: find(device).id!}
      await (kind === 'task' ? device.data.updateTask(own) : device.data.updateEvent(own))
    }
  }
  for (const device of devices) {
    device.setOnline(true)
    await world.clock.advance(30_000)
  }
  return devices.map(find)
}

const MOVES = {
  task: {scheduledAt: at(14, 12)},
  event: {date: '2025-03-14', start: '13:00', end: '14:00'},
}

describe.each(['task', 'event'] as const)('the reminders of a %s', kind => {
  const stored = {reminders: [before(10, at(12, 8, 50))]}
  const move = MOVES[kind]
  test.each<[string, Change[], Change[], [Reminder['kind'], string][]]>([
    [
      'moved there after another was chosen here',
      [{reminders: [before(60, at(12, 8))]}],
      [move],
      [['before', at(14, 11)]],
    ],
    [
      'moved here before another was chosen there',
      [move],
      [{reminders: [before(60, at(12, 8))]}],
      [['before', at(14, 11)]],
    ],
    ['removed here and moved there', [{reminders: []}], [move], []],
    [
      'one added on each device',
      [{reminders: [...stored.reminders, fixed]}],
      [{reminders: [...stored.reminders, {kind: 'after', remindAt: at(10, 15)}]}, move],
      [
        ['absolute', at(10, 20)],
        ['after', at(10, 15)],
        ['before', at(14, 11, 50)],
      ],
    ],
  ])('%s', async (_situation, one, other, expected) => {
    const records = await changeOffline(kind, stored, [one, other])
    for (const {reminders = []} of records) {
      const times = reminders!.map(({kind, remindAt}) => [kind, remindAt])
      expect(times.sort(([one], [other]) => (one! < other! ? -1 : 1))).toEqual(expected)
    }
  })
})

test('reminders that both devices add to a task without reminders are all kept', async () => {
  const later: Reminder = {kind: 'after', remindAt: at(10, 15)}
  const records = await changeOffline('task', {}, [[{reminders: [fixed]}], [{reminders: [later]}]])
  for (const {reminders} of records) expect(reminders).toMatchObject([fixed, later])
})

/** Creates a workspace with three members. */
function addBoat(world: ReturnType<typeof createStoreWorld>) {
  const {id: workspaceId} = world.request<Workspace>('POST', '/workspaces', {name: 'Boat'})
  const path = `/workspace-sharing/access/${workspaceId}/invites`
  const people = ['dora', 'ben', 'carl'].map(name => {
    const {inviteUrl} = world.request<{inviteUrl: string}>('POST', path, {role: 'editor'})
    const guest = world.signIn(`${name}@example.com`)
    guest.request('POST', `/workspace-sharing/invites/${inviteUrl.split('/').at(-1)}/accept`)
    return guest.userId
  })
  return {workspaceId, people: people as [string, string, string]}
}

test('attendees added and removed on two devices are merged', async () => {
  const world = createStoreWorld()
  const {workspaceId, people} = addBoat(world)
  const [dora, ben, carl] = people
  const fields = {workspaceId, attendees: [dora]}
  const records = await changeOffline(
    'event',
    fields,
    [[{attendees: [dora, ben]}], [{attendees: [dora, carl]}, {attendees: [carl]}]],
    world,
  )
  for (const {attendees} of records) expect(attendees).toEqual([ben, carl])
})

test('a guest invited to an occurrence or a series by an outdated device joins those whom others invited', async () => {
  const world = createStoreWorld()
  const {workspaceId, people} = addBoat(world)
  const [dora, ben, carl] = people
  const recurrence = {
    rrule: 'FREQ=DAILY;COUNT=3',
    dtstart: '2025-03-12T11:00:00',
    timezone: 'Europe/Berlin',
  }
  const fields = {title: 'Swim', start: '11:00', workspaceId, recurrence, attendees: [ben]}
  const series = world.request<{id: string}>('POST', '/events/series', fields)
  const device = world.addDevice()
  await device.start()
  await world.clock.advance(1000)
  const {id, occurrenceAt} = device.data.events[0]!
  device.setOnline(false)
  const path = `/events/series/${series.id}/occurrences/${occurrenceAt}`
  const stored = world.request<CalendarEvent>('PATCH', path, {})
  world.request('PATCH', `/events/${stored.id}`, {attendees: [carl]})
  device.setOnline(true)
  await device.data.updateEvent({id, attendees: [ben, dora]})
  expect(world.request('GET', `/events/${stored.id}`)).toMatchObject({
    attendees: [carl, dora],
  })

  // The guests of only one occurrence aren't invited to the others.
  await device.data.updateEventSeries(series.id, {id: stored.id, attendees: [dora]}, recurrence)
  const generated = device.data.events.find(({isVirtual}) => isVirtual)!
  expect(generated.attendees).toEqual([ben])

  device.setOnline(false)
  world.request('PATCH', `/events/series/${series.id}`, {attendees: [carl]})
  device.setOnline(true)
  const change = {id: generated.id, attendees: [ben, dora]}
  await device.data.updateEventSeries(series.id, change, recurrence)
  expect(device.data.events.find(({isVirtual}) => isVirtual)).toMatchObject({
    attendees: [carl, dora],
  })
})

test('an occurrence keeps the guests and reminders of its series if the service creates its record without them', async () => {
  const world = createStoreWorld()
  const {workspaceId, people} = addBoat(world)
  const [dora, ben] = people
  const recurrence = {
    rrule: 'FREQ=DAILY',
    dtstart: '2025-03-12T11:00:00',
    timezone: 'Europe/Berlin',
  }
  const before = {kind: 'before' as const, offsetMinutes: 15}
  const lists = {attendees: [ben], reminders: [before]}
  world.request('POST', '/events/series', {title: 'Swim', workspaceId, recurrence, ...lists})
  const device = world.addDevice(undefined, 1, {
    ...world.service,
    handle(request) {
      const reply = world.service.handle(request)
      if (request.method !== 'PATCH' || !request.path.includes('/occurrences/')) return reply
      return {...reply, body: {...(reply.body as CalendarEvent), attendees: [], reminders: []}}
    },
  })
  await device.start()
  await world.clock.advance(1000)
  const {id, reminders} = device.data.events[0]!
  const after = {kind: 'after' as const, offsetMinutes: 5, remindAt: at(12, 11)}
  await device.data.updateEvent({id, attendees: [ben, dora], reminders: [...reminders!, after]})
  expect(device.data.events[0]).toMatchObject({
    attendees: [ben, dora],
    reminders: [before, after],
  })
})

test.each(['tasks', 'events'] as const)(
  'reminders that the lists of %s omit can be removed from an occurrence',
  async collection => {
    const world = createStoreWorld()
    const recurrence = {
      rrule: 'FREQ=DAILY',
      dtstart: '2025-03-12T11:00:00',
      timezone: 'Europe/Berlin',
    }
    const path = `/${collection}/series`
    const fields = {title: 'Swim', recurrence, reminders: [{kind: 'before', offsetMinutes: 15}]}
    const series = world.request<{id: string}>('POST', path, fields)
    const stored = world.request<Task & CalendarEvent>(
      'PATCH',
      `${path}/${series.id}/occurrences/${at(12, 10)}`,
      {},
    )
    const device = world.addDevice(undefined, 1, {
      ...world.service,
      handle(request) {
        const reply = world.service.handle(request)
        if (!Array.isArray(reply.body) || request.path.includes('reminders')) return reply
        return {...reply, body: reply.body.map(record => ({...record, reminders: undefined}))}
      },
    })
    await device.start()
    await device.data.refreshAll()
    const change = {id: stored.id, reminders: []}
    await (collection === 'tasks'
      ? device.data.updateTask(change)
      : device.data.updateEvent(change))
    expect(world.request('GET', `/${collection}/${stored.id}`)).toMatchObject({reminders: []})
  },
)
