import {createVirtualClock, flushPromises} from '../../../testing/virtualClock'
import type {ScreenAssistantBridge, ScreenAssistantCapture} from './bridge'
import {screenAssistantCopy} from './copy'
import {createScreenAssistantSession, type ScreenVoice} from './screenAssistantSession'

type Look = Partial<ScreenAssistantCapture> | null

const FRAMES = ['eA==', 'eQ=='].map(base64 => ({mimeType: 'image/jpeg', base64}))

function createWorld() {
  const clock = createVirtualClock()
  /** Log of calls to the device and the model. */
  const calls: string[] = []
  const status = {state: 'waiting', error: undefined as string | undefined}
  let look: Look = {}
  let canLook = true
  let failsToLook = false
  let count = 0
  const note = async (call: string) => void calls.push(call)

  const voice: ScreenVoice = {
    startRecording: () => note('listen'),
    stopRecording: async () => {
      await note('stop listening')
      return null
    },
    cancelRecording: () => note('cancel'),
    submitInputImageResponse(frames, id) {
      calls.push(`show ${frames.length} for ${id}`)
      return canLook
    },
  }
  const bridge: ScreenAssistantBridge = {
    prepareSession: async () => ({sessionId: 'screen'}),
    getStatus: async () => status,
    requestCapture(_session, id) {
      const isFailing = failsToLook
      failsToLook = false
      return isFailing ? Promise.reject(new Error('no')) : note(`look ${id}`)
    },
    awaitCapture: async (sessionId, requestId) =>
      look && {sessionId, requestId, frames: FRAMES, ...look},
    requestStop: () => note('end'),
    cleanup: () => note('clean up'),
  }
  const create = (given: ScreenAssistantBridge | null = bridge) =>
    createScreenAssistantSession({
      clock,
      newId: () => `r${++count}`,
      bridge: given,
      liveActivity: {
        start: async () => ({status: 'unavailable'}),
        update: async () => ({status: 'unavailable'}),
        end: async () => {},
      },
    })
  return {
    clock,
    calls,
    status,
    voice,
    bridge,
    create,
    see: (next: Look) => (look = next),
    failLook: () => (failsToLook = true),
    refuseFrames: () => (canLook = false),
  }
}

async function share() {
  const world = createWorld()
  const screen = world.create()
  await screen.start(world.voice)
  world.status.state = 'broadcasting'
  await world.clock.advance(700)
  const activity = () => screen.get().session.activity
  const speak = async () => {
    screen.handleActivity('turnCommitted')
    await world.clock.advance(0)
  }
  return {...world, screen, activity, speak}
}

beforeEach(() => jest.spyOn(console, 'warn').mockImplementation())
afterEach(() => jest.restoreAllMocks())

test('after each pause in speech the model receives a current screenshot', async () => {
  const {clock, calls, screen, activity, speak} = await share()
  expect(screen.get()).toMatchObject({openRequest: 1, session: {phase: 'active'}})
  await speak()
  expect(calls).toEqual(['listen', 'look r1', 'show 2 for r1'])
  await speak()
  await speak()
  expect(calls).toHaveLength(3)

  screen.handleToolCall('createTask')
  screen.handleActivity('responseDone')
  await clock.advance(0)
  expect(calls.slice(3)).toEqual(['look r2', 'show 2 for r2'])
  screen.handleActivity('responseDone')
  await clock.advance(2500)
  expect(activity()).toBe('watching')
  expect(calls).toHaveLength(5)
})

test('speech before sharing starts is answered after it has started', async () => {
  const {clock, calls, status, voice, create} = createWorld()
  const screen = create()
  await screen.start(voice)
  screen.handleActivity('turnCommitted')
  await clock.advance(1400)
  expect(calls).toEqual(['listen'])
  status.state = 'broadcasting'
  await clock.advance(700)
  expect(calls).toEqual(['listen', 'look r1', 'show 2 for r1'])
})

test.each<[string, (world: Awaited<ReturnType<typeof share>>) => unknown]>([
  ['no screenshot in time', ({see}) => see(null)],
  ['frames of another request', ({see}) => see({requestId: 'old'})],
  ['frames that the model rejects', ({refuseFrames}) => refuseFrames()],
  ['a failed screenshot request', ({failLook}) => failLook()],
])('%s: the next speech is answered again', async (_situation, prepare) => {
  const world = await share()
  const {clock, screen, activity, speak, see} = world
  prepare(world)
  await speak()
  expect(screen.get().session).toMatchObject({phase: 'active', pendingRequestId: null})
  await clock.advance(1600)
  expect(activity()).toBe('watching')
  see({})
  await speak()
  expect(world.calls.at(-1)).toMatch(/r2$/)
})

test.each<
  [string, (world: ReturnType<typeof createWorld>) => unknown, keyof typeof screenAssistantCopy]
>([
  [
    'a device without screen sharing',
    ({bridge}) => (bridge.simulatorUnsupported = true),
    'unavailableMessage',
  ],
  ['no session', ({bridge}) => (bridge.prepareSession = async () => ({})), 'unavailableMessage'],
  ['sharing not started in time', () => {}, 'sessionError'],
  ['a failed screen recording', ({status}) => (status.state = 'error'), 'sessionError'],
])('%s ends the session with an error', async (_situation, prepare, text) => {
  const world = createWorld()
  prepare(world)
  const screen = world.create()
  await screen.start(world.voice)
  await world.clock.advance(63_000)
  expect(screen.get().session).toMatchObject({phase: 'error', error: screenAssistantCopy[text]})
  expect(world.calls).toContain('cancel')
})

test('a build without the native module shows an error', async () => {
  const {create, voice, calls} = createWorld()
  const screen = create(null)
  await screen.start(voice)
  expect(screen.get().session.error).toBe(screenAssistantCopy.buildUnavailable)
  expect(calls).not.toContain('listen')
})

test("stopping in the system's controls ends the session", async () => {
  const {clock, calls, status, screen} = await share()
  status.state = 'stopped'
  await clock.advance(700)
  expect(screen.get().session.phase).toBe('stopped')
  expect(calls.slice(1)).toEqual(['clean up', 'cancel'])
})

test('stopping in the app lets the model finish, then deletes the recording', async () => {
  const {clock, calls, screen} = await share()
  await screen.stop()
  expect(screen.get().session.phase).toBe('stopped')
  await clock.advance(2500)
  expect(calls.slice(1)).toEqual(['end', 'stop listening', 'clean up'])
})

test('a session prepared after the screen was closed is cleaned up', async () => {
  const {clock, calls, bridge, voice, create} = createWorld()
  let answer = (_session: {sessionId: string}) => {}
  bridge.prepareSession = () => new Promise(resolve => (answer = resolve))
  const screen = create()
  void screen.start(voice)
  await flushPromises()
  screen.dispose()
  answer({sessionId: 'late'})
  await clock.advance(3000)
  expect(calls).toEqual(['listen', 'cancel', 'clean up'])
  expect(screen.get().openRequest).toBe(0)
})
