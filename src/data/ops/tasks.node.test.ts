import {createStoreWorld} from '../../../testing/dataStore'
import {flushPromises} from '../../../testing/virtualClock'
import {dataCopy} from '../copy'
import {getTaskOccurrencesRangePath} from '../recurrence/tasks'
import {
  type Reminder,
  type Task,
  type TaskSeriesSummary,
  TaskStatus,
  type Workspace,
} from '../types'

type World = ReturnType<typeof createStoreWorld>
type Device = ReturnType<World['addDevice']>

/** `answers` are the indexes of the buttons that the user presses in successive alerts. */
async function startDevice(answers: number[] = []) {
  const world = createStoreWorld()
  const device = world.addDevice()
  const alerts: string[] = []
  await device.start({
    showAlert(title, message, buttons) {
      alerts.push([title, message].join(': '))
      if (buttons) buttons[answers.shift() ?? buttons.length - 1]?.onPress?.()
    },
  })
  return {world, device, alerts}
}

const findTask = (device: Device, title: string) =>
  device.data.tasks.find(task => task.title === title)!
const onService = (world: World) => world.request<Task[]>('GET', '/tasks')
const requestsOf = (world: World) =>
  world.control.requests().map(({method, path, body}) => [method, path, JSON.stringify(body)])

describe('a series', () => {
  const recurring = {
    rrule: 'FREQ=DAILY;COUNT=4',
    dtstart: '2025-03-10T18:00:00',
    timezone: 'Europe/Berlin',
  }
  const stretch = {title: 'Stretch', scheduledAt: '2025-03-10T17:00:00.000Z', recurring}
  const dayOf = ({occurrenceAt}: Task) => Number(occurrenceAt!.slice(8, 10))
  const daysOn = (world: World) =>
    world
      .request<Task[]>('GET', getTaskOccurrencesRangePath(world.clock.now()))
      .filter(({title}) => title === 'Stretch')
      .map(dayOf)
  const occurrence = (device: Device, day: number) =>
    device.data.tasks.find(task => task.seriesId && dayOf(task) === day)!
  const daysHere = (device: Device) =>
    device.data.tasks
      .filter(({seriesId}) => seriesId)
      .map(dayOf)
      .sort((one, other) => one - other)

  async function startWithSeries(answers?: number[]) {
    const started = await startDevice(answers)
    const series = (await started.device.data.createTask(stretch)) as TaskSeriesSummary
    await started.world.clock.advance(1000)
    expect(started.device.outbox).toEqual([])
    expect(daysHere(started.device)).toEqual([10, 11, 12, 13])
    return {...started, series}
  }

  test('a single occurrence can be edited and completed', async () => {
    const {world, device} = await startWithSeries()
    await device.data.updateTask({id: occurrence(device, 11).id, title: 'Stretch twice'})
    await device.data.toggleTaskDone(occurrence(device, 12))
    expect(findTask(device, 'Stretch twice')).toMatchObject({isVirtual: false, status: 'upcoming'})
    expect(occurrence(device, 12)).toMatchObject({isVirtual: false, status: 'completed'})
    expect(daysHere(device)).toEqual([10, 11, 12, 13])
    expect(onService(world)).toMatchObject([
      {title: 'Stretch twice', completedAt: null},
      {title: 'Stretch', completedAt: expect.any(String)},
    ])
  })

  test('a screen opened before the series was confirmed still edits the same occurrence', async () => {
    const {world, device} = await startDevice()
    world.control.intercept({method: 'POST', path: '/tasks/series', delayMs: 1000})
    await device.data.createTask(stretch)
    const opened = occurrence(device, 11)
    const renaming = device.data.updateTask({id: opened.id, title: 'Stretch twice'})
    await world.clock.advance(1000)
    await renaming
    await device.data.updateTask({id: opened.id, priority: 'high'})
    expect(onService(world)).toMatchObject([{title: 'Stretch twice', priority: 'high'}])
    expect(JSON.stringify(requestsOf(world))).not.toContain('local-taskSeries')
  })

  test("offline, an occurrence of an unconfirmed series can't be changed", async () => {
    const {world, device} = await startDevice()
    device.setOnline(false)
    await device.data.createTask(stretch)
    await expect(device.data.toggleTaskDone(occurrence(device, 10))).rejects.toThrow(
      dataCopy.socket.noConnection,
    )
    expect(requestsOf(world).filter(([method]) => method === 'PATCH')).toEqual([])
    expect(occurrence(device, 10).completedAt).toBeFalsy()
  })

  test('offline, changing an occurrence fails with an error message', async () => {
    const {device} = await startWithSeries()
    device.setOnline(false)
    await expect(device.data.toggleTaskDone(occurrence(device, 10))).rejects.toThrow(
      dataCopy.socket.noConnection,
    )
    expect(occurrence(device, 10)).toMatchObject({isVirtual: true, status: 'today'})
  })

  test('two simultaneous changes of one occurrence are both applied', async () => {
    const {world, device} = await startWithSeries()
    const opened = occurrence(device, 11)
    const path = '/tasks/series/*/occurrences/*'
    world.control.intercept({method: 'PATCH', path, delayMs: 1000})
    const changes = [
      device.data.updateTask({id: opened.id, title: 'Jump'}),
      device.data.toggleTaskDone(opened),
    ]
    await world.clock.advance(1000)
    await Promise.all(changes)
    expect(onService(world)).toMatchObject([{title: 'Jump', status: 'completed'}])
    expect(occurrence(device, 11)).toMatchObject({title: 'Jump', status: 'completed'})
  })

  test("a retry after a lost response doesn't overwrite the next change", async () => {
    const {world, device} = await startWithSeries()
    const path = '/tasks/series/*/occurrences/*'
    world.control.intercept({method: 'PATCH', path, loses: 'reply', delayMs: 5000})
    const {id} = occurrence(device, 11)
    const changes = ['Jump', 'Run'].map(title => device.data.updateTask({id, title}))
    await world.clock.advance(6000)
    await Promise.all(changes)
    expect(onService(world)).toMatchObject([{title: 'Run'}])
  })

  test('the reminders of an occurrence move with it', async () => {
    const {world, device} = await startWithSeries()
    await device.data.updateTask({
      id: occurrence(device, 11).id,
      scheduledAt: '2025-03-11T09:00:00.000Z',
      reminders: [{kind: 'before', offsetMinutes: 10}],
    })
    expect(onService(world)[0]!.reminders).toMatchObject([{remindAt: '2025-03-11T08:50:00.000Z'}])
  })

  test('several deleted occurrences stay deleted, and an undone one is restored', async () => {
    const {world, device} = await startWithSeries()

    await device.data.deleteTask(occurrence(device, 11).id, {scope: 'occurrence'})
    await device.data.deleteTask(occurrence(device, 12).id, {scope: 'occurrence'})
    await device.data.deleteTask(occurrence(device, 13).id, {scope: 'occurrence'})
    device.store.modules.undo.undoPendingDelete()
    expect(daysHere(device)).toContain(13)
    await world.clock.advance(10_000)
    expect(daysOn(world)).toEqual([10, 13])
  })

  test("an occurrence deleted while its change was in flight doesn't reappear", async () => {
    const {world, device} = await startWithSeries()
    const path = '/tasks/series/*/occurrences/*'
    world.control.intercept({method: 'PATCH', path, delayMs: 7000})
    const changing = device.data.updateTask({id: occurrence(device, 11).id, title: 'Jump'})
    await flushPromises()
    await device.data.deleteTask(occurrence(device, 11).id, {scope: 'occurrence'})
    await world.clock.advance(10_000)
    await changing
    expect(daysHere(device)).toEqual([10, 12, 13])
    expect(onService(world)).toEqual([])
  })

  test('a change of the whole series keeps occurrences deleted', async () => {
    const {world, device, series} = await startWithSeries()
    const opened = occurrence(device, 10)
    await device.data.deleteTask(occurrence(device, 11).id, {scope: 'occurrence'})
    await world.clock.advance(5000)
    await device.data.updateTaskSeries(
      series.id,
      {scheduledAt: '2025-03-10T16:00:00.000Z'},
      opened.recurring!,
    )
    expect(daysOn(world)).toEqual([10, 12, 13])
    const [first] = world.request<Task[]>('GET', getTaskOccurrencesRangePath(world.clock.now()))
    expect(first!.scheduledAt).toBe('2025-03-10T16:00:00.000Z')
  })

  test("a changed series isn't reverted by older lists fetched for another series", async () => {
    const {world, device, series} = await startWithSeries()
    const rule = occurrence(device, 10).recurring!
    // The realtime connection causes further fetches.
    const path = '/tasks/series/occurrences'
    world.control.intercept({method: 'GET', path, delayMs: 5000, times: 2})
    await device.data.createTask({...stretch, title: 'Run'})
    await flushPromises()
    await device.data.updateTaskSeries(series.id, {title: 'Jump'}, rule)
    const titles = () => device.data.tasks.map(({title}) => title).sort()
    const [jumps, runs] = ['Jump', 'Run'].map(title => Array<string>(4).fill(title))
    await world.clock.advance(5000)
    expect(titles()).toEqual([...jumps!, ...runs!])
  })

  test('subtasks of a changed occurrence survive the partly failed fetch after creating another series', async () => {
    const {world, device} = await startWithSeries()
    const {id} = await device.data.updateTask({
      id: occurrence(device, 11).id,
      title: 'Stretch twice',
    })
    await device.data.createSubtask(id, {title: 'Find the mat'})
    await world.clock.advance(1000)
    world.control.intercept({method: 'GET', path: '/tasks', status: 500})
    await device.data.createTask({...stretch, title: 'Run'})
    await world.clock.advance(1000)
    expect(findTask(device, 'Stretch twice').subtasks).toMatchObject([{title: 'Find the mat'}])
  })

  test('can be moved to an unconfirmed workspace, as a whole or a single occurrence', async () => {
    const {world, device, series} = await startWithSeries()
    world.control.intercept({method: 'POST', path: '/workspaces', delayMs: 1000})
    const {id: workspaceId} = await device.data.createWorkspace({name: 'Health'})
    const {id, recurring: rule} = occurrence(device, 11)
    const moving = [
      device.data.updateTask({id, workspaceId}),
      device.data.updateTaskSeries(series.id, {workspaceId}, rule!),
    ]
    await world.clock.advance(1000)
    await Promise.all(moving)
    const [project] = world.request<Workspace[]>('GET', '/workspaces')
    expect(device.data.tasks.map(task => task.workspaceId)).toEqual(Array(4).fill(project!.id))
    expect(JSON.stringify(requestsOf(world))).not.toContain('local-')
  })

  test('a remote series is shown beside an unconfirmed one at the same times', async () => {
    const {world, device} = await startDevice()
    world.control.intercept({method: 'GET', path: '/tasks', delayMs: 5000})
    await device.data.createTask(stretch)
    await flushPromises()
    const {recurring: recurrence, title} = stretch
    world.request('POST', '/tasks/series', {title, recurrence})
    await device.store.modules.refresh.refreshRecurringOccurrences()
    await world.clock.advance(6000)
    expect(daysHere(device)).toEqual([10, 10, 11, 11, 12, 12, 13, 13])
  })

  test('a request without a response is retried', async () => {
    const {world, device, alerts} = await startWithSeries()
    const loseAnswer = (method: string, path: string) =>
      world.control.intercept({method, path, loses: 'reply'})
    loseAnswer('PATCH', '/tasks/series/*/occurrences/*')
    await device.data.updateTask({id: occurrence(device, 11).id, title: 'Jump'})
    expect(onService(world)).toMatchObject([{id: occurrence(device, 11).id, title: 'Jump'}])
    loseAnswer('PATCH', '/tasks/series/*')
    await device.data.deleteTask(occurrence(device, 11).id, {scope: 'occurrence'})
    await world.clock.advance(5000)
    expect(daysOn(world)).toEqual([10, 12, 13])
    loseAnswer('DELETE', '/tasks/series/*')
    await device.data.deleteTask(occurrence(device, 12).id, {scope: 'series'})
    await world.clock.advance(5000)
    expect(daysHere(device)).toEqual([])
    expect(alerts).toEqual([])
  })

  test('an occurrence reported as deleted stays deleted, even if responses are lost', async () => {
    const {world, device, alerts} = await startWithSeries()
    await device.data.updateTask({id: occurrence(device, 11).id, title: 'Jump'})
    world.control.intercept({method: 'DELETE', path: '/tasks/*', loses: 'reply', times: 2})
    await device.data.deleteTask(occurrence(device, 11).id, {scope: 'occurrence'})
    await world.clock.advance(5000)
    expect([daysHere(device), alerts]).toEqual([[10, 12, 13], []])
  })

  test('a change that was applied without a response is shown soon', async () => {
    const {world, device, alerts} = await startWithSeries()
    for (const event of ['sync:event', 'app:snapshot']) {
      world.control.withholdEvents({event, times: 99})
    }
    const loseAnswers = (method: string, path: string) =>
      world.control.intercept({method, path, loses: 'reply', times: 2})
    loseAnswers('PATCH', '/tasks/series/*/occurrences/*')
    const changing = device.data.updateTask({id: occurrence(device, 11).id, title: 'Jump'})
    await expect(changing).rejects.toThrow(dataCopy.socket.noConnection)
    await device.data.deleteTask(occurrence(device, 11).id, {scope: 'occurrence'})
    world.control.intercept({method: 'GET', path: '/tasks', status: 500})
    await world.clock.advance(5000)
    await device.data.refreshAll()
    await flushPromises()
    expect(daysHere(device)).toEqual([10, 12, 13])
    expect(onService(world)).toEqual([])

    loseAnswers('DELETE', '/tasks/series/*')
    await device.data.deleteTask(occurrence(device, 12).id, {scope: 'series'})
    await world.clock.advance(5000)
    expect(alerts).toHaveLength(1)
    expect(daysHere(device)).toEqual([])
  })

  test.each(['here, with lost responses', 'remotely, with a lost message'])(
    'an occurrence with its own record is deleted with its series: deleted %s',
    async where => {
      const {world, device, series} = await startWithSeries()
      await device.data.updateTask({id: occurrence(device, 11).id, title: 'Jump'})
      if (where.startsWith('here')) {
        const path = '/tasks/series/*'
        world.control.intercept({method: 'DELETE', path, loses: 'reply', times: 2})
        await device.data.deleteTask(occurrence(device, 12).id, {scope: 'series'})
        await world.clock.advance(5000)
      } else {
        world.control.withholdEvents({event: 'sync:event', times: 9})
        const {modules} = device.store
        const {ids} = device.store.core
        world.request('DELETE', `/tasks/series/${ids.resolve(series.id)}`)
        modules.snapshots.markConnection()
        modules.snapshots.applyAppSnapshot({tasks: onService(world)})
        await flushPromises()
      }
      expect(device.data.tasks).toEqual([])
    },
  )

  test.each(['occurrence', 'series'] as const)(
    'a deleted %s stays hidden while the service confirms the series and sends lists',
    async scope => {
      const {world, device} = await startDevice()
      world.control.intercept({method: 'POST', path: '/tasks/series', delayMs: 1000})
      await device.data.createTask(stretch)
      await flushPromises()
      await device.data.deleteTask(occurrence(device, 10).id, {scope})
      const left = scope === 'series' ? [] : [11, 12, 13]
      await world.clock.advance(1000)
      expect(daysHere(device)).toEqual(left)
      await device.data.refreshAll()
      expect(daysHere(device)).toEqual(left)
      device.store.modules.undo.undoPendingDelete()
      expect(daysHere(device)).toEqual([10, 11, 12, 13])
    },
  )

  test('an occurrence keeps its new reminders if the response omits them', async () => {
    const {world, device} = await startWithSeries()
    const {id} = await device.data.updateTask({id: occurrence(device, 11).id, title: 'Bend'})
    const remindAt = '2025-03-11T08:00:00.000Z'
    for (const reminders of [[{kind: 'absolute', remindAt}], []] as Reminder[][]) {
      world.control.intercept({method: 'PATCH', path: `/tasks/${id}`, omits: ['reminders']})
      await device.data.updateTask({id, reminders})
      expect(findTask(device, 'Bend').reminders).toHaveLength(reminders.length)
    }
  })

  test('an occurrence whose delete failed is restored, with an alert', async () => {
    const {world, device, alerts} = await startWithSeries()
    world.control.intercept({method: 'PATCH', path: '/tasks/series/*', status: 500})
    await device.data.deleteTask(occurrence(device, 11).id, {scope: 'occurrence'})
    expect(daysHere(device)).toEqual([10, 12, 13])
    await world.clock.advance(5000)
    expect(daysHere(device)).toEqual([10, 11, 12, 13])
    expect(alerts.at(-1)).toContain('(Refused by a test)')
  })

  test('asks before a delete, and can be deleted as a whole or restored', async () => {
    const [cancel, whole] = [2, 1]
    const {world, device} = await startWithSeries([cancel, whole, whole])
    await device.data.deleteTask(occurrence(device, 11).id)
    expect(device.store.core.get().pendingDelete).toBeNull()

    await device.data.deleteTask(occurrence(device, 11).id)
    expect(daysHere(device)).toEqual([])
    device.store.modules.undo.undoPendingDelete()
    expect(daysHere(device)).toEqual([10, 11, 12, 13])

    await device.data.deleteTask(occurrence(device, 11).id)
    await world.clock.advance(5000)
    expect(daysHere(device)).toEqual([])
    expect(daysOn(world)).toEqual([])
  })

  test.each([
    ['kept', 0, [10, 11, 12, 13]],
    ['deleted here', 1, []],
  ])('missing on the service is %s, as the user chooses', async (_choice, button, days) => {
    const {world, device, alerts} = await startWithSeries([button])
    world.control.intercept({method: 'DELETE', path: '/tasks/series/*', status: 404, times: 2})
    await device.data.deleteTask(occurrence(device, 11).id, {scope: 'series'})
    await world.clock.advance(5000)
    expect(daysHere(device)).toEqual(days)
    expect(alerts).toHaveLength(1)
  })

  test('created and deleted offline is never sent', async () => {
    const {world, device} = await startDevice()
    device.setOnline(false)
    // The series depends on an unsent workspace, so it has never been sent.
    const {id} = await device.data.createWorkspace({name: 'Health'})
    await device.data.createTask({...stretch, workspaceId: id})
    await device.data.deleteTask(occurrence(device, 11).id, {scope: 'series'})
    await world.clock.advance(5000)
    expect(device.data.tasks).toEqual([])
    device.setOnline(true)
    await world.clock.advance(15_000)
    expect(world.control.requests({path: '/tasks/series'})).toEqual([])
    expect(device.outbox).toEqual([])
  })
})

