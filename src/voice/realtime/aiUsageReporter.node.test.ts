import {ApiError} from '@/auth/api/errors'
import type {ApiFetch} from '@/auth/types'
import {createMemoryStore} from '../../../testing/sessionDevice'
import {createVirtualClock, flushPromises} from '../../../testing/virtualClock'
import {createRealtimeSessionClock, fetchRealtimeToken} from './token'
import {createAiUsageReporter} from './aiUsageReporter'

const KEY = 'tandeo.ai-usage.realtime-queue.v1'

function createTestReporter() {
  const store = createMemoryStore()
  const clock = createVirtualClock()
  const usage = createAiUsageReporter({
    keyValueStore: store,
    clock,
    browserTabs: {runExclusive: (_name, work) => work()},
  })
  const posted: {requestId: string}[] = []
  /** Outcomes of the next reports; when empty, reports are accepted. */
  const refusals: (number | 'offline')[] = []
  const apiFetch: ApiFetch = async (path, options) => {
    if (path === '/audio/realtime-token') return 'token'
    posted.push(JSON.parse(options?.body as string) as {requestId: string})
    const refusal = refusals.shift()
    if (refusal === 'offline') throw new TypeError('Failed to fetch')
    if (refusal) throw new ApiError(refusal, 'no')
    return undefined
  }
  const queue = () =>
    JSON.parse(store.values.get(KEY) ?? '[]') as {attempts: number; body: object}[]
  return {
    store,
    clock,
    usage,
    posted,
    refusals,
    apiFetch,
    queue,
    queued: () => queue().map(({attempts}) => attempts),
    send: (requestId: string) =>
      usage.sendAiUsageReport(apiFetch, {requestId, durationSeconds: 1, reason: 'unpriced'}),
  }
}

beforeEach(() => jest.spyOn(console, 'warn').mockImplementation())
afterEach(() => jest.restoreAllMocks())

test.each<[number | 'offline', number]>([
  [400, 0],
  [404, 0],
  [408, 1],
  [429, 1],
  [503, 1],
  ['offline', 1],
])('after response %s the queue contains %s reports', async (refusal, count) => {
  const {send, refusals, queue} = createTestReporter()
  refusals.push(refusal)
  expect(await send('a')).toBe(false)
  expect(queue()).toHaveLength(count)
})

test('reports that fail concurrently are all queued, and retried in order', async () => {
  const {send, refusals, queue, posted, usage, apiFetch, store} = createTestReporter()
  refusals.push(503, 503, 503)
  await Promise.all([send('a'), send('b'), send('c')])
  expect(queue()).toHaveLength(3)
  posted.length = 0
  await usage.flushAiUsageReports(apiFetch)
  expect(posted.map(({requestId}) => requestId)).toEqual(['a', 'b', 'c'])
  expect(store.values.has(KEY)).toBe(false)
})

test('a report queued during a flush is kept', async () => {
  const {send, refusals, queue, usage, apiFetch} = createTestReporter()
  refusals.push(503)
  await send('old')
  refusals.push(503, 503)
  await Promise.all([usage.flushAiUsageReports(apiFetch), send('new')])
  expect(queue()).toMatchObject([
    {body: {requestId: 'old'}, attempts: 2},
    {body: {requestId: 'new'}, attempts: 1},
  ])
})

test('a report is dropped after six attempts or a permanent error', async () => {
  const {refusals, queued, usage, apiFetch, store} = createTestReporter()
  const entry = (attempts: number) => ({
    body: {requestId: String(attempts)},
    attempts,
    queuedAt: '',
  })
  store.values.set(KEY, JSON.stringify([entry(5), 'broken', {attempts: 1}, entry(4), entry(1)]))
  refusals.push(500, 500, 403)
  await usage.flushAiUsageReports(apiFetch)
  expect(queued()).toEqual([5])
})

test('the queue keeps only the latest fifty reports', async () => {
  const {send, refusals, queue} = createTestReporter()
  refusals.push(...Array.from({length: 51}, () => 503))
  for (let count = 0; count <= 50; count++) await send(String(count))
  expect(queue()).toHaveLength(50)
  expect(queue()[0]!.body).toMatchObject({requestId: '1'})
})

test('a response is reported with its token usage, or else with its duration', async () => {
  const {usage, apiFetch, posted} = createTestReporter()
  const response = {id: 'r', model: 'gpt-realtime', usage: {total_tokens: 7}}
  await usage.reportRealtimeUsage(apiFetch, 'q', response, 3)
  await usage.reportRealtimeUsage(apiFetch, 'q', {...response, usage: []}, 2)
  await usage.reportRealtimeUsage(apiFetch, 'q', undefined)
  await usage.reportRealtimeUsage(apiFetch, null, response, 3)
  expect(posted).toEqual([
    {
      requestId: 'q',
      responseId: 'r',
      model: 'gpt-realtime',
      durationSeconds: 3,
      usage: {total_tokens: 7},
    },
    {requestId: 'q', durationSeconds: 2, reason: 'unpriced'},
  ])
})

test.each<[unknown, string | null]>([
  ['token', null],
  [{value: 'token', requestId: ''}, null],
  [{value: 'token', requestId: 'q'}, 'q'],
])('token response %j is accepted', async (reply, requestId) => {
  const {usage, clock} = createTestReporter()
  const token = await fetchRealtimeToken(async () => reply, {usage, clock})
  expect(token).toEqual({value: 'token', requestId})
})

test.each([undefined, '', {value: ''}, {}])('token response %j is rejected', async reply => {
  const {usage, clock} = createTestReporter()
  await expect(fetchRealtimeToken(async () => reply, {usage, clock})).rejects.toThrow(
    'Realtime token is empty',
  )
})

test('flushing old reports delays a session by at most 2.5 seconds', async () => {
  const {clock} = createTestReporter()
  const asked = jest.fn(async () => 'token')
  const usage = {flushAiUsageReports: () => new Promise<void>(() => {})}
  const token = fetchRealtimeToken(asked, {usage, clock})
  await clock.advance(2499)
  expect(asked).not.toHaveBeenCalled()
  await clock.advance(1)
  await flushPromises()
  expect((await token).value).toBe('token')
})

test('each call to take() returns the seconds since the last one', async () => {
  const clock = createVirtualClock()
  const session = createRealtimeSessionClock(clock)
  expect(session.take()).toBe(0)
  session.start()
  await clock.advance(1400)
  expect([session.take(), session.take()]).toEqual([1, 0])
  await clock.advance(1500)
  expect(session.take()).toBe(2)
  session.stop()
  expect(session.take()).toBe(0)
})
