import {createStoreWorld} from '../../../testing/dataStore'
import {flushPromises} from '../../../testing/virtualClock'
import {agentErrorCopy} from './copy'
import {normalizeTaskRun} from './taskRunsApi'
import {dataCopy} from '../copy'
import type {AiAgent, Task} from '../types'
import {mergeAgentRunIntoTask} from './taskRunOperations'
import type {TaskRun} from '../model/aiTypes'

const run = (fields: object = {}): TaskRun =>
  normalizeTaskRun({id: 'r1', taskId: 't1', status: 'WORKING', sequence: 7, ...fields})!
const summary = {
  id: 'r1',
  status: 'WORKING',
  sequence: 7,
  publicMessage: null,
  requiresInput: false,
  cancelRequested: false,
  inputRequestId: null,
}
const task: Task = {
  id: 't1',
  title: 'Report',
  currentTaskRunId: 'r1',
  agentRunId: 'r1',
  agentRun: summary,
}

test.each<[string, Partial<Task>, TaskRun, boolean, Partial<Task> | null]>([
  ['the same state', {}, run(), false, null],
  ['a run of another task', {}, run({taskId: 't2', sequence: 9}), false, null],
  ["a run that isn't the current one", {}, run({id: 'r2', sequence: 9}), false, null],
  ['an older state', {}, run({sequence: 6, status: 'FAILED'}), false, null],
  ['a repeated state over the socket', {}, run({status: 'REVIEWING'}), true, null],
  [
    'the same sequence from a request',
    {},
    run({status: 'REVIEWING'}),
    false,
    {agentRun: {...summary, status: 'REVIEWING'}},
  ],
  [
    'the end, with its result',
    {},
    run({sequence: 8, status: 'completed', noteId: 'n1'}),
    true,
    {
      currentTaskRunId: null,
      noteId: 'n1',
      agentRun: {...summary, status: 'COMPLETED', sequence: 8},
    },
  ],
  [
    'the first run',
    {currentTaskRunId: null, agentRunId: null, agentRun: null},
    run(),
    true,
    {currentTaskRunId: 'r1', agentRunId: 'r1', agentRun: summary},
  ],
])('a task after %s', (_situation, fields, arrived, requireNewerSequence, change) => {
  const before = {...task, ...fields}
  const after = mergeAgentRunIntoTask(before, arrived, {requireNewerSequence})
  if (change) expect(after).toEqual({...before, ...change})
  else expect(after).toBe(before)
})

const input = {name: 'Writer', instructions: 'Write', avatar: 'tandeo-agent-avatar-01'}

/** A device with AI consent. */
async function start(options = {}) {
  const world = createStoreWorld(options)
  world.request('PATCH', '/users/me', {aiProcessingEnabled: true})
  const device = world.addDevice()
  const session = {...device.facts, hasAiConsent: true, requestAiConsent: async () => true}
  await device.start({session})
  return {world, device, session, core: device.store.core}
}

test('no request is sent for runs whose task contains their final state', async () => {
  const {world, device, session} = await start()
  const agent = await device.data.createAiAgent(input)
  const {id} = (await device.data.createTask({title: 'Report'})) as Task
  await world.clock.advance(1000)
  const {run} = await device.data.assignTaskAgent(id, agent.id)
  const over: Partial<Task> = {
    agentRun: {...run!, requiresInput: false, status: 'COMPLETED'},
    currentTaskRunId: null,
  }
  device.store.core.update(({tasks}) => ({tasks: tasks.map(task => ({...task, ...over}))}))
  await device.store.modules.cache.save()
  device.kill()
  device.setOnline(false)
  const asked: string[] = []
  const apiFetch: typeof session.apiFetch = (path, options) => {
    asked.push(path)
    return session.apiFetch(path, options)
  }
  await device.start({session: {...session, apiFetch}})
  expect(device.data.tasks).toMatchObject([over])
  expect(asked.filter(path => path.includes(run!.id))).toEqual([])
})

test('queued edits are sent before an agent starts', async () => {
  const {world, device} = await start()
  const agent = await device.data.createAiAgent(input)
  const {id} = (await device.data.createTask({title: 'Report'})) as Task
  await world.clock.advance(1000)
  world.control.forgetRequests()
  world.control.intercept({method: 'PATCH', path: `/tasks/${id}`, delayMs: 1000})
  await device.data.updateTask({id, title: 'Report on the boat'})
  const assigning = device.data.assignTaskAgent(id, agent.id)
  await world.clock.advance(2000)
  await assigning
  const writes = world.control.requests().filter(({method}) => method !== 'GET')
  expect(writes[0]!.body).toMatchObject({title: 'Report on the boat'})
  expect(writes.length).toBeGreaterThan(1)
})

