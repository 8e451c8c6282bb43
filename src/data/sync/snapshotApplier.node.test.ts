import {createStoreWorld} from '../../../testing/dataStore'
import {flushPromises} from '../../../testing/virtualClock'
import type {AppSnapshot, SyncChange} from '../store/moduleInterfaces'
import type {CalendarEvent, Task, Workspace} from '../types'

const at = (second: number) => `2025-03-10T08:00:${String(second).padStart(2, '0')}.000Z`
const TODAY = '2025-03-10T10:00:00.000Z'

/** Builds records as the service sends them, without optional fields. */
const task = (id: string, fields: object = {}) =>
  ({id, title: id, updatedAt: at(1), ...fields}) as unknown as Task
const event = (id: string, fields: object = {}) =>
  ({id, title: id, date: TODAY, start: TODAY, updatedAt: at(1), ...fields}) as CalendarEvent
const change = (entityType: string, entityId: string, payload: object = {}): SyncChange => ({
  entityType,
  entityId,
  eventType: `${entityType}.updated`,
  payload,
})
const titles = (records: readonly {title: string}[]) => records.map(({title}) => title)

async function start(snapshot: AppSnapshot = {}) {
  const world = createStoreWorld()
  const device = world.addDevice()
  await device.start()
  const {core} = device.store
  const {snapshots} = device.store.modules
  snapshots.applyAppSnapshot(snapshot)
  await flushPromises()
  return {world, device, core, ...snapshots}
}

test('an occurrence without a series ID is removed by a list that lacks it', async () => {
  const stray = {isVirtual: true}
  const {device, applyAppSnapshot} = await start({
    tasks: [task('a', stray)],
    events: [event('e', stray)],
  })
  applyAppSnapshot({tasks: [], events: []})
  expect([device.data.tasks, device.data.events]).toEqual([[], []])
})

test('a snapshot replaces only the lists that it contains', async () => {
  const {device, core, applyAppSnapshot} = await start({
    tasks: [task('a')],
    events: [event('e')],
    todayPlan: {headline: 'Plan'},
    cursor: 'c1',
  })
  const todayOverview = {
    tasks: {overdue: [], dueToday: [task('elsewhere', {scheduledAt: TODAY})], upcoming: []},
    events: {eventToday: [event('today')]},
  }
  applyAppSnapshot({tasks: [task('b', {scheduledAt: TODAY})], todayOverview, cursor: ''})
  expect(titles(device.data.tasks)).toEqual(['b'])
  expect(titles(device.data.events)).toEqual(['e'])
  expect(device.data.todayPlan).toMatchObject({headline: 'Plan'})
  expect(core.get().cursor).toBe('c1')

  applyAppSnapshot({tasks: [], events: [], todayOverview, todayPlan: null})
  expect(titles(device.data.tasks)).toEqual(['elsewhere'])
  expect(titles(device.data.events)).toEqual(['today'])
  expect(device.data.todayPlan).toBeNull()
})

test('unchanged records in a snapshot stay the same objects', async () => {
  const tasks = [task('a'), task('b', {workspace: {id: 'w'}}), task('c', {parentId: 'b'})]
  const {device, applyAppSnapshot} = await start({tasks, events: [event('e')]})
  const [a, b] = device.data.tasks
  const {events} = device.data
  const copy = JSON.parse(JSON.stringify({tasks, events: [event('e')]})) as {tasks: Task[]}
  copy.tasks[0]!.title = 'changed'
  applyAppSnapshot(copy)
  expect(titles(device.data.tasks)).toEqual(['changed', 'b'])
  expect(device.data.tasks[0]).not.toBe(a)
  expect(device.data.tasks[1]).toBe(b)
  expect(device.data.events).toBe(events)
})

test('a duplicate workspace in a snapshot is stored once', async () => {
  const project = {id: 'w', name: 'Boat', updatedAt: at(1)} as Workspace
  const {device} = await start({workspaces: [project, {...project}]})
  expect(device.data.workspaces.map(({id}) => id)).toEqual(['w'])
})

