import {createTestService} from '../testing'

interface Payload {
  sequence: number
  text: string
  eventId: string
  message: {text: string}
  streamingMessages: unknown[]
}

interface ReceivedEvent {
  event: string
  payload: Payload
}

function setUp() {
  let now = Date.parse('2026-03-10T12:00:00.000Z')
  const anna = createTestService({now: () => now})
  anna.request('PATCH', '/users/me', {aiProcessingEnabled: true})
  const received: ReceivedEvent[] = []
  const {emit} = anna.service.connect(anna, (event, payload) =>
    received.push({event, payload: payload as Payload}),
  )
  return {
    ...anna,
    received,
    ask: (fields: object) =>
      emit('ai:chat:send', {
        requestId: 'r',
        text: 'What now?',
        scope: {type: 'all'},
        ...fields,
      }) as {
        ok: boolean
        sessionId: string
      },
    emit,
    passTime: (ms: number) => {
      now += ms
      anna.service.tick()
    },
    payloadsOf: (event: string) =>
      received.filter(each => each.event === event).map(each => each.payload),
  }
}

test('an answer is streamed in numbered parts and uses the account’s tasks', () => {
  const {request, ask, passTime, payloadsOf} = setUp()
  request('PUT', '/tasks/t', {
    title: 'Оплатить счёт',
    updatedAt: null,
    scheduledAt: '2026-03-08T08:00:00Z',
  })
  const {ok, sessionId} = ask({})
  expect(ok).toBe(true)
  expect(ask({})).toEqual({ok, sessionId})
  expect(payloadsOf('ai:chat:user:created')).toHaveLength(1)
  for (let step = 0; step < 40; step += 1) passTime(200)
  const pieces = payloadsOf('ai:chat:assistant:delta')
  expect(pieces.map(({sequence}) => sequence)).toEqual(pieces.map((_, place) => place + 1))
  const [end] = payloadsOf('ai:chat:assistant:completed')
  expect(pieces.map(({text}) => text).join('')).toBe(end!.message.text)
  expect(end!.message.text).toContain('Оплатить счёт')
  const messages = request<{role: string}[]>('GET', `/ai-chat/${sessionId}/messages`)
  expect(messages.map(({role}) => role)).toEqual(['user', 'assistant'])

  ask({requestId: 'r2', sessionId})
  passTime(1500)
  expect(payloadsOf('ai:chat:assistant:delta').at(-1)!.sequence).toBe(pieces.length + 1)
})

test('a reconnected device gets the streamed part of an answer, or the completed answer', () => {
  const {ask, passTime, emit, payloadsOf} = setUp()
  ask({})
  passTime(1000)
  emit('ai:subscribe', {})
  const [{streamingMessages}] = payloadsOf('ai:snapshot') as [Payload]
  expect(streamingMessages).toMatchObject([{sequence: 1, message: {role: 'assistant'}}])
  passTime(60_000)
  emit('ai:subscribe', {})
  expect(new Set(payloadsOf('ai:chat:assistant:completed').map(({eventId}) => eventId)).size).toBe(
    1,
  )
})

test('the next page of conversations starts after the last one, even if a conversation was deleted', () => {
  const {request, ask, emit, passTime} = setUp()
  const sessions = ['a', 'b', 'c', 'd'].map(requestId => {
    passTime(1000)
    return ask({requestId, text: requestId}).sessionId
  })
  interface Page {
    items: {title: string}[]
    nextCursor: string | null
  }
  const {items, nextCursor} = request<Page>('GET', '/ai-chat?limit=2')
  emit('ai:chat:delete', {sessionId: sessions[3]})
  const next = request<Page>('GET', `/ai-chat?limit=2&cursor=${encodeURIComponent(nextCursor!)}`)
  expect([...items, ...next.items].map(({title}) => title)).toEqual(['d', 'c', 'b', 'a'])
  expect(next.nextCursor).toBeNull()
})

test('messages are listed from the newest', () => {
  const {request, ask, passTime} = setUp()
  const {sessionId} = ask({text: 'first'})
  passTime(60_000)
  ask({requestId: 'r2', sessionId, text: 'second'})
  passTime(60_000)
  const read = (query: string) =>
    request<{role: string; text: string}[]>('GET', `/ai-chat/${sessionId}/messages${query}`)
  expect(read('')).toHaveLength(4)
  expect(read('?limit=2')).toMatchObject([{role: 'user', text: 'second'}, {role: 'assistant'}])
})

test('a workspace is assessed by its dates, and the summary covers all workspaces', () => {
  const {request} = setUp()
  request('POST', '/workspaces', {name: 'Пусто'})
  expect(request('POST', '/pm/portfolio/summary')).toEqual({
    summary: null,
    emptyState: 'no_assessments',
  })
  const phases = [{id: 'p', title: 'Стены', status: 'current', plannedEnd: '2026-03-01'}]
  const {id} = request<{id: string}>('POST', '/workspaces', {name: 'Кухня', phases})
  request('PUT', '/tasks/t', {
    title: 'Смета',
    workspaceId: id,
    updatedAt: null,
    deadline: '2026-03-02T08:00:00Z',
  })
  expect(request('POST', `/workspaces/${id}/pm/assessment`)).toMatchObject({
    assessment: {
      status: 'blocked',
      currentPhase: {position: 1, total: 1},
      risks: [{risk: 'Смета'}],
    },
  })
  const headline = (locale: string) =>
    request<{assessment: {headline: string}}>('GET', `/workspaces/${id}/pm/state`, undefined, {
      'x-locale': locale,
    }).assessment.headline
  expect(headline('ru')).toContain('Этап')
  expect(headline('en')).toContain('phase')
  expect(request('POST', '/pm/portfolio/summary')).toMatchObject({
    summary: {text: expect.stringContaining('Кухня'), isStale: false},
  })
  request('DELETE', '/tasks/t')
  expect(request('GET', '/pm/portfolio/state')).toMatchObject({
    projects: [{assessment: {status: 'blocked'}}, {assessment: null}],
    summary: {isStale: true},
  })
})
