/** A stub of the speech model's realtime API. Its answers come from a script. */
import {isLocalDate, toIsoString} from '../records/time'
import {parseLocale} from '../callerInfo'
import {isObject, stringOrEmpty} from '../payload'
import {type ModelCall, createSampleCalls, getSampleTranscript} from './samples'

export interface SpeechScript {
  /** The transcripts, one for each phrase. */
  transcripts?: string[]
  /** The model's tool calls, one list for each answer. */
  answers?: ModelCall[][]
}

interface StubDependencies {
  send: (event: object) => void
  schedule: (ms: number, step: () => void) => void
  newId: () => string
  /** The transcripts and tool calls to return. Without a script, the stub returns samples. */
  script?: SpeechScript
}

interface SessionSettings {
  tools: string[]
  language: string
  instructions: string
  answersAtPauses: boolean
  pauseMs: number
}

const RESPONSE_DELAY_MS = 250

/** Parses the session settings, or returns null if they are invalid. */
function readSettings(session: unknown): SessionSettings | null {
  if (!isObject(session) || session.type !== 'realtime' || !Array.isArray(session.tools))
    return null
  const input = isObject(session.audio) && session.audio.input
  if (!isObject(input) || !isObject(input.transcription) || !isObject(input.turn_detection)) {
    return null
  }
  const tools = session.tools.map(tool =>
    isObject(tool) && tool.type === 'function' && isObject(tool.parameters)
      ? stringOrEmpty(tool.name)
      : '',
  )
  if (tools.includes('')) return null
  return {
    tools,
    language: stringOrEmpty(input.transcription.language),
    instructions: stringOrEmpty(session.instructions),
    answersAtPauses: input.turn_detection.create_response === true,
    pauseMs: Number(input.turn_detection.silence_duration_ms) || 500,
  }
}

export function createSpeechModelStub({send, schedule, newId, script}: StubDependencies) {
  let settings: SessionSettings | null = null
  let responseId: string | null = null
  let isSpeechActive = false
  /** Set when the user has spoken or written since the last answer. */
  let hasInput = false
  /** Set when the user finished a phrase during an answer, so the model must answer again. */
  let isAnswerDue = false
  let phraseCount = 0
  let answerCount = 0
  const calls = new Set<string>()

  const refuse = (message: string, code = 'invalid_value') =>
    send({type: 'error', error: {type: 'invalid_request_error', code, message}})

  function createToolCalls({tools, language, instructions}: SessionSettings): ModelCall[] {
    if (!hasInput) return []
    hasInput = false
    const round = answerCount++
    if (script) return script.answers?.[round] ?? []
    const date = /\d{4}-\d\d-\d\d(?=T)/.exec(instructions)?.[0] ?? ''
    const day = isLocalDate(date) ? date : toIsoString(Date.now()).slice(0, 10)
    return createSampleCalls({locale: parseLocale(language), tools, today: day, round})
  }

  function answer() {
    if (!settings) return refuse('The session has no settings yet')
    if (responseId) {
      return refuse('A response is under way', 'conversation_already_has_active_response')
    }
    const id = newId()
    responseId = id
    send({type: 'response.created', response: {id, status: 'in_progress'}})
    const output = createToolCalls(settings).map(({name, arguments: values, callId = newId()}) => ({
      id: newId(),
      type: 'function_call',
      status: 'completed',
      name,
      call_id: callId,
      arguments: JSON.stringify(values),
    }))
    schedule(RESPONSE_DELAY_MS, () => {
      if (responseId !== id) return
      for (const item of output) {
        calls.add(item.call_id)
        send({type: 'response.output_item.done', response_id: id, item})
      }
      finish('completed', output)
    })
  }

  function finish(status: 'completed' | 'cancelled', output: object[]) {
    const usage = {input_tokens: 900, output_tokens: 40 * output.length, total_tokens: 0}
    usage.total_tokens = usage.input_tokens + usage.output_tokens
    send({
      type: 'response.done',
      response: {id: responseId, status, model: 'gpt-realtime', usage, output},
    })
    responseId = null
    if (!isAnswerDue) return
    isAnswerDue = false
    answer()
  }

  function addItem(item: unknown) {
    const {type, call_id: callId, output} = isObject(item) ? item : {}
    if (type === 'message') hasInput = true
    else if (type !== 'function_call_output') refuse('An item of this type can’t be added')
    else if (!calls.has(stringOrEmpty(callId))) refuse('No call has this id')
    else if (typeof output !== 'string') refuse('A call’s output is a text')
  }

  function endTurn() {
    isSpeechActive = false
    const item_id = newId()
    send({type: 'input_audio_buffer.committed', item_id})
    hasInput = true
    const transcript = script
      ? script.transcripts?.[phraseCount++]
      : getSampleTranscript(parseLocale(settings?.language))
    schedule(RESPONSE_DELAY_MS / 2, () =>
      send({type: 'conversation.item.input_audio_transcription.completed', item_id, transcript}),
    )
  }

  function receive(text: string) {
    let event: unknown
    try {
      event = JSON.parse(text)
    } catch {
      event = null
    }
    if (!isObject(event)) return refuse('A message is the JSON text of an object')
    switch (event.type) {
      case 'session.update':
        settings = readSettings(event.session)
        return settings ? send({type: 'session.updated'}) : refuse('The settings can’t be read')
      case 'conversation.item.create':
        return addItem(event.item)
      case 'input_audio_buffer.commit':
        return isSpeechActive
          ? endTurn()
          : refuse('Nothing was heard', 'input_audio_buffer_commit_empty')
      case 'response.create':
        return answer()
      case 'response.cancel':
        return responseId
          ? finish('cancelled', [])
          : refuse('No response is under way', 'response_cancel_not_active')
      case 'output_audio_buffer.clear':
        return
      default:
        refuse(`There is no event ${stringOrEmpty(event.type)}`)
    }
  }

  return {
    receive,
    /** The silence after which a phrase ends. */
    pauseMs: () => settings?.pauseMs ?? 500,
    hear(isSpeaking: boolean) {
      if (isSpeaking) {
        isSpeechActive = true
        return send({type: 'input_audio_buffer.speech_started'})
      }
      if (!isSpeechActive) return
      send({type: 'input_audio_buffer.speech_stopped'})
      endTurn()
      if (!settings?.answersAtPauses) return
      if (responseId) isAnswerDue = true
      else answer()
    },
  }
}
