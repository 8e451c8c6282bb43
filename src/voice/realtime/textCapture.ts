import type {ApiFetch} from '@/auth/types'
import {type AppLocale, getAppLocale} from '@/i18n/locale'
import type {Clock} from '@/platform/types'
import type {ToolCallHandler} from '../capture/types'
import {
  buildRealtimeInputText,
  isFailedResponse,
  isRealtimeError,
  parseRealtimeJsonMessage,
  type RealtimeEvent,
  type RealtimeSessionUpdate,
  RESPONSE_REQUEST,
} from './messages'
import {buildSmartCaptureSessionUpdate} from './sessionUpdates'
import {createRealtimeSessionClock, fetchRealtimeToken} from './token'
import {createToolCallReader, routeToolCall} from './toolCalls'
import type {AiUsageReporter} from './aiUsageReporter'

/** The parts of a WebSocket used here. */
export interface SpeechSocket {
  send: (text: string) => void
  close: () => void
  onopen: (() => void) | null
  onmessage: ((message: {data: unknown}) => void) | null
  onerror: (() => void) | null
  onclose: (() => void) | null
}

export interface TextCaptureDevice {
  clock: Clock
  usage: AiUsageReporter
  /** Opens a socket to the speech service with these subprotocols. */
  openSocket: (protocols: string[]) => SpeechSocket
}

interface TextCapture {
  apiFetch: ApiFetch
  text: string
  buildSessionUpdate?: (language: AppLocale) => RealtimeSessionUpdate
  onToolCall: ToolCallHandler
}

/**
 * The speech service accepts the key as a subprotocol, because browsers can't set headers on a
 * WebSocket.
 */
const KEY_PROTOCOL = 'openai-insecure-api-key.'
const TIMEOUT_MS = 25_000

function describeError({message, error}: RealtimeEvent): string {
  if (typeof message === 'string') return message
  return error ? JSON.stringify(error) : 'Realtime parsing failed'
}

/**
 * Sends a text to the speech model as if it had been spoken. Returns the number of tool calls.
 * Error messages are for logs, not for users.
 */
export async function runRealtimeTextCapture(
  {apiFetch, text, buildSessionUpdate = buildSmartCaptureSessionUpdate, onToolCall}: TextCapture,
  {clock, usage, openSocket}: TextCaptureDevice,
): Promise<number> {
  const {value, requestId} = await fetchRealtimeToken(apiFetch, {clock, usage})
  const sessionClock = createRealtimeSessionClock(clock)
  const readToolCall = createToolCallReader()
  return new Promise<number>((resolve, reject) => {
    const socket = openSocket(['realtime', `${KEY_PROTOCOL}${value}`])
    let callCount = 0
    let hasOpened = false
    let hasEnded = false

    const end = (settle: () => void) => {
      if (hasEnded) return
      hasEnded = true
      clock.clearTimeout(timer)
      try {
        socket.close()
      } catch {
        // Ignore the error: the socket was already closed.
      }
      void usage.reportRealtimeSessionEnd(apiFetch, requestId, sessionClock.take(), 'failed')
      settle()
    }
    const fail = (message: string) => end(() => reject(new Error(message)))
    const timer = clock.setTimeout(() => fail('Realtime parsing timed out'), TIMEOUT_MS)

    const handleFunctionCallItem = (item: unknown, index: number) => {
      const call = readToolCall(item, index)
      if (!call) return
      callCount += 1
      routeToolCall(call, onToolCall)
    }
    const handleResponse = (response: unknown) => {
      void usage.reportRealtimeUsage(apiFetch, requestId, response, sessionClock.take())
      const {output} = (response ?? {}) as {output?: unknown}
      if (Array.isArray(output)) output.forEach(handleFunctionCallItem)
      if (isFailedResponse(response)) fail('Realtime response failed')
      else end(() => resolve(callCount))
    }

    socket.onopen = () => {
      hasOpened = true
      sessionClock.start()
      const events = [
        buildSessionUpdate(getAppLocale()),
        buildRealtimeInputText(text),
        RESPONSE_REQUEST,
      ]
      events.forEach(event => socket.send(JSON.stringify(event)))
    }
    socket.onmessage = ({data}) => {
      const event = parseRealtimeJsonMessage(data)
      if (!event || hasEnded) return
      if (event.type === 'response.done') handleResponse(event.response)
      else if (event.type === 'response.output_item.done') handleFunctionCallItem(event.item, 0)
      else if (event.type === 'conversation.item.done') handleFunctionCallItem(event.item, 0)
      else if (isRealtimeError(event)) fail(describeError(event))
    }
    socket.onerror = () =>
      fail(hasOpened ? 'Realtime socket error' : 'Could not connect to Realtime')
    socket.onclose = () => fail('Realtime socket closed before parsing finished')
  })
}