test('an agent can be assigned to an occurrence with its own record', async () => {
  const {world, device} = await start()
  const agent = await device.data.createAiAgent(input)
  const recurring = {
    rrule: 'FREQ=DAILY',
    dtstart: '2025-03-10T18:00:00',
    timezone: 'Europe/Berlin',
    exDates: [],
  }
  const fields = {title: 'Report', scheduledAt: '2025-03-10T17:00:00.000Z', scheduledHasTime: true}
  await device.data.createTask({...fields, recurring})
  await world.clock.advance(3000)
  const {id, title} = device.data.tasks.find(({isVirtual}) => isVirtual)!
  const own = await device.data.updateTask({id, title})
  const {task} = await device.data.assignTaskAgent(own.id, agent.id)
  expect(task).toMatchObject({id: own.id, assigneeAgentId: agent.id})
})

test("an agent's question, its answer and the resulting note are visible on the task", async () => {
  const {world, device} = await start()
  const agent = await device.data.createAiAgent(input)
  const {id: workspaceId} = world.request<{id: string}>('POST', '/workspaces', {name: 'Boat'})
  await flushPromises()
  device.setOnline(false)
  const {id} = (await device.data.createTask({title: 'Report', workspaceId})) as Task
  await flushPromises()
  await expect(device.data.assignTaskAgent(id, agent.id)).rejects.toThrow(
    dataCopy.socket.noConnection,
  )
  device.setOnline(true)

  const {run: started} = await device.data.assignTaskAgent(id, agent.id)
  expect(device.data.tasks).toMatchObject([
    {assigneeAgentId: agent.id, currentTaskRunId: started!.id, agentRun: {status: 'QUEUED'}},
  ])
  expect(await device.data.loadAiAgents(workspaceId)).toMatchObject([{id: agent.id}])
  const pass = async (ms: number) => {
    await world.clock.advance(ms)
    world.service.tick()
    await flushPromises()
  }
  await pass(6000)
  const asking = device.data.taskRunsById[started!.id]!
  expect(asking).toMatchObject({status: 'NEEDS_INPUT', requiresInput: true})

  const answer = {
    inputRequestId: asking.inputRequestId!,
    answers: [],
    freeResponse: 'Short',
    skippedQuestionIds: [],
  }
  world.control.withholdEvents({event: 'TASK_RUN_UPDATED'})
  world.control.intercept({path: '/task-runs/*/input', loses: 'reply'})
  await device.data.submitTaskRunInput(asking.id, answer)
  expect(world.control.requests({path: '/task-runs/*/input'})).toHaveLength(1)
  expect(device.data.taskRunsById[asking.id]).toMatchObject({
    status: 'WORKING',
    acknowledgedInputRequestId: asking.inputRequestId,
  })
  world.control.forgetRequests()
  await pass(60_000)
  const [done] = device.data.tasks
  expect(done).toMatchObject({currentTaskRunId: null, agentRun: {status: 'COMPLETED'}})
  expect(device.data.notes.map(note => note.id)).toContain(done!.noteId)
  expect(world.control.requests({path: `/tasks/${id}`})).toHaveLength(1)
})

test('a run is requested only once for several callers', async () => {
  const {world, device, core} = await start()
  world.control.intercept({
    path: '/task-runs/r1',
    times: 9,
    status: 200,
    body: {id: 'r1', status: 'WORKING', sequence: 3},
  })
  core.update({
    tasks: [
      {...task, agentRun: null},
      {id: 't2', title: 'Gone', agentRunId: 'r2'},
    ],
  })
  const [first, second] = await Promise.all([
    device.data.hydrateTaskRun('r1', 't1'),
    device.data.hydrateTaskRun(' r1 ', 't1'),
  ])
  expect(second).toBe(first)
  expect(device.data.tasks[0]!.agentRun).toMatchObject({sequence: 3})
  core.update({tasks: [...core.get().tasks, {id: 't3', title: 'New'}]})
  await flushPromises()
  const read = (path: string) => world.control.requests({path}).length
  // The missing run is requested a second time.
  expect([read('/task-runs/r1'), read('/task-runs/r2')]).toEqual([1, 2])
  expect(await device.data.hydrateTaskRun(' ')).toBeNull()

  device.setAppState('active')
  await flushPromises()
  expect([read('/task-runs/r1'), read('/task-runs/r2')]).toEqual([2, 2])
})

