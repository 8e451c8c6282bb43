import {io} from 'socket.io-client'
import type {Server} from 'node:http'
import {type AddressInfo, connect} from 'node:net'
import {createAdaptorServer} from '@hono/node-server'
import {applyAwarenessUpdate, Awareness, encodeAwarenessUpdate} from 'y-protocols/awareness'
import {getSharedContent, createSeedUpdate, Y} from '../src/note-editor/page/sharedDocument'
import {readText} from '../src/note-editor/page/documentText'
import {createHttpApp} from './http'
import {createAccountThrottle} from './accountThrottle'
import {decodeBase64, encodeBase64} from './payload'
import {createSpeechServer} from './speech/speechServer'
import {attachSockets} from './sockets'
import {createTestService} from './testing'

/** A Tuesday. */
const NOW = Date.parse('2026-03-10T09:00:00.000Z')

function setUp() {
  const anna = createTestService({now: () => NOW})
  const {slug} = anna.request<{slug: string}>('POST', '/booking-links', {
    mode: 'reusable',
    type: 'call',
    durationMinutes: 15,
    title: 'Знакомство',
  })
  const callSignedOut = (
    method: string,
    path: string,
    body?: unknown,
    headers?: Record<string, string>,
  ) => anna.call(method, path, body, {authorization: '', ...headers})
  return {...anna, slug, callSignedOut}
}

test.each(['+010000-01-03T00:00:00Z', '9999-12-31', '-000001-01-01', '+275760-09-13'])(
  'a request for free times around %s returns quickly',
  from => {
    const {slug, callSignedOut} = setUp()
    const query = new URLSearchParams({from, to: from})
    const path = `/booking-links/${slug}`
    expect(callSignedOut('GET', `${path}/availability?${query}`).status).toBe(200)
    const guest = {name: 'Иван', email: 'ivan@example.com'}
    expect(callSignedOut('POST', `${path}/bookings`, {startsAt: from, guest}).status).toBe(400)
  },
)

test('a guest can make a limited number of bookings, and the call link ignores a forged host', () => {
  const {slug, callSignedOut} = setUp()
  const book = (quarter: number, email: string) => {
    const startsAt = new Date(NOW + (24 * 4 + quarter) * 15 * 60_000).toISOString()
    const body = {startsAt, guest: {name: 'Иван', email}}
    return callSignedOut('POST', `/booking-links/${slug}/bookings`, body, {host: 'evil.example'})
  }
  const first = book(0, 'ivan@example.com').body as {event: {joinUrl: string}}
  expect(first.event.joinUrl).toMatch('http://service.test/')
  const statuses = Array.from({length: 35}, (_, index) => book(index, 'ivan@example.com').status)
  expect(statuses.filter(status => status === 201)).toHaveLength(4)
  expect(statuses.at(-1)).toBe(429)
})

test('the number of mails per address is limited, with or without an account', () => {
  const {callSignedOut, control, email} = setUp()
  const ask = (address: string) =>
    callSignedOut('POST', '/auth/password-reset/request', {email: address}).status
  for (const address of [email, 'nobody@example.com']) {
    expect(ask(address)).toBe(204)
    for (let left = 20; left > 0; left -= 1) ask(address)
    expect(ask(address)).toBe(429)
  }
  expect(control.mails({to: email}).length).toBeLessThan(10)

  const register = (address: string) =>
    callSignedOut('POST', '/auth/register/email', {email: address, password: 'long enough'}).status
  expect(register('nobody+news@example.com')).toBe(429)
  for (const spelling of ['"nobody"@example.com', 'x,nobody@example.com', 'nobody@example.com.'])
    expect(register(spelling)).toBe(400)
})

test('line breaks in a workspace’s name add no headers to its invitation mails', () => {
  const {request, control} = setUp()
  const name = 'Ремонт\r\nBcc: all@example.com'
  const {id} = request<{id: string}>('POST', '/workspaces', {name})
  const email = 'boris@example.com'
  request('POST', `/workspace-sharing/access/${id}/invites`, {email})
  expect(control.mails({to: email})[0]!.subject).toContain('Ремонт Bcc: all@example.com')
})

test('the size of series is limited, since they are sent once for each date', () => {
  const {call} = setUp()
  const recurrence = {rrule: 'FREQ=DAILY', dtstart: '2026-03-10T09:00:00', timezone: 'UTC'}
  const add = (length: number) =>
    call('POST', '/tasks/series', {title: 'x', description: 'x'.repeat(length), recurrence}).status
  expect(add(50_000)).toBe(413)
  const statuses = Array.from({length: 20}, () => add(30_000))
  expect(statuses.filter(status => status === 201)).toHaveLength(6)
})

