import {ApiError} from '@/auth/api/errors'
import type {SoundRecorder} from '@/platform/types'
import {createMemoryStore} from '../../../testing/sessionDevice'
import type {CallOccurrence} from './calls'
import {createCallRecorder} from './callRecorder'

const START = Date.parse('2026-03-10T12:00:00.000Z')
const call = {
  event: {id: 'e', title: 'Planning'},
  startAt: new Date(START),
  endAt: new Date(START + 60_000),
  occurrenceKey: 'e:1',
} as CallOccurrence

jest.mock('@/note-editor/media/uploads', () => ({
  buildAudioMultipartFormData: async () => new FormData(),
  resolveNoteVideoUploadTimeoutMs: () => 0,
}))

function createPhone(storage = createMemoryStore(), userId: string | null = 'anna') {
  let isRecording = false
  let hear: (decibels: number | undefined) => void = () => {}
  const removed: string[] = []
  const sent: {form: FormData; key: string}[] = []
  const phone = {
    now: START,
    userId,
    sessionId: 'session',
    /** Set if another tab has already claimed the recording. */
    isTaken: false,
    /** Set if the system continues a recording after the app's termination. */
    isLeftRunning: false,
    loseMicrophone: () => void (isRecording = false),
    answer: async (): Promise<unknown> => ({id: 'note'}),
  }
  const recorder: SoundRecorder = {
    async start(onLevel) {
      hear = onLevel
      isRecording = true
      return 'file'
    },
    isRecording: () => isRecording,
    stop: async () => void (isRecording = false),
    isStillRecorded: async () => phone.isLeftRunning,
    stopOrphaned: async () => {
      phone.isLeftRunning = false
      return true
    },
    claimRecording: async () => !phone.isTaken,
    open: async uri => ({uri}),
    remove: async uri => void removed.push(uri),
  }
  const recording = createCallRecorder({
    now: () => phone.now,
    newSessionId: () => phone.sessionId,
    storage,
    recorder,
    microphone: {requestPermission: async () => true, setMode: async () => {}},
    isInForeground: () => true,
    getUserId: () => phone.userId,
    requestConsent: async () => true,
    apiFetch: (async (_path: string, {body, headers}: RequestInit) => {
      sent.push({
        form: body as FormData,
        key: (headers as Record<string, string>)['Idempotency-Key']!,
      })
      return phone.answer()
    }) as never,
    upsertNote: () => {},
    markOccurrenceHandled: () => {},
    capture: () => {},
    log: () => {},
  })
  return {phone, recording, sent, removed, storage, hear: (level?: number) => hear(level)}
}

test('nothing is uploaded before the user has answered whether to save the audio, and a created note deletes the recording', async () => {
  const {recording, sent, removed, storage} = createPhone()
  await recording.begin({kind: 'manual'})
  recording.goTo('audioSavePrompt')
  await recording.retry()
  expect(sent).toHaveLength(0)
  await recording.finish(false)
  expect(sent[0]!.form.get('saveAudio')).toBe('false')
  expect(recording.get()).toMatchObject({phase: 'success', noteId: 'note'})
  expect(removed).toEqual(['file'])
  const next = createPhone(storage)
  await next.recording.restoreCallRecording()
  expect(next.recording.get().phase).toBe('idle')
})

test.each<[string, () => unknown, string]>([
  ['without a connection', () => Promise.reject(new TypeError('offline')), 'retryable'],
  ['rejected as too large', () => Promise.reject(new ApiError(413, 'Too large')), 'tooLarge'],
  ['rejected as unprocessable', () => Promise.reject(new ApiError(422, 'No')), 'unprocessable'],
  ['with a string as response', () => 'OK', 'retryable'],
  ['with a response without an ID', () => ({note: {id: 'note'}}), 'retryable'],
])(
  'an upload %s keeps the recording, and the next start offers it only to its owner',
  async (_what, reply, errorKind) => {
    const {phone, recording, storage, removed} = createPhone()
    phone.answer = async () => reply()
    await recording.begin({kind: 'manual'})
    await recording.finish(true)
    expect(recording.get()).toMatchObject({phase: 'error', errorKind})
    recording.reset()
    expect(removed).toEqual([])
    // A recording that the user has just closed isn't offered again after unlocking the app.
    recording.endSession()
    await recording.restoreCallRecording()
    expect(recording.get().phase).toBe('idle')

    const other = createPhone(storage, 'boris')
    await other.recording.restoreCallRecording()
    expect(other.recording.get().phase).toBe('idle')
    const later = createPhone(storage)
    await later.recording.restoreCallRecording()
    expect(later.sent).toEqual([])
    expect(later.recording.get()).toMatchObject({phase: 'error', errorKind: 'retryable'})
    await later.recording.retry()
    const asSent = later.sent.map(({key, form}) => [key, form.get('saveAudio')])
    expect(asSent).toEqual([['session', 'true']])
    expect(later.recording.get().phase).toBe('success')
    expect(later.removed).toEqual(['file'])
  },
)

test('closing deletes a recording without speech', async () => {
  const {phone, recording, removed} = createPhone()
  const failure = new ApiError(422, 'Empty', {code: 'EMPTY_TRANSCRIPTION'})
  phone.answer = () => Promise.reject(failure)
  await recording.begin({kind: 'manual'})
  await recording.finish(true)
  recording.reset()
  await new Promise(setImmediate)
  expect(removed).toEqual(['file'])
})