test("a workspace created offline with tasks and subtasks is sent in order, with the service's IDs", async () => {
  const {world, device} = await startDevice()
  device.setOnline(false)
  const project = await device.data.createWorkspace({name: 'Boat'})
  const sails = (await device.data.createTask({title: 'Sails', workspaceId: project.id})) as Task
  const sew = await device.data.createSubtask(sails.id, {title: 'Sew'})
  await device.data.createSubtask(sew.id, {title: 'Buy thread'})
  expect(findTask(device, 'Sails').subtasks).toMatchObject([
    {title: 'Sew', workspaceId: project.id, subtasks: [{title: 'Buy thread'}]},
  ])

  device.setOnline(true)
  await world.clock.advance(30_000)
  const [workspace] = world.request<Workspace[]>('GET', '/workspaces')
  const inProject = {workspaceId: workspace!.id}
  expect(onService(world)).toMatchObject([
    {title: 'Sails', ...inProject},
    {title: 'Sew', parentId: sails.id, ...inProject},
    {title: 'Buy thread', parentId: sew.id, ...inProject},
  ])
  expect(device.outbox).toEqual([])
  expect(JSON.stringify(requestsOf(world))).not.toContain('local-')
})

test.each([
  ['at a time', '2025-03-14T09:00:00.000Z', true, '2025-03-14T08:45:00.000Z'],
  [
    'without a time, where they keep theirs',
    '2025-03-14T10:00:00.000Z',
    false,
    '2025-03-14T16:45:00.000Z',
  ],
])(
  '"before" reminders move with their task to another day %s',
  async (_situation, scheduledAt, scheduledHasTime, remindAt) => {
    const {world, device} = await startDevice()
    const {id} = (await device.data.createTask({
      title: 'Run',
      scheduledAt: '2025-03-11T17:00:00.000Z',
      scheduledHasTime: true,
      reminders: [
        {
          kind: 'before',
          offsetMinutes: 15,
          remindAt: '2025-03-11T16:45:00.000Z',
          // From before the last move of the task.
          date: '2025-03-09T17:00:00.000Z',
        },
      ],
    })) as Task
    await world.clock.advance(1000)
    await device.data.updateTask({id, scheduledAt, scheduledHasTime})
    expect(device.data.tasks).toMatchObject([{scheduledAt, reminders: [{remindAt}]}])
    await world.clock.advance(1000)
    expect(onService(world)).toMatchObject([{scheduledAt, reminders: [{remindAt}]}])
  },
)

