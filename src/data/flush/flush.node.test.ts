import {createStoreWorld} from '../../../testing/dataStore'
import {flushPromises} from '../../../testing/virtualClock'
import {dataCopy} from '../copy'
import {withSynced} from '../model/syncState'
import {buildLocalTaskSeriesOccurrences} from '../recurrence/localOccurrences'
import {buildTaskSeriesPayload, getTaskOccurrencesRangePath} from '../recurrence/tasks'
import {addLocalSeriesTombstone} from '../recurrence/tombstones'
import {type CalendarEvent, type Note, type Task, TaskPriority, type Workspace} from '../types'
import {getConflictRetryDelayMs} from '../outbox/sendEligibility'

type World = ReturnType<typeof createStoreWorld>
type Device = ReturnType<World['addDevice']>

const documentOf = (text: string): Note['content'] => ({
  type: 'doc',
  content: [{type: 'paragraph', content: [{type: 'text', text}]}],
})
const textChange = (text: string) => ({text, content: documentOf(text)})

/** Creates a note that the device and the service have. */
async function haveNote(world: World, device: Device, text: string): Promise<Note> {
  const note = world.request<Note>('PUT', '/notes/note-1', {title: 'Plan', ...textChange(text)})
  device.store.core.update({notes: [withSynced(note, world.clock.now().toString())]})
  await flushPromises()
  return note
}
const noteOnService = (world: World) => world.request<Note>('GET', '/notes/note-1')

/** Updates a note like the note operations do. */
function changeNote(device: Device, payload: Partial<Note>) {
  const {core} = device.store
  const note = core.get().notes.find(({id}) => id === 'note-1')
  core.update(({notes}) => ({
    notes: notes.map(one => (one.id === 'note-1' ? {...one, ...payload} : one)),
  }))
  device.store.modules.outbox.enqueueChange('note', 'update', 'note-1', {
    payload,
    serverUpdatedAt: note?.serverUpdatedAt ?? null,
  })
}

async function startDevice() {
  const world = createStoreWorld()
  const device = world.addDevice()
  await device.start()
  return {world, device, core: device.store.core, outbox: device.store.modules.outbox}
}

test('a change made while another is in flight is sent right after it', async () => {
  const {world, device} = await startDevice()
  world.control.intercept({method: 'PUT', path: '/tasks/*', delayMs: 1000})
  const task = await device.data.createTask({title: 'Milk'})
  await device.data.updateTask({id: task.id, title: 'Oat milk'})
  await world.clock.advance(1100)
  expect(world.request<Task>('GET', `/tasks/${task.id}`).title).toBe('Oat milk')
  expect(device.outbox).toEqual([])
})

test('a repeated create that the service rejects with 409 is confirmed by the stored task', async () => {
  const {world, device} = await startDevice()
  world.control.intercept({method: 'PUT', path: '/tasks/*', loses: 'reply'})
  await device.data.createTask({title: 'Milk'})
  await flushPromises()
  world.control.intercept({method: 'PUT', path: '/tasks/*', status: 409})
  await world.clock.advance(15_000)
  expect(device.outbox).toEqual([])
  expect(device.data.tasks).toMatchObject([{title: 'Milk', sync: {status: 'synced'}}])
})

test('a change delayed by a pending delete is sent before later ones', async () => {
  const {world, device} = await startDevice()
  await haveNote(world, device, 'Buy a boat')
  const refuse = () =>
    world.control.intercept({method: 'PUT', path: '/notes/*', status: 500, delayMs: 1000})
  refuse()
  changeNote(device, {title: 'Boat'})
  await flushPromises()
  world.control.intercept({method: 'PUT', path: '/tasks/*', status: 500, delayMs: 1000})
  await device.data.createTask({title: 'Milk'})
  changeNote(device, {title: 'Ship'})
  await world.clock.advance(2000)
  expect(device.outbox).toHaveLength(3)

  await device.data.deleteNote('note-1')
  world.control.intercept({method: 'PUT', path: '/tasks/*', delayMs: 1000})
  device.setAppState('active')
  await flushPromises()
  device.store.modules.undo.undoPendingDelete()
  await world.clock.advance(30_000)
  expect(device.outbox).toEqual([])
  expect(noteOnService(world).title).toBe('Ship')
})