test('each start offers one recording, and a closed one moves to the end of the list', async () => {
  const storage = createMemoryStore()
  for (const sessionId of ['first', 'second']) {
    const {phone, recording} = createPhone(storage)
    phone.sessionId = sessionId
    phone.answer = () => Promise.reject(new TypeError('offline'))
    await recording.begin({kind: 'manual'})
    await recording.finish(true)
  }
  for (const sessionId of ['first', 'second', 'first']) {
    const {recording} = createPhone(storage)
    await recording.restoreCallRecording()
    expect(recording.get().recording?.sessionId).toBe(sessionId)
    recording.reset()
    await new Promise(setImmediate)
  }
})

test('a recording continues when the components are remounted, and ends when the user signs out', async () => {
  const {phone, recording} = createPhone()
  await recording.restoreCallRecording()
  await recording.begin({kind: 'manual'})
  await recording.restoreCallRecording()
  expect(recording.get().phase).toBe('recording')
  phone.userId = 'boris'
  await recording.restoreCallRecording()
  expect(recording.get().phase).toBe('idle')
  phone.userId = 'anna'
  await recording.restoreCallRecording()
  expect(recording.get().phase).toBe('audioSavePrompt')
})

test("signing in again during an upload doesn't ask about that recording", async () => {
  const {phone, recording, sent, removed} = createPhone()
  let arrive = (_note: object) => {}
  phone.answer = () => new Promise(resolve => (arrive = resolve))
  await recording.begin({kind: 'manual'})
  const sending = recording.finish(true)
  await new Promise(setImmediate)
  recording.endSession()
  await recording.restoreCallRecording()
  expect(recording.get().phase).toBe('idle')
  arrive({id: 'note'})
  await sending
  expect(sent).toHaveLength(1)
  expect(removed).toEqual(['file'])
})

test("a recording that can't be listed on a full device still becomes exactly one note", async () => {
  const storage = createMemoryStore()
  const filling = {...storage}
  const {recording} = createPhone(filling)
  await recording.begin({kind: 'manual'})
  filling.setItem = () => Promise.reject(new Error('No room'))
  await recording.finish(true)
  expect(recording.get().phase).toBe('success')
  const next = createPhone(storage)
  await next.recording.restoreCallRecording()
  expect(next.recording.get().phase).toBe('idle')
})

test('only one tab offers a recording', async () => {
  const {phone, recording, storage} = createPhone()
  phone.answer = () => Promise.reject(new TypeError('offline'))
  await recording.begin({kind: 'manual'})
  await recording.finish(true)
  const otherTab = createPhone(storage)
  otherTab.phone.isTaken = true
  await otherTab.recording.restoreCallRecording()
  expect(otherTab.recording.get().phase).toBe('idle')
})

test('two tabs record at once, and the recording of a terminated one is recovered', async () => {
  const killed = createPhone()
  await killed.recording.begin({kind: 'event', call})
  const other = createPhone(killed.storage)
  other.phone.sessionId = 'other'
  await other.recording.begin({kind: 'manual'})
  await other.recording.finish(false)
  const next = createPhone(killed.storage)
  await next.recording.restoreCallRecording()
  expect(next.recording.get()).toMatchObject({
    phase: 'audioSavePrompt',
    recording: {sessionId: 'session'},
  })
})

test('a recording whose project was deleted becomes a note without a project', async () => {
  const {phone, recording, sent} = createPhone()
  await recording.begin({kind: 'event', call: {...call, event: {...call.event, workspaceId: 'w'}}})
  phone.answer = () => Promise.reject(new ApiError(404, 'No such project'))
  await recording.finish(true)
  phone.answer = async () => ({id: 'note'})
  await recording.retry()
  expect(recording.get().phase).toBe('success')
  const fields = sent.map(({form}) => [form.get('title'), form.get('workspaceId')])
  expect(fields).toEqual([
    ['Planning', 'w'],
    ['Planning', null],
  ])
})

test('a disconnected microphone ends the recording, which can still be saved', async () => {
  const {phone, recording, hear, sent} = createPhone()
  await recording.begin({kind: 'manual'})
  phone.loseMicrophone()
  hear()
  await new Promise(setImmediate)
  expect(recording.get().phase).toBe('audioSavePrompt')
  await recording.finish(false)
  expect(sent).toHaveLength(1)
})

test('after the app was terminated while recording, the recording is offered', async () => {
  const {recording, storage} = createPhone()
  await recording.begin({kind: 'event', call})
  const next = createPhone(storage)
  await next.recording.restoreCallRecording()
  expect(next.recording.get()).toMatchObject({
    phase: 'audioSavePrompt',
    target: {kind: 'recovered', source: 'event', title: 'Planning'},
  })
})

test('a recording still running while signed out is stopped, and offered to its owner later', async () => {
  const {recording, storage} = createPhone()
  await recording.begin({kind: 'manual'})
  const next = createPhone(storage, null)
  next.phone.isLeftRunning = true
  await next.recording.restoreCallRecording()
  expect(next.phone.isLeftRunning).toBe(false)
  expect(next.recording.get().phase).toBe('idle')
  next.phone.userId = 'anna'
  await next.recording.restoreCallRecording()
  expect(next.recording.get().phase).toBe('audioSavePrompt')
})

test('30 seconds of silence end a call only after its scheduled end, and speech restarts the timer', async () => {
  const {phone, recording, hear} = createPhone()
  await recording.begin({kind: 'event', call})
  const hearAt = (second: number, level?: number) => {
    phone.now = START + second * 1000
    hear(level)
    return recording.get().phase
  }
  expect(hearAt(0)).toBe('recording')
  expect(hearAt(59)).toBe('recording')
  expect(hearAt(60, -60)).toBe('recording')
  expect(hearAt(80, -20)).toBe('recording')
  expect(hearAt(81)).toBe('recording')
  expect(hearAt(110)).toBe('recording')
  expect(hearAt(111)).toBe('finishPrompt')
})