test("a queued completion isn't reverted by a fetched list", async () => {
  const {world, device} = await startDevice()
  await device.data.createTask({title: 'Milk', scheduledAt: '2025-03-10T12:00:00.000Z'})
  for (const status of ['completed', 'today']) {
    await world.clock.advance(15_000)
    world.control.intercept({method: 'PATCH', path: '/tasks/*', status: 500, times: 2})
    await device.data.toggleTaskDone(findTask(device, 'Milk'))
    await flushPromises()
    await device.data.refreshAll()
    expect(findTask(device, 'Milk')).toMatchObject({status, sync: {status: 'failed'}})
  }
})

test('a task created or moved offline gets the status of its day at once', async () => {
  const {device} = await startDevice()
  await device.data.createTask({title: 'Milk', scheduledAt: '2025-03-10T12:00:00.000Z'})
  await flushPromises()
  expect(findTask(device, 'Milk').status).toBe('today')
  device.setOnline(false)
  const {id} = findTask(device, 'Milk')
  await device.data.updateTask({id, scheduledAt: '2025-03-10T23:00:00.000Z'})
  expect(findTask(device, 'Milk').status).toBe('upcoming')
  device.kill()
  await device.start()
  expect(findTask(device, 'Milk').status).toBe('upcoming')
  await device.data.updateTask({id, scheduledAt: null})
  expect(findTask(device, 'Milk').status).toBe('inbox')

  const tomorrow = {status: TaskStatus.Today, scheduledAt: '2025-03-11T12:00:00.000Z'}
  await device.data.createTask({title: 'Bread', ...tomorrow})
  expect(findTask(device, 'Bread').status).toBe('upcoming')
})

