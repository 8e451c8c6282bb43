import type {Clock} from '@/platform/types'
import {applyScreenAssistantBatch, SCREEN_ASSISTANT_BATCH_TOOL_NAME} from '../capture/screenBatch'
import type {SmartCaptureToolOutput, ToolCallHandler} from '../capture/types'
import {isRecord} from '@/auth/api/errors'
import {
  buildRealtimeBargeInEvents,
  buildRealtimeFunctionCallOutput,
  CLEAR_PLAYBACK,
  getConciseRealtimeError,
  isBenignRealtimeError,
  isRealtimeError,
  parseRealtimeJsonMessage,
  type RealtimeEvent,
  type RealtimeSessionUpdate,
  RESPONSE_REQUEST,
  TURN_END,
} from './messages'
import {buildScreenAssistantSpokenFollowupResponse} from './sessionUpdates'
import {createToolCallReader, routeToolCall, type ToolCall} from './toolCalls'

export type RealtimeActivityKind =
  | 'speechStarted'
  | 'speechStopped'
  | 'turnCommitted'
  | 'responseStarted'
  | 'responseDone'

/** What the owner of a session decides; it may change while the session runs. */
export interface DialogueOptions {
  onToolCall: ToolCallHandler
  onTranscript?: (text: string) => void
  onRealtimeActivity?: (kind: RealtimeActivityKind) => void
  /** False: the model's calls are refused, only the transcript counts. */
  parseTranscript?: boolean
  /** The model speaks its answers, and falls silent when the user speaks. */
  spokenToolFollowup?: boolean
}

interface DialogueHost {
  clock: Clock
  /** Drops what it can't send. */
  send: (event: object) => void
  getOptions: () => DialogueOptions
  isRecording: () => boolean
  /** The owner decides when the model answers. */
  manualResponseOnVad: boolean
  /** All that was said so far. */
  onTranscriptChange: (transcript: string) => void
  /** What the service says went wrong; the connection stays open. */
  onError: (message: string) => void
  /** A finished response, to be accounted for. */
  onResponse: (response: unknown) => void
}

/** The longest wait for the last response. */
export const RESPONSE_DRAIN_TIMEOUT_MS = 6500
/** Half a second of silence ends a turn; the rest is for the way there and back. */
const TURN_END_TIMEOUT_MS = 1000

type Outcome = 'done' | 'failed' | 'late'

function createWaiters(clock: Clock) {
  const waiting = new Set<(outcome: Outcome) => void>()
  return {
    wait: (ms: number) =>
      new Promise<Outcome>(resolve => {
        const settle = (outcome: Outcome) => {
          clock.clearTimeout(timer)
          waiting.delete(settle)
          resolve(outcome)
        }
        const timer = clock.setTimeout(() => settle('late'), ms)
        waiting.add(settle)
      }),
    settle: (outcome: Outcome) => [...waiting].forEach(settle => settle(outcome)),
  }
}

const REFUSED: SmartCaptureToolOutput = {
  ok: false,
  applied: false,
  error: 'Tool call processing is disabled for this capture.',
}

/** A handler's failure must not stop the dialogue, in which the model waits for its answer. */
function safely(run: () => void) {
  try {
    run()
  } catch (error) {
    console.warn('[Voice] A handler failed', error)
  }
}

/**
 * The dialogue with the speech model over one connection: what the app says, what it makes of the
 * answers, and when it is over.
 */