test('the number of tasks in a confirmed proposal is limited', () => {
  const {call, request} = setUp()
  request('PATCH', '/users/me', {aiProcessingEnabled: true})
  const initialTasks = Array.from({length: 60_000}, () => ({title: 'x'}))
  const body = {workspaceDraft: {name: 'x', initialTasks}}
  expect(call('POST', '/ai/workspaces/create/confirm', body).status).toBe(413)
  expect(request('GET', '/workspaces')).toEqual([])
})

const repeating = {simpleRecurrence: {frequency: 'yearly', timezone: 'UTC'}}
test.each([
  ['PUT', '/tasks/t1', {title: 'x', reminders: [{kind: 'before', offsetMinutes: 1e300}]}],
  ['PUT', '/tasks/t1', {title: 'x', scheduledAt: '+275760-09-12T00:00:00Z', ...repeating}],
  ['POST', '/events', {title: 'x', source: 7}],
  ['POST', '/workspaces', {name: 'x', phases: [{title: {}}]}],
  ['POST', '/workspaces', {name: 'x', phases: {length: 1}}],
  ['PATCH', '/user-settings', {workingDays: {length: 1}}],
  ['PATCH', '/users/me', {name: 'x'.repeat(1000)}],
  ['PUT', '/notes/n1', {title: 'x', content: nested(700)}],
  ['PUT', `/notes/${'x'.repeat(300)}`, {title: 'x'}],
])('invalid fields are refused: case %#', (method, path, body) => {
  expect(setUp().call(method, path, body).status).toBe(400)
})

test('an invalid field of another kind of record doesn’t prevent reminders', () => {
  const event = {title: 'x', date: '2026-03-12T09:00:00.000Z', reminders: [{kind: 'before'}]}
  for (const scheduledAt of ['x', '+275760-09-13T00:00:00Z'])
    expect(setUp().call('POST', '/events', {...event, scheduledAt}).status).toBe(201)
})

function nested(levels: number) {
  let node: object = {type: 'paragraph'}
  for (let level = 0; level < levels; level += 1) node = {type: 'blockquote', content: [node]}
  return {type: 'doc' as const, content: [node as {type: string}]}
}

test('invalid updates of a shared note are refused', () => {
  const {request, service, ...anna} = setUp()
  const note = {title: 'Замеры', content: nested(1), updatedAt: null}
  request('PUT', '/notes/n1', note)
  const {emit} = service.connect(anna, () => {})
  const seed = createSeedUpdate({title: 'Замеры', content: nested(1)})
  const send = (event: string, change: (document: Y.Doc) => void) => {
    const document = new Y.Doc()
    Y.applyUpdate(document, seed)
    change(document)
    return emit(event, {noteId: 'n1', update: encodeBase64(Y.encodeStateAsUpdate(document))})
  }
  const giveOddTitle = (document: Y.Doc) => document.getMap('meta').set('title', {text: 'x'})
  const nest = (document: Y.Doc) => {
    let parent = new Y.XmlElement('blockquote')
    document.getXmlFragment('default').insert(0, [parent])
    for (let level = 0; level < 2500; level += 1) {
      const child = new Y.XmlElement('blockquote')
      parent.insert(0, [child])
      parent = child
    }
  }
  expect(send('note:seed', giveOddTitle)).toEqual({error: 400})
  expect(send('note:seed', nest)).toEqual({error: 400})
  expect(send('note:seed', () => {})).toMatchObject({state: expect.any(String)})
  expect(send('note:update', nest)).toEqual({error: 400})
  expect(emit('note:update', {noteId: 'n1', update: '/w=='})).toEqual({error: 400})
  expect(request('GET', '/notes/n1')).toMatchObject({title: 'Замеры', content: nested(1)})
})

/** Anna's shared note with one line of text, as an editor page sends and receives it. */
function startSharedNote({isSeeded = true} = {}) {
  const {request, service, signIn, ...anna} = setUp()
  request('PUT', '/notes/n1', {title: 'Замеры', text: '2 × 3', updatedAt: null})
  const {inviteUrl} = request<{inviteUrl: string}>('POST', '/note-sharing/access/n1/invites', {
    role: 'editor',
  })
  const guest = signIn('guest@example.com')
  guest.request('POST', `/note-sharing/invites/${inviteUrl.split('/').at(-1)}/accept`)
  const openPage = (device: Parameters<typeof service.connect>[0]) => {
    const {emit} = service.connect(device, () => {})
    return (event: string, update: Uint8Array) =>
      emit(event, {noteId: 'n1', update: encodeBase64(update)})
  }
  const pages = {anna: openPage(anna), guest: openPage(guest)}
  const seed = createSeedUpdate({title: 'Замеры', content: nested(1)})
  if (isSeeded) pages.anna('note:seed', seed)
  /** A copy of the note on a device. */
  const createDocument = (clientId?: number) => {
    const document = new Y.Doc()
    Y.applyUpdate(document, seed)
    if (clientId) document.clientID = clientId
    return document
  }
  return {pages, createDocument}
}