test('an unconfirmed task keeps all its fields when a list is fetched', async () => {
  const {world, device} = await startDevice()
  await device.data.createWorkspace({name: 'Boat'})
  await flushPromises()
  const {id: workspaceId} = device.data.workspaces[0]!
  world.control.intercept({method: 'PUT', path: '/tasks/*', status: 500, times: 2})
  await device.data.createTask({title: 'Sails', status: TaskStatus.Today, workspaceId})
  await flushPromises()
  const before = findTask(device, 'Sails')
  await device.data.refreshAll()
  expect(findTask(device, 'Sails')).toEqual(before)
})

test('a subtask is sent after its parent, which is sent after its workspace', async () => {
  const {world, device} = await startDevice()
  device.setOnline(false)
  const sails = (await device.data.createTask({title: 'Sails'})) as Task
  await device.data.createSubtask(sails.id, {title: 'Sew'})
  const {id: workspaceId} = await device.data.createWorkspace({name: 'Boat'})
  await flushPromises()
  await device.data.updateTask({id: sails.id, workspaceId})
  device.setOnline(true)
  await world.clock.advance(45_000)
  expect(onService(world)).toMatchObject([{title: 'Sails'}, {title: 'Sew', parentId: sails.id}])
})

test('unconfirmed subtasks move with their parent to another workspace', async () => {
  const {world, device} = await startDevice()
  const {id: boat} = await device.data.createWorkspace({name: 'Boat'})
  const {id: house} = await device.data.createWorkspace({name: 'House'})
  await world.clock.advance(1000)
  const known = (await device.data.createTask({title: 'Wood', workspaceId: boat})) as Task
  await device.data.createSubtask(known.id, {title: 'Saw'})
  await world.clock.advance(1000)

  device.setOnline(false)
  // After a failed attempt, changes queued later can still be merged.
  await device.data.createTask({title: 'Call Ann'})
  await world.clock.advance(1000)
  const sails = (await device.data.createTask({title: 'Sails', workspaceId: boat})) as Task
  const sew = await device.data.createSubtask(sails.id, {title: 'Sew'})
  await device.data.createSubtask(sew.id, {title: 'Buy thread'})
  await device.data.createSubtask(findTask(device, 'Wood').subtasks![0]!.id, {title: 'Measure'})
  await world.clock.advance(1000)
  for (const {id} of [sails, known]) await device.data.updateTask({id, workspaceId: house})
  await device.data.createSubtask(findTask(device, 'Wood').subtasks![0]!.id, {title: 'Cut'})
  device.setOnline(true)
  await world.clock.advance(30_000)

  const inHouse = device.data.workspaces.find(({name}) => name === 'House')!.id
  const titles = onService(world)
    .filter(({workspaceId}) => workspaceId === inHouse)
    .map(({title}) => title)
  expect(titles.sort()).toEqual(['Buy thread', 'Cut', 'Measure', 'Sails', 'Saw', 'Sew', 'Wood'])
})

