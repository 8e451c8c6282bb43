import {createStoreWorld} from '../../../testing/dataStore'
import {flushPromises} from '../../../testing/virtualClock'
import {dataCopy} from '../copy'
import type {RealtimeClient} from '../store/realtimeClient'

type Handler = (...args: unknown[]) => void

/** A device with AI consent. The test sends the events of its realtime connection. */
async function start() {
  const world = createStoreWorld()
  const device = world.addDevice()
  Object.assign(device.facts, {hasAiConsent: true, requestAiConsent: async () => true})
  const handlers = new Map<string, Handler[]>()
  const sent: unknown[][] = []
  const socket: RealtimeClient = {
    connected: true,
    active: true,
    connect: () => {},
    disconnect: () => {},
    on: (event, handler) => void handlers.set(event, [...(handlers.get(event) ?? []), handler]),
    off: () => {},
    removeAllListeners: () => handlers.clear(),
    emit: (...message) => void sent.push(message),
  }
  await device.start({openSocket: () => socket})
  const tell = (event: string, payload: unknown) => {
    for (const handler of handlers.get(event) ?? []) handler(payload)
  }
  const message = (id: string, role: string, text: string) => ({
    id,
    role,
    text,
    createdAt: '2025-03-10T09:00:00.000Z',
  })
  return {
    world,
    device,
    sent,
    tell,
    message,
    ask: (sessionId = 's', text = 'What now?') =>
      tell('ai:chat:user:created', {sessionId, message: message(`q ${sessionId}`, 'user', text)}),
    piece: (sequence: number, text: string, more = {}) =>
      tell('ai:chat:assistant:delta', {sessionId: 's', messageId: 'a', sequence, text, ...more}),
    thread: () => device.data.aiState.chatsBySession.s,
    /** Sets the messages that the service returns. */
    history: (...body: unknown[]) =>
      world.control.intercept({path: '/ai-chat/s/messages', status: 200, body}),
  }
}

test('deltas are appended once and in order', async () => {
  const {ask, piece, thread, sent, tell, message} = await start()
  ask()
  piece(1, 'Call ', {eventId: 'e1'})
  piece(2, 'the ')
  piece(2, 'the ')
  piece(1, 'Call ', {eventId: 'e1'})
  const before = sent.length
  piece(4, 'now')
  expect(sent.slice(before)).toEqual([['ai:subscribe', {}]])
  piece(3, 'bank')
  expect(thread()).toMatchObject({
    generating: true,
    messages: [{content: 'What now?'}, {role: 'assistant', content: 'Call the bank'}],
  })
  tell('ai:chat:assistant:completed', {
    sessionId: 's',
    message: message('a', 'assistant', 'Call the bank.'),
  })
  expect(thread()).toMatchObject({
    generating: false,
    messages: [{}, {content: 'Call the bank.'}],
  })
})

test('a missed first delta requests a snapshot', async () => {
  const {ask, piece, thread, tell, message} = await start()
  ask()
  piece(2, 'the bank')
  expect(thread()?.messages).toHaveLength(1)
  tell('ai:snapshot', {
    streamingMessages: [
      {sessionId: 's', sequence: 2, message: message('a', 'assistant', 'Call the bank')},
    ],
  })
  piece(3, ' now')
  expect(thread()).toMatchObject({generating: true, messages: [{}, {content: 'Call the bank now'}]})
})

test.each([
  [
    'with the answer',
    [
      ['q', 'user'],
      ['a', 'assistant'],
    ],
    null,
    2,
  ],
  ['without one', [['q', 'user']], 'aiNoAnswerCreated', 1],
] as const)(
  'an answer that stops arriving is checked: the history is there %s',
  async (_situation, entries, error, count) => {
    const {world, device, ask, thread, history, message} = await start()
    history(...entries.map(([id, role]) => ({sessionId: 's', ...message(id, role, 'text')})))
    ask()
    device.setOnline(true)
    await world.clock.advance(20_000)
    expect(thread()).toMatchObject({
      generating: false,
      error: error && dataCopy.errors[error],
    })
    expect(thread()!.messages).toHaveLength(count)
  },
)

