import {createService} from './createService'
import {serviceModules} from './modules'
import {serviceError} from './serviceError'
import {createInProcessNetwork} from './inProcess'
import {createSeededBytes} from './testing'
import type {ServiceModule} from './types'

/** A small module for testing what the service does for all modules. */
const jars: ServiceModule = {
  schema: 'CREATE TABLE IF NOT EXISTS jars (id TEXT PRIMARY KEY, userId TEXT, label TEXT)',
  routes: [
    {
      method: 'POST',
      path: '/jars',
      handle({db, newId, push, request, userId}) {
        const {label} = request.body as {label: string}
        const jar = {id: newId(), label}
        db.prepare('INSERT INTO jars VALUES (?, ?, ?)').run(jar.id, userId, label)
        push([userId], 'jar', jar)
        if (label === 'broken') throw serviceError(422, 'It broke', 'JAR_BROKEN')
        return jar
      },
    },
    {
      method: 'GET',
      path: '/jars',
      handle: ({db, userId}) => db.prepare('SELECT * FROM jars WHERE userId = ?').all(userId),
    },
    {method: 'GET', path: '/jars/:id', handle: ({params}) => ({id: params.id})},
    {method: 'GET', path: '/jars/empty', handle: () => ({status: 'a word, no reply'})},
  ],
  socket: {
    'jar:ask'({connection, timeZone}, payload) {
      connection.send('jar:answer', payload)
      return {ok: true, timeZone}
    },
  },
}

async function setUp() {
  const service = createService(
    {
      databasePath: ':memory:',
      now: () => 0,
      randomBytes: createSeededBytes('jars'),
      origin: 'http://service.test',
      hasCheapPasswordHashes: true,
      control: true,
    },
    [...serviceModules, jars],
  )
  const timers = {setTimeout: jest.fn((callback: () => void) => callback()), clearTimeout: () => {}}
  const network = createInProcessNetwork(service, timers)
  const post = async (path: string, body: unknown, headers = {}) => {
    const response = await network.fetch(`http://service.test${path}`, {
      method: 'POST',
      body: JSON.stringify(body),
      headers,
    })
    return {status: response.status, body: await response.json()}
  }
  await post('/auth/register/email', {email: 'anna@example.com', password: 'long enough 1'})
  const token = new URL(service.control!.mails()[0]!.link!).searchParams.get('token')
  const {accessToken} = (await post('/auth/confirm/email', {token})).body
  const authorization = `Bearer ${accessToken}`
  return {
    ...network,
    control: service.control!,
    accessToken: accessToken as string,
    post: (path: string, body: unknown, headers = {}) =>
      post(path, body, {authorization, ...headers}),
    get: async (path: string) => {
      const response = await network.fetch(`http://service.test${path}`, {headers: {authorization}})
      return response.json()
    },
  }
}

test('a refused request is rolled back and sends no events', async () => {
  const {post, get, openSocket, accessToken} = await setUp()
  const socket = openSocket('', async () => ({accessToken, fingerprint: ''}))
  const onJar = jest.fn()
  socket.on('jar', onJar)
  await new Promise<void>(resolve => {
    socket.on('connect', () => resolve())
    socket.connect()
  })
  expect(await post('/jars', {label: 'broken'})).toEqual({
    status: 422,
    body: {message: 'It broke', code: 'JAR_BROKEN'},
  })
  expect(await get('/jars')).toEqual([])
  const {body} = await post('/jars', {label: 'plum'})
  expect(onJar.mock.calls).toEqual([[body]])
})

test('a retry with the same idempotency key gets the lost reply and creates nothing again', async () => {
  const {post, get, control} = await setUp()
  const headers = {'idempotency-key': 'outbox:1'}
  control.intercept({method: 'POST', path: '/jars', loses: 'request'})
  control.intercept({method: 'POST', path: '/jars', loses: 'reply'})
  await expect(post('/jars', {label: 'plum'}, headers)).rejects.toThrow(/Network/)
  expect(await get('/jars')).toEqual([])
  await expect(post('/jars', {label: 'plum'}, headers)).rejects.toThrow(/Network/)
  const again = await post('/jars', {label: 'plum'}, headers)
  expect(await get('/jars')).toMatchObject([{id: again.body.id}])
  const other = await post('/jars', {label: 'plum'}, {'idempotency-key': 'outbox:2'})
  expect(other.body.id).not.toBe(again.body.id)
})

test('intercept rules change or refuse replies, as often as requested', async () => {
  const {post, get, control} = await setUp()
  control.intercept({method: 'POST', path: '/jars', replaces: {id: 'another'}, omits: ['label']})
  control.intercept({path: '/jars/*', status: 503, times: 2})
  expect((await post('/jars', {label: 'plum'})).body).toEqual({id: 'another'})
  const statuses = [await get('/jars/1'), await get('/jars/1'), await get('/jars/1')]
  expect(statuses).toEqual([expect.anything(), expect.anything(), {id: '1'}])
  expect(control.requests({method: 'POST', path: '/jars'})).toMatchObject([{body: {label: 'plum'}}])
})

test('exact paths take precedence over parameters, and parameters are decoded', async () => {
  const {get} = await setUp()
  expect(await get('/jars/empty')).toEqual({status: 'a word, no reply'})
  expect(await get('/jars/2024-05-01T07%3A00%2F')).toEqual({id: '2024-05-01T07:00/'})
  expect(await get('/jars/%E0%A4%A')).toMatchObject({code: 'INVALID'})
})

test('a socket sends queued messages after connecting, and reconnects after a connection loss', async () => {
  const {openSocket, accessToken, control, setOnline} = await setUp()
  const socket = openSocket('', async () => ({accessToken, fingerprint: ''}))
  const next = (event: string) =>
    new Promise<unknown>(resolve => {
      socket.on(event, resolve)
    })
  const acknowledged = new Promise(resolve => socket.emit('jar:ask', {size: 1}, resolve))
  const answered = next('jar:answer')
  control.refuseHandshakes({times: 1})
  socket.connect()
  expect(await answered).toEqual({size: 1})
  expect(await acknowledged).toEqual({ok: true, timeZone: 'UTC'})
  const disconnected = next('disconnect')
  setOnline(false)
  await disconnected
  const reconnected = next('connect')
  setOnline(true)
  await reconnected
})