test("an answer that didn't arrive before the run was cancelled is reported as failed", async () => {
  const {world, device} = await start()
  const agent = await device.data.createAiAgent(input)
  const {id} = (await device.data.createTask({title: 'Report'})) as Task
  await flushPromises()
  const {run: started} = await device.data.assignTaskAgent(id, agent.id)
  await world.clock.advance(6000)
  world.service.tick()
  await flushPromises()
  const {inputRequestId} = device.data.taskRunsById[started!.id]!
  const answer = {answers: [], freeResponse: 'Short', skippedQuestionIds: []}
  world.request('POST', `/task-runs/${started!.id}/cancel`)
  world.control.intercept({path: '/task-runs/*/input', loses: 'request'})
  await expect(
    device.data.submitTaskRunInput(started!.id, {...answer, inputRequestId: inputRequestId!}),
  ).rejects.toThrow()
})

test('a cancelled run is removed from its task', async () => {
  const {device} = await start()
  const agent = await device.data.createAiAgent(input)
  const {id} = (await device.data.createTask({title: 'Report'})) as Task
  await flushPromises()
  const {run: started} = await device.data.assignTaskAgent(id, agent.id)
  await device.data.cancelTaskRun(started!.id)
  await flushPromises()
  expect(device.data.tasks).toMatchObject([
    {currentTaskRunId: null, agentRun: {status: 'CANCELLED'}},
  ])
})

test('agents and runs requested before hydration are loaded', async () => {
  const {world, device} = await start()
  await device.data.createAiAgent(input)
  device.kill()
  world.control.intercept({
    path: '/task-runs/r1',
    times: 9,
    status: 200,
    body: {id: 'r1', taskId: 't1', status: 'WORKING', sequence: 3},
  })
  await device.start({}, store => {
    const data = store.get()
    void data.loadAccountAiAgents()
    void data.loadAiAgents('w1').catch(() => {})
    void data.hydrateTaskRun('r1')
  })
  await flushPromises()
  expect(device.data.aiAgents).toHaveLength(1)
  expect(device.data.taskRunsById.r1).toMatchObject({sequence: 3})
})

test('an agent created while the list is loading stays in it', async () => {
  const {world, device} = await start()
  world.control.intercept({method: 'GET', path: '/ai-agents', delayMs: 1000})
  const reading = device.data.loadAccountAiAgents()
  await flushPromises()
  await device.data.createAiAgent(input)
  await world.clock.advance(2000)
  expect(await reading).toHaveLength(1)
  expect(device.data.aiAgents).toHaveLength(1)
})

test('a forced reload ignores the response to an earlier request', async () => {
  const {world, device} = await start()
  const {id} = await device.data.createAiAgent(input)
  world.control.intercept({method: 'GET', path: '/ai-agents', delayMs: 1000, times: 1})
  void device.data.loadAccountAiAgents()
  await flushPromises()
  world.request('PATCH', `/ai-agents/${id}`, {instructions: 'Written elsewhere'})
  const reading = device.data.loadAccountAiAgents({force: true})
  await world.clock.advance(2000)
  expect(await reading).toMatchObject([{instructions: 'Written elsewhere'}])
})

test('a retry after a lost response creates no second agent, but a new request does', async () => {
  const {world, device} = await start()
  const made = () => world.request<AiAgent[]>('GET', '/ai-agents')
  world.control.intercept({method: 'POST', path: '/ai-agents', loses: 'reply', times: 2})
  await expect(device.data.createAiAgent(input)).rejects.toThrow()
  await expect(device.data.createAiAgent(input)).rejects.toThrow()
  const {id} = await device.data.createAiAgent(input)
  expect(made().map(agent => agent.id)).toEqual([id])
  await device.data.createAiAgent(input)
  expect(made()).toHaveLength(2)
})

test('an agent whose reply was lost is created once by a service without idempotency keys', async () => {
  const {world, device} = await start({hasOtherReplies: true})
  await device.data.createAiAgent(input)
  await device.data.loadAccountAiAgents()
  world.control.intercept({method: 'POST', path: '/ai-agents', loses: 'reply'})
  world.control.intercept({method: 'GET', path: '/ai-agents', loses: 'request'})
  await expect(device.data.createAiAgent(input)).rejects.toThrow()
  await device.data.loadAccountAiAgents()
  const {id} = await device.data.createAiAgent(input)
  const agents = world.request<AiAgent[]>('GET', '/ai-agents')
  expect(agents).toHaveLength(2)
  expect(device.data.aiAgents.map(agent => agent.id).toSorted()).toEqual(
    agents.map(agent => agent.id).toSorted(),
  )
  expect(agents.map(agent => agent.id)).toContain(id)
})