const presenceOf = (document: Y.Doc) => {
  const awareness = new Awareness(document)
  const update = encodeAwarenessUpdate(awareness, [awareness.clientID])
  awareness.destroy()
  return update
}

/** Returns the update that adds the line. */
function write(document: Y.Doc, text: string) {
  const before = Y.encodeStateVector(document)
  const paragraph = new Y.XmlElement('paragraph')
  paragraph.insert(0, [new Y.XmlText(text)])
  document.getXmlFragment('default').insert(0, [paragraph])
  return Y.encodeStateAsUpdate(document, before)
}

test('any editor can restore a document that the service has lost', () => {
  const {pages, createDocument} = startSharedNote({isSeeded: false})
  const document = createDocument()
  pages.anna('note:awareness', presenceOf(document))
  write(document, 'От Анны')
  const answer = pages.guest('note:seed', Y.encodeStateAsUpdate(document))
  expect(answer).toEqual({state: expect.any(String)})
})

test('nobody can write under the client ID of another user’s offline page', () => {
  const {pages, createDocument} = startSharedNote()
  const offline = createDocument()
  pages.anna('note:awareness', presenceOf(offline))
  const offlineEdit = write(offline, 'Без сети')

  const forged = createDocument(offline.clientID)
  expect(pages.guest('note:awareness', presenceOf(forged))).toEqual({error: 403})
  expect(pages.guest('note:update', write(forged, 'Подделка'))).toEqual({error: 403})
  // Edits of pages that are unknown to the service are accepted.
  expect(pages.guest('note:update', write(createDocument(), 'Чужое'))).toEqual({isStored: true})
  expect(pages.anna('note:update', offlineEdit)).toEqual({isStored: true})
  const {state} = pages.guest('note:join', new Uint8Array()) as {state: string}
  const stored = new Y.Doc()
  Y.applyUpdate(stored, decodeBase64(state))
  const text = readText(getSharedContent(stored))
  expect(text).toContain('Без сети')
  expect(text).toContain('Чужое')
  expect(text).not.toContain('Подделка')
})

test('the size of a shared note and the number of its pages per account are limited', () => {
  const {pages, createDocument} = startSharedNote()
  const document = createDocument()
  const hide = (megabytes: number) => {
    const before = Y.encodeStateVector(document)
    document.getArray('hidden').push(['x'.repeat(megabytes * 1024 ** 2)])
    return pages.guest('note:update', Y.encodeStateAsUpdate(document, before))
  }
  expect([hide(5), hide(5), hide(20)]).toEqual([{isStored: true}, {error: 413}, {error: 413}])

  const open = () => pages.guest('note:awareness', presenceOf(new Y.Doc()))
  const answers = Array.from({length: 100}, open)
  expect(answers.filter(answer => 'isSent' in (answer as object))).toHaveLength(20)
  expect(pages.anna('note:awareness', presenceOf(new Y.Doc()))).toEqual({isSent: true})
})

test('presence is sent with the guest’s real name and without invalid data', () => {
  const {request, service, ...anna} = setUp()
  request('PUT', '/notes/n1', {title: 'Замеры', text: '2 × 3', updatedAt: null})
  const {inviteUrl} = request<{inviteUrl: string}>('POST', '/note-sharing/access/n1/invites', {})
  const guest = anna.signIn('guest@example.com')
  guest.request('POST', `/note-sharing/invites/${inviteUrl.split('/').at(-1)}/accept`)
  const updates: string[] = []
  service.connect(anna, (event, payload) => {
    if (event === 'note:awareness-updated') updates.push((payload as {update: string}).update)
  })
  const {emit} = service.connect(guest, () => {})
  const send = (state: object) => {
    const awareness = new Awareness(new Y.Doc())
    awareness.setLocalState(state)
    const update = encodeBase64(encodeAwarenessUpdate(awareness, [awareness.clientID]))
    awareness.destroy()
    return emit('note:awareness', {noteId: 'n1', update})
  }
  const stateIn = (update: string) => {
    const awareness = new Awareness(new Y.Doc())
    awareness.setLocalState(null)
    applyAwarenessUpdate(awareness, decodeBase64(update), null)
    const [state] = awareness.getStates().values()
    awareness.destroy()
    return state
  }
  const place = {type: null, tname: 'default', item: {client: 1, clock: 2}, assoc: 0}
  const cursor = {anchor: place, head: place}
  send({user: {id: anna.userId, name: 'Anna', color: '#aa0000'}, cursor})
  send({user: 'x', cursor: {anchor: {item: 7}, head: place}})
  send({user: 'x', cursor: {anchor: {type: null, item: null, tname: null}, head: place}})
  expect(emit('note:awareness', {noteId: 'n1', update: '/w=='})).toEqual({error: 400})
  expect(updates.map(stateIn)).toEqual([
    {user: expect.objectContaining({id: guest.userId, name: 'guest', color: '#aa0000'}), cursor},
    {user: expect.objectContaining({id: guest.userId, color: ''}), cursor: null},
    {user: expect.objectContaining({id: guest.userId, color: ''}), cursor: null},
  ])
})

