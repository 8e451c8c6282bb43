import type {ApiFetch} from '@/auth/types'
import {dataCopy} from '@/data/copy'
import {systemCopy} from '@/i18n/systemCopy'
import type {DataChannel, PeerConnection, SoundBuffer, SoundTrack} from '@/platform/types'
import {createVirtualClock, flushPromises} from '../../../testing/virtualClock'
import {createVoiceEngine, type EngineDevice, type SmartCaptureVoiceOptions} from './engine'
import type {SpeechSocket} from './textCapture'
import {createMicrophoneLock} from './microphoneLock'

type Step =
  | 'consent'
  | 'file'
  | 'permission'
  | 'mode'
  | 'microphone'
  | 'token'
  | 'answer'
  | 'capture'

/** Minimal event target. */
function createEvents() {
  const listeners: [string, (event: object) => void][] = []
  return {
    addEventListener: (type: string, listener: (event: object) => void) =>
      void listeners.push([type, listener]),
    fire: (type: string, event = {}) =>
      listeners.forEach(([heard, listener]) => heard === type && listener(event)),
  }
}

/** Creates a fake device and speech service. Each step can be made to fail or to wait. */
function createWorld() {
  const clock = createVirtualClock()
  const failures = new Map<Step, unknown>()
  const held = new Map<Step, Promise<void>>()
  /** Resources that are open: microphones, connections, files. */
  const open = new Set<string>()
  const modes: string[] = []
  const reports: unknown[][] = []
  const lines: ReturnType<typeof createLine>[] = []
  let count = 0

  async function runStep(step: Step) {
    await held.get(step)
    if (failures.has(step)) throw failures.get(step)
    return true
  }
  function opened(kind: string) {
    const name = `${kind} ${++count}`
    open.add(name)
    return () => void open.delete(name)
  }

  function createLine() {
    const channelEvents = createEvents()
    const connectionEvents = createEvents()
    const sent: {type: string}[] = []
    const channel = {
      ...channelEvents,
      readyState: 'connecting',
      send: (text: string) => sent.push(JSON.parse(text) as {type: string}),
      close() {
        channel.readyState = 'closed'
        channelEvents.fire('close')
      },
    }
    const connection = {
      ...connectionEvents,
      connectionState: 'new',
      iceGatheringState: 'complete',
      localDescription: {sdp: 'offer'},
      addTrack: () => ({getStats: async () => ({a: {kind: 'audio', audioLevel: 1}})}),
      createDataChannel: () => channel as DataChannel,
      createOffer: async () => ({type: 'offer' as const, sdp: 'offer'}),
      setLocalDescription: async () => {},
      setRemoteDescription: async () => {},
      getStats: async () => ({}),
      close: opened('connection'),
    } satisfies PeerConnection
    const hear = (type: string, fields = {}) =>
      channelEvents.fire('message', {data: JSON.stringify({type, ...fields})})
    return {
      sent,
      channel,
      connection,
      hear,
      connect() {
        channel.readyState = 'open'
        channelEvents.fire('open')
        return flushPromises()
      },
      answer(...output: object[]) {
        hear('response.created', {response: {id: 'r'}})
        hear('response.done', {response: {id: 'r', output}})
        return flushPromises()
      },
    }
  }

  /** Text sent to the model over the latest socket. */
  const read: string[] = []
  let socket: SpeechSocket | undefined
  const tracks: SoundTrack[] = []
  let unplug = () => {}
  let onBuffer = (_buffer: SoundBuffer) => {}
  const microphone: EngineDevice['microphone'] = {
    requestPermission: () => runStep('permission'),
    setMode: async mode => {
      modes.push(mode)
      if (mode !== 'rest') await runStep('mode')
    },
    async capture(listener) {
      await runStep('capture')
      onBuffer = listener
      return opened('capture')
    },
  }
  const apiFetch: ApiFetch = async () => {
    await runStep('token')
    return {value: 'secret', requestId: 'ledger'}
  }
  const device: EngineDevice = {
    clock,
    microphone,
    microphoneLock: createMicrophoneLock(microphone),
    files: {
      async create() {
        await runStep('file')
        const close = opened('file')
        return {
          append: () => {},
          finish: () => {
            close()
            return 'file:///sound.wav'
          },
          discard: close,
          leave: close,
        }
      },
    },
    getWebRtcModule: async () => ({
      async openMicrophone() {
        await runStep('microphone')
        const track = {
          enabled: true,
          stop: opened('microphone'),
          addEventListener: (_event: 'ended', listener: () => void) => (unplug = listener),
        }
        tracks.push(track)
        return {getAudioTracks: () => [track], getTracks: () => [track]}
      },
      createConnection() {
        lines.push(createLine())
        return lines.at(-1)!.connection
      },
    }),
    speechUrl: 'http://speech.test',
    async request() {
      await runStep('answer')
      return new Response('answer')
    },
    openSocket() {
      socket = {
        send: text => void read.push(text),
        close: () => {},
        onopen: null,
        onmessage: null,
        onerror: null,
        onclose: null,
      }
      return socket
    },
    usage: {
      flushAiUsageReports: async () => {},
      sendAiUsageReport: async () => true,
      reportRealtimeUsage: async (_fetch, id, _response, seconds) =>
        void reports.push(['response', id, seconds]),
      reportRealtimeSessionEnd: async (_fetch, id, seconds, reason) => {
        if (seconds > 0) reports.push([reason, id, seconds])
      },
    },
  }

  return {
    clock,
    failures,
    open,
    modes,
    reports,
    tracks,
    device,
    read,
    socket: () => socket,
    unplug: () => unplug(),
    line: () => lines.at(-1)!,
    say: (samples: number) => onBuffer({data: new Int16Array(samples).buffer}),
    /** Blocks the step until the returned function is called. */
    hold: (step: Step) => {
      let go = () => {}
      held.set(step, new Promise(resolve => (go = resolve)))
      return async () => {
        held.delete(step)
        go()
        await flushPromises()
      }
    },
    createEngine(options: Partial<SmartCaptureVoiceOptions> = {}) {
      const calls: string[] = []
      const engine = createVoiceEngine(device, {
        apiFetch,
        onToolCall: name => calls.push(name),
        requestVoiceConsent: () => runStep('consent'),
        requestAiConsent: async () => true,
        ...options,
      })
      const outcomes: unknown[] = []
      const track = (work: Promise<unknown>) => {
        work.then(
          value => outcomes.push(value),
          (error: Error) => outcomes.push(error),
        )
        return flushPromises()
      }
      return {
        ...engine,
        calls,
        outcomes,
        begin: () => track(engine.controls.startRecording()),
        stop: () => track(engine.controls.stopRecording()),
        cancel: () => track(engine.controls.cancelRecording()),
        state: () => engine.get().state,
        error: () => engine.get().error,
      }
    },
  }
}

