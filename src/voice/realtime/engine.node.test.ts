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

/** Calls whoever listens to an event of this type. */
function createEvents() {
  const listeners: [string, (event: object) => void][] = []
  return {
    addEventListener: (type: string, listener: (event: object) => void) =>
      void listeners.push([type, listener]),
    fire: (type: string, event = {}) =>
      listeners.forEach(([heard, listener]) => heard === type && listener(event)),
  }
}

/** A device and a speech service, each step of which can be made to fail or to wait. */
function createWorld() {
  const clock = createVirtualClock()
  const failures = new Map<Step, unknown>()
  const held = new Map<Step, Promise<void>>()
  /** What is open: microphones, connections, files. */
  const open = new Set<string>()
  const modes: string[] = []
  const reports: unknown[][] = []
  const lines: ReturnType<typeof createLine>[] = []
  let count = 0

  async function take(step: Step) {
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

  /** What the model was given to read, over the latest socket. */
  const read: string[] = []
  let socket: SpeechSocket | undefined
  const tracks: SoundTrack[] = []
  let unplug = () => {}
  let onBuffer = (_buffer: SoundBuffer) => {}
  const microphone: EngineDevice['microphone'] = {
    requestPermission: () => take('permission'),
    setMode: async mode => {
      modes.push(mode)
      if (mode !== 'rest') await take('mode')
    },
    async capture(listener) {
      await take('capture')
      onBuffer = listener
      return opened('capture')
    },
  }
  const apiFetch: ApiFetch = async () => {
    await take('token')
    return {value: 'secret', requestId: 'ledger'}
  }
  const device: EngineDevice = {
    clock,
    microphone,
    microphoneLock: createMicrophoneLock(microphone),
    files: {
      async create() {
        await take('file')
        const close = opened('file')
        return {
          append: () => {},
          finish: () => {
            close()
            return 'file:///sound.wav'
          },
          discard: close,
        }
      },
    },
    getWebRtcModule: async () => ({
      async openMicrophone() {
        await take('microphone')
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
      await take('answer')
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
    /** Lets the step wait until the returned function is called. */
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
        requestVoiceConsent: () => take('consent'),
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

test('what is said becomes calls, and nothing stays open', async () => {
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

test('the last words are waited for in silence, then the microphone closes', async () => {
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
  ['a text that outlasts its field gets the last words', true],
  ['a form that closes ends it at once', false],
])('%s', async (_owner, outlastsOwner) => {
  const {world, engine, line} = await record({outlastsOwner})
  engine.dispose()
  await flushPromises()
  expect(world.tracks[0]!.enabled).toBe(!outlastsOwner)
  await line.answer(milk)
  expect(engine.calls).toEqual(outlastsOwner ? ['createTask'] : [])
  expect([...world.open]).toEqual([])
})

type World = ReturnType<typeof createWorld>
type Line = ReturnType<World['line']>
const timeOut = ({clock}: World) => clock.advance(15_000)

describe('a start that fails says so once and leaves nothing open:', () => {
  test.each<[string, (world: World) => void, (world: World) => unknown, string]>([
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
    ['a token that never comes', ({hold}) => void hold('token'), timeOut, voice.recordStartFailed],
    [
      'an answer that never comes',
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
      'no sound to keep',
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
  test('a cancel ends it quietly, and what comes late is closed', async () => {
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

  test('another start takes over, and the first one harms nothing of it', async () => {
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

test('without consent nothing happens', async () => {
  const world = createWorld()
  const engine = world.createEngine({requestVoiceConsent: async () => false} as object)
  await engine.begin()
  expect(engine.outcomes).toEqual([undefined])
  expect(engine.state()).toBe('idle')
  expect(world.modes).toEqual([])
})

const cut = ({channel}: Line) => channel.close()

test('a cut closes the microphone', async () => {
  const {world, engine, line} = await record()
  await world.clock.advance(1000)
  cut(line)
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
  // The time after the error counts for nobody.
  expect(world.reports).toEqual([['unpriced', 'ledger', 1]])
})

describe('what was said is worked in before somebody is told of', () => {
  test.each<[string, (world: World) => void, string, string[]]>([
    [
      'a microphone that has gone',
      world => world.unplug(),
      voice.noMicAccess,
      ['input_audio_buffer.commit', 'response.create'],
    ],
    [
      'what the model calls an error',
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

test.each<[string, (world: World) => unknown, string]>([
  ['a cut', world => cut(world.line()), voice.brokeOff],
  ['a model that doesn’t answer in time', world => world.clock.advance(6500), ''],
])('after %s, the model reads what was written down', async (_cause, happen, text) => {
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
  // Too late: the model would do it twice.
  await line.answer(milk)
  const response = {id: 'r', model: 'm', usage: {}, output: [milk]}
  socket.onmessage?.({data: JSON.stringify({type: 'response.done', response})})
  await flushPromises()
  expect(engine.calls).toEqual(['createTask'])
  expect(engine.get()).toMatchObject({state: text ? 'error' : 'idle', error: text || null})
  expect([...world.open]).toEqual([])
})

describe('whoever needs the last words waits for them', () => {
  test.each<[string, (recorded: Awaited<ReturnType<typeof record>>) => unknown]>([
    ['while somebody speaks', () => {}],
    ['after the check mark', ({engine}) => engine.stop()],
    ['when another session has ended this one', ({world}) => world.createEngine().begin()],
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

test('sound that is to be kept outlives a cut', async () => {
  const {world, engine, line} = await record({captureAudio: true})
  line.hear('conversation.item.input_audio_transcription.completed', {transcript: 'Milk'})
  world.say(24000)
  cut(line)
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

test.each([true, false])('a model that never answers (sound kept: %s)', async captureAudio => {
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

test('words that are of use as they are need no answer', async () => {
  const {world, engine} = await record({isTranscriptEnough: true})
  await engine.stop()
  await world.clock.advance(6500)
  expect(engine.outcomes.at(-1)).toBeNull()
  expect(engine.get()).toMatchObject({state: 'idle', error: null})
  expect([...world.open]).toEqual([])
})

test('a cancel while the model works ends that, too', async () => {
  const {world, engine} = await record({captureAudio: true})
  await world.clock.advance(2000)
  await engine.stop()
  await engine.cancel()
  expect(engine.outcomes).toEqual([undefined, null, undefined])
  expect(engine.state()).toBe('idle')
  expect([...world.open]).toEqual([])
  expect(world.reports).toEqual([['canceled', 'ledger', 2]])
})

test('another session that begins stops this one as its check mark does', async () => {
  const {world, engine, line} = await record()
  const other = world.createEngine()
  await other.begin()
  expect(engine.state()).toBe('parsing')
  await line.answer(milk)
  expect(engine.calls).toEqual(['createTask'])
  expect(engine.state()).toBe('idle')
  expect(world.modes).toEqual(['dictation', 'dictation'])

  // One that still connects has heard nothing yet.
  const onInterrupted = jest.fn()
  const third = world.createEngine({onInterrupted})
  await third.begin()
  expect(other.state()).toBe('idle')
  await world.line().connect()
  await engine.begin()
  expect(onInterrupted).toHaveBeenCalledTimes(1)
})

test('the screen is shown to the model when it can look, each time once', async () => {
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