describe("an update without text never clears a note's text", () => {
  test("the update waits while the note's delete can be undone", async () => {
    const {world, device, core} = await startDevice()
    const note = await haveNote(world, device, 'Buy a boat')
    device.setOnline(false)
    changeNote(device, {pinned: true})
    core.update({notes: []})
    device.store.modules.undo.scheduleUndoDelete({
      kind: 'note',
      entityId: note.id,
      message: '',
      commit: async () => {},
      restore: () => core.update({notes: [{...note, pinned: true}]}),
    })
    device.setOnline(true)
    await device.store.modules.flush.flushOutbox()
    expect(noteOnService(world)).toMatchObject({text: 'Buy a boat', pinned: false})

    device.store.modules.undo.undoPendingDelete()
    await world.clock.advance(15_000)
    expect(noteOnService(world)).toMatchObject({text: 'Buy a boat', pinned: true})
  })

  test('the note is fetched first if the store has no text', async () => {
    const {world, device, core} = await startDevice()
    await haveNote(world, device, 'Buy a boat')
    core.update({notes: []})
    changeNote(device, {pinned: true})
    await world.clock.advance(15_000)
    expect(noteOnService(world)).toMatchObject({title: 'Plan', text: 'Buy a boat', pinned: true})
    expect(device.outbox).toEqual([])
  })
})

test('edits made during a failing request end with the newest value', async () => {
  const {world, device} = await startDevice()
  const task = (await device.data.createTask({title: 'Start'})) as Task
  await world.clock.advance(15_000)
  world.control.intercept({method: 'PATCH', path: '/tasks/*', status: 500, delayMs: 1000})

  await device.data.updateTask({id: task.id, title: 'A'})
  await flushPromises()
  await device.data.updateTask({id: task.id, title: 'B'})
  await world.clock.advance(1000)
  await device.data.updateTask({id: task.id, title: 'C'})
  await world.clock.advance(30_000)
  expect(world.request<Task>('GET', `/tasks/${task.id}`).title).toBe('C')
  expect(device.data.tasks[0]!.title).toBe('C')
})

describe('a workspace created on this device', () => {
  const addWorkspace = (device: Device) => {
    const {core} = device.store
    const id = core.createLocalId('workspace')
    const workspace: Workspace = {id, name: 'Boat'}
    core.update({workspaces: [workspace]})
    device.store.modules.outbox.enqueueChange('workspace', 'create', id, {
      payload: {name: 'Boat', type: 'Personal', visibility: 'Private'},
    })
    return id
  }
  const onService = (world: World) => world.request<Workspace[]>('GET', '/workspaces')

  test('is sent before its contents, and its local ID remains usable', async () => {
    const {world, device} = await startDevice()
    device.setOnline(false)
    const id = addWorkspace(device)
    await device.data.createTask({title: 'Sails', workspaceId: id})
    device.setOnline(true)
    await world.clock.advance(15_000)

    // A screen opened with the local ID.
    await device.data.createTask({title: 'Oars', workspaceId: id})
    await world.clock.advance(15_000)
    const [workspace] = onService(world)
    const tasks = world.request<Task[]>('GET', '/tasks')
    expect(tasks.map(({workspaceId}) => workspaceId)).toEqual([workspace!.id, workspace!.id])
    expect(device.data.tasks.map(({workspaceId}) => workspaceId)).toEqual([
      workspace!.id,
      workspace!.id,
    ])
    const named = world.control.requests().map(({path, body}) => [path, body])
    expect(JSON.stringify(named)).not.toContain('local-workspace')
  })

  test.each(['rename', 'delete'])('%s while its create is in flight', async change => {
    const {world, device, outbox} = await startDevice()
    world.control.intercept({method: 'POST', path: '/workspaces', delayMs: 1000})
    const id = addWorkspace(device)
    await flushPromises()
    if (change === 'rename')
      outbox.enqueueChange('workspace', 'update', id, {payload: {name: 'Ship'}})
    else outbox.enqueueChange('workspace', 'delete', id)
    await world.clock.advance(30_000)
    expect(onService(world).map(({name}) => name)).toEqual(change === 'rename' ? ['Ship'] : [])
    expect(device.outbox).toEqual([])
  })

  test('is created once after a lost response and a killed app', async () => {
    const {world, device} = await startDevice()
    world.control.intercept({method: 'POST', path: '/workspaces', loses: 'reply', delayMs: 1000})
    addWorkspace(device)
    await flushPromises()
    device.kill()
    await device.start()
    await world.clock.advance(30_000)
    expect(onService(world)).toHaveLength(1)
    expect(device.data.workspaces.map(({id}) => id)).toEqual([onService(world)[0]!.id])
  })

  test('keeps its tasks when it is deleted before it was sent', async () => {
    const {world, device, outbox} = await startDevice()
    device.setOnline(false)
    const id = addWorkspace(device)
    await device.data.createTask({title: 'Sails', workspaceId: id})
    await flushPromises()
    // A failed attempt may have reached the service, so only a create that was never sent is removed.
    device.store.core.update(({outbox: items}) => ({
      outbox: items.map(item => ({...item, wasSent: false})),
    }))
    outbox.enqueueChange('workspace', 'delete', id)
    device.setOnline(true)
    await world.clock.advance(30_000)
    expect(onService(world)).toEqual([])
    expect(world.request<Task[]>('GET', '/tasks')).toMatchObject([
      {title: 'Sails', workspaceId: null},
    ])
  })
})

