import {createStoreWorld} from '../../../testing/dataStore'
import {flushPromises} from '../../../testing/virtualClock'
import {dataCopy} from '../copy'
import type {Note, Task} from '../types'

const titles = (records: readonly {title: string}[]) => records.map(({title}) => title).sort()
const uuid = (end: number) => `7f0e7cf0-0000-4000-8000-00000000000${end}`
const daily = {
  rrule: 'FREQ=DAILY;COUNT=3',
  dtstart: '2025-03-10T10:00:00',
  timezone: 'Europe/Berlin',
}

/** A device whose realtime connection sends nothing, so only requests load data. */
async function start() {
  const world = createStoreWorld()
  const device = world.addDevice()
  world.control.refuseHandshakes({times: 1000})
  await device.start()
  const put = (end: number, title: string, fields: object = {}) =>
    world.request('PUT', `/tasks/${uuid(end)}`, {title, ...fields})
  return {world, device, put}
}

test('a full refresh loads all lists and the day plan', async () => {
  const {world, device, put} = await start()
  put(1, 'Milk', {scheduledAt: '2025-03-10T10:00:00.000Z'})
  world.request('POST', '/tasks/series', {title: 'Stretch', recurrence: daily})
  world.request('POST', '/events', {title: 'Lunch', date: '2025-03-10', start: '12:00'})
  world.request('PUT', `/notes/${uuid(2)}`, {title: 'List', text: 'Milk'})
  world.request('POST', '/workspaces', {name: 'Boat'})
  world.control.forgetRequests()
  await device.data.refreshAll()
  const {data} = device
  expect(titles(data.tasks)).toEqual(['Milk', 'Stretch', 'Stretch', 'Stretch'])
  expect(titles(data.events)).toEqual(['Lunch'])
  expect(titles(data.notes)).toEqual(['List'])
  expect(data.workspaces).toMatchObject([{name: 'Boat'}])
  expect([data.error, data.isLoading]).toEqual([null, false])

  const requests = new Map(
    world.control.requests().map(({path, query}) => [path, decodeURIComponent(query)]),
  )
  // A clock change in the range makes its local end an hour earlier.
  const range = 'from=2024-09-10T22:00:00.000Z&to=2025-09-11T21:59:59.999Z'
  expect(requests.get('/events')).toBe(range)
  expect(requests.get('/tasks/series/occurrences')).toBe(range)
  expect(requests.get('/workspaces/overview/today')).toBe('date=2025-03-10T10:00:00')
  expect(requests.get('/ai-plan')).toBe('date=2025-03-10')
  expect(requests.size).toBe(8)
})

test.each([
  ['the tasks', '/tasks', ['Old'], ['New'], 'Refused by a test'],
  ['the notes', '/notes', ['New'], ['Old'], 'Refused by a test'],
  ['the day', '/workspaces/overview/today', ['New'], ['New'], 'Refused by a test'],
  ['the occurrences of events', '/events/series/occurrences', ['New'], ['New'], null],
  ['the plan', '/ai-plan', ['New'], ['New'], null],
])('when %s fail to load, the rest is shown', async (_what, path, tasks, notes, error) => {
  const {world, device, put} = await start()
  put(1, 'Old')
  world.request('PUT', `/notes/${uuid(2)}`, {title: 'Old', text: ''})
  await device.data.refreshAll()
  put(1, 'New')
  world.request('PUT', `/notes/${uuid(2)}`, {title: 'New', text: ''})
  world.control.intercept({path, status: 500})
  await device.data.refreshAll()
  expect(titles(device.data.tasks)).toEqual(tasks)
  expect(titles(device.data.notes)).toEqual(notes)
  expect(device.data.error).toBe(error)
})