const milk = {type: 'function_call', name: 'createTask', call_id: 'm', arguments: '{"title":"M"}'}
const {voice} = systemCopy

beforeEach(() => jest.spyOn(console, 'warn').mockImplementation())
afterEach(() => jest.restoreAllMocks())

async function record(options?: Partial<SmartCaptureVoiceOptions>) {
  const world = createWorld()
  const engine = world.createEngine(options)
  await engine.begin()
  await world.line().connect()
  return {world, engine, line: world.line()}
}

test('speech becomes tool calls, and all resources are closed', async () => {
  const {world, engine, line} = await record()
  expect(engine.get()).toMatchObject({state: 'recording', recordingSeconds: 0})
  expect(line.sent.map(({type}) => type)).toEqual(['session.update'])
  await world.clock.advance(2000)
  expect(engine.get().recordingSeconds).toBe(2)
  expect(engine.get().bars.at(-1)).toBeGreaterThan(0.9)

  line.hear('conversation.item.input_audio_transcription.completed', {transcript: 'Milk'})
  const {bars} = engine.get()
  await engine.stop()
  expect(engine.state()).toBe('parsing')
  expect(line.sent.at(-1)).toEqual({type: 'response.create'})
  await world.clock.advance(1000)
  await line.answer(milk)
  expect(engine.outcomes).toEqual([undefined, null])
  expect(engine.get()).toEqual({
    state: 'idle',
    error: null,
    recordingSeconds: 2,
    bars,
    lastTranscript: 'Milk',
  })
  expect(engine.calls).toEqual(['createTask'])
  expect(world.reports).toEqual([['response', 'ledger', 3]])
  expect([...world.open]).toEqual([])
  expect(world.modes).toEqual(['dictation', 'rest'])
})

