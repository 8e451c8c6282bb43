import {
  completeScreenAssistantTurn,
  enqueueScreenAssistantTurn,
  initialScreenAssistantSessionState as initial,
  reduceScreenAssistantSession as reduce,
  type ScreenAssistantSessionEvent,
  type ScreenAssistantSessionState,
  startQueuedScreenAssistantTurn,
} from './state'

const play = (events: ScreenAssistantSessionEvent[], from = initial) => events.reduce(reduce, from)

const live = play([{type: 'voiceConnected'}, {type: 'broadcastStarted', startedAtMs: 5}])
const waiting = play([{type: 'turnCommitted', requestId: 'a'}], live)
const understood = play([{type: 'draftUnderstood'}], live)
const stopped = play([{type: 'stopped'}], waiting)

test.each<[string, ScreenAssistantSessionState, ScreenAssistantSessionEvent]>([
  ['speech before sharing', initial, {type: 'speechStarted'}],
  ['a second request', waiting, {type: 'turnCommitted', requestId: 'b'}],
  ['a late frame', waiting, {type: 'frameSent', requestId: 'b'}],
  ['a late timeout', live, {type: 'captureTimedOut', requestId: 'a'}],
  ['the end of a response that created a draft', understood, {type: 'responseDone'}],
  ['resuming while a frame is pending', waiting, {type: 'resumeWatching'}],
  ['a second start', live, {type: 'broadcastStarted', startedAtMs: 9}],
  ['a start after the end', stopped, {type: 'broadcastStarted', startedAtMs: 9}],
])('%s changes nothing', (_situation, state, event) => {
  expect(reduce(state, event)).toBe(state)
})

test('activities of a turn, from speech to draft', () => {
  const steps: ScreenAssistantSessionEvent[] = [
    {type: 'speechStarted'},
    {type: 'turnCommitted', requestId: 'a'},
    {type: 'frameSent', requestId: 'a'},
    {type: 'responseStarted'},
    {type: 'draftUnderstood'},
    {type: 'resumeWatching'},
  ]
  const activities = steps.map((_step, index) => play(steps.slice(0, index + 1), live).activity)
  expect(activities).toEqual([
    'hearing',
    'waitingForFrame',
    'sendingFrame',
    'thinking',
    'understood',
    'watching',
  ])
})

test('a stopped session keeps its start time, and a later failure is shown', () => {
  expect(stopped).toMatchObject({phase: 'stopped', sharingStartedAtMs: 5, pendingRequestId: null})
  expect(reduce(stopped, {type: 'failed', error: 'No'})).toMatchObject({
    phase: 'error',
    error: 'No',
  })
})

test('all speech during a turn becomes one more turn', () => {
  let {state, shouldStart} = enqueueScreenAssistantTurn({active: false, queued: false}, true)
  expect(shouldStart).toBe(true)
  for (let turn = 0; turn < 3; turn += 1) {
    ;({state, shouldStart} = enqueueScreenAssistantTurn(state, true))
    expect(shouldStart).toBe(false)
  }
  ;({state, shouldStart} = completeScreenAssistantTurn(state))
  expect(shouldStart).toBe(true)
  expect(completeScreenAssistantTurn(state).shouldStart).toBe(false)
})

test('a turn before sharing starts is queued', () => {
  const {state, shouldStart} = enqueueScreenAssistantTurn({active: false, queued: false}, false)
  expect(shouldStart).toBe(false)
  expect(startQueuedScreenAssistantTurn(state).shouldStart).toBe(true)
})