test('a lost response starts only one run', async () => {
  const {world, device} = await start()
  const agent = await device.data.createAiAgent(input)
  const {id} = (await device.data.createTask({title: 'Report'})) as Task
  await world.clock.advance(1000)
  world.control.forgetRequests()
  world.control.intercept({method: 'PATCH', path: '/tasks/*', loses: 'reply'})
  const {run} = await device.data.assignTaskAgent(id, agent.id)
  expect(run).toMatchObject({taskId: device.data.tasks[0]!.id})
  expect(world.control.requests({method: 'PATCH', path: '/tasks/*'})).toHaveLength(1)
})

test('a lost response starts only one run for a new task, even when the outbox retries it', async () => {
  const {world, device} = await start()
  const agent = await device.data.createAiAgent(input)
  // The check after the lost response and the second attempt fail, too.
  world.control.intercept({method: 'PATCH', path: '/tasks/*', loses: 'reply'})
  world.control.intercept({method: 'GET', path: '/tasks/*', loses: 'request'})
  await device.data.createTask({title: 'Report', assigneeAgentId: agent.id} as Partial<Task>)
  await world.clock.advance(30_000)
  expect(device.outbox).toEqual([])
  expect(device.data.tasks).toMatchObject([{assigneeAgentId: agent.id}])
  expect(world.control.requests({method: 'PATCH', path: '/tasks/*'})).toHaveLength(1)
})

test('agents are loaded once, and can be duplicated, updated and deleted', async () => {
  const {world, device} = await start()
  const names = () => device.data.aiAgents.map(({name}: AiAgent) => name)
  await device.data.createAiAgent(input)
  await device.data.loadAccountAiAgents()
  world.control.forgetRequests()
  const [writer] = await device.data.loadAccountAiAgents()
  expect(world.control.requests()).toEqual([])
  await device.data.duplicateAiAgent(writer!.id)
  expect(names()).toEqual(['Writer — копия', 'Writer'])
  await device.data.updateAiAgent(writer!.id, {...input, name: 'Editor'})
  expect(names()).toEqual(['Writer — копия', 'Editor'])
  world.control.intercept({method: 'DELETE', path: '/ai-agents/*', loses: 'reply'})
  await device.data.deleteAiAgent(writer!.id)
  expect(names()).toEqual(['Writer — копия'])
  world.control.intercept({path: '/ai-agents/*', status: 200, body: {}})
  await expect(device.data.duplicateAiAgent('unknown')).rejects.toThrow(agentErrorCopy.notFound)
})

test("loading a single agent doesn't mark the list as loaded", async () => {
  const {world, device} = await start()
  const {id} = await device.data.createAiAgent(input)
  await device.data.createAiAgent(input)
  const {id: workspaceId} = world.request<{id: string}>('POST', '/workspaces', {name: 'Boat'})
  world.request('POST', `/ai-agents/${id}/workspaces/${workspaceId}`)
  device.kill()
  const session = {...device.facts, hasAiConsent: true, requestAiConsent: async () => true}
  await device.start({session})
  const other = world.request<AiAgent[]>('GET', '/ai-agents').find(agent => agent.id !== id)!
  await device.data.loadAiAgent(other.id)
  const task = (await device.data.createTask({title: 'Report', workspaceId})) as Task
  await device.data.assignTaskAgent(task.id, other.id)
  expect(device.data.aiAgentsByWorkspace[workspaceId]).toHaveLength(1)
  expect(await device.data.loadAccountAiAgents()).toHaveLength(2)
  expect(await device.data.loadAiAgents(workspaceId)).toHaveLength(2)
})

test('no request is sent to an agent without a session or AI consent', async () => {
  const {world, device, session, core} = await start()
  world.control.forgetRequests()
  core.setSession({...session, requestAiConsent: async () => false})
  for (const refused of [
    device.data.createAiAgent(input),
    device.data.duplicateAiAgent('a1'),
    device.data.assignTaskAgent('t1', 'a1'),
  ]) {
    await expect(refused).rejects.toThrow(dataCopy.aiConsentRequired)
  }
  core.setSession({...session, isAuthenticated: false})
  await expect(device.data.cancelTaskRun('r1')).rejects.toThrow(dataCopy.auth.signInToEdit)
  expect(world.control.requests()).toEqual([])
})