test('after stopping, the muted microphone stays open until the last words are committed', async () => {
  const {world, engine, line} = await record()
  await line.answer()
  line.hear('input_audio_buffer.speech_started')
  await engine.stop()
  expect(world.tracks[0]!.enabled).toBe(false)
  expect([...world.open]).toContain('microphone 1')
  line.hear('input_audio_buffer.committed')
  await flushPromises()
  expect([...world.open]).not.toContain('microphone 1')
  await line.answer(milk)
  expect(engine.calls).toEqual(['createTask'])
  expect(engine.state()).toBe('idle')
})

test.each([
  ['a session with outlastsOwner finishes after its field is unmounted', true],
  ['other sessions end when their form is unmounted', false],
])('%s', async (_owner, outlastsOwner) => {
  const {world, engine, line} = await record({outlastsOwner})
  engine.dispose()
  await flushPromises()
  expect(world.tracks[0]!.enabled).toBe(!outlastsOwner)
  await line.answer(milk)
  expect(engine.calls).toEqual(outlastsOwner ? ['createTask'] : [])
  expect([...world.open]).toEqual([])
})

type TestWorld = ReturnType<typeof createWorld>
type Line = ReturnType<TestWorld['line']>
const timeOut = ({clock}: TestWorld) => clock.advance(15_000)

describe('a failed start reports one error and closes all resources:', () => {
  test.each<[string, (world: TestWorld) => void, (world: TestWorld) => unknown, string]>([
    [
      'no file',
      ({failures}) => failures.set('file', new Error('full')),
      flushPromises,
      voice.recordStartFailed,
    ],
    [
      'no permission',
      ({device}) => {
        device.microphone.requestPermission = async () => false
      },
      flushPromises,
      voice.noMicAccess,
    ],
    [
      'a refused microphone',
      ({failures}) => failures.set('microphone', new Error('NotAllowedError')),
      flushPromises,
      voice.noMicAccess,
    ],
    [
      'no WebRTC',
      ({device}) => {
        device.getWebRtcModule = async () => null
      },
      flushPromises,
      systemCopy.webRtcUnavailable,
    ],
    [
      'no connection',
      ({failures}) => failures.set('token', new TypeError('Failed to fetch')),
      flushPromises,
      dataCopy.socket.noConnection,
    ],
    [
      'a token request without a response',
      ({hold}) => void hold('token'),
      timeOut,
      voice.recordStartFailed,
    ],
    [
      'an offer without a response',
      ({hold}) => void hold('answer'),
      timeOut,
      voice.recordStartFailed,
    ],
    [
      'a refused offer',
      ({device}) => {
        device.request = async () => new Response(null, {status: 500})
      },
      flushPromises,
      voice.recordStartFailed,
    ],
    ['a channel that never opens', () => {}, timeOut, voice.recordStartFailed],
    [
      'a channel that closes',
      () => {},
      ({line}) => line().channel.close(),
      voice.recordStartFailed,
    ],
    [
      'a lost connection',
      () => {},
      ({line}) => {
        line().connection.connectionState = 'failed'
        line().connection.fire('connectionstatechange')
      },
      voice.recordStartFailed,
    ],
    [
      'a failed audio capture',
      ({failures}) => failures.set('capture', new Error('busy')),
      ({line}) => line().connect(),
      voice.recordStartFailed,
    ],
  ])('%s', async (_cause, prepare, happen, text) => {
    const world = createWorld()
    prepare(world)
    const engine = world.createEngine({captureAudio: true})
    await engine.begin()
    await happen(world)
    await flushPromises()
    expect(engine.outcomes).toEqual([expect.any(Error)])
    expect(engine.get()).toMatchObject({state: 'error', error: text})
    expect([...world.open]).toEqual([])
    expect(world.modes.at(-1)).not.toBe('dictation')
  })
})