test("a note is sent after its event, with the event's new ID", async () => {
  const {world, device, core, outbox} = await startDevice()
  device.setOnline(false)
  const event: CalendarEvent = {id: core.createUuid(), title: 'Regatta'}
  core.update({events: [event]})
  outbox.enqueueChange('note', 'create', 'note-1', {
    payload: {title: 'Crew', ...textChange('Anna'), eventId: event.id},
    serverUpdatedAt: null,
  })
  outbox.enqueueChange('event', 'create', event.id, {
    payload: {title: 'Regatta', date: '2025-03-12T09:00:00.000Z', start: '10:00', end: '11:00'},
    serverUpdatedAt: null,
  })
  device.setOnline(true)
  await world.clock.advance(30_000)
  const [stored] = world.request<CalendarEvent[]>(
    'GET',
    '/events?from=2025-01-01T00:00:00.000Z&to=2025-12-31T00:00:00.000Z',
  )
  expect(noteOnService(world).eventId).toBe(stored!.id)
  expect(core.ids.resolve(event.id)).toBe(stored!.id)
})

describe('when the service holds a newer version of a note', () => {
  const editElsewhere = (world: World, text: string) =>
    world.request(
      'PUT',
      '/notes/note-1',
      {title: 'Plan', ...textChange(text), updatedAt: null},
      {'x-fingerprint': 'laptop'},
    )

  test('different texts cause a conflict', async () => {
    const {world, device} = await startDevice()
    await haveNote(world, device, 'Boat')
    await world.clock.advance(1000)
    editElsewhere(world, 'Ship')
    changeNote(device, textChange('Canoe'))
    await world.clock.advance(60_000)
    expect(device.outbox).toMatchObject([{conflict: true, attempts: 1}])
    expect(device.data.notes[0]).toMatchObject({text: 'Canoe', sync: {status: 'conflict'}})
    expect(noteOnService(world).text).toBe('Ship')
  })

  test('a conflict stays visible if more was typed offline', async () => {
    const {world, device} = await startDevice()
    await haveNote(world, device, 'Boat')
    await world.clock.advance(1000)
    device.setOnline(false)
    for (const text of ['Canoe', 'Canoe and paddle']) {
      changeNote(device, textChange(text))
      await world.clock.advance(20_000)
    }
    editElsewhere(world, 'Ship')
    device.setOnline(true)
    await world.clock.advance(60_000)
    expect(device.data.notes).toMatchObject([
      {text: 'Canoe and paddle', sync: {status: 'conflict'}},
    ])
  })

  test('identical texts cause no conflict', async () => {
    const {world, device} = await startDevice()
    await haveNote(world, device, 'Boat')
    await world.clock.advance(1000)
    world.control.intercept({method: 'PUT', path: '/notes/*', status: 409})
    changeNote(device, textChange('Boat'))
    await flushPromises()
    expect(device.outbox).toEqual([])
    expect(device.data.notes[0]!.sync!.status).toBe('synced')
  })

  test('a change without text is applied to it after a delay', async () => {
    const {world, device} = await startDevice()
    await haveNote(world, device, 'Boat')
    await world.clock.advance(1000)
    editElsewhere(world, 'Ship')
    changeNote(device, {pinned: true})
    await flushPromises()
    expect(device.outbox).toMatchObject([{conflict: false, attempts: 1}])
    await world.clock.advance(60_000)
    expect(noteOnService(world)).toMatchObject({text: 'Ship', pinned: true})
    expect(device.outbox).toEqual([])
  })

  test.each([
    {first: {pinned: true}, isWritten: true, isConflict: true},
    {first: {title: 'Plan B'}, isWritten: true, isConflict: true},
    {first: {pinned: true}, isWritten: false, isConflict: false},
    {first: {pinned: true}, isReplyLost: true, isWritten: false, isConflict: false},
  ])(
    "text typed offline after another change doesn't replace what others wrote: %j",
    async ({first, isReplyLost, isWritten, isConflict}) => {
      const {world, device} = await startDevice()
      await haveNote(world, device, 'Boat')
      await world.clock.advance(1000)
      if (isReplyLost) world.control.intercept({method: 'PUT', path: '/notes/*', loses: 'reply'})
      else device.setOnline(false)
      changeNote(device, first)
      await flushPromises()
      device.setOnline(false)
      await world.clock.advance(20_000)
      changeNote(device, textChange('Canoe'))
      if (isWritten) editElsewhere(world, 'Ship')
      device.setOnline(true)
      await world.clock.advance(60_000)
      expect(noteOnService(world)).toMatchObject({...first, text: isConflict ? 'Ship' : 'Canoe'})
      const status = isConflict ? 'conflict' : 'synced'
      expect(device.data.notes).toMatchObject([{text: 'Canoe', sync: {status}}])
    },
  )
})