test('offline, the data stays and an error message is shown', async () => {
  const {world, device, put} = await start()
  put(1, 'Milk')
  await device.data.refreshAll()
  device.setOnline(false)
  device.data.refreshAfterEdit()
  await flushPromises()
  expect(device.data.error).toBeNull()
  await device.data.refreshAll()
  expect(titles(device.data.tasks)).toEqual(['Milk'])
  expect(device.data.error).toBe(dataCopy.errors.partialLoad)
  device.setOnline(true)
  world.control.intercept({path: '/tasks', status: 502, body: '<h1>Bad gateway</h1>'})
  await device.data.refreshTasks()
  expect(device.data.error).toBe(dataCopy.errors.tasksLoadFailed)
})

test("a response that isn't a list clears nothing", async () => {
  const {world, device, put} = await start()
  put(1, 'Milk')
  await device.data.refreshAll()
  world.control.intercept({path: '/tasks', status: 200, body: '<h1>Sign in to our network</h1>'})
  await device.data.refreshAll()
  expect(titles(device.data.tasks)).toEqual(['Milk'])
  expect(device.data.error).toBe(dataCopy.errors.partialLoad)
})

test('after reconnecting, the queued changes are sent and the failed lists are loaded', async () => {
  const {world, device, put} = await start()
  device.setOnline(false)
  await device.data.createTask({title: 'Bread'})
  await device.data.refreshAll()
  expect(device.data.error).toBe(dataCopy.errors.partialLoad)
  put(1, 'Milk')
  device.setOnline(true)
  await world.clock.advance(30_000)
  expect(device.data.error).toBeNull()
  expect(titles(device.data.tasks)).toEqual(['Bread', 'Milk'])
})

test('failed lists are retried while the realtime connection is open', async () => {
  const world = createStoreWorld()
  const device = world.addDevice()
  await device.start()
  await world.clock.advance(5000)
  world.control.intercept({path: '/tasks', status: 502, body: '<h1>Bad gateway</h1>', times: 2})
  await device.data.refreshAll()
  const shown = new Set([device.data.error])
  const stop = device.store.subscribe(() => shown.add(device.data.error))
  await world.clock.advance(10_000)
  expect([...shown]).toEqual([dataCopy.errors.partialLoad])
  await world.clock.advance(20_000)
  stop()
  expect([...shown]).toEqual([dataCopy.errors.partialLoad, null])
})

test('calls before the store is ready share one refresh', async () => {
  const world = createStoreWorld()
  const device = world.addDevice()
  const session = {...device.facts, isAuthenticated: false, isBootstrapping: true}
  const {core} = await device.start({session})
  const calls = Promise.all([device.data.refreshAll(), device.data.refreshAll()])
  await flushPromises()
  expect(world.control.requests({path: '/tasks'})).toEqual([])
  core.setSession(device.facts)
  await calls
  expect(world.control.requests({path: '/tasks'})).toHaveLength(1)
})

test('a call while the store is paused again starts a refresh of its own', async () => {
  const world = createStoreWorld()
  const device = world.addDevice()
  const paused = {...device.facts, isBootstrapping: true}
  const {core} = await device.start({session: paused})
  world.control.intercept({path: '/tasks', delayMs: 5000})
  void device.data.refreshAll()
  core.setSession(device.facts)
  await flushPromises()
  core.setSession(paused)
  void device.data.refreshAll()
  core.setSession(device.facts)
  await flushPromises()
  expect(world.control.requests({path: '/tasks'})).toHaveLength(2)
})

test("a list requested before a write was confirmed doesn't revert it", async () => {
  const {world, device, put} = await start()
  put(1, 'Old')
  put(2, 'Deleted')
  await device.data.refreshAll()
  for (const path of ['/tasks', '/tasks/series/occurrences']) {
    world.control.intercept({method: 'GET', path, delayMs: 10_000})
  }
  const refreshing = device.data.refreshTasks()
  await device.data.updateTask({id: uuid(1), title: 'New'})
  await device.data.createTask({title: 'Made'})
  await device.data.deleteTask(uuid(2))
  await world.clock.advance(9000)
  expect(device.outbox).toEqual([])
  await world.clock.advance(1000)
  await refreshing
  expect(titles(device.data.tasks)).toEqual(['Made', 'New'])
})