describe('a deleted task', () => {
  test('is deleted with a subtask whose create was in flight', async () => {
    const {world, device} = await startDevice()
    const sails = (await device.data.createTask({title: 'Sails'})) as Task
    await flushPromises()
    world.control.intercept({method: 'PUT', path: '/tasks/*', delayMs: 1000})
    world.control.withholdEvents({event: 'sync:event', times: 9})
    await device.data.createSubtask(sails.id, {title: 'Sew'})
    await flushPromises()
    await device.data.deleteTask(sails.id)
    await world.clock.advance(1000)
    expect(device.data.tasks).toEqual([])
  })

  test('is restored at its position with its subtasks', async () => {
    const {world, device} = await startDevice()
    for (const title of ['Milk', 'Bread', 'Salt']) {
      await device.data.createTask({title, scheduledAt: '2025-03-10T12:00:00.000Z'})
    }
    const {id} = findTask(device, 'Bread')
    const flour = await device.data.createSubtask(id, {title: 'Flour'})
    await device.data.createSubtask(id, {title: 'Yeast'})
    await device.data.deleteTask(id)
    expect(device.data.tasks.map(({title}) => title)).toEqual(['Milk', 'Salt'])
    // All changes queued before the delete are sent meanwhile.
    const {flush, undo} = device.store.modules
    await flush.whenFlushed()
    await flush.flushOutbox()
    expect(device.outbox).toEqual([])
    undo.undoPendingDelete()
    expect(device.data.tasks.map(({title}) => title)).toEqual(['Milk', 'Bread', 'Salt'])
    expect(findTask(device, 'Bread')).toMatchObject({
      sync: {status: 'synced'},
      subtasks: [{title: 'Flour', sync: {status: 'synced'}}, {title: 'Yeast'}],
    })

    await device.data.deleteTask(flour.id)
    expect(findTask(device, 'Bread').subtasks).toHaveLength(1)
    device.store.modules.undo.undoPendingDelete()
    const {subtasks} = findTask(device, 'Bread')
    expect(subtasks!.map(({title}) => title)).toEqual(['Yeast', 'Flour'])
    await world.clock.advance(30_000)
    expect(onService(world)).toHaveLength(5)
  })

  test('is deleted on the service after the undo period, or at once with the next delete', async () => {
    const {world, device} = await startDevice()
    const milk = (await device.data.createTask({title: 'Milk'})) as Task
    const bread = (await device.data.createTask({title: 'Bread'})) as Task
    await world.clock.advance(1000)
    await device.data.deleteTask(milk.id)
    await device.data.deleteTask(bread.id)
    await flushPromises()
    expect(onService(world).map(({title}) => title)).toEqual(['Bread'])
    await world.clock.advance(5000)
    expect(onService(world)).toEqual([])
  })
})

