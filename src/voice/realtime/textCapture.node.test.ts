import {createVirtualClock, flushPromises} from '../../../testing/virtualClock'
import type {ApiFetch} from '@/auth/types'
import {type SpeechSocket, runRealtimeTextCapture} from './textCapture'

const milk = {
  type: 'function_call',
  name: 'createTask',
  call_id: 'milk',
  arguments: '{"title":"Milk"}',
}

async function capture() {
  const clock = createVirtualClock()
  const sent: {type: string}[] = []
  const calls: string[] = []
  const reports: unknown[] = []
  let protocols: string[] = []
  let isClosed = false
  const socket: SpeechSocket = {
    send: text => sent.push(JSON.parse(text) as {type: string}),
    close: () => {
      isClosed = true
      socket.onclose?.()
    },
    onopen: null,
    onmessage: null,
    onerror: null,
    onclose: null,
  }
  const ended = jest.fn<void, [unknown]>()
  const apiFetch = (async () => ({value: 'secret', requestId: 'ledger'})) as ApiFetch
  const usage = {
    flushAiUsageReports: async () => {},
    sendAiUsageReport: async () => true,
    reportRealtimeUsage: async (_fetch: ApiFetch, id: unknown, _response: unknown, seconds = 0) =>
      void reports.push(['response', id, seconds]),
    reportRealtimeSessionEnd: async (_fetch: ApiFetch, id: unknown, seconds: number) => {
      if (seconds > 0) reports.push(['end', id, seconds])
    },
  }
  runRealtimeTextCapture(
    {apiFetch, text: 'Milk', onToolCall: name => calls.push(name)},
    {
      clock,
      usage,
      openSocket: given => {
        protocols = given
        return socket
      },
    },
  ).then(ended, (error: Error) => ended(error.message))
  await flushPromises()
  return {
    clock,
    socket,
    sent,
    calls,
    reports,
    ended,
    protocols,
    isClosed: () => isClosed,
    hear: (event: object) => socket.onmessage?.({data: JSON.stringify(event)}),
  }
}

test('a text becomes tool calls, each executed once', async () => {
  const {clock, socket, sent, calls, reports, ended, protocols, isClosed, hear} = await capture()
  expect(protocols).toEqual(['realtime', 'openai-insecure-api-key.secret'])
  socket.onopen?.()
  expect(sent.map(({type}) => type)).toEqual([
    'session.update',
    'conversation.item.create',
    'response.create',
  ])
  await clock.advance(2000)
  hear({type: 'response.output_item.done', item: milk})
  const refused = {...milk, call_id: 'refused', arguments: ''}
  hear({type: 'response.done', response: {output: [milk, {type: 'message'}, refused]}})
  hear({type: 'error', message: 'too late'})
  await flushPromises()
  expect(calls).toEqual(['createTask', 'needsClarification'])
  expect(ended.mock.calls).toEqual([[2]])
  expect(reports).toEqual([['response', 'ledger', 2]])
  expect(isClosed()).toBe(true)
})

type Capture = Awaited<ReturnType<typeof capture>>

test.each<[string, boolean, (capture: Capture) => unknown, unknown[]]>([
  ['Realtime parsing timed out', true, ({clock}) => clock.advance(25_000), [['end', 'ledger', 25]]],
  ['Could not connect to Realtime', false, ({socket}) => socket.onerror?.(), []],
  ['Realtime socket error', true, ({socket}) => socket.onerror?.(), []],
  ['Realtime socket closed before parsing finished', true, ({socket}) => socket.onclose?.(), []],
  ['{"code":"busy"}', true, ({hear}) => hear({type: 'error', error: {code: 'busy'}}), []],
  ['Realtime parsing failed', true, ({hear}) => hear({type: 'error'}), []],
])('%s', async (message, opens, happen, reports) => {
  const session = await capture()
  if (opens) session.socket.onopen?.()
  await happen(session)
  await flushPromises()
  expect(session.ended.mock.calls).toEqual([[message]])
  expect(session.isClosed()).toBe(true)
  expect(session.reports).toEqual(reports)
})
