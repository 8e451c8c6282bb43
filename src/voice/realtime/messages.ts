import {isRecord} from '@/auth/api/errors'
import type {SmartCaptureToolDefinition, SmartCaptureToolOutput} from '../capture/types'

/** First message of a session: instructions, tools and audio settings. */
export interface RealtimeSessionUpdate {
  event_id: string
  type: 'session.update'
  session: {
    type: 'realtime'
    output_modalities: readonly ['text'] | readonly ['audio']
    instructions: string
    tools: readonly SmartCaptureToolDefinition[]
    tool_choice: 'auto'
    audio: {
      input: {
        transcription: {model: 'gpt-4o-mini-transcribe'; language: string}
        turn_detection: {
          type: 'server_vad'
          threshold: number
          prefix_padding_ms: number
          silence_duration_ms: number
          /** Whether the model responds automatically after each pause. */
          create_response: boolean
        }
      }
      output?: {voice: string}
    }
  }
}

/** A message to or from the speech service. */
export type RealtimeEvent = {type?: unknown} & Record<string, unknown>

// Outgoing messages

export const RESPONSE_REQUEST = {type: 'response.create'} as const

/** Ends the current speech turn without waiting for silence. */
export const TURN_END = {type: 'input_audio_buffer.commit'} as const

const createItem = (item: object): RealtimeEvent => ({type: 'conversation.item.create', item})

const buildUserMessage = (content: object) =>
  createItem({type: 'message', role: 'user', content: [content]})

export const buildRealtimeInputText = (text: string) => buildUserMessage({type: 'input_text', text})

export const buildRealtimeInputImageEvent = (imageUrl: string) =>
  buildUserMessage({type: 'input_image', image_url: imageUrl, detail: 'high'})

export const buildRealtimeImageResponseEvents = (
  images: string | readonly string[],
): RealtimeEvent[] => [...[images].flat().map(buildRealtimeInputImageEvent), RESPONSE_REQUEST]

export const buildRealtimeFunctionCallOutput = (callId: string, output: SmartCaptureToolOutput) =>
  createItem({type: 'function_call_output', call_id: callId, output: JSON.stringify(output)})

export const CLEAR_PLAYBACK = {type: 'output_audio_buffer.clear'} as const

/** Returns the messages that interrupt a spoken response when the user starts to speak. */
export const buildRealtimeBargeInEvents = (responseId?: string | null): RealtimeEvent[] => [
  {type: 'response.cancel', ...(responseId && {response_id: responseId})},
  CLEAR_PLAYBACK,
]

// Incoming messages

/** Returns null for invalid JSON. */
export function parseJson(text: string): unknown {
  try {
    return JSON.parse(text)
  } catch {
    return null
  }
}

export function parseRealtimeJsonMessage(data: unknown): RealtimeEvent | null {
  const event = typeof data === 'string' ? parseJson(data) : null
  return typeof event === 'object' ? (event as RealtimeEvent | null) : null
}

export const isRealtimeError = ({type}: RealtimeEvent) =>
  typeof type === 'string' && type.includes('error')

/**
 * Harmless race conditions: canceling a response that has just ended, requesting one while the
 * model is already responding, or committing audio that was already committed after a pause.
 */
const BENIGN_ERRORS: readonly unknown[] = [
  'response_cancel_not_active',
  'conversation_already_has_active_response',
  'input_audio_buffer_commit_empty',
]

export const isBenignRealtimeError = ({error}: RealtimeEvent) =>
  isRecord(error) && BENIGN_ERRORS.includes(error.code)

/** Whether the model stopped before it had answered. `response` is that of a "response.done". */
export const isFailedResponse = (response: unknown) =>
  isRecord(response) && (response.status === 'failed' || response.status === 'cancelled')

export function getConciseRealtimeError({message, error}: RealtimeEvent): string {
  const texts = [message, isRecord(error) && error.message]
  return (
    texts.map(text => (typeof text === 'string' ? text.trim() : '')).find(text => text !== '') ??
    'Realtime Smart Capture error'
  )
}
