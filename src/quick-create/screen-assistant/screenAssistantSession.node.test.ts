import {createVirtualClock, flushPromises} from '../../../testing/virtualClock'
import type {ScreenAssistantBridge, ScreenAssistantCapture} from './bridge'
import {screenAssistantCopy} from './copy'
import {createScreenAssistantSession, type ScreenVoice} from './screenAssistantSession'

type Look = Partial<ScreenAssistantCapture> | null

const FRAMES = ['eA==', 'eQ=='].map(base64 => ({mimeType: 'image/jpeg', base64}))

function createWorld() {
  const clock = createVirtualClock()
  /** What the app asked of the device and the model. */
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

test('each time the user pauses, the model sees the screen as it is then', async () => {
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

test('what is said before the screen is shared is answered once it is', async () => {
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
  ['nothing was seen', ({see}) => see(null)],
  ['frames of another request', ({see}) => see({requestId: 'old'})],
  ['frames that the model refuses', ({refuseFrames}) => refuseFrames()],
  ['a look that fails', ({failLook}) => failLook()],
])('%s: the next words are answered again', async (_situation, prepare) => {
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
    'a device that can’t share',
    ({bridge}) => (bridge.simulatorUnsupported = true),
    'unavailableMessage',
  ],
  ['no session', ({bridge}) => (bridge.prepareSession = async () => ({})), 'unavailableMessage'],
  ['nobody starts the sharing', () => {}, 'sessionError'],
  ['a failed recording of the screen', ({status}) => (status.state = 'error'), 'sessionError'],
])('%s ends everything and says why', async (_situation, prepare, text) => {
  const world = createWorld()
  prepare(world)
  const screen = world.create()
  await screen.start(world.voice)
  await world.clock.advance(63_000)
  expect(screen.get().session).toMatchObject({phase: 'error', error: screenAssistantCopy[text]})
  expect(world.calls).toContain('cancel')
})

test('a build without the native module says so', async () => {
  const {create, voice, calls} = createWorld()
  const screen = create(null)
  await screen.start(voice)
  expect(screen.get().session.error).toBe(screenAssistantCopy.buildUnavailable)
  expect(calls).not.toContain('listen')
})

test('the system’s own controls end the sharing', async () => {
  const {clock, calls, status, screen} = await share()
  status.state = 'stopped'
  await clock.advance(700)
  expect(screen.get().session.phase).toBe('stopped')
  expect(calls.slice(1)).toEqual(['clean up', 'cancel'])
})

test('the user ends it: the model may finish, and what was recorded goes', async () => {
  const {clock, calls, screen} = await share()
  await screen.stop()
  expect(screen.get().session.phase).toBe('stopped')
  await clock.advance(2500)
  expect(calls.slice(1)).toEqual(['end', 'stop listening', 'clean up'])
})

test('leaving while the device prepares releases what comes later', async () => {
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
