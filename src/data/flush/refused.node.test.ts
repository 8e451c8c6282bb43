import {createStoreWorld} from '../../../testing/dataStore'
import {flushPromises} from '../../../testing/virtualClock'
import {omitFields} from '../model/changes'
import type {CalendarEvent, Note, Task, Workspace} from '../types'

async function startWithTask() {
  const world = createStoreWorld()
  const device = world.addDevice()
  await device.start()
  const {id} = (await device.data.createTask({title: 'Milk'})) as Task
  await flushPromises()
  const title = () => world.request<Task>('GET', `/tasks/${id}`).title
  return {world, device, id, title}
}

test("a retry after a lost response doesn't overwrite newer remote changes", async () => {
  const {world, device, id, title} = await startWithTask()
  world.control.intercept({method: 'PATCH', path: '/tasks/*', loses: 'reply'})
  await device.data.updateTask({id, title: 'Oat milk'})
  await flushPromises()
  expect(title()).toBe('Oat milk')
  world.request('PATCH', `/tasks/${id}`, {title: 'Soy milk'})
  device.kill()
  await device.start()
  await world.clock.advance(30_000)
  expect(title()).toBe('Soy milk')
  expect(device.data.tasks[0]!.title).toBe('Soy milk')
  expect(device.outbox).toEqual([])
})

test('a request is only sent after the outbox item has been saved', async () => {
  const {world, device, id} = await startWithTask()
  const setItem = device.storage.setItem.bind(device.storage)
  const waiting: (() => void)[] = []
  device.storage.setItem = async (key, value) => {
    await new Promise<void>(resolve => waiting.push(resolve))
    return setItem(key, value)
  }
  const sent = () => world.control.requests({method: 'PATCH'}).length
  await device.data.updateTask({id, title: 'Oat milk'})
  await flushPromises()
  expect(sent()).toBe(0)
  for (const write of waiting.splice(0)) write()
  await flushPromises()
  expect(device.storage.values.get([...device.storage.values.keys()][0]!)).toContain(
    '"wasSent":true',
  )
  expect(sent()).toBe(1)
})

test.each([
  ['a text', 'Not found'],
  ['a response that looks like the service’s', {message: 'no route matched'}],
])('during a deployment a 404 removes no change: %s', async (_what, body) => {
  const {world, device, id, title} = await startWithTask()
  const project = (await device.data.createWorkspace({name: 'Boat'})) as Workspace
  await world.clock.advance(15_000)
  const [workspace] = device.data.workspaces
  world.control.intercept({path: '/*', status: 404, body, times: 20})
  world.control.intercept({path: '/*/*', status: 404, body, times: 20})
  await device.data.updateTask({id, title: 'Oat milk', workspaceId: workspace!.id})
  await device.data.createTask({title: 'Bread', workspaceId: workspace!.id})
  await flushPromises()
  expect(device.outbox).toHaveLength(2)
  world.control.reset()
  await world.clock.advance(30_000)
  expect(title()).toBe('Oat milk')
  expect(device.outbox).toEqual([])
  expect(device.data.tasks.map(({workspaceId}) => workspaceId)).toEqual([
    workspace!.id,
    workspace!.id,
  ])
  expect(project.name).toBe('Boat')
})

test.each([
  ['PATCH', '<html>Not found</html>'],
  ['PATCH', {message: 'no route matched'}],
  ['DELETE', '<html>Not found</html>'],
  ['DELETE', {message: 'no route matched'}],
])('if a proxy rejects %s, the change stays queued: %j', async (method, body) => {
  const {world, device, id} = await startWithTask()
  world.control.intercept({method, path: '/tasks/*', status: 404, body, times: 6})
  if (method === 'PATCH') await device.data.updateTask({id, title: 'Oat milk'})
  else await device.data.deleteTask(id)
  await world.clock.advance(10_000)
  expect(device.outbox).toHaveLength(1)
  expect(device.data.tasks).toHaveLength(method === 'PATCH' ? 1 : 0)
  await world.clock.advance(120_000)
  expect(device.outbox).toEqual([])
  const tasks = world.request<Task[]>('GET', '/tasks')
  expect(tasks.map(({title}) => title)).toEqual(method === 'PATCH' ? ['Oat milk'] : [])
})

