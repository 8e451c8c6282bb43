import {isRecord} from '@/auth/api/errors'
import type {SmartCaptureToolDefinition, SmartCaptureToolOutput} from '../capture/types'

/** The first message of a session: the model's task, its tools and how it listens. */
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
          /** The model answers by itself whenever the user pauses. */
          create_response: boolean
        }
      }
      output?: {voice: string}
    }
  }
}

/** A message to or from the speech service; its `type` says what else it holds. */
export type RealtimeEvent = {type?: unknown} & Record<string, unknown>

// What is sent

export const RESPONSE_REQUEST = {type: 'response.create'} as const

/** What was heard up to now counts as said, without the silence that ends a turn. */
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

/** Stops a spoken answer that the user talks over. */
export const buildRealtimeBargeInEvents = (responseId?: string | null): RealtimeEvent[] => [
  {type: 'response.cancel', ...(responseId && {response_id: responseId})},
  CLEAR_PLAYBACK,
]

// What arrives

/** Nothing for a text that is no JSON. */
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
 * Only a question of who came first: a cancel found nothing left to cancel, the model had begun to answer
 * the user's next words when it was asked to go on, or the silence had ended a turn already.
 */
const BENIGN_ERRORS: readonly unknown[] = [
  'response_cancel_not_active',
  'conversation_already_has_active_response',
  'input_audio_buffer_commit_empty',
]

export const isBenignRealtimeError = ({error}: RealtimeEvent) =>
  isRecord(error) && BENIGN_ERRORS.includes(error.code)

export function getConciseRealtimeError({message, error}: RealtimeEvent): string {
  const texts = [message, isRecord(error) && error.message]
  return (
    texts.map(text => (typeof text === 'string' ? text.trim() : '')).find(text => text !== '') ??
    'Realtime Smart Capture error'
  )
}