test('a duplicate task below its own subtask is stored once', async () => {
  const tasks = [task('a', {parentId: 'b'}), task('b'), task('b', {parentId: 'a'})]
  const {device} = await start({tasks})
  expect(device.data.tasks).toMatchObject([{id: 'b', subtasks: [{id: 'a', subtasks: []}]}])
})

test('queued changes, pending deletes and tombstones survive a snapshot', async () => {
  const series = {seriesId: 's', occurrenceAt: TODAY, isVirtual: true}
  const tasks = [task('a'), task('b'), task('below b', {parentId: 'b'}), task('of s', series)]
  const {device, core, applyAppSnapshot} = await start({tasks})
  device.setOnline(false)
  await device.data.updateTask({id: 'a', title: 'Mine'})
  await device.data.deleteTask('b')
  const {localSeriesTombstones: known} = core.get()
  core.setTombstones({...known, task: {seriesIds: ['s'], entityIds: []}})
  applyAppSnapshot({tasks})
  expect(device.data.tasks).toMatchObject([{title: 'Mine', sync: {status: 'local'}}])
})

test('generated occurrences stay when a snapshot contains only stored ones', async () => {
  const occurrence = (hour: string, fields: object) =>
    task(hour, {seriesId: 's', occurrenceAt: `2025-03-10T${hour}:00:00.000Z`, ...fields})
  const generated = [occurrence('10', {isVirtual: true}), occurrence('11', {isVirtual: true})]
  const {device, applyAppSnapshot} = await start({tasks: generated})
  const stored = {...occurrence('11', {isVirtual: false}), id: 'stored', title: 'done'}
  applyAppSnapshot({tasks: [stored]})
  expect(titles(device.data.tasks)).toEqual(['10', 'done'])
})

test('several changes of one record in a batch are applied in order', async () => {
  const {device, core, applySyncChanges} = await start({
    tasks: [task('a', {description: 'old'}), task('below', {parentId: 'a'})],
    notes: [{id: 'n', title: 'n', text: 'text'} as never],
  })
  applySyncChanges({
    changes: [
      change('task', 'a', {title: 'new'}),
      {...change('Tasks', '', {id: 'a', scheduledAt: TODAY}), cursor: 'c7'},
      change('note', 'n', {pinned: true}),
      change('notes', 'n', {title: 'new'}),
    ],
    cursor: '',
  })
  expect(device.data.tasks).toMatchObject([
    {title: 'new', description: 'old', scheduledAt: TODAY, subtasks: [{title: 'below'}]},
  ])
  expect(device.data.notes).toMatchObject([{title: 'new', text: 'text', pinned: true}])
  expect(core.get().cursor).toBe('c7')
})

test('a duplicate or older change is ignored', async () => {
  const {device, applySyncEvent} = await start()
  const first = change('task', 'a', {title: 'first', updatedAt: at(2)})
  const second = change('task', 'a', {title: 'second', updatedAt: at(3)})
  for (const one of [second, first, second]) applySyncEvent(one)
  expect(titles(device.data.tasks)).toEqual(['second'])
})

test.each<[string, SyncChange]>([
  ['by its tombstone', {entityType: 'Calendar_Event-s', entityId: 'e', tombstone: true}],
  ['by its name', {entityType: 'event', entityId: 'e', eventType: 'EVENT.DELETED'}],
  ['by the payload alone', {entityType: 'events', eventType: 'removed', payload: {id: 'e'}}],
])('a deleted event is recognized %s', async (_how, deleted) => {
  const {device, applySyncEvent} = await start({events: [event('e'), event('f')]})
  applySyncEvent(deleted)
  expect(titles(device.data.events)).toEqual(['f'])
})

