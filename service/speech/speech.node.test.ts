import type {Server} from 'node:http'
import type {AddressInfo} from 'node:net'
import {createAdaptorServer} from '@hono/node-server'
import {RTCPeerConnection} from 'werift'
import type {ApiFetch} from '@/auth/types'
import {systemClock} from '@/platform/clock'
import {buildNoteDictationSessionUpdate} from '@/voice/realtime/sessionUpdates'
import {type SpeechSocket, runRealtimeTextCapture} from '@/voice/realtime/textCapture'
import {createVirtualClock} from '../../testing/virtualClock'
import {createTestService} from '../testing'
import {createVoiceActivityDetector} from './voiceActivityDetector'
import {createSpeechModelStub, type SpeechScript} from './speechModelStub'
import {createSpeechServer} from './speechServer'

const {request, call, control, service} = createTestService()
request('PATCH', '/users/me', {aiProcessingEnabled: true})

/** All senders of audio, to check that the filter gets their addresses. */
const senders = new Set<string>()
const peer = createSpeechServer(service, address => Boolean(senders.add(address)))
const server = createAdaptorServer({fetch: peer.fetch}) as Server
let origin = ''
beforeAll(async () => {
  peer.attach(server)
  await new Promise<void>(resolve => server.listen(0, '127.0.0.1', resolve))
  origin = `http://127.0.0.1:${(server.address() as AddressInfo).port}`
})
afterAll(() => {
  peer.endSessions()
  server.close()
  service.close()
})

const getToken = () => request<{value: string; requestId: string}>('GET', '/audio/realtime-token')

const offer = (token: string, sdp: string, type = 'application/sdp') =>
  fetch(`${origin}/v1/realtime/calls?model=gpt-realtime`, {
    method: 'POST',
    headers: {authorization: `Bearer ${token}`, 'content-type': type},
    body: sdp,
  })

test('a token is issued only with AI consent', () => {
  request('PATCH', '/users/me', {aiProcessingEnabled: false})
  expect(call('GET', '/audio/realtime-token').status).toBe(403)
  request('PATCH', '/users/me', {aiProcessingEnabled: true})
})

test('a WebRTC offer is answered once per token', async () => {
  const connection = new RTCPeerConnection({iceServers: []})
  const channel = connection.createDataChannel('oai-events')
  const opened = new Promise(resolve => (channel.onopen = () => resolve(undefined)))
  await connection.setLocalDescription(await connection.createOffer())
  const {sdp} = connection.localDescription!
  const {value} = getToken()
  expect((await offer('invented', sdp)).status).toBe(401)
  const answer = await offer(value, sdp)
  expect(answer.status).toBe(201)
  expect((await offer(value, sdp)).status).toBe(401)

  await connection.setRemoteDescription({type: 'answer', sdp: await answer.text()})
  await opened
  expect(senders.size).toBeGreaterThan(0)
  const reply = new Promise(resolve => channel.onMessage.subscribe(text => resolve(String(text))))
  channel.send(JSON.stringify(buildNoteDictationSessionUpdate('en')))
  expect(await reply).toBe('{"type":"session.updated"}')
  const closed = new Promise(resolve => (channel.onclose = () => resolve(undefined)))
  peer.endSessions()
  await closed
  await connection.close()
})

test.each([
  ['no offer', 'hello', undefined],
  ['an offer of another type', 'v=0', 'text/plain'],
])('%s is refused', async (_fault, sdp, type) => {
  expect((await offer(getToken().value, sdp, type)).status).toBe(400)
})

test('text can be sent over a WebSocket', async () => {
  control.setSpeechScript({answers: [[{name: 'createTask', arguments: {title: 'Milk'}}]]})
  const calls: unknown[] = []
  const count = await runRealtimeTextCapture(
    {
      apiFetch: (async () => getToken()) as ApiFetch,
      text: 'Milk',
      onToolCall: (name, values) => calls.push([name, values]),
    },
    {
      clock: systemClock,
      openSocket: protocols =>
        new WebSocket(
          `${origin.replace('http', 'ws')}/v1/realtime?model=gpt-realtime`,
          protocols,
        ) as SpeechSocket,
      usage: {
        flushAiUsageReports: async () => {},
        sendAiUsageReport: async () => true,
        reportRealtimeSessionEnd: async () => {},
        reportRealtimeUsage: async () => {},
      },
    },
  )
  expect(count).toBe(1)
  expect(calls).toEqual([['createTask', {title: 'Milk'}]])
  control.reset()
})