const steps: Step[] = ['consent', 'file', 'permission', 'mode', 'microphone', 'token', 'answer']

describe.each(steps)('while the start waits for: %s', step => {
  test('canceling ends the start without an error, and late resources are closed', async () => {
    const world = createWorld()
    const engine = world.createEngine({captureAudio: true})
    const go = world.hold(step)
    await engine.begin()
    await engine.cancel()
    expect(engine.outcomes).toHaveLength(step === 'consent' ? 1 : 2)
    await go()
    expect(engine.outcomes).toEqual([undefined, undefined])
    expect(engine.get()).toMatchObject({state: 'idle', error: null})
    expect([...world.open]).toEqual([])
  })

  test("a second start replaces the first, which doesn't affect it", async () => {
    const world = createWorld()
    const engine = world.createEngine({captureAudio: true})
    const go = world.hold(step)
    await engine.begin()
    const second = engine.begin()
    await go()
    await second
    await world.line().connect()
    expect(engine.outcomes).toEqual([undefined, undefined])
    expect(engine.state()).toBe('recording')
    expect(new Set([...world.open].map(name => name.split(' ')[0]))).toEqual(
      new Set(['capture', 'connection', 'file', 'microphone']),
    )
  })
})

test('without consent nothing is started', async () => {
  const world = createWorld()
  const engine = world.createEngine({requestVoiceConsent: async () => false} as object)
  await engine.begin()
  expect(engine.outcomes).toEqual([undefined])
  expect(engine.state()).toBe('idle')
  expect(world.modes).toEqual([])
})

const loseConnection = ({channel}: Line) => channel.close()

test('a lost connection closes the microphone', async () => {
  const {world, engine, line} = await record()
  await world.clock.advance(1000)
  loseConnection(line)
  await flushPromises()
  expect(engine.get()).toMatchObject({state: 'error', error: voice.captureFailed})
  expect([...world.open]).toEqual([])
  expect(world.modes.at(-1)).toBe('rest')
  await world.clock.advance(5000)
  expect(engine.get().recordingSeconds).toBe(1)
  await engine.stop()
  await engine.cancel()
  expect(engine.outcomes).toEqual([undefined, null, undefined])
  expect([...world.open]).toEqual([])
  // Time after the error isn't reported.
  expect(world.reports).toEqual([['unpriced', 'ledger', 1]])
})

describe('pending speech is processed before this error is shown:', () => {
  test.each<[string, (world: TestWorld) => void, string, string[]]>([
    [
      'a disconnected microphone',
      world => world.unplug(),
      voice.noMicAccess,
      ['input_audio_buffer.commit', 'response.create'],
    ],
    [
      'an error message from the model',
      world => world.line().hear('error', {message: 'x'}),
      voice.brokeOff,
      ['session.update', 'response.create'],
    ],
  ])('%s', async (_cause, happen, text, asked) => {
    const {world, engine, line} = await record()
    line.hear('input_audio_buffer.speech_started')
    happen(world)
    expect(engine.state()).toBe('parsing')
    const heard = engine.controls.flushSpeech()
    await world.clock.advance(1000)
    expect(line.sent.slice(-2).map(({type}) => type)).toEqual(asked)
    await line.answer(milk)
    expect(engine.calls).toEqual(['createTask'])
    expect(engine.get()).toMatchObject({state: 'error', error: text})
    expect(await heard).toBe(false)
    expect([...world.open]).toEqual([])
    expect(world.modes.at(-1)).toBe('rest')
  })
})