export function createRealtimeDialogue(
  {session}: RealtimeSessionUpdate,
  {clock, send, getOptions, isRecording, manualResponseOnVad, ...host}: DialogueHost,
) {
  const {transcription, turn_detection: turnDetection} = session.audio.input
  const readToolCall = createToolCallReader()
  const responses = createWaiters(clock)
  const turns = createWaiters(clock)
  let outputs: {callId: string; output: SmartCaptureToolOutput}[] = []
  let transcript = ''

  let isResponding = false
  let responseId: string | null = null
  /** The user spoke over a response whose id is still to come. */
  let isCancelDue = false
  /** A response has ended, and none was asked for or interrupted since. */
  let hasAnswer = false
  /** The model has done nothing about all that was said. */
  let isUnanswered = true
  let isSpeaking = false
  /** Something was said since the last response began. */
  let hasOpenTurn = false

  const report = (kind: RealtimeActivityKind) =>
    safely(() => getOptions().onRealtimeActivity?.(kind))

  /** Sends the events, the last of which asks for a response. */
  function requestResponse(...events: object[]) {
    events.forEach(send)
    isResponding = true
    responseId = null
    isCancelDue = false
    hasAnswer = false
  }

  function interrupt() {
    if (responseId) {
      buildRealtimeBargeInEvents(responseId).forEach(send)
    } else {
      isCancelDue = true
      send(CLEAR_PLAYBACK)
    }
    hasAnswer = false
  }

  function answerCall(call: ToolCall): SmartCaptureToolOutput {
    const {parseTranscript = true} = getOptions()
    if (!parseTranscript) return REFUSED
    const onToolCall: ToolCallHandler = (...values) =>
      safely(() => getOptions().onToolCall(...values))
    if (call.name !== SCREEN_ASSISTANT_BATCH_TOOL_NAME) return routeToolCall(call, onToolCall)
    const output = applyScreenAssistantBatch(call.args, call.meta, onToolCall)
    if (!output.ok) {
      const question = output.error || 'Не удалось разобрать элементы на экране.'
      onToolCall('needsClarification', {question}, call.meta)
    }
    return output
  }

  function handleFunctionCallItem(item: unknown, index: number) {
    const call = readToolCall(item, index)
    if (!call) return
    isUnanswered = false
    outputs.push({callId: call.meta.callId, output: answerCall(call)})
  }

  function flushToolOutputs() {
    const waiting = outputs
    outputs = []
    waiting.forEach(({callId, output}) => send(buildRealtimeFunctionCallOutput(callId, output)))
    return waiting.length > 0
  }

  function startResponse(response: unknown) {
    const id = isRecord(response) && response.id
    isResponding = true
    responseId = typeof id === 'string' ? id : null
    hasOpenTurn = false
    if (isCancelDue && responseId) {
      buildRealtimeBargeInEvents(responseId).forEach(send)
      isCancelDue = false
    }
    report('responseStarted')
  }

  function endResponse(response: unknown) {
    isResponding = false
    responseId = null
    isCancelDue = false
    hasAnswer = true
    isUnanswered = false
    host.onResponse(response)
    const items = isRecord(response) && response.output
    if (Array.isArray(items)) items.forEach(handleFunctionCallItem)
    if (flushToolOutputs() && isRecording()) {
      requestResponse(
        getOptions().spokenToolFollowup
          ? buildScreenAssistantSpokenFollowupResponse(transcription.language)
          : RESPONSE_REQUEST,
      )
    } else {
      report('responseDone')
    }
    responses.settle('done')
  }

  function addTranscript(value: unknown) {
    const text = typeof value === 'string' ? value.trim() : ''
    if (text === '') return
    transcript = transcript === '' ? text : `${transcript}\n${text}`
    host.onTranscriptChange(transcript)
    safely(() => getOptions().onTranscript?.(text))
  }

  function fail(event: RealtimeEvent) {
    if (isBenignRealtimeError(event)) return
    // Whoever waits begins anew when the session ends for it, and may ask again.
    isResponding = false
    turns.settle('failed')
    responses.settle('failed')
    host.onError(getConciseRealtimeError(event))
  }

  return {
    /** Whether the model is answering, or was asked to. */
    isResponding: () => isResponding,
    requestResponse,
    hasPendingSpeech: () => isSpeaking || hasOpenTurn || isResponding,
    /** All that was said, unless the model has dealt with some of it: it must not do so twice. */
    getUnanswered: () => (isUnanswered ? transcript : ''),

    handleRealtimeMessage(data: unknown) {
      const event = parseRealtimeJsonMessage(data)
      if (!event) return
      switch (event.type) {
        case 'input_audio_buffer.speech_started':
          isSpeaking = true
          if (getOptions().spokenToolFollowup && isResponding) interrupt()
          return report('speechStarted')
        case 'input_audio_buffer.speech_stopped':
          return report('speechStopped')
        case 'input_audio_buffer.committed':
          isSpeaking = false
          hasOpenTurn = true
          turns.settle('done')
          if (manualResponseOnVad) report('turnCommitted')
          return
        case 'response.created':
          return startResponse(event.response)
        case 'response.output_item.done':
        case 'conversation.item.done':
          return handleFunctionCallItem(event.item, 0)
        case 'conversation.item.input_audio_transcription.completed':
          return addTranscript(event.transcript)
        case 'response.done':
          return endResponse(event.response)
        default:
          if (isRealtimeError(event)) fail(event)
      }
    },

    /**
     * Waits until the model has dealt with all that was said. The microphone is to be mute by now, but
     * not closed before `onHeard`: its silence tells the service that the last words are over. False
     * when the model doesn't answer.
     */
    async finish(onHeard = () => {}, isMicrophoneGone = false): Promise<boolean> {
      // One that was taken away sends no silence either.
      if (isSpeaking && isMicrophoneGone) send(TURN_END)
      else if (isSpeaking && (await turns.wait(TURN_END_TIMEOUT_MS)) === 'failed') return false
      onHeard()
      if (isResponding && (await responses.wait(RESPONSE_DRAIN_TIMEOUT_MS)) !== 'done') return false
      if (manualResponseOnVad) return true
      const isAnswerComing = hasOpenTurn && !isMicrophoneGone && turnDetection.create_response
      if (!isAnswerComing) {
        if (hasAnswer && !hasOpenTurn && !isSpeaking) return true
        requestResponse(RESPONSE_REQUEST)
      }
      return (await responses.wait(RESPONSE_DRAIN_TIMEOUT_MS)) === 'done'
    },

    /** Ends every wait; the connection is lost or no longer wanted. */
    settleDrainWaiters() {
      turns.settle('failed')
      responses.settle('failed')
    },
  }
}

export type RealtimeDialogue = ReturnType<typeof createRealtimeDialogue>