test('a task can be moved in the tree, and is deleted at any depth with its subtasks', async () => {
  const {device, applySyncEvent} = await start({
    tasks: [task('a'), task('b', {parentId: 'a'}), task('c', {parentId: 'b'}), task('d')],
  })
  applySyncEvent(change('task', 'd', {parentId: 'c', updatedAt: at(2)}))
  expect(device.data.tasks).toMatchObject([{subtasks: [{subtasks: [{subtasks: [{id: 'd'}]}]}]}])
  applySyncEvent(change('task', 'd', {parentId: null, updatedAt: at(3)}))
  applySyncEvent({entityType: 'task', entityId: 'b', tombstone: true})
  expect(device.data.tasks).toMatchObject([
    {id: 'a', subtasks: []},
    {id: 'd', subtasks: []},
  ])
})

test("a remote change is deferred while the record's delete can be undone", async () => {
  const {world, device, applySyncEvent} = await start({
    tasks: [task('a'), task('below', {parentId: 'a'}), task('b')],
  })
  await device.data.deleteTask('a')
  applySyncEvent(change('task', 'a', {title: 'changed', updatedAt: at(2)}))
  applySyncEvent(change('task', 'below', {title: 'changed', updatedAt: at(2)}))
  applySyncEvent(change('task', 'new', {parentId: 'a', updatedAt: at(2)}))
  await world.clock.advance(1000)
  expect(titles(device.data.tasks)).toEqual(['b'])
  device.store.modules.undo.undoPendingDelete()
  await flushPromises()
  expect(device.data.tasks).toMatchObject([
    {title: 'changed', subtasks: [{id: 'below', title: 'changed'}, {id: 'new'}]},
    {id: 'b'},
  ])
})

test('a change of a subtask is hidden until the delete of its parent is confirmed', async () => {
  const {world, device, applySyncEvent} = await start({
    tasks: [task('a'), task('below', {parentId: 'a'}), task('b')],
  })
  world.control.intercept({method: 'DELETE', path: '/tasks/*', delayMs: 5000})
  await device.data.deleteTask('a')
  await world.clock.advance(5500)
  applySyncEvent(change('task', 'below', {title: 'changed', updatedAt: at(2)}))
  expect(titles(device.data.tasks)).toEqual(['b'])
  await world.clock.advance(10_000)
  expect([device.outbox, titles(device.data.tasks)]).toEqual([[], ['b']])
})

test('an unsent subtask stays hidden with its deleted parents', async () => {
  const {device, applyAppSnapshot} = await start({
    tasks: [task('a'), task('b'), task('below b', {parentId: 'b'})],
  })
  device.setOnline(false)
  await device.data.createSubtask('below b', {title: 'unsent'})
  await device.data.deleteTask('b')
  applyAppSnapshot({tasks: [task('a')]})
  expect(titles(device.data.tasks)).toEqual(['a'])
})

test("the remote copy of an unconfirmed record isn't shown beside it", async () => {
  const world = createStoreWorld()
  const device = world.addDevice()
  await device.start()
  world.control.intercept({method: 'POST', path: '/events', delayMs: 5000})
  world.control.intercept({method: 'POST', path: '/workspaces', loses: 'reply', delayMs: 5000})
  await device.data.createEvent({title: 'Lunch', date: TODAY, start: '12:00', end: '13:00'})
  await device.data.createWorkspace({name: 'Boat'})
  await world.clock.advance(1000)
  await device.data.refreshEvents()
  expect(titles(device.data.events)).toEqual(['Lunch'])
  await world.clock.advance(10_000)
  expect(device.data.workspaces.map(({name}: Workspace) => name)).toEqual(['Boat'])
  await world.clock.advance(30_000)
  const [lunch] = world.request<CalendarEvent[]>('GET', '/events')
  const [boat] = world.request<Workspace[]>('GET', '/workspaces')
  expect(device.data.events).toMatchObject([{id: lunch!.id}])
  expect(device.data.workspaces).toMatchObject([{id: boat!.id}])
})