describe('the assignee of a task', () => {
  const anna = {assigneeId: 'anna', assignee: {id: 'anna', name: 'Anna'}}
  const agent = {assigneeAgentId: 'agent', assigneeAgent: null}
  const nobody = {assigneeId: null, assignee: null}
  test.each([
    ['a person for nobody', {}, anna, anna, {assigneeId: 'anna'}],
    ['the same person again', anna, anna, anna, {}],
    ['nobody for a person', anna, nobody, nobody, {assigneeId: null}],
    ['an agent for nobody', {}, agent, agent, {}],
    ['an agent for a person', anna, agent, anna, {}],
    ['a person for an agent', agent, anna, {...anna, assigneeAgentId: null}, {assigneeId: 'anna'}],
    ['nobody for an agent', agent, nobody, {assigneeAgentId: null}, {assigneeId: null}],
  ])('%s', async (_change, before, change, after, sent) => {
    const {device} = await startDevice()
    device.setOnline(false)
    const {core} = device.store
    core.update({tasks: [{id: 't', title: 'Sails', ...before}]})
    await device.data.updateTask({id: 't', ...change})
    expect(device.data.tasks[0]).toMatchObject(after)
    expect(device.outbox[0]!.payload).toEqual(sent)
  })

  test('an agent requires AI consent', async () => {
    const {device} = await startDevice()
    const creating = device.data.createTask({title: 'Sails', assigneeAgentId: 'agent'})
    await expect(creating).rejects.toThrow(dataCopy.aiConsentRequired)
    expect(device.data.tasks).toEqual([])

    const {core} = device.store
    core.setSession({...core.session(), requestAiConsent: async () => true})
    device.setOnline(false)
    await device.data.createTask({title: 'Sails', assigneeAgentId: ' agent ', ...anna})
    expect(device.data.tasks[0]).toMatchObject({assigneeAgentId: 'agent', assigneeId: null})
    expect(device.outbox).toMatchObject([
      {agentIdAfterCreate: 'agent', payload: {assigneeId: null}},
    ])
  })
})

