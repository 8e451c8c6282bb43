import {createStoreWorld} from '../../../testing/dataStore'
import {flushPromises} from '../../../testing/virtualClock'
import {dataCopy} from '../copy'
import type {Task} from '../types'
import type {RealtimeClient} from '../store/realtimeClient'
import {getRealtimeDiagnostics, updateRealtimeDiagnostic} from './realtimeDiagnostics'
import {getRealtimeSocketUrl} from './socketUrl'

const PUBLIC = 'https://api.tandeo.example'

test.each([
  ['none is given', PUBLIC, [], `${PUBLIC}/ws`],
  ['only blank ones are given', `${PUBLIC}//`, [undefined, '', ' '], `${PUBLIC}/ws`],
  ['both are public', PUBLIC, ['', ' https://live.example/ws/ '], 'https://live.example/ws'],
  ['both are local', 'http://localhost:4010', ['http://127.0.0.1:1/ws'], 'http://127.0.0.1:1/ws'],
  ['only the candidate is local', PUBLIC, ['http://localhost/ws'], `${PUBLIC}/ws`],
  [
    'only the service is local',
    'http://0.0.0.0:1',
    ['https://live.example'],
    'http://0.0.0.0:1/ws',
  ],
  ['it is an invalid URL', PUBLIC, ['live'], `${PUBLIC}/ws`],
])('the URL of the connection when %s', (_situation, apiUrl, candidates, url) => {
  expect(getRealtimeSocketUrl(apiUrl, candidates)).toBe(url)
})

/** A fake socket controlled by the test. */
function createFakeSocket() {
  const handlers = new Map<string, ((...args: unknown[]) => void)[]>()
  const sent: unknown[][] = []
  const socket = {
    connected: false as boolean,
    active: true as boolean,
    connect: () => {},
    disconnect: () => void (socket.connected = false),
    on: (event: string, handler: (...args: unknown[]) => void) =>
      void handlers.set(event, [...(handlers.get(event) ?? []), handler]),
    off: (event: string, handler?: unknown) =>
      void handlers.set(
        event,
        (handlers.get(event) ?? []).filter(other => other !== handler),
      ),
    removeAllListeners: () => handlers.clear(),
    emit: (...message: unknown[]) => void sent.push(message),
  } satisfies RealtimeClient
  const tell = (event: string, payload?: unknown) => {
    socket.connected = event === 'connect' || (socket.connected && event !== 'disconnect')
    for (const handler of handlers.get(event) ?? []) handler(payload)
  }
  return {socket, sent, tell}
}

async function startWithFake() {
  const world = createStoreWorld()
  const device = world.addDevice()
  const opened: ReturnType<typeof createFakeSocket>[] = []
  await device.start({
    openSocket() {
      opened.push(createFakeSocket())
      return opened.at(-1)!.socket
    },
  })
  return {world, device, opened, current: () => opened.at(-1)!}
}

test('returning to the foreground fetches only the missed changes', async () => {
  const world = createStoreWorld()
  const phone = world.addDevice()
  await phone.start()
  await phone.data.createTask({title: 'Milk'})
  await world.clock.advance(1000)
  phone.setAppState('background')
  world.request('PUT', '/tasks/7f0e7cf0-0000-4000-8000-000000000001', {title: 'Bread'})
  await world.clock.advance(60_000)
  expect(phone.data.tasks.map(({title}) => title)).toEqual(['Milk'])

  world.control.forgetRequests()
  phone.setAppState('active')
  await flushPromises()
  expect(phone.data.tasks.map(({title}) => title)).toEqual(['Milk', 'Bread'])
  expect(world.control.requests({path: '/tasks'})).toEqual([])
})