test("a late response to a write doesn't revert newer remote changes or deletes", async () => {
  const world = createStoreWorld()
  const device = world.addDevice()
  await device.start()
  const [changed, deleted] = ['Milk', 'Bread'].map(title => {
    const id = `7f0e7cf0-0000-4000-8000-0000000000${title.length}0`
    world.request('PUT', `/tasks/${id}`, {title})
    return id
  }) as [string, string]
  await flushPromises()
  world.control.intercept({method: 'PATCH', path: '/tasks/*', times: 2, delayMs: 5000})
  await device.data.updateTask({id: changed, title: 'Mine'})
  await device.data.updateTask({id: deleted, title: 'Mine'})
  await world.clock.advance(7000)
  world.request('PATCH', `/tasks/${changed}`, {title: 'Theirs'})
  world.request('DELETE', `/tasks/${deleted}`)
  await world.clock.advance(20_000)
  expect(device.outbox).toEqual([])
  expect(titles(device.data.tasks)).toEqual(['Theirs'])
})

test('a note edited remotely right after its local delete is restored', async () => {
  const world = createStoreWorld()
  const device = world.addDevice()
  await device.start()
  const id = '7f0e7cf0-0000-4000-8000-000000000001'
  world.request('PUT', `/notes/${id}`, {title: 'Plan', text: 'Boat'})
  await flushPromises()
  await device.data.deleteNote(id)
  world.control.intercept({method: 'DELETE', path: '/notes/*', delayMs: 1000})
  world.control.withholdEvents({event: 'sync:event'})
  await world.clock.advance(5500)
  world.request('PUT', `/notes/${id}`, {title: 'Plan', text: 'Ship'})
  await world.clock.advance(1000)
  expect(device.data.notes).toMatchObject([{text: 'Ship'}])
})

test('a task restored remotely is shown again, even if the app was killed before its delete was confirmed', async () => {
  const world = createStoreWorld()
  const device = world.addDevice()
  await device.start()
  const {id} = (await device.data.createTask({title: 'Milk'})) as Task
  await world.clock.advance(1000)
  await device.data.deleteTask(id)
  world.control.intercept({method: 'DELETE', path: '/tasks/*', loses: 'reply', delayMs: 5000})
  await world.clock.advance(5500)
  device.kill()
  await device.start()
  await world.clock.advance(20_000)
  expect(device.data.tasks).toEqual([])
  world.request('POST', `/tasks/${id}/restore`)
  await world.clock.advance(1000)
  expect(titles(device.data.tasks)).toEqual(['Milk'])
})

test('a note restored remotely during a queued change stays deleted after a new local delete', async () => {
  const world = createStoreWorld()
  const device = world.addDevice()
  await device.start()
  const {id} = await device.data.createNote({title: 'Plan'})
  await world.clock.advance(1000)
  world.control.intercept({method: 'PUT', path: '/notes/*', status: 500, times: 9})
  await device.data.updateNote({id, title: 'Boat'})
  await flushPromises()
  world.request('DELETE', `/notes/${id}`)
  world.request('POST', `/notes/${id}/restore`)
  await flushPromises()
  expect(titles(device.data.notes)).toEqual(['Boat'])
  await device.data.deleteNote(id)
  world.control.withholdEvents({event: 'sync:event'})
  await world.clock.advance(20_000)
  expect([device.outbox, device.data.notes]).toEqual([[], []])
})

test("an occurrence of a remotely deleted series isn't restored", async () => {
  const world = createStoreWorld()
  const device = world.addDevice()
  await device.start()
  const recurrence = {
    rrule: 'FREQ=DAILY;COUNT=2',
    dtstart: '2025-03-10T10:00:00',
    timezone: 'Europe/Berlin',
  }
  const deleteFirst = async () => {
    const series = world.request<{id: string}>('POST', '/tasks/series', {title: 'Run', recurrence})
    await flushPromises()
    await device.data.deleteTask(device.data.tasks[0]!.id, {scope: 'occurrence'})
    world.request('DELETE', `/tasks/series/${series.id}`)
    await flushPromises()
  }
  await deleteFirst()
  device.store.modules.undo.undoPendingDelete()
  await flushPromises()
  expect(device.data.tasks).toEqual([])
  await deleteFirst()
  await world.clock.advance(6000)
  expect([device.data.tasks, device.alerts]).toEqual([[], []])
})

