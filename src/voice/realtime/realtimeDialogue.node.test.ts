import {createVirtualClock, flushPromises} from '../../../testing/virtualClock'
import {SMART_CAPTURE_RETRY_QUESTION} from '../capture/validation'
import {type DialogueOptions, createRealtimeDialogue} from './realtimeDialogue'
import {buildNoteDictationSessionUpdate, buildSmartCaptureSessionUpdate} from './sessionUpdates'

interface Sent {
  type: string
  response_id?: string
  item?: {call_id: string; output: string}
  response?: {tool_choice: string}
}

function converse({
  answersAtPauses = true,
  manual = false,
  ...options
}: Partial<DialogueOptions> & {answersAtPauses?: boolean; manual?: boolean} = {}) {
  const clock = createVirtualClock()
  const sent: Sent[] = []
  const calls: [string, unknown, string][] = []
  const heard: string[] = []
  const activities: string[] = []
  const errors: string[] = []
  const responses: unknown[] = []
  let isRecording = true
  const update = answersAtPauses
    ? buildSmartCaptureSessionUpdate('en')
    : buildNoteDictationSessionUpdate('en')
  const dialogue = createRealtimeDialogue(update, {
    clock,
    send: event => sent.push(event as Sent),
    getOptions: () => ({
      onToolCall: (name, values, meta) => calls.push([name, values, meta.callId]),
      onRealtimeActivity: kind => activities.push(kind),
      ...options,
    }),
    isRecording: () => isRecording,
    manualResponseOnVad: manual,
    onTranscriptChange: text => heard.push(text),
    onError: message => errors.push(message),
    onResponse: response => responses.push(response),
  })
  const hear = (type: string, fields: object = {}) =>
    dialogue.handleRealtimeMessage(JSON.stringify({type, ...fields}))
  return {
    dialogue,
    clock,
    sent,
    calls,
    heard,
    activities,
    errors,
    responses,
    hear,
    speak: () => {
      hear('input_audio_buffer.speech_started')
      hear('input_audio_buffer.speech_stopped')
      hear('input_audio_buffer.committed')
    },
    answer: (...output: object[]) => {
      hear('response.created', {response: {id: 'r'}})
      hear('response.done', {response: {id: 'r', output}})
    },
    /** Stops the recording. Returns a function that reads the outcome. */
    finish: () => {
      isRecording = false
      let outcome: boolean | undefined
      void dialogue.finish().then(value => (outcome = value))
      return () => outcome
    },
  }
}

const call = (name: string, args: unknown, id?: string) => ({
  type: 'function_call',
  name,
  ...(id && {call_id: id}),
  arguments: JSON.stringify(args),
})
const milk = call('createTask', {title: 'Milk'}, 'milk')
const outputsOf = (sent: Sent[]) =>
  sent.flatMap(({item}) =>
    item ? [[item.call_id, JSON.parse(item.output) as Record<string, unknown>]] : [],
  )

test('a tool call is executed once, immediately, and its output is sent after the response', () => {
  const {hear, calls, sent, activities, responses} = converse()
  hear('response.created', {response: {id: 'r'}})
  hear('response.output_item.done', {item: milk})
  expect(calls).toEqual([['createTask', {title: 'Milk'}, 'milk']])
  expect(sent).toEqual([])

  const refused = call('createTask', {title: ''}, 'refused')
  const output = [milk, {type: 'message'}, refused, call('setNoteText', {text: 1}), {type: 'call'}]
  hear('response.done', {response: {id: 'r', output}})
  hear('conversation.item.done', {item: milk})
  expect(calls.slice(1)).toEqual([
    ['needsClarification', {question: SMART_CAPTURE_RETRY_QUESTION}, 'refused'],
    ['setNoteText', {text: 1}, 'smart-capture-call-3'],
  ])
  expect(outputsOf(sent)).toEqual([
    ['milk', {ok: true, applied: true, draftId: 'milk'}],
    ['refused', {ok: false, applied: false, error: SMART_CAPTURE_RETRY_QUESTION}],
    ['smart-capture-call-3', {ok: true, applied: true}],
  ])
  expect(sent.at(-1)).toEqual({type: 'response.create'})
  expect(responses).toHaveLength(1)
  expect(activities).toEqual(['responseStarted'])

  hear('response.done', {response: {id: 's', output: []}})
  expect(sent).toHaveLength(4)
  expect(activities).toEqual(['responseStarted', 'responseDone'])
})

test('a failing handler stops neither the output nor the next call', () => {
  const warn = jest.spyOn(console, 'warn').mockImplementation()
  const names: string[] = []
  const {answer, sent} = converse({
    onToolCall(name) {
      names.push(name)
      throw new Error('broken')
    },
  })
  answer(milk, call('deleteTask', {draftId: 'milk'}, 'gone'))
  expect(names).toEqual(['createTask', 'deleteTask'])
  expect(outputsOf(sent)).toHaveLength(2)
  expect(warn).toHaveBeenCalledTimes(2)
  warn.mockRestore()
})