test('a single refreshed task replaces the old one, except for its subtasks', async () => {
  const {world, device, put} = await start()
  put(1, 'Milk', {description: 'Two litres', deadline: '2025-03-12T10:00:00.000Z'})
  put(2, 'Oat', {parentId: uuid(1)})
  await device.data.refreshAll()
  world.control.intercept({
    path: `/tasks/${uuid(1)}`,
    status: 200,
    body: {id: uuid(1), title: 'Tea'},
  })
  await device.data.refreshTask(uuid(1))
  const [task] = device.data.tasks
  expect(task).toMatchObject({title: 'Tea', subtasks: [{title: 'Oat'}]})
  expect([task!.description, task!.deadline]).toEqual([undefined, undefined])
})

test('a refreshed subtask stays below its parent if the response omits the parent', async () => {
  const {world, device, put} = await start()
  put(1, 'Milk')
  put(2, 'Oat', {parentId: uuid(1)})
  await device.data.refreshAll()
  const body = {id: uuid(2), title: 'Soy'}
  world.control.intercept({path: `/tasks/${uuid(2)}`, status: 200, body})
  await device.data.refreshTask(uuid(2))
  expect(device.data.tasks).toMatchObject([{title: 'Milk', subtasks: [{title: 'Soy'}]}])
})

test('a task that only the overview lists stays, also while a change waits', async () => {
  const {world, device, put} = await start()
  const scheduledAt = '2025-03-10T10:00:00.000Z'
  put(1, 'Milk')
  const tasks = {overdue: [], dueToday: [{id: uuid(3), title: 'Shared', scheduledAt}], upcoming: []}
  const body = {tasks, events: {eventToday: []}}
  world.control.intercept({path: '/workspaces/overview/today', status: 200, body, times: 9})
  for (const refresh of [device.data.refreshAll, device.data.refreshTasks]) {
    await refresh()
    expect(titles(device.data.tasks)).toEqual(['Milk', 'Shared'])
  }
  world.control.intercept({method: 'PATCH', path: `/tasks/${uuid(1)}`, status: 503})
  void device.data.updateTask({id: uuid(1), title: 'Oat'})
  await device.data.refreshAll()
  expect(device.outbox).toHaveLength(1)
  expect(titles(device.data.tasks)).toEqual(['Oat', 'Shared'])
})

test.each([200, 500])(
  'without an event list (%s), those of the overview are shown',
  async status => {
    const {world, device} = await start()
    const event = {id: uuid(3), title: 'Dentist', start: '2025-03-10T10:00:00.000Z'}
    const body = {tasks: {}, events: {eventToday: [event]}}
    world.control.intercept({path: '/workspaces/overview/today', status: 200, body})
    world.control.intercept({path: '/events', status, body: []})
    await device.data.refreshAll()
    expect(titles(device.data.events)).toEqual(['Dentist'])
    await device.data.refreshAll()
    expect(device.data.events).toEqual([])
  },
)

test("an occurrence in the overview isn't taken for a stored task", async () => {
  const {world, device} = await start()
  world.request('POST', '/tasks/series', {title: 'Stretch', recurrence: daily})
  await device.data.refreshAll()
  const {isVirtual: _, sync: _sync, ...occurrence} = device.data.tasks[0]!
  const tasks = {overdue: [], dueToday: [occurrence], upcoming: []}
  const body = {tasks, events: {eventToday: []}}
  world.control.intercept({path: '/workspaces/overview/today', status: 200, body})
  await device.data.refreshAll()
  expect(device.data.tasks.map(({isVirtual}) => isVirtual)).toEqual([true, true, true])
})

test('a task missing in the list is removed', async () => {
  const {world, device, put} = await start()
  put(1, 'Milk', {scheduledAt: '2025-03-10T10:00:00.000Z'})
  await device.data.refreshAll()
  expect(titles(device.data.tasks)).toEqual(['Milk'])
  world.request('DELETE', `/tasks/${uuid(1)}`)
  await device.data.refreshTasks()
  expect(device.data.tasks).toEqual([])
})