test('a record whose delete could still be undone is there after the app was killed', async () => {
  const world = createStoreWorld()
  const device = world.addDevice()
  await device.start()
  const {id} = (await device.data.createTask({title: 'Milk'})) as Task
  await world.clock.advance(1000)
  await device.data.deleteTask(id)
  await flushPromises()
  device.kill()
  await device.start()
  await world.clock.advance(1000)
  expect(titles(device.data.tasks)).toEqual(['Milk'])
})

test("deferred records aren't lost when the app is killed", async () => {
  const world = createStoreWorld()
  const device = world.addDevice()
  await device.start()
  const lunch = {title: 'Lunch', date: TODAY, start: '12:00', end: '13:00'}
  world.control.intercept({method: 'POST', path: '/events', loses: 'reply', delayMs: 5000})
  await device.data.createEvent(lunch)
  await flushPromises()
  world.request('POST', '/events', {...lunch, location: 'Theirs'})
  await flushPromises()
  device.kill()
  await device.start()
  await world.clock.advance(20_000)
  expect(device.data.events).toHaveLength(2)
})

test('a workspace snapshot adds the workspace and its contents', async () => {
  const {device, applyWorkspaceSnapshot} = await start({
    tasks: [task('a'), task('b')],
    workspaces: [{id: 'w', name: 'Boat', goal: 'Sail'}],
  })
  applyWorkspaceSnapshot({tasks: [task('b', {title: 'B', scheduledAt: TODAY, updatedAt: at(2)})]})
  expect(titles(device.data.tasks)).toEqual(['a', 'B'])
  const workspace = {id: 'w', name: 'Ship'}
  const members = [{userId: 'u'}]
  applyWorkspaceSnapshot({workspace, members, events: [event('e', {workspaceId: 'w'})]})
  expect(device.data.workspaces).toMatchObject([{name: 'Ship', goal: 'Sail', members}])
  expect(titles(device.data.events)).toEqual(['e'])
})

test('a change of a call recording refreshes everything, one of an unknown kind only moves the cursor', async () => {
  const {world, device, core, applySyncEvent} = await start()
  world.request('PUT', '/notes/7f0e7cf0-0000-4000-8000-000000000001', {title: 'Call', text: 'Hi'})
  await flushPromises()
  device.store.core.update({notes: []})
  world.control.forgetRequests()
  applySyncEvent({...change('moon_phase', 'm'), cursor: 'c1'})
  await flushPromises()
  expect(core.get().cursor).toBe('c1')
  expect(world.control.requests()).toEqual([])
  applySyncEvent({...change('x', 'm'), eventType: 'call_recording.ready', cursor: 'c2'})
  await flushPromises()
  expect(core.get().cursor).toBe('c2')
  expect(titles(device.data.notes)).toEqual(['Call'])
})

test('a deferred change is applied again only when the queued change of its record is settled', async () => {
  const ids = Array.from({length: 50}, (_, number) => `task ${number}`)
  const {device, core, applySyncChanges} = await start({tasks: ids.map(id => task(id))})
  device.setOnline(false)
  for (const id of ids) await device.data.updateTask({id, title: 'Mine'})
  let looks = 0
  const news = {
    description: 'Theirs',
    get updatedAt() {
      looks += 1
      return at(30)
    },
  }
  applySyncChanges({changes: ids.map(id => change('task', id, news))})
  await flushPromises()
  looks = 0
  for (const {id} of device.outbox) {
    core.update(({outbox}) => ({outbox: outbox.filter(item => item.id !== id)}))
    await flushPromises()
  }
  expect(looks).toBeLessThan(ids.length * 10)
  expect(device.data.tasks.every(({description}) => description === 'Theirs')).toBe(true)
})