test('with parseTranscript false, tool calls are refused', () => {
  const {answer, calls, sent} = converse({parseTranscript: false})
  answer(milk)
  expect(calls).toEqual([])
  expect(outputsOf(sent)).toEqual([
    [
      'milk',
      {ok: false, applied: false, error: 'Tool call processing is disabled for this capture.'},
    ],
  ])
})

test('transcripts are reported individually and combined', () => {
  const pieces: string[] = []
  const {hear, heard} = converse({onTranscript: text => pieces.push(text)})
  for (const transcript of [' Milk ', '  ', undefined, 'and eggs']) {
    hear('conversation.item.input_audio_transcription.completed', {transcript})
  }
  expect(pieces).toEqual(['Milk', 'and eggs'])
  expect(heard).toEqual(['Milk', 'Milk\nand eggs'])
})

test('service errors are reported, except harmless race conditions', () => {
  const {hear, errors, dialogue} = converse()
  hear('error', {error: {code: 'response_cancel_not_active', message: 'no response'}})
  hear('error', {message: ' ', error: {message: ' Too long '}})
  hear('invalid_request_error')
  dialogue.handleRealtimeMessage('no JSON')
  dialogue.handleRealtimeMessage('null')
  dialogue.handleRealtimeMessage(new ArrayBuffer(2))
  expect(errors).toEqual(['Too long', 'Realtime Smart Capture error'])
})

describe('a spoken response', () => {
  const CANCEL = {type: 'response.cancel', response_id: 'r'}
  const CLEAR = {type: 'output_audio_buffer.clear'}

  test('is interrupted when the user speaks', () => {
    const {hear, sent} = converse({spokenToolFollowup: true})
    hear('input_audio_buffer.speech_started')
    hear('response.created', {response: {id: 'r'}})
    hear('input_audio_buffer.speech_started')
    expect(sent).toEqual([CANCEL, CLEAR])
  })

  test('is canceled as soon as its ID is known', () => {
    const {hear, answer, sent} = converse({spokenToolFollowup: true})
    answer(milk)
    expect(sent.at(-1)?.response?.tool_choice).toBe('none')
    sent.length = 0
    hear('input_audio_buffer.speech_started')
    expect(sent).toEqual([CLEAR])
    hear('response.created', {response: {id: 'r'}})
    expect(sent).toEqual([CLEAR, CANCEL, CLEAR])
  })
})

describe('at the end of a recording', () => {
  const ASK = {type: 'response.create'}

  test('no response is requested if everything was answered', async () => {
    const {speak, answer, finish, sent} = converse()
    speak()
    answer()
    const outcome = finish()
    await flushPromises()
    expect(outcome()).toBe(true)
    expect(sent).toEqual([])
  })

  test('a session without automatic responses requests one', async () => {
    const {speak, answer, finish, sent, calls} = converse({answersAtPauses: false})
    speak()
    const outcome = finish()
    await flushPromises()
    expect(sent).toEqual([ASK])
    expect(outcome()).toBeUndefined()
    answer(call('setNoteText', {text: 'Milk'}, 'text'))
    await flushPromises()
    expect(outcome()).toBe(true)
    expect(calls).toHaveLength(1)
    // The tool output is sent, but no further response is requested.
    expect(sent.map(({type}) => type)).toEqual(['response.create', 'conversation.item.create'])
  })

  test('speech in progress is still processed', async () => {
    const {hear, speak, answer, finish, sent, calls} = converse()
    speak()
    answer()
    hear('input_audio_buffer.speech_started')
    const outcome = finish()
    await flushPromises()
    hear('input_audio_buffer.committed')
    await flushPromises()
    expect(outcome()).toBeUndefined()
    answer(milk)
    await flushPromises()
    expect(outcome()).toBe(true)
    expect(calls).toHaveLength(1)
    expect(sent).not.toContainEqual(ASK)
  })

  test('a response is requested if the end of speech is never detected', async () => {
    const {hear, answer, finish, sent, clock} = converse()
    hear('input_audio_buffer.speech_started')
    const outcome = finish()
    await clock.advance(1000)
    expect(sent).toEqual([ASK])
    answer()
    await flushPromises()
    expect(outcome()).toBe(true)
  })

  test('a response in progress is awaited until the timeout', async () => {
    const {hear, finish, clock} = converse()
    hear('response.created', {response: {id: 'r'}})
    const outcome = finish()
    await clock.advance(6499)
    expect(outcome()).toBeUndefined()
    await clock.advance(1)
    expect(outcome()).toBe(false)
  })

  test.each([
    ['an error', ({hear}: ReturnType<typeof converse>) => hear('error')],
    ['a lost connection', ({dialogue}) => dialogue.settleDrainWaiters()],
  ])('%s ends the wait', async (_cause, happen) => {
    const session = converse({answersAtPauses: false})
    const outcome = session.finish()
    await flushPromises()
    happen(session)
    await flushPromises()
    expect(outcome()).toBe(false)
  })

  test('with manual responses there is no wait', async () => {
    const {speak, finish, sent, activities} = converse({manual: true})
    speak()
    const outcome = finish()
    await flushPromises()
    expect(outcome()).toBe(true)
    expect(sent).toEqual([])
    expect(activities).toContain('turnCommitted')
  })
})