test('each connection joins with the last cursor, and subscribes to AI events only with consent', async () => {
  const {device, opened, current} = await startWithFake()
  current().tell('connect')
  expect(current().sent).toEqual([['app:join', {}]])
  device.setAppState('active')
  current().tell('sync:changes', {changes: [], cursor: 'c1'})
  device.setAppState('active')
  current().tell('connect')
  expect(current().sent.slice(1)).toEqual([
    ['sync:getChanges', {cursor: 'c1'}],
    ['app:join', {cursor: 'c1'}],
  ])

  device.store.core.setSession({...device.facts, hasAiConsent: true})
  await flushPromises()
  expect(opened).toHaveLength(2)
  current().tell('connect')
  expect(current().sent).toEqual([
    ['app:join', {cursor: 'c1'}],
    ['ai:subscribe', {}],
  ])
  device.data.joinWorkspace('w1')
  device.data.joinWorkspace('')
  expect(current().sent.slice(2)).toEqual([['workspace:join', {workspaceId: 'w1', cursor: 'c1'}]])
})

test('a locked app has no connection, and events of the old one are ignored', async () => {
  const {device, opened, current} = await startWithFake()
  const old = opened[0]!
  old.socket.removeAllListeners = () => {}
  old.tell('connect')
  device.store.core.setSession({...device.facts, isAuthenticated: false, isBootstrapping: true})
  await flushPromises()
  expect(old.socket.connected).toBe(false)
  expect(getRealtimeDiagnostics().sync).toMatchObject({status: 'idle', url: null})
  old.tell('sync:event', {entityType: 'task', entityId: 't1', payload: {title: 'Late'}})
  expect(device.data.tasks).toEqual([])

  device.store.core.setSession(device.facts)
  await flushPromises()
  expect(opened).toHaveLength(2)
  expect(current()).not.toBe(old)
})

test("a rejected connection checks the session once, a lost one doesn't", async () => {
  const {world, current} = await startWithFake()
  current().tell('connect_error', new Error('websocket error'))
  await flushPromises()
  world.control.forgetRequests()
  current().tell('connect_error', new Error('websocket error'))
  await flushPromises()
  expect(world.control.requests()).toEqual([])
  current().socket.active = false
  current().tell('connect_error', new Error('The session has ended'))
  await flushPromises()
  expect(world.control.requests().map(({path}) => path)).toEqual(['/users/me'])
})

test('subscriptions survive reconnects, and are called at once if already connected', async () => {
  const {device, opened, current} = await startWithFake()
  const heard: string[] = []
  const stop = device.data.subscribeRealtime('connect', () => heard.push('first'))
  current().tell('connect')
  device.data.subscribeRealtime('connect', () => heard.push('second'))
  expect(heard).toEqual(['first'])
  await flushPromises()
  expect(heard).toEqual(['first', 'second'])

  device.store.core.setSession({...device.facts, hasAiConsent: true})
  await flushPromises()
  stop()
  current().tell('connect')
  expect(opened).toHaveLength(2)
  expect(heard).toEqual(['first', 'second', 'second'])
})

test('a socket request ends with the first response, error or timeout', async () => {
  const {world, device, current} = await startWithFake()
  const ask = () => device.store.modules.realtime.emitAiAck('ai:plan:start', {requestId: 'r1'})
  await expect(ask()).rejects.toThrow(dataCopy.socket.noConnection)
  expect(current().sent).toEqual([])

  current().tell('connect')
  const answer = (value: unknown) => (current().sent.at(-1)![2] as (value: unknown) => void)(value)
  const accepted = ask()
  answer({ok: true, jobId: 'j1'})
  await expect(accepted).resolves.toEqual({ok: true, jobId: 'j1'})

  const refused = ask()
  answer({ok: false})
  await expect(refused).rejects.toThrow(dataCopy.socket.rejected)
  const explained = ask()
  answer({ok: false, message: 'Ask again in an hour'})
  await expect(explained).rejects.toThrow('Ask again in an hour')

  const cut = ask()
  current().tell('disconnect')
  await expect(cut).rejects.toThrow(dataCopy.socket.disconnected)

  current().tell('connect')
  const unanswered = expect(ask()).rejects.toThrow(dataCopy.socket.ackTimeout)
  await world.clock.advance(12_000)
  answer({ok: true})
  await unanswered
})