test.each<[string, (world: TestWorld) => unknown, string]>([
  ['a lost connection', world => loseConnection(world.line()), voice.brokeOff],
  ['a response timeout', world => world.clock.advance(6500), ''],
])('after %s, the transcript is sent to the model as text', async (_cause, happen, text) => {
  const {world, engine, line} = await record()
  line.hear('input_audio_buffer.committed')
  line.hear('conversation.item.input_audio_transcription.completed', {transcript: 'Buy milk'})
  if (text === '') await engine.stop()
  await happen(world)
  await flushPromises()
  expect(engine.state()).toBe('parsing')
  const socket = world.socket()!
  socket.onopen?.()
  expect(world.read.join()).toContain('Buy milk')
  // Ignored, because the text request would execute the call a second time.
  await line.answer(milk)
  const response = {id: 'r', model: 'm', usage: {}, output: [milk]}
  socket.onmessage?.({data: JSON.stringify({type: 'response.done', response})})
  await flushPromises()
  expect(engine.calls).toEqual(['createTask'])
  expect(engine.get()).toMatchObject({state: text ? 'error' : 'idle', error: text || null})
  expect([...world.open]).toEqual([])
})

test('after a lost connection, only unanswered turns are sent as text', async () => {
  const {world, line} = await record()
  const say = (item_id: string, transcript: string) => {
    line.hear('input_audio_buffer.committed', {item_id})
    line.hear('conversation.item.input_audio_transcription.completed', {item_id, transcript})
  }
  say('first', 'Buy milk')
  await line.answer(milk)
  say('second', 'Call Ann')
  loseConnection(line)
  await flushPromises()
  world.socket()!.onopen?.()
  expect(world.read.join()).toContain('Call Ann')
  expect(world.read.join()).not.toContain('Buy milk')
})

test.each(['failed', 'cancelled'])('a %s response answers nothing', async status => {
  const {world, line} = await record()
  const item_id = 'first'
  const transcript = 'Buy milk'
  line.hear('input_audio_buffer.committed', {item_id})
  line.hear('conversation.item.input_audio_transcription.completed', {item_id, transcript})
  line.hear('response.created', {response: {id: 'r'}})
  line.hear('response.done', {response: {id: 'r', status, output: []}})
  loseConnection(line)
  await flushPromises()
  world.socket()?.onopen?.()
  expect(world.read.join()).toContain(transcript)
})

test('speech whose response failed is answered after stopping, in the end as text', async () => {
  const {world, engine, line} = await record()
  line.hear('input_audio_buffer.committed', {item_id: 'first'})
  line.hear('conversation.item.input_audio_transcription.completed', {
    item_id: 'first',
    transcript: 'Buy milk',
  })
  const refuse = async () => {
    line.hear('response.created', {response: {id: 'r'}})
    line.hear('response.done', {response: {id: 'r', status: 'failed', output: []}})
    await flushPromises()
  }
  await refuse()
  expect(engine.controls.hasPendingSpeech()).toBe(true)
  await engine.stop()
  expect(line.sent.at(-1)).toEqual({type: 'response.create'})
  await refuse()
  const socket = world.socket()!
  socket.onopen?.()
  expect(world.read.join()).toContain('Buy milk')
  const response = {status: 'failed', output: []}
  socket.onmessage?.({data: JSON.stringify({type: 'response.done', response})})
  await flushPromises()
  expect(engine.get()).toMatchObject({state: 'error', error: voice.realtimeTimeout})
})

describe('flushSpeech waits for the last words', () => {
  test.each<[string, (recorded: Awaited<ReturnType<typeof record>>) => unknown]>([
    ['during speech', () => {}],
    ['after stopping', ({engine}) => engine.stop()],
    ['after another session has interrupted this one', ({world}) => world.createEngine().begin()],
  ])('%s', async (_situation, end) => {
    const recorded = await record()
    const {engine, line} = recorded
    const {flushSpeech, hasPendingSpeech} = engine.controls
    expect(hasPendingSpeech()).toBe(false)
    line.hear('input_audio_buffer.speech_started')
    line.hear('input_audio_buffer.committed')
    expect(hasPendingSpeech()).toBe(true)
    await end(recorded)
    const heard = flushSpeech()
    expect(heard).not.toBeNull()
    await line.answer(milk)
    expect(await heard).toBe(true)
    expect([flushSpeech(), hasPendingSpeech()]).toEqual([null, false])
  })
})