test('the usage of a session is stored once, and only for its owner', () => {
  const {requestId} = getToken()
  const report = {requestId, responseId: 'r', model: 'm', durationSeconds: 2, usage: {}}
  const send = (body: object) => call('POST', '/ai-usage/realtime', body).status
  expect(send(report)).toBe(204)
  expect(send(report)).toBe(204)
  expect(send({requestId, durationSeconds: 1, reason: 'canceled'})).toBe(204)
  expect(send({requestId, durationSeconds: 1})).toBe(400)
  expect(send({...report, requestId: 'another'})).toBe(404)
})

test('voice detection ignores silence, clicks and short breaths', () => {
  const heard: boolean[] = []
  const hear = createVoiceActivityDetector(isSpeaking => heard.push(isSpeaking))
  let now = 0
  const sound = (level: number, ms: number) => {
    for (const end = now + ms; now < end; now += 20) hear(level, now, 500)
  }
  sound(127, 200)
  sound(20, 40)
  sound(127, 200)
  expect(heard).toEqual([])
  sound(25, 400)
  sound(127, 400)
  sound(25, 400)
  expect(heard).toEqual([true])
  sound(127, 600)
  expect(heard).toEqual([true, false])
})

function createSession(update: object, script?: SpeechScript) {
  const clock = createVirtualClock()
  const events: {type: string; response?: {output: {name: string; arguments: string}[]}}[] = []
  let id = 0
  const model = createSpeechModelStub({
    send: event => events.push(event as (typeof events)[number]),
    schedule: (ms, step) => void clock.setTimeout(step, ms),
    newId: () => String(++id),
    script,
  })
  const receive = (event: object) => model.receive(JSON.stringify(event))
  receive(update)
  return {
    receive,
    clock,
    model,
    types: () => events.splice(0).map(({type}) => type),
    calls: () =>
      events.flatMap(({response}) =>
        (response?.output ?? []).map(({name, arguments: values}) => [
          name,
          JSON.parse(values) as Record<string, unknown>,
        ]),
      ),
  }
}

test('an invalid date in the instructions doesn’t break the session', () => {
  const sent: object[] = []
  const model = createSpeechModelStub({
    send: event => sent.push(event),
    schedule: (_ms, step) => step(),
    newId: () => 'x',
  })
  const audio = {input: {transcription: {language: 'en'}, turn_detection: {}}}
  const tools = [{type: 'function', name: 'createTask', parameters: {}}]
  const session = {type: 'realtime', tools, audio, instructions: 'Now: 2026-13-45T10:00'}
  for (const event of [
    {type: 'session.update', session},
    {type: 'conversation.item.create', item: {type: 'message'}},
    {type: 'response.create'},
  ])
    model.receive(JSON.stringify(event))
  expect(sent.at(-1)).toMatchObject({type: 'response.done'})
})

test('without a script the model returns a sample in the session’s language', async () => {
  const {receive, clock, model, calls} = createSession(buildNoteDictationSessionUpdate('en'))
  model.hear(true)
  model.hear(false)
  receive({type: 'response.create'})
  await clock.advance(1000)
  expect(calls()).toEqual([['setNoteText', {text: expect.stringContaining('This is a sample')}]])
  receive({type: 'response.create'})
  await clock.advance(1000)
  expect(calls()).toHaveLength(1)
})

test('a turn can be committed before a silence, and ends only once', () => {
  const {receive, model, types} = createSession(buildNoteDictationSessionUpdate('en'))
  model.hear(true)
  receive({type: 'input_audio_buffer.commit'})
  const heard = ['input_audio_buffer.speech_started', 'input_audio_buffer.committed']
  expect(types()).toEqual(['session.updated', ...heard])
  model.hear(false)
  expect(types()).toEqual([])
})

test.each([
  ['no JSON', undefined],
  ['an unknown event', {type: 'input_audio_buffer.append'}],
  ['settings without sound', {type: 'session.update', session: {type: 'realtime', tools: []}}],
  [
    'an answer to no call',
    {type: 'conversation.item.create', item: {type: 'function_call_output', call_id: 'x'}},
  ],
  ['the end of nothing', {type: 'response.cancel'}],
  ['the end of a silence', {type: 'input_audio_buffer.commit'}],
])('%s is refused', (_fault, event) => {
  const {receive, types} = createSession(buildNoteDictationSessionUpdate('en'))
  expect(types()).toEqual(['session.updated'])
  receive(event as object)
  expect(types()).toEqual(['error'])
})
