/** The speech model as the app meets it: its side of the conversation, played from a script. */
import {isLocalDay, isoOf} from '../records/time'
import {localeOf} from '../callerInfo'
import {isObject, stringOrEmpty} from '../payload'
import {type ModelCall, sampleCalls, sampleTranscript} from './samples'

export interface SpeechScript {
  /** What the user is taken to say, a phrase for each pause. */
  transcripts?: string[]
  /** What the model does about it, for each of its answers. */
  answers?: ModelCall[][]
}

interface Surroundings {
  send: (event: object) => void
  later: (ms: number, step: () => void) => void
  newId: () => string
  /** Samples, when there is none. */
  script?: SpeechScript
}

interface SessionSettings {
  tools: string[]
  language: string
  instructions: string
  answersAtPauses: boolean
  pauseMs: number
}

const THINKING_MS = 250

/** What the app wants of the session; nothing when it can't be read. */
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

export function createSpeechModelStub({send, later, newId, script}: Surroundings) {
  let settings: SessionSettings | null = null
  let responseId: string | null = null
  let isHearing = false
  /** Something was said or written since the last answer. */
  let hasInput = false
  /** Somebody paused while the model was still answering. */
  let isAnswerDue = false
  let phraseCount = 0
  let answerCount = 0
  const calls = new Set<string>()

  const refuse = (message: string, code = 'invalid_value') =>
    send({type: 'error', error: {type: 'invalid_request_error', code, message}})

  function decide({tools, language, instructions}: SessionSettings): ModelCall[] {
    if (!hasInput) return []
    hasInput = false
    const round = answerCount++
    if (script) return script.answers?.[round] ?? []
    const told = /\d{4}-\d\d-\d\d(?=T)/.exec(instructions)?.[0] ?? ''
    const day = isLocalDay(told) ? told : isoOf(Date.now()).slice(0, 10)
    return sampleCalls({locale: localeOf(language), tools, today: day, round})
  }

  function answer() {
    if (!settings) return refuse('The session has no settings yet')
    if (responseId) {
      return refuse('A response is under way', 'conversation_already_has_active_response')
    }
    const id = newId()
    responseId = id
    send({type: 'response.created', response: {id, status: 'in_progress'}})
    const output = decide(settings).map(({name, arguments: values, callId = newId()}) => ({
      id: newId(),
      type: 'function_call',
      status: 'completed',
      name,
      call_id: callId,
      arguments: JSON.stringify(values),
    }))
    later(THINKING_MS, () => {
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
    isHearing = false
    send({type: 'input_audio_buffer.committed'})
    hasInput = true
    const transcript = script
      ? script.transcripts?.[phraseCount++]
      : sampleTranscript(localeOf(settings?.language))
    later(THINKING_MS / 2, () =>
      send({type: 'conversation.item.input_audio_transcription.completed', transcript}),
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
        return isHearing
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
    /** How long a silence ends a phrase. */
    pauseMs: () => settings?.pauseMs ?? 500,
    hear(isSpeaking: boolean) {
      if (isSpeaking) {
        isHearing = true
        return send({type: 'input_audio_buffer.speech_started'})
      }
      if (!isHearing) return
      send({type: 'input_audio_buffer.speech_stopped'})
      endTurn()
      if (!settings?.answersAtPauses) return
      if (responseId) isAnswerDue = true
      else answer()
    },
  }
}