test('a recording that keeps its audio continues after a lost connection', async () => {
  const {world, engine, line} = await record({captureAudio: true})
  line.hear('conversation.item.input_audio_transcription.completed', {transcript: 'Milk'})
  world.say(24000)
  loseConnection(line)
  expect(engine.get()).toMatchObject({state: 'recording', error: voice.onlySound})
  world.say(24000)
  await engine.stop()
  expect(engine.outcomes.at(-1)).toEqual({
    uri: 'file:///sound.wav',
    durationSeconds: 2,
    transcript: 'Milk',
    waveform: [0, 0],
  })
  expect(engine.state()).toBe('idle')
  expect([...world.open]).toEqual([])
})

test.each([true, false])('a model that never responds (audio kept: %s)', async captureAudio => {
  const {world, engine} = await record({captureAudio})
  await engine.stop()
  await world.clock.advance(6500)
  if (captureAudio) {
    expect(engine.outcomes.at(-1)).toMatchObject({uri: 'file:///sound.wav'})
    expect(engine.state()).toBe('idle')
  } else {
    expect(engine.outcomes.at(-1)).toEqual(new Error(voice.realtimeTimeout))
    expect(engine.get()).toMatchObject({state: 'error', error: voice.realtimeTimeout})
  }
  expect([...world.open]).toEqual([])
})

test('a session with isTranscriptEnough needs no response', async () => {
  const {world, engine} = await record({isTranscriptEnough: true})
  await engine.stop()
  await world.clock.advance(6500)
  expect(engine.outcomes.at(-1)).toBeNull()
  expect(engine.get()).toMatchObject({state: 'idle', error: null})
  expect([...world.open]).toEqual([])
})

test('canceling during parsing ends the session', async () => {
  const {world, engine} = await record({captureAudio: true})
  await world.clock.advance(2000)
  await engine.stop()
  await engine.cancel()
  expect(engine.outcomes).toEqual([undefined, null, undefined])
  expect(engine.state()).toBe('idle')
  expect([...world.open]).toEqual([])
  expect(world.reports).toEqual([['canceled', 'ledger', 2]])
})

test('starting another session stops this one, and its speech is still processed', async () => {
  const {world, engine, line} = await record()
  const other = world.createEngine()
  await other.begin()
  expect(engine.state()).toBe('parsing')
  await line.answer(milk)
  expect(engine.calls).toEqual(['createTask'])
  expect(engine.state()).toBe('idle')
  expect(world.modes).toEqual(['dictation', 'dictation'])

  // A session that is still connecting has no speech to process.
  const onInterrupted = jest.fn()
  const third = world.createEngine({onInterrupted})
  await third.begin()
  expect(other.state()).toBe('idle')
  await world.line().connect()
  await engine.begin()
  expect(onInterrupted).toHaveBeenCalledTimes(1)
})

test("screen frames are sent once, and only while the model isn't responding", async () => {
  const {engine, line} = await record({manualResponseOnVad: true})
  const {submitInputImageResponse: show} = engine.controls
  const frame = `data:image/jpeg;base64,${'a'.repeat(60_000 - 23)}`
  expect(() => show([frame], 'a')).toThrow('Screen Assistant accepts JPEG frames only.')
  expect(() => show([frame, `${frame}a`], 'a')).toThrow('Screen Assistant frame is too large.')
  expect(show([frame, frame], 'a')).toBe(true)
  expect(line.sent.map(({type}) => type)).toEqual([
    'session.update',
    'conversation.item.create',
    'conversation.item.create',
    'response.create',
  ])
  expect(show([frame], 'b')).toBe(false)
  await line.answer()
  expect(show([frame, frame], 'a')).toBe(false)
  expect(show([frame, frame], 'b')).toBe(true)
})