test.each([429, 403])(
  'edits after a lost response are sent, even if a retry gets an HTML page with %s',
  async status => {
    const {world, device, id, title} = await startWithTask()
    world.control.intercept({method: 'PATCH', path: '/tasks/*', loses: 'reply'})
    await device.data.updateTask({id, title: 'Oat milk'})
    await flushPromises()
    world.control.intercept({method: 'PATCH', path: '/tasks/*', status, body: '<html>Busy</html>'})
    await world.clock.advance(15_000)
    await device.data.updateTask({id, title: 'Soy milk'})
    await world.clock.advance(30_000)
    expect(device.outbox).toEqual([])
    expect(title()).toBe('Soy milk')
  },
)

test.each([403, 404, 422])(
  'a refused agent assignment (%s) blocks nothing, and the task stays in its workspace',
  async status => {
    const world = createStoreWorld()
    const device = world.addDevice()
    device.facts.hasAiConsent = true
    device.facts.requestAiConsent = async () => true
    const {id: workspaceId} = world.request<Workspace>('POST', '/workspaces', {name: 'Boat'})
    await device.start()
    world.control.intercept({method: 'POST', path: '/ai-agents/**', status, times: 9})
    const {id} = (await device.data.createTask({
      title: 'Paint',
      workspaceId,
      assigneeAgentId: 'agent-1',
    } as Partial<Task>)) as Task
    await device.data.updateTask({id, title: 'Varnish'})
    await world.clock.advance(30_000)
    expect(device.outbox).toEqual([])
    expect(world.request('GET', `/tasks/${id}`)).toMatchObject({title: 'Varnish', workspaceId})
    expect(device.alerts).toEqual([expect.stringContaining('Refused by a test')])
  },
)

test.each(['flat', 'nested'])(
  'a refused delete restores the task with its subtasks when the task list is %s',
  async form => {
    const {world, device, id} = await startWithTask()
    const below = await device.data.createSubtask(id, {title: 'Brand'})
    await device.data.createSubtask(below.id, {title: 'Price'})
    await world.clock.advance(1000)
    const tasks = world.request<Task[]>('GET', '/tasks')
    const nest = (parentId: string | null): object[] =>
      tasks
        .filter(task => (task.parentId ?? null) === parentId)
        .map(task => ({...omitFields(task, ['parentId']), subtasks: nest(task.id)}))
    if (form === 'nested')
      world.control.intercept({path: '/tasks', status: 200, body: nest(null), times: 9})
    world.control.intercept({method: 'DELETE', path: '/tasks/*', status: 403})
    await device.data.deleteTask(id)
    await world.clock.advance(10_000)
    expect(device.data.tasks).toMatchObject([
      {id, subtasks: [{title: 'Brand', subtasks: [{title: 'Price'}]}]},
    ])
  },
)

test('a refused change of an empty field is removed', async () => {
  const {world, device, id} = await startWithTask()
  world.control.intercept({method: 'PATCH', path: '/tasks/*', status: 403})
  const remindAt = '2025-03-12T08:00:00.000Z'
  await device.data.updateTask({id, reminders: [{kind: 'before', offsetMinutes: 10, remindAt}]})
  await flushPromises()
  expect(device.outbox).toEqual([])
  expect(device.data.tasks[0]!.reminders ?? []).toEqual([])
})

test('an alert says why the service refused a text that the user may still edit', async () => {
  const world = createStoreWorld()
  const device = world.addDevice()
  await device.start()
  const {id} = await device.data.createNote({title: 'Log', text: 'Wind'})
  await flushPromises()
  const body = {message: 'Limit reached'}
  world.control.intercept({method: 'PUT', path: `/notes/${id}`, status: 403, body})
  await device.data.updateNote({id, text: 'Wind and rain'})
  await flushPromises()
  expect(device.alerts).toEqual([
    expect.stringContaining('“Log”: What you wrote was saved as a new note. Limit reached'),
  ])
  expect(device.data.notes.map(({text}) => text).toSorted()).toEqual(['Wind', 'Wind and rain'])
})