test('lists older than a snapshot revert nothing', async () => {
  const {world, device, put} = await start()
  put(1, 'Old')
  world.control.intercept({method: 'GET', path: '/tasks', delayMs: 10_000, times: 1})
  const refreshing = device.data.refreshTasks()
  await flushPromises()
  put(1, 'New')
  put(2, 'Made elsewhere')
  const tasks = world.request<Task[]>('GET', '/tasks')
  device.store.modules.snapshots.applyAppSnapshot({tasks})
  await world.clock.advance(10_000)
  await refreshing
  expect(titles(device.data.tasks)).toEqual(['Made elsewhere', 'New'])
})

test("a workspace renamed twice doesn't revert to the first new name", async () => {
  const {world, device} = await start()
  const payload = world.request<{id: string}>('POST', '/workspaces', {name: 'Boat'})
  const {id} = payload
  device.store.modules.snapshots.applySyncEvent({entityType: 'workspace', payload})
  await world.clock.advance(1000)
  await device.data.updateWorkspace({id, name: 'Ship'})
  await world.clock.advance(1000)
  world.control.intercept({method: 'GET', path: '/workspaces', delayMs: 10_000})
  const refreshing = device.data.refreshAll()
  await flushPromises()
  await device.data.updateWorkspace({id, name: 'Yacht'})
  await world.clock.advance(10_000)
  await refreshing
  expect(device.data.workspaces).toMatchObject([{name: 'Yacht'}])
})

test('a stale response is ignored', async () => {
  const {world, device, put} = await start()
  put(1, 'Old')
  world.control.intercept({path: '/tasks', delayMs: 5000})
  const slow = device.data.refreshTasks()
  await flushPromises()
  put(1, 'New')
  await device.data.refreshTasks()
  await world.clock.advance(5000)
  await slow
  expect(titles(device.data.tasks)).toEqual(['New'])
})

test('a plan applied during a slow refresh is kept', async () => {
  const {world, device} = await start()
  world.control.intercept({path: '/notes', delayMs: 5000})
  const slow = device.data.refreshAll()
  await flushPromises()
  world.request('POST', '/ai-plan', {date: '2025-03-10', headline: 'Calm day'})
  await device.data.refreshAll()
  await world.clock.advance(5000)
  await slow
  expect(device.data.todayPlan).toMatchObject({headline: 'Calm day'})
})

test('a plan is stored for the requested day, whatever its date format', async () => {
  const {world, device} = await start()
  const plan = {headline: 'Calm day', date: '2025-03-08T23:00:00.000Z'}
  world.control.intercept({path: '/ai-plan', status: 200, body: {id: 'p1', plan}})
  await device.data.refreshAll()
  expect(device.data.todayPlan).toEqual({id: 'p1', headline: 'Calm day', date: '2025-03-10'})
})

test('a refresh waits for changes in flight', async () => {
  const {world, device} = await start()
  world.control.forgetRequests()
  world.control.intercept({method: 'PUT', path: '/tasks/*', delayMs: 3000})
  await device.data.createTask({title: 'Milk'})
  const refreshing = device.data.refreshAll()
  await world.clock.advance(2000)
  expect(world.control.requests({method: 'GET', path: '/tasks'})).toEqual([])
  await world.clock.advance(1000)
  await refreshing
  expect(device.data.tasks).toMatchObject([{title: 'Milk', sync: {status: 'synced'}}])
})

test('an event outside the fetched range is kept', async () => {
  const {world, device} = await start()
  const create = (title: string, date: string) =>
    device.data.createEvent({title, date, start: '12:00', end: '13:00'})
  await create('Next year', '2026-08-01')
  await create('Tomorrow', '2025-03-11')
  await world.clock.advance(15_000)
  const tomorrow = device.data.events.find(({title}) => title === 'Tomorrow')!
  world.request('DELETE', `/events/${tomorrow.id}`)
  await device.data.refreshEvents()
  expect(titles(device.data.events)).toEqual(['Next year'])
})

