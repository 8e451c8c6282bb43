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
  isFailedResponse,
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

/** Options that may change during the session. */
export interface DialogueOptions {
  onToolCall: ToolCallHandler
  onTranscript?: (text: string) => void
  onRealtimeActivity?: (kind: RealtimeActivityKind) => void
  /** False refuses the model's tool calls; only the transcript is used. */
  parseTranscript?: boolean
  /** If true, the model answers with speech after its tool calls. The speech stops when the user speaks. */
  spokenToolFollowup?: boolean
}

interface DialogueHost {
  clock: Clock
  /** Drops messages while the channel is closed. */
  send: (event: object) => void
  getOptions: () => DialogueOptions
  isRecording: () => boolean
  /** The owner requests responses; the model never responds automatically. */
  manualResponseOnVad: boolean
  /** Receives the transcript of the whole session. */
  onTranscriptChange: (transcript: string) => void
  /** Called for an error message from the service. The connection stays open. */
  onError: (message: string) => void
  /** Called for each finished response, to report its usage. */
  onResponse: (response: unknown) => void
}

/** Maximum wait for the last response. */
export const RESPONSE_DRAIN_TIMEOUT_MS = 6500
/** The service ends a turn after half a second of silence; the rest is for latency. */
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

const REFUSED_OUTPUT: SmartCaptureToolOutput = {
  ok: false,
  applied: false,
  error: 'Tool call processing is disabled for this capture.',
}

/**
 * Logs a handler's error instead of throwing it, because the model still waits for the tool output.
 */
function logErrors(run: () => void) {
  try {
    run()
  } catch (error) {
    console.warn('[Voice] A handler failed', error)
  }
}

/**
 * Protocol of one speech session: executes tool calls, collects the transcript and detects when all
 * speech was processed.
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
  /** Set when the user interrupted a response whose ID isn't known yet. */
  let isCancelPending = false
  /** Set when a response has finished and no other was requested since. */
  let hasResponse = false
  /**
   * Transcripts of the turns that the model hasn't answered yet, by item ID. Turns without an ID
   * share one entry.
   */
  const unansweredTurns = new Map<unknown, string>()
  /** Turns that the current response answers. */
  let turnsInResponse: unknown[] = []
  let isSpeaking = false
  /** Set when speech was committed after the last response started. */
  let hasOpenTurn = false

  const report = (kind: RealtimeActivityKind) =>
    logErrors(() => getOptions().onRealtimeActivity?.(kind))

  /** Sends the events, the last of which must request a response. */
  function requestResponse(...events: object[]) {
    events.forEach(send)
    isResponding = true
    responseId = null
    isCancelPending = false
    hasResponse = false
  }

  function interrupt() {
    if (responseId) {
      buildRealtimeBargeInEvents(responseId).forEach(send)
    } else {
      isCancelPending = true
      send(CLEAR_PLAYBACK)
    }
  }

  function answerCall(call: ToolCall): SmartCaptureToolOutput {
    const {parseTranscript = true} = getOptions()
    if (!parseTranscript) return REFUSED_OUTPUT
    const onToolCall: ToolCallHandler = (...values) =>
      logErrors(() => getOptions().onToolCall(...values))
    if (call.name !== SCREEN_ASSISTANT_BATCH_TOOL_NAME) return routeToolCall(call, onToolCall)
    const output = applyScreenAssistantBatch(call.args, call.meta, onToolCall)
    if (!output.ok) {
      const question = output.error || 'Не удалось разобрать элементы на экране.'
      onToolCall('needsClarification', {question}, call.meta)
    }
    return output
  }

  /** Called when the model has answered at least some of the response's turns. */
  const settleTurns = () => turnsInResponse.forEach(turn => unansweredTurns.delete(turn))

  function handleFunctionCallItem(item: unknown, index: number) {
    const call = readToolCall(item, index)
    if (!call) return
    settleTurns()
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
    turnsInResponse = [...unansweredTurns.keys()]
    if (isCancelPending && responseId) {
      buildRealtimeBargeInEvents(responseId).forEach(send)
      isCancelPending = false
    }
    report('responseStarted')
  }

  function endResponse(response: unknown) {
    isResponding = false
    responseId = null
    isCancelPending = false
    hasResponse = true
    if (!isFailedResponse(response)) settleTurns()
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

  function addTranscript(value: unknown, turn: unknown) {
    const text = typeof value === 'string' ? value.trim() : ''
    if (text === '') return
    const earlier = unansweredTurns.get(turn)
    if (earlier !== undefined) unansweredTurns.set(turn, earlier ? `${earlier}\n${text}` : text)
    transcript = transcript === '' ? text : `${transcript}\n${text}`
    host.onTranscriptChange(transcript)
    logErrors(() => getOptions().onTranscript?.(text))
  }

  function fail(event: RealtimeEvent) {
    if (isBenignRealtimeError(event)) return
    // Reset the state first, because a waiting `finish` may request another response.
    isResponding = false
    turns.settle('failed')
    responses.settle('failed')
    host.onError(getConciseRealtimeError(event))
  }

  return {
    /** Whether a response was requested or is in progress. */
    isResponding: () => isResponding,
    requestResponse,
    hasPendingSpeech: () => isSpeaking || isResponding || unansweredTurns.size > 0,
    /** Returns the transcript of the turns of which the model has processed nothing yet. */
    getUnanswered: () => [...unansweredTurns.values()].filter(Boolean).join('\n'),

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
          if (!unansweredTurns.has(event.item_id)) unansweredTurns.set(event.item_id, '')
          turns.settle('done')
          if (manualResponseOnVad) report('turnCommitted')
          return
        case 'response.created':
          return startResponse(event.response)
        case 'response.output_item.done':
        case 'conversation.item.done':
          return handleFunctionCallItem(event.item, 0)
        case 'conversation.item.input_audio_transcription.completed':
          return addTranscript(event.transcript, event.item_id)
        case 'response.done':
          return endResponse(event.response)
        default:
          if (isRealtimeError(event)) fail(event)
      }
    },

    /**
     * Waits until the model has processed all speech. The microphone must be muted but stay open
     * until `closeMicrophone` is called, because the service detects the end of speech by silence.
     * Returns false if speech is left unanswered.
     */
    async finish(closeMicrophone = () => {}, isMicrophoneGone = false): Promise<boolean> {
      // A disconnected microphone sends no silence, so end the turn explicitly.
      if (isSpeaking && isMicrophoneGone) send(TURN_END)
      else if (isSpeaking && (await turns.wait(TURN_END_TIMEOUT_MS)) === 'failed') return false
      closeMicrophone()
      if (isResponding && (await responses.wait(RESPONSE_DRAIN_TIMEOUT_MS)) !== 'done') return false
      if (manualResponseOnVad) return true
      const isAnswerComing = hasOpenTurn && !isMicrophoneGone && turnDetection.create_response
      if (!isAnswerComing) {
        if (hasResponse && unansweredTurns.size === 0 && !isSpeaking) return true
        requestResponse(RESPONSE_REQUEST)
      }
      const outcome = await responses.wait(RESPONSE_DRAIN_TIMEOUT_MS)
      return outcome === 'done' && unansweredTurns.size === 0
    },

    /** Ends all waits after the connection was lost or closed. */
    settleDrainWaiters() {
      turns.settle('failed')
      responses.settle('failed')
    },
  }
}

export type RealtimeDialogue = ReturnType<typeof createRealtimeDialogue>
