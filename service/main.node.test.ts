import {type ChildProcess, spawn} from 'node:child_process'
import {randomInt} from 'node:crypto'
import {mkdtempSync, rmSync, statSync} from 'node:fs'
import {connect} from 'node:net'
import {networkInterfaces, tmpdir} from 'node:os'
import {join} from 'node:path'
import {io} from 'socket.io-client'
import {openDatabase} from './database'
import {demoAccount, demoAccounts} from './demo'

const folder = mkdtempSync(join(tmpdir(), 'tandeo-service-'))
const running = new Set<ChildProcess>()
// The system assigns higher ports to other programs, also between two starts of the service.
const port = randomInt(20_000, 32_000)
const origin = `http://127.0.0.1:${port}`

/** Starts the service as `npm start` does and waits until it is ready. */
function start() {
  const service = spawn('node', ['--import', 'tsx', join('service', 'main.ts')], {
    env: {
      ...process.env,
      TANDEO_SERVICE_PORT: String(port),
      TANDEO_SPEECH_PORT: String(port + 1),
      TANDEO_DATA_DIR: folder,
      TANDEO_SERVICE_CONTROL: '1',
    },
  })
  running.add(service)
  return new Promise<ChildProcess>((resolve, reject) => {
    let output = ''
    const read = (chunk: unknown) => {
      output += String(chunk)
      if (output.includes('Ctrl-C')) resolve(service)
    }
    service.stdout.on('data', read)
    service.stderr.on('data', read)
    service.on('exit', code => {
      running.delete(service)
      reject(new Error(`It ended with ${code}: ${output}`))
    })
  })
}

function kill(service: ChildProcess) {
  running.delete(service)
  return new Promise(resolve => {
    service.once('exit', resolve)
    service.kill('SIGKILL')
  })
}

async function send(method: string, path: string, body?: unknown, accessToken = '') {
  const response = await fetch(origin + path, {
    method,
    headers: {
      'content-type': 'application/json',
      'x-fingerprint': 'test',
      authorization: `Bearer ${accessToken}`,
    },
    body: JSON.stringify(body),
  })
  const text = await response.text()
  return {response, body: (text ? JSON.parse(text) : undefined) as Record<string, unknown>}
}

const signIn = async () =>
  (await send('POST', '/auth/login/email', demoAccount)).body.accessToken as string

afterAll(async () => {
  await Promise.all([...running].map(kill))
  rmSync(folder, {recursive: true})
})

test('a killed service has kept every write that it confirmed', async () => {
  const service = await start()
  const accessToken = await signIn()
  let confirmed = 0
  let isAlive = true
  let killed: Promise<unknown> | undefined
  while (isAlive) {
    const count = confirmed + 1
    const change = {pwaSettings: {count, filling: 'x'.repeat(50_000)}}
    await send('PATCH', '/user-settings', change, accessToken).then(
      () => {
        confirmed = count
        killed ??= new Promise(resolve => setTimeout(resolve, 150)).then(() => kill(service))
      },
      () => (isAlive = false),
    )
  }
  await killed

  const restarted = await start()
  const {pwaSettings} = (await send('GET', '/user-settings', undefined, accessToken)).body
  expect((pwaSettings as {count: number}).count).toBeGreaterThanOrEqual(confirmed)
  await kill(restarted)
})

describe('a running service', () => {
  let accessToken = ''
  beforeAll(async () => {
    await start()
    accessToken = await signIn()
  })

  test('can be reached from this machine only', async () => {
    const outside = Object.values(networkInterfaces())
      .flat()
      .filter(address => address && !address.internal && address.family === 'IPv4')
    for (const address of outside) {
      const error = await new Promise(resolve => {
        connect(port, address!.address)
          .on('connect', () => resolve('connected'))
          .on('error', resolve)
      })
      expect(error).toMatchObject({code: 'ECONNREFUSED'})
    }
  })

  test.each([
    ['a page of this machine', 'http://localhost:8081', 'http://localhost:8081'],
    ['a foreign page', 'https://evil.example', null],
  ])('CORS preflight of %s', async (_page, pageOrigin, allowed) => {
    const {headers} = await fetch(`${origin}/users/me`, {
      method: 'OPTIONS',
      headers: {
        origin: pageOrigin,
        'access-control-request-method': 'PATCH',
        'access-control-request-headers': 'authorization,idempotency-key,x-fingerprint',
      },
    })
    expect(headers.get('access-control-allow-origin')).toBe(allowed)
    if (allowed) {
      expect(headers.get('access-control-allow-headers')).toContain('idempotency-key')
      expect(headers.get('access-control-allow-methods')).toContain('PATCH')
    }
  })

  test('applies a write although its reply was cut off', async () => {
    await send('POST', '/control/intercept', {method: 'PATCH', path: '/users/me', loses: 'reply'})
    const rename = send('PATCH', '/users/me', {name: 'Анна Новая'}, accessToken)
    await expect(rename).rejects.toThrow(/fetch failed/)
    expect((await send('GET', '/users/me', undefined, accessToken)).body.name).toBe('Анна Новая')
  })

  test('accepts sockets with a valid token only, and sends them events', async () => {
    const open = (token: string) =>
      io(`${origin}/ws`, {
        transports: ['websocket'],
        reconnection: false,
        auth: {accessToken: token, fingerprint: 'test'},
      })
    const stranger = open('no token')
    await new Promise(resolve => stranger.on('connect_error', resolve))
    stranger.close()

    const socket = open(accessToken)
    await new Promise<void>(resolve => socket.on('connect', () => resolve()))
    const heard = new Promise(resolve => socket.on('notifications:new', resolve))
    await send('POST', '/control/notify', {
      account: demoAccount.email,
      type: 'system',
      title: 'Обновление',
      message: 'Готово',
    })
    expect(await heard).toMatchObject({notification: {title: 'Обновление'}})
    expect(await socket.emitWithAck('unknown:event', {})).toMatchObject({ok: false})
    socket.close()
  })
  test('refuses a second start without replacing the database', async () => {
    const databasePath = join(folder, 'service.db')
    const db = openDatabase(databasePath)
    db.prepare('DELETE FROM users WHERE email = ?').run(demoAccounts.en.email)
    db.close()
    const {ino} = statSync(databasePath)
    await expect(start()).rejects.toThrow(`Port ${port} is taken`)
    expect(statSync(databasePath).ino).toBe(ino)
  })
})