test('invalid operations are rejected before anything changes', async () => {
  const {device} = await startDevice()
  const {core} = device.store
  const shared: Workspace = {
    id: 'w',
    name: 'Boat',
    members: [{userId: core.userId!, role: 'viewer'}],
  }
  const tasks: Task[] = [
    {id: 't', title: 'Sails', workspaceId: 'w'},
    {id: 'virtual', title: 'Stretch', isVirtual: true},
  ]
  core.update({workspaces: [shared], tasks})
  const {data} = device
  const {auth, errors} = dataCopy
  await expect(data.createTask({title: 'Oars', workspaceId: 'w'})).rejects.toThrow(auth.viewOnly)
  await expect(data.createSubtask('t', {title: 'Sew'})).rejects.toThrow(auth.viewOnly)
  await expect(data.updateTask({id: 't', title: 'Sail'})).rejects.toThrow(auth.viewOnly)
  await expect(data.deleteTask('t')).rejects.toThrow(auth.viewOnly)
  await expect(data.createSubtask('virtual', {title: 'Sew'})).rejects.toThrow(
    errors.subtaskOnVirtual,
  )
  await expect(data.updateTask({id: 'virtual', title: 'Sew'})).rejects.toThrow(
    errors.taskOccurrenceMissing,
  )
  await expect(data.updateTask({id: 'unknown', title: 'Sew'})).rejects.toThrow(
    errors.taskNotOnDevice,
  )

  core.setSession({...core.session(), isAuthenticated: false})
  await expect(data.createSubtask('t', {title: ' '})).rejects.toThrow(errors.subtaskTitleRequired)
  await expect(data.updateTask({id: 't', title: 'Sail'})).rejects.toThrow(auth.signInToEdit)
  expect(device.outbox).toEqual([])
})