test("formatting added while the title is sent doesn't mix two versions of the note", async () => {
  const {world, device} = await startDevice()
  await haveNote(world, device, 'Boat')
  world.control.intercept({method: 'PUT', path: '/notes/*', delayMs: 1000})
  changeNote(device, {title: 'Plan B'})
  await flushPromises()
  changeNote(device, {text: 'Boat', content: {type: 'doc', content: [{type: 'horizontalRule'}]}})
  world.control.intercept({method: 'PUT', path: '/notes/*', loses: 'request', delayMs: 1000})
  await world.clock.advance(2500)
  const theirs = {title: 'Plan B', ...textChange('Ship'), updatedAt: null}
  world.request('PUT', '/notes/note-1', theirs, {'x-fingerprint': 'laptop'})
  await world.clock.advance(60_000)
  expect(device.data.notes).toMatchObject([{text: 'Boat', sync: {status: 'conflict'}}])
})

test.each([
  ['that pinned it too', {pinned: true}, null],
  ['that pinned it too, though the pin had arrived', {pinned: true}, 'first'],
  ['although the reply to the pin is lost', {}, 'second'],
])(
  'text typed after a pin conflicts with that of another device %s',
  async (_what, fields, lostReply) => {
    const {world, device} = await startDevice()
    await haveNote(world, device, 'Boat')
    await world.clock.advance(1000)
    const loseReply = () =>
      world.control.intercept({method: 'PUT', path: '/notes/*', loses: 'reply'})
    if (lostReply === 'first') loseReply()
    else device.setOnline(false)
    changeNote(device, {pinned: true})
    await flushPromises()
    device.setOnline(false)
    await world.clock.advance(20_000)
    changeNote(device, textChange('Canoe'))
    const theirs = {title: 'Plan', ...textChange('Ship'), ...fields}
    world.request('PUT', `/notes/${device.data.notes[0]!.id}`, theirs, {'x-fingerprint': 'laptop'})
    if (lostReply === 'second') loseReply()
    device.setOnline(true)
    await world.clock.advance(60_000)
    expect(noteOnService(world).text).toBe('Ship')
    expect(device.data.notes).toMatchObject([{text: 'Canoe', sync: {status: 'conflict'}}])
  },
)

test("text typed after a move whose reply was lost doesn't conflict with the move", async () => {
  const {world, device} = await startDevice()
  const workspace = world.request<Workspace>('POST', '/workspaces', {name: 'Harbor'})
  await haveNote(world, device, 'Boat')
  await world.clock.advance(1000)
  world.control.intercept({method: 'PUT', path: '/notes/*', loses: 'reply'})
  changeNote(device, {workspaceId: workspace.id, workspace})
  await flushPromises()
  changeNote(device, textChange('Canoe'))
  await world.clock.advance(60_000)
  expect(noteOnService(world)).toMatchObject({text: 'Canoe', workspaceId: workspace.id})
})

test('a remotely deleted record is removed with its queued changes', async () => {
  const {world, device} = await startDevice()
  const task = (await device.data.createTask({title: 'Milk'})) as Task
  await world.clock.advance(15_000)
  world.request('DELETE', `/tasks/${task.id}`)
  await device.data.updateTask({id: task.id, title: 'Oat milk'})
  await world.clock.advance(15_000)
  expect(device.outbox).toEqual([])
  expect(device.data.tasks).toEqual([])
})