test('opening a distant day loads its events and occurrences and keeps them updated', async () => {
  const {world, device} = await start()
  const recurrence = {...daily, rrule: 'FREQ=MONTHLY'}
  world.request('POST', '/events/series', {title: 'Rent', start: '10:00', end: '11:00', recurrence})
  const race = world.request<{id: string}>('POST', '/events', {title: 'Race', date: '2026-06-01'})
  await device.data.refreshAll()
  const summer = () => titles(device.data.events.filter(({date}) => date?.startsWith('2026-06')))
  expect(summer()).toEqual([])

  device.setOnline(false)
  const months = [new Date('2026-06-10'), new Date('2026-07-10')]
  expect(await Promise.all(months.map(device.data.loadEventsAround))).toEqual([false, false])
  device.setOnline(true)
  expect(await device.data.loadEventsAround(new Date('2026-06-10'))).toBe(true)
  expect(summer()).toEqual(['Race', 'Rent'])

  world.request('PATCH', `/events/${race.id}`, {title: 'Regatta'})
  await device.data.refreshEvents()
  expect(summer()).toEqual(['Regatta', 'Rent'])
  const count = world.control.requests().length
  await device.data.loadEventsAround(new Date('2026-07-10'))
  expect(world.control.requests()).toHaveLength(count)
})

test('a single distant event can be fetched, changed and deleted', async () => {
  const {world, device} = await start()
  const {id} = world.request<{id: string}>('POST', '/events', {title: 'Race', date: '2027-06-01'})
  await device.data.refreshAll()
  expect(await device.data.refreshEvent(id)).toMatchObject({id, title: 'Race'})
  await device.data.updateEvent({id, title: 'Regatta'})
  await device.data.refreshAll()
  expect(titles(device.data.events)).toEqual(['Regatta'])
  await device.data.deleteEvent(id)
  expect(device.data.events).toEqual([])
})

test('refreshing occurrences keeps stored and unsent ones', async () => {
  const {world, device} = await start()
  const series = world.request<{id: string}>('POST', '/tasks/series', {
    title: 'Stretch',
    recurrence: daily,
  })
  await device.data.refreshAll()
  const [first] = device.data.tasks
  await device.data.updateTask({id: first!.id, title: 'Run'})
  device.setOnline(false)
  await device.data.createTask({
    title: 'Offline',
    recurring: {...daily, rrule: 'FREQ=DAILY;COUNT=1'},
  })
  await flushPromises()
  device.setOnline(true)
  world.control.intercept({method: 'POST', path: '/tasks/series', status: 500, times: 100})
  const recurrence = {...daily, rrule: 'FREQ=DAILY;COUNT=2'}
  world.request('PATCH', `/tasks/series/${series.id}`, {recurrence})
  await device.store.modules.refresh.refreshRecurringOccurrences()
  expect(titles(device.data.tasks)).toEqual(['Offline', 'Run', 'Stretch'])
})

test('a changed series is shown even if a later full refresh partly fails', async () => {
  const {world, device} = await start()
  const series = world.request<{id: string}>('POST', '/events/series', {
    title: 'Run',
    recurrence: daily,
  })
  await device.data.refreshAll()
  world.request('PATCH', `/events/series/${series.id}`, {title: 'Jump'})
  world.control.intercept({path: '/events/series/occurrences', delayMs: 1000})
  void device.store.modules.refresh.refreshRecurringOccurrences()
  await flushPromises()
  world.control.intercept({path: '/events', status: 500})
  await device.data.refreshAll()
  await world.clock.advance(1000)
  expect(titles(device.data.events)).toEqual(['Jump', 'Jump', 'Jump'])
})