test('password hashing doesn’t block other requests, and known devices come first', async () => {
  const {service, email, fingerprint, password, call} = createTestService({
    hasCheapPasswordHashes: false,
  })
  const answered: string[] = []
  const logIn = async (given: string) => {
    const reply = await service.handleAsync({
      method: 'POST',
      path: '/auth/login/email',
      query: new URLSearchParams(),
      headers: given === password ? {'x-fingerprint': fingerprint} : {},
      body: {email, password: given},
    })
    answered.push(given)
    return reply.status
  }
  const tries = [...Array.from({length: 12}, () => 'wrong'), password].map(logIn)
  await new Promise(resolve => setTimeout(resolve, 1))
  expect(call('GET', '/users/me').status).toBe(200)
  expect(answered).toEqual([])
  expect((await Promise.all(tries)).at(-1)).toBe(200)
  expect(answered.indexOf(password)).toBeLessThan(8)
})

test('only the account that keeps the service busy is throttled', async () => {
  let now = 0
  const throttle = createAccountThrottle(() => now)
  const work = (userId: string, ms: number) => throttle.runMetered(userId, () => void (now += ms))
  work('boris', 20)
  work('anna', 3000)
  work('', 3000)
  expect(['anna', 'boris', ''].map(throttle.canRunNow)).toEqual([false, true, true])
  now += 4000
  expect(throttle.canRunNow('anna')).toBe(true)
})

test('a connection reset during an upgrade doesn’t end the process', async () => {
  const {service, accessToken} = setUp()
  const server = createAdaptorServer({fetch: createHttpApp(service).fetch}) as Server
  const sockets = attachSockets(service, server)
  const speech = createSpeechServer(service)
  const speechServer = createAdaptorServer({fetch: speech.fetch}) as Server
  speech.attach(speechServer)
  const portOf = (each: Server) =>
    new Promise<number>(resolve =>
      each.listen(0, '127.0.0.1', () => resolve((each.address() as AddressInfo).port)),
    )
  const ports = [await portOf(server), await portOf(speechServer)]
  for (const port of ports)
    for (const path of ['/', '/socket.io/?EIO=4&transport=websocket', '/v1/realtime?model=x'])
      await new Promise<void>(resolve => {
        const socket = connect(port, '127.0.0.1', () => {
          const upgrade = 'Connection: Upgrade\r\nUpgrade: websocket\r\n'
          socket.write(`GET ${path} HTTP/1.1\r\nHost: x\r\n${upgrade}\r\n`, () =>
            socket.resetAndDestroy(),
          )
        })
        socket.on('error', () => {})
        socket.on('close', () => resolve())
      })
  const client = io(`http://127.0.0.1:${ports[0]}/ws`, {
    transports: ['websocket'],
    auth: {accessToken, fingerprint: 'x'},
  })
  await new Promise<void>(resolve => client.on('connect', resolve))
  client.close()
  await sockets.close()
  speechServer.close()
})

test('unauthenticated sockets can send little, and the number of sockets per session is limited', async () => {
  const {service, accessToken, fingerprint} = setUp()
  const server = createAdaptorServer({fetch: createHttpApp(service).fetch}) as Server
  const sockets = attachSockets(service, server)
  await new Promise<void>(resolve => server.listen(0, '127.0.0.1', resolve))
  const {port} = server.address() as AddressInfo
  const sendLargeMessage = (auth: object) =>
    new Promise<string>(resolve => {
      const client = io(`http://127.0.0.1:${port}/ws`, {
        transports: ['websocket'],
        reconnection: false,
        forceNew: true,
        auth,
      })
      client.on('connect', () => {
        client.emit('app:join', {cursor: 'x'.repeat(1024 ** 2)}, () => {})
        client.once('app:snapshot', () => resolve('answered'))
      })
      client.io.on('close', () => resolve('ended'))
    })
  const auth = {accessToken, fingerprint}
  expect(await sendLargeMessage(auth)).toBe('answered')
  expect(await sendLargeMessage({...auth, padding: 'x'.repeat(1024 ** 2)})).toBe('ended')
  await sockets.close()

  const connect = () => service.connect({accessToken, fingerprint}, () => {})
  const open = Array.from({length: 30}, connect)
  expect(connect).toThrow('too many')
  open[0]!.disconnect()
  expect(connect).not.toThrow()
})