test('without a snapshot the account is loaded once over HTTP', async () => {
  const {world, device, current} = await startWithFake()
  world.request('PUT', '/tasks/7f0e7cf0-0000-4000-8000-000000000001', {title: 'Bread'})
  await world.clock.advance(2999)
  expect(device.data.isLoading).toBe(true)
  await world.clock.advance(1)
  expect(device.data.tasks.map((task: Task) => task.title)).toEqual(['Bread'])
  expect(device.data.isLoading).toBe(false)
  current().tell('connect_error', new Error('refused'))
  await world.clock.advance(5000)
  expect(world.control.requests({path: '/tasks'})).toHaveLength(1)
  expect(getRealtimeDiagnostics().sync).toMatchObject({status: 'error', error: 'refused'})
})

test('a rejected connection is retried, but not in the background', async () => {
  const {world, device, current} = await startWithFake()
  let attempts = 0
  current().socket.connect = () => void (attempts += 1)
  current().tell('connect_error', new Error('refused'))
  await world.clock.advance(10_000)
  expect(attempts).toBe(1)
  current().tell('connect_error', new Error('refused'))
  device.setAppState('background')
  await world.clock.advance(60_000)
  expect(attempts).toBe(1)
})

test('connectedAt is the time when the connection was opened', () => {
  updateRealtimeDiagnostic('notifications', {status: 'error', error: 'refused'})
  updateRealtimeDiagnostic('notifications', {status: 'connected'})
  const first = getRealtimeDiagnostics().notifications
  expect(first).toMatchObject({connectedAt: expect.any(Number), error: null})
  jest.spyOn(Date, 'now').mockReturnValueOnce(1)
  updateRealtimeDiagnostic('notifications', {status: 'connected'})
  expect(getRealtimeDiagnostics().notifications.connectedAt).toBe(first.connectedAt)
  jest.restoreAllMocks()
})

describe('after a snapshot', () => {
  const paths = ['/tasks/series/occurrences', '/workspaces', '/notes']

  async function startConnected() {
    const started = await startWithFake()
    const {world, current} = started
    const send = (snapshot: object) => current().tell('app:snapshot', snapshot)
    const countReads = () => paths.map(path => world.control.requests({path}).length)
    await world.clock.advance(60_000)
    world.control.forgetRequests()
    current().tell('connect')
    send({cursor: 'c1'})
    await flushPromises()
    return {...started, send, countReads}
  }

  test('of a new connection, occurrences, members and collaborators are fetched at once', async () => {
    const {countReads} = await startConnected()
    expect(countReads()).toEqual([1, 1, 1])
  })

  test('further ones within ten seconds share one fetch of members and collaborators', async () => {
    const {world, send, countReads} = await startConnected()
    for (const cursor of ['c2', 'c3', 'c4']) send({cursor, notes: []})
    await world.clock.advance(9000)
    expect(countReads()).toEqual([4, 1, 1])
    await world.clock.advance(60_000)
    expect(countReads()).toEqual([4, 2, 2])
  })

  test('that only reports a changed series, no notes are fetched', async () => {
    const {world, send, countReads} = await startConnected()
    await world.clock.advance(60_000)
    send({cursor: 'c2'})
    await world.clock.advance(60_000)
    expect(countReads()).toEqual([2, 1, 1])
  })
})

test('a deleted occurrence disappears on the other device without fetching notes', async () => {
  const world = createStoreWorld()
  const [phone, tablet] = [world.addDevice(), world.addDevice()]
  await phone.start()
  await tablet.start()
  const recurring = {
    rrule: 'FREQ=DAILY;COUNT=3',
    dtstart: '2025-03-10T18:00:00',
    timezone: 'Europe/Berlin',
  }
  await phone.data.createTask({title: 'Stretch', recurring})
  await world.clock.advance(60_000)
  expect(tablet.data.tasks).toHaveLength(3)
  world.control.forgetRequests()
  await phone.data.deleteTask(phone.data.tasks[1]!.id, {scope: 'occurrence'})
  await world.clock.advance(60_000)
  expect([phone.data.tasks.length, tablet.data.tasks.length]).toEqual([2, 2])
  expect(world.control.requests({path: '/notes'})).toEqual([])
})