test('a refetched task replaces the old one, with its queued changes applied', async () => {
  const {world, device, put} = await start()
  put(1, 'Parent')
  put(2, 'Child', {parentId: uuid(1)})
  await device.data.refreshAll()
  world.control.intercept({method: 'PATCH', path: '/tasks/*', status: 500, times: 100})
  await device.data.updateTask({id: uuid(2), title: 'Mine'})
  put(2, 'Theirs', {parentId: uuid(1), description: 'Theirs'})
  await device.data.refreshTask(uuid(2))
  expect(device.data.tasks).toMatchObject([
    {title: 'Parent', subtasks: [{title: 'Mine', description: 'Theirs'}]},
  ])
  device.store.core.setSession({...device.facts, isAuthenticated: false})
  await expect(device.data.refreshTask(uuid(2))).rejects.toThrow(dataCopy.auth.signInToEdit)
})

test('after a snapshot, members and collaborators are loaded and notes stay unchanged', async () => {
  const {world, device} = await start()
  const {id} = world.request<{id: string}>('POST', '/workspaces', {name: 'Boat'})
  const {core} = device.store
  const collaborators = [{userId: 'other', role: 'editor'}]
  core.update({notes: [{id: uuid(3), title: 'Mine', text: 'Mine'} as Note]})
  device.store.modules.snapshots.applyAppSnapshot({workspaces: [{id, name: 'Boat'}]})
  world.request('PUT', `/notes/${uuid(3)}`, {title: 'Theirs', text: 'Theirs', collaborators})
  await device.store.modules.refresh.refreshWorkspaceMembers()
  await device.store.modules.refresh.refreshNoteSharing()
  expect(device.data.workspaces[0]!.members).toMatchObject([{userId: world.userId}])
  expect(device.data.notes).toMatchObject([{title: 'Mine', isCollaboration: false}])
})

test("an older list doesn't remove the collaborators of a newly shared note", async () => {
  const {world, device} = await start()
  const mine = world.request<Note>('PUT', `/notes/${uuid(3)}`, {title: 'Plan', text: 'Boat'})
  await device.data.refreshAll()
  world.control.intercept({method: 'GET', path: '/notes', delayMs: 5000})
  const reading = device.store.modules.refresh.refreshNoteSharing()
  await flushPromises()
  device.store.modules.snapshots.applySyncEvent({
    entityType: 'note',
    payload: {...mine, isCollaboration: true, updatedAt: '2025-03-10T09:00:01.000Z'},
  })
  await world.clock.advance(5000)
  await reading
  expect(device.data.notes).toMatchObject([{title: 'Plan', isCollaboration: true}])
})

test.each([
  ['an empty reply', undefined],
  ['null', null],
])('%s is an empty list, and a missing plan is no error', async (_what, body) => {
  const {world, device, put} = await start()
  put(1, 'Milk')
  await device.data.refreshAll()
  world.control.intercept({path: '/tasks', status: 200, body})
  world.control.intercept({path: '/ai-plan', status: 404, times: 2})
  device.store.core.update({todayPlan: {headline: 'Old'}})
  await device.data.refreshAll()
  const {tasks, todayPlan, error} = device.data
  expect({tasks, todayPlan, error}).toEqual({tasks: [], todayPlan: null, error: null})
})

test('a shared note missing in the list is removed only if access to it is denied', async () => {
  const {world, device} = await start()
  const seen = world.request<Note>('PUT', `/notes/${uuid(3)}`, {title: 'Shared', text: 'Boat'})
  const lost = {...seen, id: uuid(4), title: 'Taken away'}
  const {core, modules} = device.store
  core.update({notes: [seen, lost].map(note => ({...note, isCollaboration: true}))})
  world.control.intercept({method: 'GET', path: '/notes', status: 200, body: [], times: 2})
  // Guests can access a note even if requests for its record are denied.
  world.control.intercept({method: 'GET', path: '/notes/*', status: 403, times: 9})
  device.setOnline(false)
  await modules.refresh.refreshNoteSharing()
  expect(device.data.notes).toHaveLength(2)
  device.setOnline(true)
  await modules.refresh.refreshNoteSharing()
  expect(titles(device.data.notes)).toEqual(['Shared'])
})