test('text typed after an earlier refusal is saved next to the refused text', async () => {
  const world = createStoreWorld()
  const device = world.addDevice()
  await device.start()
  const {id} = await device.data.createNote({title: 'Log', text: 'Wind'})
  await flushPromises()
  world.control.intercept({method: 'PUT', path: `/notes/${id}`, status: 403, times: 9})
  device.setOnline(false)
  await device.data.updateNote({id, text: 'Wind and r'})
  await flushPromises()
  await device.data.updateNote({id, text: 'Wind and rain'})
  expect(device.outbox).toHaveLength(2)
  device.setOnline(true)
  await world.clock.advance(30_000)
  // The open note shows the service's text again.
  await device.data.updateNote({id, text: 'Wind, sun'})
  await flushPromises()
  const texts = device.data.notes.map(({text}) => text).toSorted()
  expect(texts).toEqual(['Wind', 'Wind and rain', 'Wind, sun'])
})

describe('a user who has become a viewer', () => {
  async function startAsViewer() {
    const world = createStoreWorld()
    const owned = world.request<Workspace>('POST', '/workspaces', {name: 'Boat'})
    const path = `/workspace-sharing/access/${owned.id}`
    const {inviteUrl} = world.request<{inviteUrl: string}>('POST', `${path}/invites`, {
      role: 'editor',
    })
    const guest = world.signIn('boris@example.com')
    guest.request('POST', `/workspace-sharing/invites/${inviteUrl.split('/').at(-1)}/accept`)
    const task = world.request<Task>('PUT', '/tasks/task-1', {
      title: 'Paint',
      workspaceId: owned.id,
    })
    const device = world.addDevice(guest)
    await device.start()
    device.setOnline(false)
    return {world, device, task, owned, path, guest}
  }

  test('sees which changes were refused, and the remote versions', async () => {
    const {world, device, task, path, guest} = await startAsViewer()
    await device.data.updateTask({id: task.id, title: 'Varnish'})
    await device.data.toggleTaskDone(device.data.tasks[0]!)
    await world.clock.advance(20_000)
    world.request('PATCH', `${path}/members/${guest.userId}`, {role: 'viewer'})
    device.setOnline(true)
    await world.clock.advance(30_000)
    expect(device.outbox).toEqual([])
    expect(device.data.tasks).toMatchObject([{title: 'Paint', completedAt: null}])
    expect(device.alerts).toEqual([expect.stringContaining('“Paint”')])

    world.request('PATCH', `${path}/members/${guest.userId}`, {role: 'editor'})
    await world.clock.advance(60_000)
    expect(world.request('GET', '/tasks/task-1')).toMatchObject({title: 'Paint', completedAt: null})
  })

  test('finds a task whose move was refused in its old workspace, with its subtasks', async () => {
    const {world, device, owned, path, guest} = await startAsViewer()
    device.setOnline(true)
    await world.clock.advance(20_000)
    const own = (await device.data.createTask({title: 'Sails'})) as Task
    await device.data.createSubtask(own.id, {title: 'Sew'})
    await world.clock.advance(1000)
    device.setOnline(false)
    await device.data.updateTask({id: own.id, workspaceId: owned.id})
    const findSails = () => device.data.tasks.find(({title}) => title === 'Sails')
    expect(findSails()?.subtasks).toMatchObject([{workspaceId: owned.id}])
    world.request('PATCH', `${path}/members/${guest.userId}`, {role: 'viewer'})
    device.setOnline(true)
    await world.clock.advance(30_000)
    expect(findSails()).toMatchObject({workspaceId: null, subtasks: [{workspaceId: null}]})
  })

  test('gets a refused delete back, keeps his own new records and can edit them', async () => {
    const {world, device, task, owned, path, guest} = await startAsViewer()
    const own = (await device.data.createTask({title: 'Sails', workspaceId: owned.id})) as Task
    const other = (await device.data.createTask({title: 'Rope', workspaceId: owned.id})) as Task
    await device.data.deleteTask(task.id)
    await world.clock.advance(5000)
    world.request('PATCH', `${path}/members/${guest.userId}`, {role: 'viewer'})
    device.store.core.update(({workspaces}) => ({
      workspaces: workspaces.map(one => ({
        ...one,
        members: one.members?.map(member => ({...member, role: 'viewer' as const})),
      })),
    }))
    await device.data.deleteTask(other.id)
    await world.clock.advance(5000)
    device.setOnline(true)
    await world.clock.advance(30_000)
    expect(device.outbox).toEqual([])
    expect(device.data.tasks.map(({title}) => title).toSorted()).toEqual(['Paint', 'Sails'])
    expect(guest.request('GET', `/tasks/${own.id}`)).toMatchObject({workspaceId: null})
  })

  test('keeps the records that he created there offline, without the workspace', async () => {
    const {world, device, owned, path, guest} = await startAsViewer()
    const workspaceId = owned.id
    await device.data.createTask({
      title: 'Pump',
      workspaceId,
      scheduledAt: '2025-03-11T08:00:00.000Z',
      scheduledHasTime: true,
      recurring: {
        rrule: 'FREQ=DAILY;COUNT=3',
        dtstart: '2025-03-11T09:00:00',
        timezone: 'Europe/Berlin',
      },
    })
    await device.data.createEvent({title: 'Sail', workspaceId, date: '2025-03-12', start: '10:00'})
    await device.data.createNote({title: 'Log', text: 'Wind', workspaceId})
    world.request('PATCH', `${path}/members/${guest.userId}`, {role: 'viewer'})
    device.setOnline(true)
    await world.clock.advance(60_000)
    expect(device.outbox).toEqual([])
    const {tasks, events, notes} = device.data
    const made = [...tasks.filter(({title}) => title === 'Pump'), ...events, ...notes]
    expect(made.map(one => one.workspaceId)).toEqual([null, null, null, null, null])
    expect(device.alerts).toEqual([expect.stringMatching(/“Pump”.*“Sail”.*“Log”.*outside/)])
  })

  test.each([
    ['became a viewer', 'PATCH'],
    ['was removed', 'DELETE'],
  ])('finds the text that he typed before he %s in a note of his own', async (_what, method) => {
    const {world, device, owned, path, guest} = await startAsViewer()
    const id = '7f0e7cf0-0000-4000-8000-000000000001'
    world.request('PUT', `/notes/${id}`, {title: 'Log', text: 'Wind', workspaceId: owned.id})
    device.setOnline(true)
    await world.clock.advance(15_000)
    device.setOnline(false)
    await device.data.updateNote({id, text: 'Wind and rain'})
    world.request(method, `${path}/members/${guest.userId}`, {role: 'viewer'})
    device.setOnline(true)
    await world.clock.advance(30_000)
    const listOwn = () => guest.request<Note[]>('GET', '/notes').filter(note => note.id !== id)
    const copy = {title: 'Log · Local copy of your changes', workspaceId: null}
    expect(listOwn()).toMatchObject([{...copy, text: 'Wind and rain'}])
    expect(device.alerts).toEqual([expect.stringMatching(/: “Log”: What you wrote.*new note/)])
    if (method === 'PATCH') return
    // The note is still open.
    for (const text of ['Wind and rain, snow', 'Calm']) {
      await device.data.updateNote({id, text})
      await world.clock.advance(30_000)
    }
    const texts = listOwn().map(({text}) => text)
    expect(texts.toSorted()).toEqual(['Calm', 'Wind and rain, snow'])
  })

  test('finds the texts of two notes in two notes, even if one starts with the other', async () => {
    const {world, device, owned, path, guest} = await startAsViewer()
    const ids = [1, 2, 3].map(end => `7f0e7cf0-0000-4000-8000-00000000000${end}`)
    const titles = ['Log', 'Plan', 'Emptied']
    for (const [at, id] of ids.entries())
      world.request('PUT', `/notes/${id}`, {title: titles[at], text: 'x', workspaceId: owned.id})
    device.setOnline(true)
    await world.clock.advance(15_000)
    device.setOnline(false)
    await device.data.updateNote({id: ids[0]!, text: 'Wind'})
    await device.data.updateNote({id: ids[1]!, text: 'Wind and rain'})
    const empty = {type: 'doc' as const, content: [{type: 'paragraph'}, {type: 'paragraph'}]}
    await device.data.updateNote({id: ids[2]!, text: '\n', content: empty})
    world.request('DELETE', `${path}/members/${guest.userId}`)
    device.setOnline(true)
    await world.clock.advance(30_000)
    const own = guest.request<Note[]>('GET', '/notes')
    expect(own.map(({text}) => text).toSorted()).toEqual(['Wind', 'Wind and rain'])
  })

  test('finds the event description that he typed offline in a note of his own', async () => {
    const {world, device, owned, path, guest} = await startAsViewer()
    const event = {title: 'Sail', workspaceId: owned.id, date: '2025-03-12', start: '10:00'}
    const {id} = world.request<CalendarEvent>('POST', '/events', event)
    device.setOnline(true)
    await world.clock.advance(15_000)
    device.setOnline(false)
    await device.data.updateEvent({id, description: 'Bring ropes'})
    world.request('PATCH', `${path}/members/${guest.userId}`, {role: 'viewer'})
    device.setOnline(true)
    await world.clock.advance(30_000)
    expect(device.alerts).toEqual([expect.stringMatching(/“Sail”: What you wrote.*new note/)])
    expect(guest.request('GET', '/notes')).toMatchObject([{text: 'Bring ropes', workspaceId: null}])
  })

  test.each([403, 404])(
    'finds only his last text if he is removed during a save: %s',
    async status => {
      const {world, device, owned, path, guest} = await startAsViewer()
      const id = '7f0e7cf0-0000-4000-8000-000000000001'
      world.request('PUT', `/notes/${id}`, {title: 'Log', text: 'Wind', workspaceId: owned.id})
      device.setOnline(true)
      await world.clock.advance(15_000)
      world.control.intercept({method: 'PUT', path: '/notes/*', loses: 'reply'})
      await device.data.updateNote({id, text: 'Wind and rain'})
      await flushPromises()
      device.setOnline(false)
      await device.data.updateNote({id, text: 'Wind, rain and snow'})
      expect(device.outbox).toHaveLength(2)
      world.request('DELETE', `${path}/members/${guest.userId}`)
      world.control.intercept({method: 'PUT', path: `/notes/${id}`, status, times: 9})
      device.setOnline(true)
      await world.clock.advance(30_000)
      const own = guest.request<Note[]>('GET', '/notes').filter(note => note.id !== id)
      expect(own).toMatchObject([{text: 'Wind, rain and snow'}])
      expect(device.alerts).toEqual([
        'Change not saved: “Log”: What you wrote was saved as a new note. Deleted, or you no longer have access.',
      ])
    },
  )

  test('finds the text only once if the app ends as soon as it is saved', async () => {
    const {world, device, owned, path, guest} = await startAsViewer()
    const id = '7f0e7cf0-0000-4000-8000-000000000001'
    world.request('PUT', `/notes/${id}`, {title: 'Log', text: 'Wind', workspaceId: owned.id})
    device.setOnline(true)
    await world.clock.advance(15_000)
    device.setOnline(false)
    await device.data.updateNote({id, text: 'Wind and rain'})
    world.request('PATCH', `${path}/members/${guest.userId}`, {role: 'viewer'})
    let hasEnded = false
    device.storage.setItem = async (key, value) => {
      device.storage.values.set(key, value)
      if (hasEnded || !value.includes('Local copy')) return
      hasEnded = true
      device.kill()
    }
    device.setOnline(true)
    await world.clock.advance(30_000)
    expect(hasEnded).toBe(true)
    await device.start()
    await world.clock.advance(30_000)
    expect(guest.request<Note[]>('GET', '/notes').filter(note => note.id !== id)).toHaveLength(1)
  })

  test('sees an alert for all changes made before he was removed', async () => {
    const {world, device, owned, path, guest} = await startAsViewer()
    await device.data.toggleTaskDone(device.data.tasks[0]!)
    await device.data.createTask({title: 'Sails', workspaceId: owned.id})
    world.request('DELETE', `${path}/members/${guest.userId}`)
    // The list without the task may arrive before the change is sent.
    device.store.core.update(({tasks}) => ({tasks: tasks.filter(({title}) => title === 'Sails')}))
    device.setOnline(true)
    await world.clock.advance(30_000)
    expect(device.outbox).toEqual([])
    expect(device.data.tasks).toMatchObject([{title: 'Sails', workspaceId: null}])
    expect(device.alerts).toEqual([
      expect.stringMatching(/“Paint”: Deleted, or you no longer.*\n“Sails”:.*outside/),
    ])
  })
})