test('the answer timeout also ends without a connection', async () => {
  const {world, device, ask, piece, tell, thread} = await start()
  ask()
  piece(1, 'Call')
  tell('disconnect', 'transport close')
  device.setOnline(false)
  await world.clock.advance(20_000)
  expect(thread()).toMatchObject({
    generating: false,
    error: dataCopy.errors.aiAnswerCheckFailed,
    messages: [{}, {content: 'Call'}],
  })
})

test('an unfinished answer in a snapshot also has a timeout', async () => {
  const {world, tell, message, thread, history} = await start()
  tell('ai:snapshot', {
    chats: {s: {messages: [message('q', 'user', 'What now?'), {id: 'x'}], generating: true}},
  })
  expect(thread()).toMatchObject({generating: true, messages: [{id: 'q'}]})
  history({sessionId: 's', ...message('q', 'user', 'What now?')})
  await world.clock.advance(20_000)
  expect(thread()!.generating).toBe(false)
})

test('messages that arrive while the history is loading are kept', async () => {
  const {device, ask, piece, thread, history, message} = await start()
  ask()
  piece(1, 'Call ')
  history({sessionId: 's', ...message('old', 'assistant', 'Hello')})
  const opening = device.data.loadAiChatMessages('s')
  await Promise.resolve()
  piece(2, 'the bank')
  await opening
  expect(thread()).toMatchObject({
    loading: false,
    generating: true,
    messages: [{id: 'old'}, {content: 'Call the bank'}],
  })
})

test('the store keeps the last three sessions, newest first', async () => {
  const {device, ask} = await start()
  for (const id of ['a', 'b', 'c', 'd']) ask(id, 'x'.repeat(60))
  ask('b')
  expect(device.data.aiState.sessions.map(({id}) => id)).toEqual(['b', 'd', 'c'])
  expect(device.data.aiState.sessions[1]!.title).toHaveLength(50)
})

test('an invalid or failed answer shows an error and keeps the received text', async () => {
  jest.spyOn(console, 'warn').mockImplementation()
  const {ask, piece, tell, thread} = await start()
  ask()
  piece(0, 'Call')
  tell('ai:chat:assistant:completed', {sessionId: 's', message: {id: 'a'}})
  expect(thread()).toMatchObject({
    error: dataCopy.errors.aiIncompleteAnswer,
    messages: [{}, {content: 'Call'}],
  })
  ask()
  tell('ai:chat:assistant:failed', {sessionId: 's', message: 'Too many questions today'})
  expect(thread()).toMatchObject({generating: false, error: 'Too many questions today'})
  ask()
  tell('ai:chat:assistant:failed', {sessionId: 's', code: 'AI_MODEL_OVERLOADED'})
  expect(thread()).toMatchObject({error: dataCopy.errors.aiAnswerFailed})
})

test('a message uses the current ID of a workspace that was local when the chat was opened', async () => {
  const {device, sent} = await start()
  device.store.core.ids.add('local-workspace-1', 'w')
  const scope = {type: 'workspace' as const, workspaceId: 'local-workspace-1'}
  void device.data.sendAiChat({requestId: 'r', text: 'What now?', scope})
  await flushPromises()
  expect(sent.at(-1)![1]).toMatchObject({scope: {type: 'workspace', workspaceId: 'w'}})
})

test('a session ID from a link is encoded in the path', async () => {
  const {device, world} = await start()
  world.control.forgetRequests()
  const id = '../users/me?'
  await expect(device.data.loadAiChatMessages(id)).rejects.toThrow()
  await expect(device.data.loadPmProjectState(id)).rejects.toThrow()
  await flushPromises()
  const paths = world.control.requests().map(({path}) => path)
  expect([...new Set(paths)].filter(path => path !== '/users/me')).toEqual([
    '/ai-chat/..%2Fusers%2Fme%3F/messages',
    '/workspaces/..%2Fusers%2Fme%3F/pm/state',
  ])
})