test('a refresh after signing out clears the store', async () => {
  const {device, put} = await start()
  put(1, 'Milk')
  await device.data.refreshAll()
  device.store.core.setSession({...device.facts, isAuthenticated: false})
  await device.data.refreshAll()
  const {tasks, isLoading} = device.data
  expect([tasks, isLoading]).toEqual([[], false])
})

test('responses that arrive after signing out are ignored', async () => {
  const {world, device, put} = await start()
  put(1, 'Milk')
  world.control.intercept({path: '/tasks', delayMs: 5000})
  const loading = device.data.refreshAll()
  await flushPromises()
  device.store.core.setSession({...device.facts, isAuthenticated: false})
  await world.clock.advance(10_000)
  await loading
  expect(device.data).toMatchObject({tasks: [], todayPlan: null, isLoading: false})
})

test('after an offline start, the realtime connection alone loads the account', async () => {
  const world = createStoreWorld()
  const device = world.addDevice()
  world.request('PUT', `/tasks/${uuid(1)}`, {title: 'Milk'})
  device.setOnline(false)
  await device.start()
  // Requests are retried before the realtime connection.
  await world.clock.advance(25_000)
  device.setOnline(true)
  await world.clock.advance(30_000)
  expect([titles(device.data.tasks), device.data.error]).toEqual([['Milk'], null])
  expect(world.control.requests({path: '/tasks'})).toEqual([])
})

test.each<[string, 'refreshTasks' | null]>([
  ['', null],
  [', even if the tasks are refreshed first', 'refreshTasks'],
])(
  'without realtime connections, a start that failed offline is retried%s',
  async (_, operation) => {
    const world = createStoreWorld()
    const device = world.addDevice()
    world.control.refuseHandshakes({times: 1000})
    world.request('PUT', `/notes/${uuid(1)}`, {title: 'Milk'})
    device.setOnline(false)
    await device.start()
    await world.clock.advance(6 * 60_000)
    expect(device.data.error).toBe(dataCopy.errors.partialLoad)
    device.setOnline(true)
    if (operation) await device.data[operation]()
    await world.clock.advance(20_000)
    expect([titles(device.data.notes), device.data.error]).toEqual([['Milk'], null])
  },
)

test('refreshing the tasks takes no longer if other lists failed to load before', async () => {
  const world = createStoreWorld()
  const device = world.addDevice()
  await device.start()
  device.store.core.update({error: dataCopy.errors.partialLoad})
  world.control.intercept({method: 'GET', path: '/notes', delayMs: 30_000})
  const onRefreshed = jest.fn()
  void device.data.refreshTasks().then(onRefreshed)
  await world.clock.advance(1000)
  expect(onRefreshed).toHaveBeenCalled()
})

test('the day plan is fetched after each connection if the snapshot omits it', async () => {
  const world = createStoreWorld()
  const {service} = world
  const device = world.addDevice(undefined, 1, {
    ...service,
    connect: (auth, send, end) =>
      service.connect(
        auth,
        (event, payload) => {
          const {todayPlan: _plan, ...others} = payload as {todayPlan?: unknown}
          send(event, event === 'app:snapshot' ? others : payload)
        },
        end,
      ),
  })
  world.request('POST', '/ai-plan', {
    date: '2025-03-10',
    headline: 'Calm day',
    tasks: {primaryTasks: []},
  })
  await device.start()
  await world.clock.advance(5000)
  expect(device.data.todayPlan).toMatchObject({headline: 'Calm day'})

  device.setOnline(false)
  world.request('DELETE', `/ai-plan/${String(device.data.todayPlan!.id)}`)
  device.setOnline(true)
  await world.clock.advance(20_000)
  expect(device.data.todayPlan).toBeNull()
})