test('a task whose workspace was deleted remotely is kept without a workspace', async () => {
  const {world, device} = await startDevice()
  const {id} = world.request<Workspace>('POST', '/workspaces', {name: 'Boat'})
  world.request('DELETE', `/workspaces/${id}`)
  await device.data.createTask({title: 'Sails', workspaceId: id})
  await world.clock.advance(15_000)
  expect(world.request<Task[]>('GET', '/tasks')).toMatchObject([
    {title: 'Sails', workspaceId: null},
  ])
})

test("a permanently refused update of a workspace or task doesn't block new contents", async () => {
  const {world, device} = await startDevice()
  await device.data.createWorkspace({name: 'Boat'})
  const task = (await device.data.createTask({title: 'Sails'})) as Task
  await world.clock.advance(15_000)
  const [{id: workspaceId}] = device.data.workspaces as [Workspace]
  world.control.intercept({method: 'PATCH', path: '/**', status: 400, times: 99})
  await device.data.updateWorkspace({id: workspaceId, name: 'Ship'})
  await device.data.updateTask({id: task.id, priority: TaskPriority.High})
  await device.data.createTask({title: 'Oars', workspaceId})
  await device.data.createSubtask(task.id, {title: 'Sew'})
  await world.clock.advance(30_000)
  expect(world.request<Task[]>('GET', '/tasks')).toMatchObject([
    {title: 'Sails'},
    {title: 'Oars', workspaceId},
    {title: 'Sew', parentId: task.id},
  ])
})

test('a task can be deleted even if the service refuses it or its subtask', async () => {
  const {world, device} = await startDevice()
  const task = (await device.data.createTask({title: 'Sails'})) as Task
  await world.clock.advance(15_000)
  world.control.intercept({method: 'PUT', path: '/tasks/*', status: 400, times: 99})
  const {id} = await device.data.createSubtask(task.id, {title: 'Sew'})
  await device.data.createSubtask(id, {title: 'Buy thread'})
  const oars = (await device.data.createTask({title: 'Oars'})) as Task
  await device.data.createSubtask(oars.id, {title: 'Varnish'})
  await world.clock.advance(15_000)
  await device.data.deleteTask(task.id)
  await device.data.deleteTask(oars.id)
  await world.clock.advance(30_000)
  expect(world.request('GET', '/tasks')).toEqual([])
  expect(device.data.tasks).toEqual([])
  expect(device.outbox).toEqual([])
})

test("unconfirmed subtasks of a deleted task don't reappear during the flush", async () => {
  const {world, device} = await startDevice()
  world.control.intercept({method: 'PUT', path: '/tasks/*', status: 400, times: 2})
  const boat = (await device.data.createTask({title: 'Boat'})) as Task
  const sails = await device.data.createSubtask(boat.id, {title: 'Sails'})
  const milk = (await device.data.createTask({title: 'Milk'})) as Task
  await device.data.createSubtask(sails.id, {title: 'Sew'})
  await world.clock.advance(1000)
  await device.data.deleteTask(boat.id)
  world.control.intercept({method: 'PUT', path: `/tasks/${milk.id}`, delayMs: 3000})
  await world.clock.advance(6000)
  await device.data.refreshTasks()
  expect(device.data.tasks).toMatchObject([{title: 'Milk', subtasks: []}])
})

test('offline, only one request is tried, and everything is sent after reconnecting', async () => {
  const {world, device} = await startDevice()
  const {apiFetch} = device.facts
  const asked: string[] = []
  device.store.core.setSession({
    ...device.facts,
    apiFetch: (path, options) => {
      asked.push(`${options?.method ?? 'GET'} ${path.split('/')[1]}`)
      return apiFetch(path, options)
    },
  })
  device.setOnline(false)
  for (const title of ['Milk', 'Bread', 'Salt']) await device.data.createTask({title})
  // The account is fetched again because the realtime connection sends no snapshot.
  await world.clock.advance(10_000)
  asked.length = 0
  await world.clock.advance(60_000)
  // Between them the app only checks whether the service responds.
  expect(asked.filter(request => request !== 'GET users')).toEqual(Array(4).fill('PUT tasks'))
  device.setOnline(true)
  await world.clock.advance(15_000)
  expect(device.outbox).toEqual([])
})

test("a single lost request doesn't block other changes", async () => {
  const {world, device} = await startDevice()
  world.control.intercept({method: 'PUT', path: '/tasks/*', loses: 'request', delayMs: 1000})
  for (const title of ['Milk', 'Bread']) await device.data.createTask({title})
  await world.clock.advance(2000)
  expect(device.outbox).toMatchObject([{payload: {title: 'Milk'}}])
})

test('an event that can’t be sent doesn’t hide other events at the same time', async () => {
  const {world, device} = await startDevice()
  const hour = {date: '2025-03-11', start: '2025-03-11T10:00:00.000Z'}
  world.control.intercept({method: 'POST', path: '/events', status: 500, times: 100})
  await device.data.createEvent({title: 'Lunch', ...hour})
  await world.clock.advance(1000)
  const theirs = {id: 'theirs', title: 'Dentist', updatedAt: '2025-03-10T09:00:00.000Z', ...hour}
  device.store.modules.snapshots.applySyncEvent({entityType: 'event', payload: theirs})
  expect(device.data.events.map(({title}) => title).sort()).toEqual(['Dentist', 'Lunch'])
})

test('the retry delay after conflicts doubles up to ten minutes', () => {
  expect([1, 2, 3, 6, 9].map(getConflictRetryDelayMs)).toEqual([
    30_000, 60_000, 120_000, 600_000, 600_000,
  ])
})

describe('a series created on this device', () => {
  const rule = {rrule: 'FREQ=DAILY', dtstart: '2025-03-10T10:00:00', timezone: 'Europe/Berlin'}
  const addSeries = (device: Device) => {
    const {core} = device.store
    const id = core.createLocalId('taskSeries')
    const seriesPayload = buildTaskSeriesPayload(
      {title: 'Stretch', scheduledAt: rule.dtstart, scheduledHasTime: true},
      rule,
    )
    const localOccurrences = buildLocalTaskSeriesOccurrences({
      localSeriesId: id,
      seriesPayload,
      now: core.now(),
    }).map(occurrence => core.withLocalSync(occurrence, 'local'))
    core.update(({tasks}) => ({tasks: [...tasks, ...localOccurrences]}))
    device.store.modules.outbox.enqueueChange('taskSeries', 'create', id, {
      payload: {seriesPayload, localOccurrences},
    })
    return id
  }
  const occurrencesOnService = (world: World) =>
    world.request<Task[]>('GET', getTaskOccurrencesRangePath(world.clock.now()))
  const instants = (tasks: readonly Task[]) =>
    tasks.map(({occurrenceAt}) => String(occurrenceAt)).sort()

  test.each([
    ['with successful list requests', []],
    ['while the task list fails', ['/tasks']],
    ['while all lists fail', ['/tasks', '/tasks/series/occurrences']],
  ])('is created once %s, and all tasks stay', async (_situation, failing) => {
    const {world, device, core} = await startDevice()
    await device.data.createTask({title: 'Milk'})
    await world.clock.advance(15_000)
    for (const path of failing) world.control.intercept({method: 'GET', path, status: 500})
    world.control.intercept({method: 'POST', path: '/tasks/series', loses: 'reply'})
    const id = addSeries(device)
    await world.clock.advance(30_000)

    const series = device.data.tasks.filter(({title}) => title === 'Stretch')
    expect(device.data.tasks).toHaveLength(series.length + 1)
    expect(instants(series)).toEqual(expect.arrayContaining(instants(occurrencesOnService(world))))
    expect(new Set(series.map(({seriesId}) => seriesId))).toEqual(new Set([core.ids.resolve(id)]))
    expect(await device.store.modules.flush.waitForRemoteId(id)).toBe(core.ids.resolve(id))
  })

  test('is also deleted on the service if its create was in flight', async () => {
    const {world, device, core, outbox} = await startDevice()
    world.control.intercept({method: 'POST', path: '/tasks/series', delayMs: 1000})
    const id = addSeries(device)
    await flushPromises()
    core.setTombstones(addLocalSeriesTombstone(core.get().localSeriesTombstones, 'task', id, []))
    outbox.removeSeriesOutboxItems('task', id, [])
    await world.clock.advance(30_000)
    expect(occurrencesOnService(world)).toEqual([])
    expect(device.data.tasks).toEqual([])
    expect(device.outbox).toEqual([])
  })

  test('can’t be edited before the service has it', async () => {
    const {device} = await startDevice()
    device.setOnline(false)
    const id = addSeries(device)
    await expect(device.store.modules.flush.waitForRemoteId(id)).rejects.toThrow(
      dataCopy.socket.noConnection,
    )
  })
})
